import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { dataUrlBlob } from "../../../conversation/media/data-url-blob.ts";

const RELEASE_AFTER = 1_000;
/** Of more than ten files within a second, the browser drops the rest without a word. */
const PAUSE_MS = 125;

const inTurn = createSerialQueue();

/** Hands a file to the user's downloads. */
export function downloadBlob(blob: Blob, fileName: string): void {
  queue(() => blob, fileName);
}

/** The window never follows a data address, not even to download it, so its content goes as a file of its own. */
export function downloadDataUrl(address: string, fileName: string): void {
  queue(() => dataUrlBlob(address), fileName);
}

/** Each file is made when its turn comes, so that many large ones don't hold the window. */
function queue(makeFile: () => Blob, fileName: string): void {
  void inTurn(async () => {
    handOver(makeFile(), fileName);
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  });
}

function handOver(blob: Blob, fileName: string): void {
  const address = URL.createObjectURL(blob);
  const link = Object.assign(document.createElement("a"), { href: address, download: fileName, hidden: true });
  document.body.append(link);
  link.click();
  link.remove();
  // The browser reads it only after the click has been handled.
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_AFTER);
}
