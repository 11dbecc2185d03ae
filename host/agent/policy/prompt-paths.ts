import { pathRulesOf, statsOf } from "../../core/path-identity.ts";
import { hostPlatform } from "../../core/platform.ts";

const MAX_CANDIDATE_LENGTH = 1024;
const MAX_FILE_PROBES = 64;

const boundary = String.raw`[\s"'\x60“”「」『』，。；;：、!?！？()（）[\]{}<>《》]`;
const afterPath = String.raw`(?=$|${boundary}|\.(?:$|\s)|(?:文件夹|目录)?(?:下面|下|里面|里|内)(?:$|${boundary}))`;
const insidePath = /[A-Za-z0-9_.\\/:-]/;

/** True when the prompt contains the whole path and not just the start or the end of a longer one. */
export function mentionsExactPath(prompt: string, path: string): boolean {
  const spelling = path.split(/[\\/]/).map(RegExp.escape).join(String.raw`[\\/]`);
  return path !== "" && new RegExp(`(?<!${insidePath.source})${spelling}${afterPath}`, "i").test(prompt);
}

export function pathStartAt(prompt: string, offset: number): boolean {
  return (
    !insidePath.test(prompt[offset - 1] ?? " ") && /^(?:[A-Za-z]:[\\/]|\\\\|\/)/.test(prompt.slice(offset, offset + 3))
  );
}

/** Where a path that begins at `start` may end, the likeliest place first. */
export function pathTokenEnds(prompt: string, start: number): number[] {
  const rest = prompt.slice(start, start + MAX_CANDIDATE_LENGTH);
  const quote = prompt[start - 1];
  if (quote === "'") return singleQuoteEnds(rest).map((end) => start + end);
  const end = rest.search(quote === '"' ? /["\r\n]/ : /[\s"<>,;()[\]{}]/);
  return [start + (end === -1 ? rest.length : end)];
}

/** A name may contain an apostrophe, so every quote on the line is a candidate; one inside a word is doubtful. */
function singleQuoteEnds(text: string): number[] {
  const [line = ""] = text.split(/[\r\n]/, 1);
  const quotes = [...line.matchAll(/'/g)].map(({ index }) => index);
  const isDoubtful = (index: number) => /[\w\\/]/.test(line[index + 1] ?? " ");
  return [...quotes.filter((index) => !isDoubtful(index)), ...quotes.filter(isDoubtful)];
}

export interface ExplicitLocalFiles {
  paths: string[];
  /** The prompt has more candidates than were probed. */
  ambiguous: boolean;
}

export function scanExistingExplicitLocalFilePaths(
  prompt: string,
  isFile: (path: string) => boolean = diskProbes.isFile,
  platform: NodeJS.Platform = hostPlatform(),
): ExplicitLocalFiles {
  const { isAbsolute, normalize } = pathRulesOf(platform);
  const paths = new Set<string>();
  let probes = 0;
  for (const candidate of pathCandidates(prompt)) {
    // Probing a network path would make the system log in to whichever server a pasted text names.
    if (!isAbsolute(candidate) || /^[\\/](?:$|[\\/])/.test(candidate)) continue;
    if (++probes > MAX_FILE_PROBES) return { paths: [...paths], ambiguous: true };
    if (isFile(candidate)) paths.add(normalize(candidate));
  }
  return { paths: [...paths], ambiguous: false };
}

function* pathCandidates(prompt: string): Generator<string> {
  const text = prompt.replace(/\b[a-z][a-z0-9+.-]{1,31}:\/\/[^\s<>"'`]*/gi, (link) => " ".repeat(link.length));
  for (const { index: start } of text.matchAll(/[A-Za-z]:|[\\/]/g)) {
    if (!pathStartAt(text, start)) continue;
    for (const end of pathTokenEnds(text, start)) yield text.slice(start, end).replace(/[),.;:!?]+$/, "");
  }
}

export interface PathProbes {
  isFile(path: string): boolean;
  isDirectory(path: string): boolean;
}

export const diskProbes: PathProbes = {
  isFile: (path) => statsOf(path)?.isFile() ?? false,
  isDirectory: (path) => statsOf(path)?.isDirectory() ?? false,
};
