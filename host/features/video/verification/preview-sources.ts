import { lstat, readdir, readFile } from "node:fs/promises";
import { join } from "node:path";

const MAX_PREVIEW_SOURCE_FILES = 64;
const MAX_PREVIEW_FILE_BYTES = 16 * 1024 * 1024;
const MAX_PREVIEW_TEXT_BYTES = 32 * 1024 * 1024;
const MAX_PREVIEW_DIRECTORY_DEPTH = 6;

/** The preview itself is unfit, as opposed to a file that can't be read. */
export class PreviewSourceError extends Error {}

/** Returns a function that reads the preview's texts, and counts them all against one limit. */
export function previewTextReader(root: string): (file: string) => Promise<string> {
  let total = 0;
  return async function readPreviewText(file) {
    const stats = await lstat(join(root, file));
    if (!stats.isFile()) throw new PreviewSourceError("Preview source is not a regular file");
    if (stats.size > MAX_PREVIEW_FILE_BYTES) throw new PreviewSourceError("Preview source file size limit exceeded");
    total += stats.size;
    if (total > MAX_PREVIEW_TEXT_BYTES) throw new PreviewSourceError("Preview source total text limit exceeded");
    return readFile(join(root, file), "utf8");
  };
}

/** Each text is a file's path, a line feed and its content. */
export async function previewSources(root: string): Promise<string[]> {
  const files = await sourceFiles(root);
  if (!files.includes("index.html")) throw new Error("Preview index.html is missing");
  const read = previewTextReader(root);
  const texts: string[] = [];
  for (const file of files) texts.push(`${file}\n${await read(file)}`);
  return texts;
}

async function sourceFiles(root: string, prefix = "", depth = 0, files: string[] = []): Promise<string[]> {
  for (const entry of await readdir(join(root, prefix), { withFileTypes: true })) {
    if (entry.isDirectory()) {
      if (depth >= MAX_PREVIEW_DIRECTORY_DEPTH)
        throw new PreviewSourceError("Preview source directory depth limit exceeded");
      await sourceFiles(root, `${prefix}${entry.name}/`, depth + 1, files);
    } else if (entry.isFile() && /\.(html|[cm]?js|css|json)$/i.test(entry.name)) {
      if (files.length >= MAX_PREVIEW_SOURCE_FILES) throw new PreviewSourceError("Preview source file limit exceeded");
      files.push(prefix + entry.name);
    }
  }
  return files;
}
