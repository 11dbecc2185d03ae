// Finds a text of a built page in the code that it was built from, and writes another in its place.
import { decodeHTML, encodeHTML } from "entities";
import type { SourceChange } from "../../../../shared/publishing/source-changes.ts";

/** Relative paths with their texts. */
export type SourceFiles = ReadonlyMap<string, string>;

/** An address may also stand where a module is named. */
export type PlacedChange = SourceChange & { isAddress?: boolean };

interface Place {
  file: string;
  start: number;
  end: number;
  /** The quotation mark of the string that it is, or null in markup. */
  quote: string | null;
  /** The code compares something with it, and would look for the old text in vain. */
  isCompared?: boolean;
}

const longestText = 20_000;

const anyCase = (hex: string) => hex.replace(/[a-f]/g, (digit) => `[${digit}${digit.toUpperCase()}]`);

/** As code may write it: escaped for a string or for markup, and broken over lines. */
function spellingsOf(text: string): RegExp {
  const signs = Array.from(text.replace(/[ \t\r\n]+/g, " "), (sign) => {
    if (sign === " ") return String.raw`\s+`;
    const code = sign.codePointAt(0)!;
    const hex = code.toString(16);
    const spelled = [
      String.raw`\\?${RegExp.escape(sign)}`,
      `&#0*${code};`,
      `&#x0*${anyCase(hex)};`,
      // Such as "&copy;"
      encodeHTML(sign),
      ...(sign === "…" ? ["&hellip;"] : []),
      ...(code > 126 && code < 0x10000 ? [String.raw`\\u${anyCase(hex.padStart(4, "0"))}`] : []),
    ];
    return /[\p{L}\p{N}]/u.test(sign) && code < 127 ? sign : `(?:${spelled.join("|")})`;
  });
  return new RegExp(signs.join(""), "g");
}

/** What stands before a string that names something in the code, such as a module, a class or a member. */
const beforeName =
  /(?:\b(?:from|import|require)\s*\(?\s*|\b(?:class|className|id|key|type|rel|role)\s*[=:]\s*\{?\s*|[\w)\]]\[)$/;

const beforeCompared = /(?:[=!]=|\bcase)\s*$/;
const afterCompared = /^.\s*[=!]=/;

/** Between a tag's name and a value of it: `label="Order"`, but not `const label="Order"`. */
const beforeAttribute = /(?<!\b(?:const|let|var))\s[\w:@-]+=$/;

function placesOf(text: string, files: SourceFiles, isAddress = false): Place[] {
  if (text.length > longestText) return [];
  const spellings = spellingsOf(text);
  return [...files].flatMap(([file, source]) =>
    [...source.matchAll(spellings)].flatMap(({ index: start, 0: found }) => {
      const end = start + found.length;
      const before = source.slice(Math.max(0, start - 200), start).trimEnd();
      const after = source.slice(end, end + 200).trimStart();
      const [opening = "", closing = ""] = [before.at(-1), after[0]];
      if (/[>}]/.test(opening) && /[<{]/.test(closing)) return { file, start, end, quote: null };
      if (!/["'`]/.test(opening) || opening !== closing) return [];
      const lead = before.slice(0, -1);
      const isName = beforeName.test(lead) || (/[{,]\s*$/.test(lead) && /^.\s*:/.test(after));
      if (isName && !isAddress) return [];
      const isAttribute = opening !== "`" && beforeAttribute.test(lead) && !/\.[cm]?ts$/.test(file);
      const isCompared = beforeCompared.test(lead) || afterCompared.test(after);
      return { file, start, end, quote: isAttribute ? null : opening, isCompared };
    }),
  );
}

/** True for "v1/app/data.js" where "app/data.js" has the text too, and for "app/v1/data.js" beside "app/src/data.js". */
function isCopy(file: string, files: ReadonlySet<string>): boolean {
  const parts = file.split("/");
  const restFrom = (start: number) => parts.slice(start).join("/");
  const isThere = (path: string) => path.includes("/") && files.has(path);
  if (parts.some((_, start) => start > 0 && isThere(restFrom(start)))) return true;
  if (parts.includes("src")) return false;
  const sourceFolders = parts.map((_, depth) => [...parts.slice(0, depth), "src/"].join("/"));
  return sourceFolders.some((folder, depth) =>
    parts.some((_, start) => start > depth && isThere(folder + restFrom(start))),
  );
}

function withoutCopies(places: readonly Place[]): Place[] {
  const files = new Set(places.map(({ file }) => file));
  return places.filter(({ file }) => !isCopy(file, files));
}

/**
 * One place in the source may fill several of the page. If each has its own, they are taken to stand in the same order,
 * which only holds within one file.
 */
function placesToChange(
  { from, position, count, isTitle, isAddress }: PlacedChange,
  files: SourceFiles,
): { places: Place[]; changesAlike?: boolean } {
  const places = withoutCopies(placesOf(from, files, isAddress));
  if (places.some(({ isCompared }) => isCompared)) return { places: [] };
  // The site's name stays one name.
  if (places.length === 1 || isTitle) return { places, changesAlike: true };
  const isInOrder = places.length === count && new Set(places.map(({ file }) => file)).size === 1;
  return { places: isInOrder ? places.slice(position, position + 1) : [] };
}

function written(typed: string, { file, quote }: Place): string {
  const text = typed.replace(/\p{Cc}+/gu, " ");
  // The markup may itself stand in a string, which no text may end.
  if (!quote) return text.replace(/[&<>{}"'`\\]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  // The front matter of a Markdown file
  if (quote === "'" && /\.mdx?$/i.test(file)) return text.replaceAll("'", "''");
  return text.replace(quote === "`" ? /[\\`$]/g : new RegExp(`[\\\\${quote}]`, "g"), String.raw`\$&`);
}

/**
 * Returns the new text of each file that changes, or the first change that has no certain place. `alike` is a change that
 * the page also shows where nothing was edited.
 */
export function changeSources(
  files: SourceFiles,
  changes: readonly PlacedChange[],
):
  | { changed: Map<string, string>; alike?: SourceChange | undefined; unplaced?: undefined }
  | { changed?: undefined; alike?: undefined; unplaced: SourceChange } {
  const edits = new Map<string, Place & { text: string }>();
  let alike: SourceChange | undefined;
  for (const change of changes) {
    const { places, changesAlike } = placesToChange(change, files);
    if (places.length === 0) return { unplaced: change };
    if (changesAlike && change.count > changes.filter(({ from }) => from === change.from).length) alike ??= change;
    for (const place of places) {
      const key = `${place.start} ${place.file}`;
      const text = written(change.to, place);
      // What stands once in the source can't read differently in two places of the page.
      if ((edits.get(key)?.text ?? text) !== text) return { unplaced: change };
      edits.set(key, { ...place, text });
    }
  }
  const changed = new Map<string, string>();
  // From the end, so that earlier places stay where they are.
  for (const { file, start, end, text } of [...edits.values()].sort((left, right) => right.start - left.start)) {
    const source = changed.get(file) ?? files.get(file)!;
    changed.set(file, source.slice(0, start) + text + source.slice(end));
  }
  return { changed, alike };
}

const lettersOf = (text: string) => text.normalize().replace(/[^\p{L}\p{N}]+/gu, "");

/** True if the page that was built now has the new texts, in whatever signs the build has set them. */
export function showsChanges(html: string, changes: readonly SourceChange[]): boolean {
  const page = lettersOf(decodeHTML(html.replace(/<[^<>]*>/g, " ")));
  return changes.every(({ to }) => page.includes(lettersOf(to)));
}
