// Puts a result into the drama studio's libraries of characters and scenes.
import type { TemplateResult } from "lit-html";
import { commandWorkspaceKey, displayNameForPath } from "../../../../shared/paths.ts";
import { closeMenu, type MenuEntry, openMenu } from "../../../controls/floating/menu.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import { renderPromptCorvantaStatus } from "../generation/status-line.ts";
import { iconAction } from "../look/task-card.ts";
import { applyPromptCorvantaDramaMaterialReturn } from "../studio/drama-material.ts";
import type { DramaAsset, DramaAssetKind } from "../studio/drama-studio.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { t } from "./texts.ts";

const KINDS: readonly DramaAssetKind[] = ["character", "scene"];

/**
 * Keyed by the extension in lower case. A picture with an extension that isn't listed ends in the
 * failure message of `ingest`, before the drama studio is asked to create anything.
 */
const mimeTypes: Readonly<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
};

/** The libraries are read before the menu opens, and the user may press twice. */
const openings = createLatestOnlyGuard();

/**
 * The check mark appears as soon as one of the libraries holds the picture. The button stays
 * usable then, because the other library may still lack it, or the held asset may be wanted back.
 */
export function ingestAction(studio: ImageStudio, item: ImageResultItem): TemplateResult {
  const isRunning = studio.ingestedPaths.has(item.path);
  const isHeld = KINDS.some((kind) => heldAsset(studio, item, kind));
  return iconAction({
    label: t(isRunning ? "ingesting" : isHeld ? "ingested" : "ingest"),
    icon: isHeld ? "check" : "library-plus",
    busy: isRunning,
    disabled: isRunning,
    menu: true,
    run: ({ currentTarget }) => void openIngestMenu(studio, item, currentTarget as Element),
  });
}

/** Reads which pictures the libraries hold, for the labels of the buttons. */
export async function loadPromptCorvantaImageAssets(studio: ImageStudio): Promise<void> {
  // If reading fails, the list known so far stays, and the check marks with it. Without a drama
  // studio the list becomes undefined, which `heldAsset` takes as empty.
  studio.dramaAssets = await studio.options.drama?.loadAssets().catch(() => studio.dramaAssets);
  studio.render(false);
}

async function openIngestMenu(studio: ImageStudio, item: ImageResultItem, button: Element): Promise<void> {
  if (!studio.options.drama) return renderPromptCorvantaStatus(studio, t("noAssets"));
  // A second press on the button of an open menu closes it instead of opening it anew.
  if (button.ariaExpanded === "true") return closeMenu();
  // Begun before the wait, so that of two presses in quick succession only the later one opens a
  // menu.
  const isLatest = openings.begin();
  // Another window of the studio, or the drama studio itself, may have changed them.
  await loadPromptCorvantaImageAssets(studio);
  // The drawing after the read may have removed the button, and the menu needs it as its anchor.
  if (!button.isConnected || !isLatest()) return;
  const menu = openMenu(
    button,
    KINDS.map((kind) => choice(studio, item, kind)),
    t("chooseLibrary"),
  );
  // A menu that stays where it was would point at another picture.
  const close = () => menu.isConnected && closeMenu();
  // Scroll events of inner elements don't bubble; `capture` lets the window hear of them all the
  // same. `once` removes each listener after its first event, and one that outlives its menu finds
  // it disconnected and leaves a newer menu open.
  for (const type of ["scroll", "resize"]) addEventListener(type, close, { capture: true, once: true });
}

/**
 * Builds the entry for one library. `isWanted` means that the material asked for is of this kind.
 * A held picture that is wanted is handed back without creating a second asset; one that isn't
 * wanted gives a disabled entry. A picture not held yet is added, and handed back too if it is
 * wanted.
 */
function choice(studio: ImageStudio, item: ImageResultItem, kind: DramaAssetKind): MenuEntry {
  const library = t(kind);
  const held = heldAsset(studio, item, kind);
  const isWanted = studio.dramaMaterialOrigin?.kind === kind;
  if (held) {
    const label = isWanted ? t("heldAndReturn") : t("held", { library });
    return { label, disabled: !isWanted, choose: () => void returnHeld(studio, held, kind) };
  }
  const label = isWanted ? t("addAndReturn") : t("add", { library });
  return { label, choose: () => void ingest(studio, item, kind) };
}

async function returnHeld(studio: ImageStudio, held: DramaAsset, kind: DramaAssetKind): Promise<void> {
  const isReturned = await applyPromptCorvantaDramaMaterialReturn(studio, held);
  renderPromptCorvantaStatus(studio, t(isReturned ? "returned" : "notReturned", { library: t(kind) }));
}

async function ingest(studio: ImageStudio, item: ImageResultItem, kind: DramaAssetKind): Promise<void> {
  const { id, path, sessionId, promptCorvanta } = item;
  const account = studio.imageAccountGeneration;
  const name = displayNameForPath(path);
  // For cat.PNG the last part is PNG, which becomes png and gives image/png.
  const mimeType = mimeTypes[name.split(".").at(-1)!.toLowerCase()];
  const isWanted = studio.dramaMaterialOrigin?.kind === kind;
  // `ingestAction` looks the path up here: its button is busy and disabled from the next drawing
  // until the path is removed below, which happens after a failure too.
  studio.ingestedPaths.add(path);
  studio.render(false);
  let message = t("ingestFailed");
  try {
    // Thrown inside the `try`, so that an unknown type takes the same way out as a failed call: a
    // line in the console and the failure message.
    if (!mimeType) throw new Error("The library takes no pictures of this type.");
    const asset = await studio.options.drama!.createAsset({
      assetId: id,
      kind,
      name: promptCorvanta?.inspiration?.title ?? name,
      uri: path,
      mimeType,
      source: {
        kind: "prompt-image-result",
        imageId: id,
        path,
        ...(promptCorvanta?.batchId && { batchId: promptCorvanta.batchId }),
        ...(sessionId && { sessionId }),
      },
    });
    // The new asset joins the list at once, so `heldAsset` finds it without another read of the
    // libraries.
    studio.dramaAssets = [...(studio.dramaAssets ?? []), asset];
    const isReturned = await applyPromptCorvantaDramaMaterialReturn(studio, asset);
    // If nothing was returned, `isWanted`, noted before the wait, tells a return that didn't work
    // from a picture that was simply added.
    message = t(isReturned ? "addedAndReturned" : isWanted ? "addedNotReturned" : "added", { library: t(kind) });
  } catch (error) {
    console.error("A picture could not be added to the drama library:", error);
  }
  studio.ingestedPaths.delete(path);
  // After a change of the account the message would concern a picture of the previous one, so it
  // isn't shown.
  if (account === studio.imageAccountGeneration) renderPromptCorvantaStatus(studio, message);
}

/**
 * Finds the asset that was made from this picture in the library of the wanted kind. Paths are
 * compared by their keys, not as they are written. An asset from another kind of source doesn't
 * count, even if it shows the same file.
 */
const heldAsset = ({ dramaAssets = [] }: ImageStudio, { path }: ImageResultItem, wanted: DramaAssetKind) =>
  dramaAssets.find(
    ({ kind, source }) =>
      kind === wanted &&
      source?.kind === "prompt-image-result" &&
      commandWorkspaceKey(source.path) === commandWorkspaceKey(path),
  );
