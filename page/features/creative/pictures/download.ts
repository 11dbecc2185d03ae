/** Hands a file to the user's downloads. */
export function downloadDataUrl(address: string, fileName: string): void {
  const link = Object.assign(document.createElement("a"), { href: address, download: fileName, hidden: true });
  document.body.append(link);
  link.click();
  link.remove();
}

const RELEASE_AFTER = 1_000;

export function downloadBlob(blob: Blob, fileName: string): void {
  const address = URL.createObjectURL(blob);
  downloadDataUrl(address, fileName);
  // The browser reads it only after the click has been handled.
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_AFTER);
}
