// Repairs the end of a text that is still being written, so that half-typed markup does not show.

/** What earlier lines have opened: a fence by its backticks, and a table whose delimiter line has arrived. */
export interface OpenMarkup {
  fence: string;
  table: boolean;
}

const fenceStart = /^\s*(`{3,})/;
const fenceBegun = /^\s*`{1,2}\s*$/;
const rowStart = /^\s*\|/;
const completeDelimiter = /^\|?\s*:?-{3,}:?\s*(?:\|\s*:?-{3,}:?\s*)+\|?$/;
const bareMarker = /^\s*(?:#{1,6}|[-+*]|\d+\.)\s*$/;

export function streamingMarkdownSource(markdown: string): string {
  const open: OpenMarkup = { fence: "", table: false };
  const lines = markdown.replaceAll("\r\n", "\n").split("\n");
  return lines.map((line, at) => streamingLine(line, lines[at + 1], open)).join("\n");
}

/** One line as it shows while the text streams; notes in `open` what it means for the next ones. */
export function streamingLine(line: string, next: string | undefined, open: OpenMarkup): string {
  const fence = fenceStart.exec(line)?.[1];
  if (open.fence !== "") {
    if (fence?.startsWith(open.fence)) open.fence = "";
    return line;
  }
  if (fence !== undefined) {
    open.fence = fence;
    return line;
  }
  if (fenceBegun.test(line)) return "";
  if (rowStart.test(line)) {
    if (next !== undefined && completeDelimiter.test(next.trim())) open.table = true;
    if (!open.table) return "";
  } else if (line.trim() !== "") {
    open.table = false;
  }
  if (bareMarker.test(line)) return "";
  // A line that another follows is written out: what it leaves open is meant so.
  return next === undefined ? closeStreamingInline(line) : line;
}

// The same shape as a finished link, but the text ends before it is closed.
const unfinishedLink = /!?\[((?:[^[\]]|\[[^[\]]*(?:\]|$))*)(?:\]\((?:[^()]|\([^()]*(?:\)|$))*)?$/;
const codeTargetOrMarker = /`[^`]*`|\]\([^)]*\)|\*\*|__|\*|_/g;
const wordCharacter = /[\p{L}\p{N}]/u;

/** Closes or removes the inline markup that the line leaves unfinished. */
export function closeStreamingInline(line: string): string {
  return closeEmphasis(closeCode(hideUnfinishedLink(line)));
}

function hideUnfinishedLink(line: string): string {
  const link = unfinishedLink.exec(line);
  if (!link || opensCode(line.slice(0, link.index))) return line;
  return line.slice(0, link.index) + link[1];
}

function closeCode(line: string): string {
  if (!opensCode(line)) return line;
  return line.endsWith("`") ? line.slice(0, -1) : `${line}\``;
}

const opensCode = (line: string) => line.split("`").length % 2 === 0;

/** Markers count across code spans, as they do in the finished text; those in code and link targets are text. */
function closeEmphasis(line: string): string {
  const open: { marker: string; end: number }[] = [];
  for (const { 0: marker, index } of line.matchAll(codeTargetOrMarker)) {
    if (marker.startsWith("`") || marker.startsWith("]")) continue;
    const end = index + marker.length;
    const before = line[index - 1] ?? " ";
    const after = line[end];
    const insideWord = marker.includes("_") && wordCharacter.test(before);
    if (insideWord && after !== undefined && wordCharacter.test(after)) continue;
    if (open.at(-1)?.marker === marker && before.trim() !== "") open.pop();
    else if (after === undefined || (after.trim() !== "" && !insideWord)) open.push({ marker, end });
  }
  let text = line;
  // What opens at the very end is still being typed.
  while (open.at(-1)?.end === text.length) text = text.slice(0, -open.pop()!.marker.length);
  const closing = open.reverse().map(({ marker }) => marker);
  const blanks = text.length - text.trimEnd().length;
  return text.slice(0, text.length - blanks) + closing.join("") + text.slice(text.length - blanks);
}
