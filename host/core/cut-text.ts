// Cuts count UTF-16 units and never leave half a character: strict readers refuse every request that holds one.

/** The first units of a text. */
export function textStart(text: string, length: number): string {
  return text.slice(0, splitsCharacter(text, length) ? length - 1 : length);
}

/** The whole text in pieces of at most so many units. */
export function* textSlices(text: string, length: number): Generator<string> {
  for (let start = 0; start < text.length; ) {
    const slice = textStart(text.slice(start, start + length + 1), length);
    yield slice;
    start += slice.length;
  }
}

/** The last units of a text. */
export function textEnd(text: string, length: number): string {
  const start = text.length - length;
  return text.slice(splitsCharacter(text, start) ? start + 1 : start);
}

/**
 * What the user writes stands before or behind what they paste. Looking for words in megabytes of that takes seconds, so
 * nothing but the start and end of a long prompt is read.
 */
export function withoutPastedMiddle(prompt: string): string {
  const length = 20_000;
  return prompt.length > 2 * length ? `${textStart(prompt, length)} ${textEnd(prompt, length)}` : prompt;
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
