const BLOCK_LENGTH = 10_000;
/** A line is twice as long before it is taken apart, so that its parts can be typed into. */
const PART_LENGTH = 2_500;
const LONGEST_LINE = 2 * PART_LENGTH;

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
  if (!hasLongLine(text)) return [text];
  const nodes: (string | HTMLElement)[] = [];
  let shortLines = "";
  for (const line of text.split(/(?<=\n)/)) {
    if (!hasLongLine(line)) {
      shortLines += line;
      continue;
    }
    if (shortLines) nodes.push(shortLines);
    // Where it can, a part ends between two words.
    nodes.push(...(line.match(/[^\n]{2400,2499}[ ,;]|[^\n]{1,2500}/gu) ?? []).map(linePart));
    shortLines = line.endsWith("\n") ? "\n" : "";
  }
  return shortLines ? [...nodes, shortLines] : nodes;
}

function hasLongLine(text: string): boolean {
  for (let start = 0; text.length - start > LONGEST_LINE; ) {
    const end = text.lastIndexOf("\n", start + LONGEST_LINE);
    if (end < start) return true;
    start = end + 1;
  }
  return false;
}

const linePart = (text: string): HTMLElement =>
  Object.assign(document.createElement("span"), { className: "line-part", textContent: text });

/** False once what was typed or inserted has outgrown its node, and the text needs new blocks. */
export function isInBlocks(container: Node): boolean {
  const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { data } = texts.currentNode as Text;
    if (data.length > 2 * BLOCK_LENGTH || hasLongLine(data)) return false;
  }
  return true;
}
