import { PROGRESS_PREFIX, parseStreamingProgressPayload } from "../results/progress-text.ts";

/** A line that has grown this long without an end is no progress line, and must not be held back for ever. */
const MAX_HELD_LENGTH = 64 * 1024;

/** Takes progress lines out of a command's stdout and turns Windows line ends into plain ones. */
export function createStdoutFilter(onProgress: (payload: Record<string, unknown>) => void) {
  let unfinishedLine = "";

  function withoutProgress(lines: string): string {
    if (!lines.includes(PROGRESS_PREFIX)) return lines;
    return lines.replace(/[^\n]*\n/g, (line) => {
      const payload = parseStreamingProgressPayload(line.trim());
      if (payload) onProgress(payload);
      return payload ? "" : line;
    });
  }

  return {
    /** Returns what is to be kept of the chunk so far. */
    appendStdoutChunk(chunk: string): string {
      const text = unfinishedLine + chunk.replaceAll("\r\n", "\n");
      const lastBreak = text.lastIndexOf("\n") + 1;
      const end = text.length - lastBreak > MAX_HELD_LENGTH ? text.length : lastBreak;
      unfinishedLine = text.slice(end);
      return withoutProgress(text.slice(0, end));
    },
    /** Returns a last line that had no line break. */
    flushStdoutBuffer: (): string => (parseStreamingProgressPayload(unfinishedLine.trim()) ? "" : unfinishedLine),
  };
}
