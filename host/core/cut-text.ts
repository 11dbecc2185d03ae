// Cuts count UTF-16 units and never leave half a character: strict readers refuse every request that holds one.

/** The first units of a text. */
export function textStart(text: string, length: number): string {
  return text.slice(0, splitsCharacter(text, length) ? length - 1 : length);
}

/** The last units of a text. */
export function textEnd(text: string, length: number): string {
  const start = text.length - length;
  return text.slice(splitsCharacter(text, start) ? start + 1 : start);
}

/** A text that fits, or its start with an ellipsis. */
export function shorten(text: string, length: number): string {
  return text.length > length ? `${textStart(text, length)}…` : text;
}

/** An output that fits, or its start with a mark that the model knows. */
export function trimOutput(text: string, length = 4000): string {
  return text.length > length ? `${textStart(text, length)}\n...[truncated]` : text;
}

function splitsCharacter(text: string, position: number): boolean {
  return (text.codePointAt(position - 1) ?? 0) > 0xffff;
}
