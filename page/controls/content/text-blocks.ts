export const BLOCK_LENGTH = 10_000;

/**
 * The nodes that show a text with its line breaks. The browser lays out a whole block at each change, which takes
 * seconds in a pasted log. So a long text is in several, each of whole lines; the newline between two blocks is in
 * neither.
 */
export function textBlocks(text: string): (string | HTMLElement)[] {
  const blocks: HTMLElement[] = [];
  const lineEnd = /[^\n]\n(?=.)/gs;
  let start = 0;
  while (text.length - start > 2 * BLOCK_LENGTH) {
    lineEnd.lastIndex = start + BLOCK_LENGTH;
    const end = lineEnd.exec(text);
    if (!end) break;
    blocks.push(Object.assign(document.createElement("div"), { textContent: text.slice(start, end.index + 1) }));
    start = lineEnd.lastIndex;
  }
  return [...blocks, text.slice(start)];
}
