import { errorReason } from "../../../../../shared/text/error-message.ts";
import { materializeImageFiles } from "../../pictures/reference-pictures.ts";
import type { GameUi } from "../game-ui.ts";

/** The first picture among the files becomes the reference. */
export async function selectReferenceFromFiles(gameUi: GameUi, files: readonly File[]): Promise<void> {
  if (files.length === 0) return;
  try {
    const [picture] = await materializeImageFiles(gameUi.page.api, files, "reference-image");
    if (picture) setReferenceImage(gameUi, picture.path);
    else gameUi.fail("notPicture");
  } catch (error) {
    gameUi.fail("referenceFailed", { reason: errorReason(error) });
  }
}

export function setReferenceImage(gameUi: GameUi, path: string): void {
  gameUi.source = path;
  gameUi.render();
}
