/*
 * Turns chosen files into the reference picture of the game UI. The file list doubles as the mark
 * of the running request: it is held in `arriving`, and an outcome counts only while that same
 * list is there.
 */
import { errorReason } from "../../../../../shared/text/error-message.ts";
import { materializeImageFiles } from "../../pictures/reference-pictures.ts";
import type { GameUi } from "../game-ui.ts";

/** The first picture among the files becomes the reference. */
export async function selectReferenceFromFiles(gameUi: GameUi, files: readonly File[]): Promise<void> {
  if (files.length === 0) return;
  gameUi.arriving = files;
  gameUi.render();
  const isWanted = () => gameUi.arriving === files;
  try {
    const [picture] = await materializeImageFiles(gameUi.page.api, files, "reference-image");
    // Another choice has replaced `arriving` meanwhile, and this late outcome must neither
    // overwrite it nor end its waiting state.
    if (!isWanted()) return;
    if (picture) return setReferenceImage(gameUi, picture.path);
    gameUi.fail("notPicture");
  } catch (error) {
    if (!isWanted()) return;
    gameUi.fail("referenceFailed", { reason: errorReason(error) });
  }
  gameUi.arriving = undefined;
  gameUi.render();
}

export function setReferenceImage(gameUi: GameUi, path: string): void {
  gameUi.source = path;
  gameUi.arriving = undefined;
  gameUi.render();
}
