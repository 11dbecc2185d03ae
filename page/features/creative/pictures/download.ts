import { dataUrlBlob } from "../../../conversation/media/data-url-blob.ts";

const RELEASE_AFTER = 1_000;

/** Hands a file to the user's downloads. */
export function downloadBlob(blob: Blob, fileName: string): void {
  const address = URL.createObjectURL(blob);
  const link = Object.assign(document.createElement("a"), { href: address, download: fileName, hidden: true });
  document.body.append(link);
  link.click();
  link.remove();
  // The browser reads it only after the click has been handled.
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_AFTER);
}

/** The window never follows a data address, not even to download it, so its content goes as a file of its own. */
export function downloadDataUrl(address: string, fileName: string): void {
  downloadBlob(dataUrlBlob(address), fileName);
}
