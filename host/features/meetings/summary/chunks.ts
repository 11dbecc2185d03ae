export const MEETING_SUMMARY_CHUNK_CHARS = 24_000;

/** Breaks between lines, and inside a line only when that line alone is too long. */
export function planSummaryChunks(transcript: string, maxChars: number): string[] {
  const chunks: string[] = [];
  let isOpen = false;
  for (const line of transcript.split("\n")) {
    const last = chunks.at(-1) ?? "";
    if (line.length > maxChars) {
      for (let start = 0; start < line.length; start += maxChars) chunks.push(line.slice(start, start + maxChars));
    } else if (isOpen && last.length + 1 + line.length <= maxChars) chunks[chunks.length - 1] = `${last}\n${line}`;
    else chunks.push(line);
    isOpen = line.length <= maxChars;
  }
  // A model that is asked to summarize nothing invents something.
  return chunks.filter((chunk) => chunk.trim());
}
