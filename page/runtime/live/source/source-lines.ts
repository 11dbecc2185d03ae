import { SOURCE_TAIL_CHARACTERS, SOURCE_TAIL_LINES } from "../constants.ts";

/** The end of a source that is still being written. */
export function liveSourceTail(source: string | null | undefined): string {
  if (!source) return "";
  const end = source.slice(-SOURCE_TAIL_CHARACTERS).split("\n").slice(-SOURCE_TAIL_LINES).join("\n");
  // Either end may fall into the middle of a character.
  return end.replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, "");
}

/**
 * Shows a text as one element for each line.
 *
 * Lines that are shown already keep their elements, so that the browser holds what the user reads in its place while
 * older lines leave above it, and a selection stays.
 */
export function renderSourceLines(code: Element, text: string): void {
  const lines = text.split("\n").map((line, index, all) => (index < all.length - 1 ? `${line}\n` : line));
  const shown = [...code.children].filter((child) => child.className === lineClass);
  if (shown.length === 0 || shown.length !== code.childNodes.length) {
    code.replaceChildren(...lines.map(lineElement));
    return;
  }
  const gone = linesGone(shown, lines);
  for (const line of shown.slice(0, gone)) line.remove();
  for (const [index, line] of lines.entries()) {
    const element = shown[gone + index];
    if (!element) code.append(lineElement(line));
    else if (element.textContent !== line) element.textContent = line;
  }
  for (const line of shown.slice(gone + lines.length)) line.remove();
}

const lineClass = "thread-source-line";

function lineElement(text: string): HTMLElement {
  const line = document.createElement("span");
  line.className = lineClass;
  line.textContent = text;
  return line;
}

/** How many of the shown lines have left the text at its top. The first line may be cut and the last may have grown. */
function linesGone(shown: readonly Element[], lines: readonly string[]): number {
  const texts = shown.map(({ textContent }) => textContent);
  return texts.findIndex((_text, gone) => texts.slice(gone + 1, -1).every((text, index) => text === lines[index + 1]));
}
