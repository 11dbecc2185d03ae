/**
 * Finds the lines of a text that contain a query, whatever the case, and returns them as excerpts
 * whose line numbers count from 1.
 */
export const MAX_EXCERPTS = 8;
const MAX_EXCERPT_LENGTH = 1600;

interface Excerpt {
  startLine: number;
  endLine: number;
  text: string;
}

/** The lines that contain the query, each with two lines around it. `complete` is false if more lines match. */
export function findWecomDocumentExcerpts(text: string, query: string, limit = MAX_EXCERPTS) {
  const lines = text.split(/\r\n|\r|\n/);
  const needle = query.trim().toLocaleLowerCase();
  const matches: Excerpt[] = [];
  for (const [index, line] of needle ? lines.entries() : []) {
    const position = line.toLocaleLowerCase().indexOf(needle);
    if (position < 0) continue;
    // Only a match beyond the limit gets here, so exactly 8 matches are still complete and a ninth
    // is not.
    if (matches.length === limit) return { query, matches, complete: false };
    const [start, end] = [Math.max(0, index - 2), Math.min(lines.length, index + 3)];
    const around = lines.slice(start, end).join("\n");
    // Used if the surroundings are too long: a match at 1000 then gives characters 600 to 2200 of
    // its own line.
    const from = Math.max(0, position - 400);
    matches.push(
      around.length <= MAX_EXCERPT_LENGTH
        ? { startLine: start + 1, endLine: end, text: around }
        : { startLine: index + 1, endLine: index + 1, text: line.slice(from, from + MAX_EXCERPT_LENGTH) },
    );
  }
  return { query, matches, complete: true };
}
