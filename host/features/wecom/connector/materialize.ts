// The client hands long texts and downloads over as files. These turn the paths in its answers into safe data.
import { mkdir, readFile, realpath, stat, writeFile } from "node:fs/promises";
import { basename, join, resolve } from "node:path";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { isInside } from "../../../core/path-identity.ts";
import { ensure } from "../errors.ts";
import { digestOf, type Json, membersOf, parseJson } from "../json.ts";

/**
 * 104,857,600 bytes for any file; text that is returned inline has the lower limit of 1,048,576.
 */
export const FILE_LIMIT = 100 * 1024 * 1024;
export const TEXT_FILE = /\.(?:txt|md|json|xml|csv)$/i;
/** A long mail comes as one. */
const HTML_FILE = /\.html?$/i;
const TEXT_LIMIT = 1024 * 1024;

/** Rebuilds each record that has a "file_path" from its other members and the path. */
export async function replaceFilePaths(
  value: unknown,
  replace: (path: string, others: Json) => Promise<Json>,
): Promise<unknown> {
  if (Array.isArray(value)) {
    const items: unknown[] = [];
    // One after the other, so a large answer doesn't open all its files at once.
    for (const item of value) items.push(await replaceFilePaths(item, replace));
    return items;
  }
  if (!isRecord(value)) return value;
  const { file_path: path, ...others } = value;
  const members: [string, unknown][] = [];
  // Inner members are done first, so `replace` receives others whose own paths are already
  // replaced.
  for (const [key, member] of Object.entries(others)) members.push([key, await replaceFilePaths(member, replace)]);
  if (!("file_path" in value)) return Object.fromEntries(members);
  ensure(isText(path), "WECOM_UNSAFE_RESULT");
  return replace(path, Object.fromEntries(members));
}

/** A text file becomes its text. Any other file needs the private cache, into which it is copied. */
export const materialize = (value: unknown, staging: string, cacheRoot?: string): Promise<unknown> =>
  replaceFilePaths(value, async (given, others) => {
    // Links are resolved before the folder check, so a link inside staging that points elsewhere
    // is refused. A missing file becomes null and is refused the same way.
    const path = await realpath(resolve(staging, given)).catch(() => null);
    ensure(path && isInside(path, staging), "WECOM_UNSAFE_RESULT");
    const file = await stat(path);
    ensure(file.isFile() && file.size <= FILE_LIMIT, "WECOM_UNSAFE_RESULT");
    // The ending is tested on the resolved path, not on the name that the client gave.
    if (TEXT_FILE.test(path) || HTML_FILE.test(path)) return { ...others, fileContent: await readBoundedText(path) };
    ensure(cacheRoot, "WECOM_UNSAFE_RESULT");
    const bytes = await readFile(path);
    const [sha256, filename] = [digestOf(bytes), basename(path)];
    // The digest in the name keeps different files of the same name apart, while the same file
    // downloaded twice lands on one path.
    const copy = join(cacheRoot, `${sha256}-${filename}`);
    await mkdir(cacheRoot, { recursive: true, mode: 0o700 });
    await writeFile(copy, bytes, { mode: 0o600 });
    return { ...others, download: { path: copy, filename, sizeBytes: bytes.length, sha256 } };
  });

async function readBoundedText(path: string): Promise<string> {
  ensure((await stat(path)).size <= TEXT_LIMIT, "WECOM_INCOMPLETE_CONTENT");
  return readFile(path, "utf8");
}

/**
 * Looks in three places, the inner content first. That one may be JSON text within text: "\"Hi\""
 * gives Hi, but {"a":1} decodes to no text and stays as it was.
 */
export function textContent(page: unknown): string {
  const { content_file_inner: inner, content, fileContent } = membersOf(page);
  const text = inner ?? content ?? fileContent;
  ensure(isText(text), "WECOM_INCOMPLETE_CONTENT");
  const decoded = isText(inner) && parseJson(inner);
  return isText(decoded) ? decoded : text;
}

/**
 * A table may come as JSON text or already decoded. Each must have an array of rows, or the whole
 * answer is refused; the other members are kept.
 */
export function decodeSmartsheetRows(data: unknown): Json {
  const { values } = membersOf(data);
  ensure(Array.isArray(values), "WECOM_INVALID_RESPONSE");
  const tables = values.map((table) => (isText(table) ? parseJson(table) : table));
  ensure(
    tables.every((table) => Array.isArray(membersOf(table).rows)),
    "WECOM_INVALID_RESPONSE",
  );
  return { ...membersOf(data), values: tables };
}
