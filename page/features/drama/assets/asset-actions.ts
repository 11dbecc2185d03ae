// What the user can do with one asset, on its card and beside its details.
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { openBibleEditor } from "./bible/editor.ts";
import { askToDeleteAsset } from "./delete-asset.ts";
import { addToProject, askToRemoveFromProject } from "./project-references.ts";
import { type AssetLibrary, isInLibrary, isInProject, say } from "./state.ts";
import { t } from "./texts.ts";

/**
 * One button, worked out from the library's state at that moment. `disabled` doesn't follow later
 * changes, so the actions have to be built anew at each render.
 */
export interface AssetAction {
  label: string;
  icon: string;
  disabled: boolean;
  run(): void;
}

/** What only the project still has can't be deleted from the library. */
export const cardActions = (library: AssetLibrary, asset: DramaAssetRevision): AssetAction[] => [
  isInProject(library, asset) ? removal(library, asset) : addition(library, asset),
  ...(isInLibrary(library, asset) ? [deletion(library, asset)] : []),
];

/**
 * Unlike a card, which shows either adding or removing, the details always keep the first button.
 * For an asset in the project it turns into a disabled check mark, and the removal stands next to
 * it.
 */
export const detailActions = (library: AssetLibrary, asset: DramaAssetRevision): AssetAction[] => [
  addition(library, asset),
  ...(isInProject(library, asset) ? [removal(library, asset)] : []),
  {
    label: t("location"),
    icon: "folder-open",
    disabled: !library.api.revealArtifactForSpectacle,
    run: () => void showFile(library, asset),
  },
  {
    label: t(asset.kind === "scene" ? "bible.scene" : "bible.character"),
    icon: "notes",
    disabled: library.busy || !library.api.revisePromptCorvantaDramaAsset,
    run: () => openBibleEditor(library, asset),
  },
  ...(isInLibrary(library, asset) ? [deletion(library, asset)] : []),
];

/**
 * Works only with a project open, an asset that isn't in it yet, an idle library and an api that
 * can attach. While the library is busy, an attached asset still shows its check mark.
 */
function addition(library: AssetLibrary, asset: DramaAssetRevision): AssetAction {
  const { api, busy, project } = library;
  const isAttached = isInProject(library, asset);
  return {
    label: t(isAttached ? "attached" : "add"),
    icon: isAttached ? "check" : "plus",
    disabled: project === undefined || isAttached || busy || !api.attachPromptCorvantaDramaAsset,
    run: () => void addToProject(library, asset),
  };
}

/**
 * Takes the asset out of the project only; `run` opens a question first.
 */
const removal = (library: AssetLibrary, asset: DramaAssetRevision): AssetAction => ({
  label: t("remove"),
  icon: "folder-minus",
  disabled: library.busy || !library.api.detachPromptCorvantaDramaAsset,
  run: () => askToRemoveFromProject(library, asset),
});

/**
 * Offered just for assets that are in the library, which both callers check.
 */
const deletion = (library: AssetLibrary, asset: DramaAssetRevision): AssetAction => ({
  label: t("delete.confirm"),
  icon: "trash",
  disabled: library.busy || !library.api.deletePromptCorvantaDramaAsset,
  run: () => askToDeleteAsset(library, asset),
});

async function showFile(library: AssetLibrary, { uri }: DramaAssetRevision): Promise<void> {
  // The `!` relies on detailActions, which disables the button where the api lacks this method.
  // All three outcomes become one text: shown gives "", not shown gives the general message, and a
  // rejection gives its own.
  const failure = await library.api.revealArtifactForSpectacle!(uri).then(
    (isShown) => (isShown ? "" : t("location.failed")),
    dramaAuthoringErrorMessage,
  );
  // Success says nothing, as the user sees the file itself.
  if (failure) say(library, failure);
}
