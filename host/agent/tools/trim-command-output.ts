const marker = /\n\n\.\.\.\[middle truncated, (\d+) chars\]\.\.\.\n\n/g;

/** A long output reduced to its start and its end, both cut at a line end where one is near. */
export function trimCommandOutput(text: string, limit = 64_000): string {
  if (text.length <= limit) return text;
  const headEnd = Math.floor(limit * 0.4);
  const tailStart = text.length - Math.floor(limit * 0.5);
  const lastBreak = text.lastIndexOf("\n", headEnd - 1);
  const nextBreak = text.indexOf("\n", tailStart);
  // One line can be most of an output, as with JSON. It is cut within, where little else would be left.
  const head = text.slice(0, lastBreak > headEnd / 2 ? lastBreak : headEnd);
  const tail = text.slice(nextBreak >= 0 && nextBreak < (tailStart + text.length) / 2 ? nextBreak + 1 : tailStart);
  // What is shown to a model was cut once before, for the thread: it is told of all that is missing.
  const middle = text.slice(head.length, text.length - tail.length);
  const omitted = [...middle.matchAll(marker)].reduce(
    (sum, [mark, earlier]) => sum + Number(earlier) - mark.length,
    middle.length,
  );
  // A cut inside a character leaves half of it, which no model request may carry.
  return `${head}\n\n...[middle truncated, ${omitted} chars]...\n\n${tail}`.toWellFormed();
}
