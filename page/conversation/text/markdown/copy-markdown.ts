/** Puts an answer on the clipboard twice: as it was written, and formatted for mails and documents. */
export function copyMarkdown(markdown: string): Promise<void> {
  const html = import("./portable-html.ts").then(({ portableHtml }) => portableHtml(markdown));
  return navigator.clipboard.write([new ClipboardItem({ "text/plain": markdown, "text/html": html })]);
}
