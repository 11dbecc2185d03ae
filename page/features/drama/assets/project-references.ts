/*
 * Adds assets to the open project and takes them out again. Both ways end in changeReference(),
 * which holds other changes back, sends the request, reads the lists again and leaves a sentence
 * in the status line. After an asset was added, the project that comes back tells which shots now
 * refer to it, and a toast offers to undo just that.
 */
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { openDramaDeleteConfirmation } from "../studio/delete-confirmation.ts";
import { refreshQuietly } from "./lists.ts";
import { type AssetLibrary, isInLibrary, say, whileBusy } from "./state.ts";
import { t } from "./texts.ts";

type InProject = { projectId: string; assetRevisionId: string };

export async function addToProject(library: AssetLibrary, asset: DramaAssetRevision): Promise<void> {
  const { attachPromptCorvantaDramaAsset: attach, detachPromptCorvantaDramaAsset: detach } = library.api;
  const { name } = asset;
  const added = () => t("project.added", { name });
  let shots = "";
  const add = async (request: InProject) => {
    // Stays empty if the change was held back, failed or touched no shot, and then no toast
    // appears.
    shots = shotsWith(await attach!(request), asset.id);
  };
  await changeReference(library, asset, attach && add, added).catch(() => {});
  if (!shots || !detach) return;
  const leaveOut = async (request: InProject) => {
    // The asset is detached first, which drops its references, and attached again without any.
    await detach({ ...request, confirmed: true });
    await attach!({ ...request, referenceAllShots: false });
  };
  showToast(t("project.inShots", { name, shots }), "neutral", {
    label: t("project.leaveOut"),
    run: () => void changeReference(library, asset, leaveOut, added).catch(() => {}),
  });
}

/** "1、2、3"; with the names of the episodes if there are several. */
function shotsWith({ episodes, shots }: DramaProjectDocument, assetRevisionId: string): string {
  const users = new Set(shots.filter((shot) => shot.assetRevisionIds.includes(assetRevisionId)).map(({ id }) => id));
  return episodes
    .map(({ title, shotIds }) => {
      // Shots are counted from 1 within their episode: for shotIds a, b, c with a and c in use,
      // the numbers are 1 and 3. An episode without such shots gives an empty text and is filtered
      // out below.
      const numbers = shotIds.flatMap((id, index) => (users.has(id) ? index + 1 : [])).join(t("and"));
      return numbers && episodes.length > 1 ? `${title} ${numbers}` : numbers;
    })
    .filter(Boolean)
    .join(t("and"));
}

export function askToRemoveFromProject(library: AssetLibrary, asset: DramaAssetRevision): void {
  const detach = library.api.detachPromptCorvantaDramaAsset;
  if (library.busy || library.project === undefined || !detach) return;
  const { name } = asset;
  const close = openDramaDeleteConfirmation({
    title: t("remove.title", { name }),
    description: t("remove.text"),
    confirmLabel: t("remove"),
    // The promise is handed on, so the confirmation learns of a failure too.
    onConfirm: () =>
      changeReference(
        library,
        asset,
        (request) => detach({ ...request, confirmed: true }),
        () => t(isInLibrary(library, asset) ? "project.removedButKept" : "project.removed", { name }),
      ),
  });
  library.dialog = { close };
}

/** Rejects with a sentence for the user, which the status line shows as well. */
async function changeReference(
  library: AssetLibrary,
  { id: assetRevisionId }: DramaAssetRevision,
  change: ((request: InProject) => Promise<unknown>) | undefined,
  done: () => string,
): Promise<void> {
  const { project: projectId } = library;
  if (library.busy || projectId === undefined) return;
  if (!change) return say(library, t("project.noService"));
  await whileBusy(library, async () => {
    try {
      await change({ projectId, assetRevisionId });
    } catch (error) {
      library.status = dramaAuthoringErrorMessage(error);
      throw new Error(library.status);
    }
    // Must come before done(): the refresh empties the status line when it ends, and the choice
    // between the two removal sentences needs the new list. whileBusy() draws the result.
    await refreshQuietly(library);
    library.status = done();
  });
}
