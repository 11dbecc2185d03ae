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
    const block = document.createElement("div");
    block.append(...linesOf(text.slice(start, end.index + 1)));
    blocks.push(block);
    start = lineEnd.lastIndex;
  }
  return [...blocks, ...linesOf(text.slice(start))];
}

/** A long line, such as minified JSON, is in parts, which are laid out each by itself and read and copied as one line. */
function linesOf(text: string): (string | HTMLElement)[] {
  if (text.length <= 2 * BLOCK_LENGTH) return [text];
  const nodes: (string | HTMLElement)[] = [];
  let shortLines = "";
  for (const line of text.split(/(?<=\n)/)) {
    if (line.length <= BLOCK_LENGTH) {
      shortLines += line;
      continue;
    }
    if (shortLines) nodes.push(shortLines);
    // Where it can, a part ends between two words.
    nodes.push(...(line.match(/[^\n]{4900,4999}[ ,;]|[^\n]{1,5000}/gu) ?? []).map(linePart));
    shortLines = line.endsWith("\n") ? "\n" : "";
  }
  return shortLines ? [...nodes, shortLines] : nodes;
}

const linePart = (text: string): HTMLElement =>
  Object.assign(document.createElement("span"), { className: "line-part", textContent: text });
