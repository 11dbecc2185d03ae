/** The beginning of a text that is too long, with a mark that it was cut. */
export function trimOutput(text: string, limit = 4_000): string {
  return text.length > limit ? `${text.slice(0, limit).toWellFormed()}\n...[truncated]` : text;
}
