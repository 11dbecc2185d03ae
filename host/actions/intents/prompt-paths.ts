// The paths that a prompt names: mentioned with "@", or written out.
import { statSync } from "node:fs";
import { isAbsolute, join, win32 } from "node:path";
import { isAbsoluteWindowsPath, pathRulesFor } from "../local/path-rules.ts";

export const MENTION = /@("[^"]*"|'[^']*'|[^\s,，。；;]+)/g;
const DRIVE_PREFIX = /[a-z]:\\/gi;

export function pathExistsAndIsDirectory(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    // Most texts that are tried here are no path at all.
    return false;
  }
}

/** The normal form: no "..", no doubled separators, and none at the end but a root's. */
export function normalizeDirectoryPath(directory: string): string {
  const paths = pathRulesFor(directory.trim());
  const normal = paths.normalize(directory.trim());
  return normal === paths.parse(normal).root ? normal : normal.replace(/[\\/]$/, "");
}

/** Takes off the words and marks that follow a path in a sentence. */
export function cleanWindowsPathTokenSafe(token: string): string {
  return token
    .trim()
    .replace(/\s(并|然后|同时|再|且|以及|返回结果|不要?写入|不要?保存).*/s, "")
    .replace(/[，。；;:："'`()]+$/, "")
    .replace(/(目录[下中]的文件|文件夹下|文件夹中的文件|文件)$/, "")
    .trim()
    .replace(/\\+$/, "\\");
}

export function extractMentionPathsSafe(prompt: string, workspacePath: string | null): string[] {
  return [...prompt.matchAll(MENTION)].flatMap(([, mention = ""]) => {
    const unquoted = mention.trim().replace(/^@?["']?|["']$/g, "");
    const path = cleanWindowsPathTokenSafe(unquoted.replace(/(目录[下中]的文件|文件夹中的文件)([:：].*)?$|文件$/, ""));
    if (!path) return [];
    const isComplete = !workspacePath || isAbsolute(path) || isAbsoluteWindowsPath(path);
    return isComplete ? path : join(workspacePath, ...path.split(/[\\/]+/));
  });
}

/** The Windows path, blanks and all, that ends with the file name and leads into an existing folder. */
export function extractExplicitWindowsOutputPath(
  prompt: string,
  filename: string | null,
  isDirectory = pathExistsAndIsDirectory,
): { path: string; start: number } | null {
  const nameStart = filename ? prompt.toLowerCase().lastIndexOf(filename.toLowerCase()) : -1;
  if (!filename || nameStart === -1) return null;
  const start = [...prompt.slice(0, nameStart).matchAll(DRIVE_PREFIX)].at(-1)?.index;
  if (start === undefined) return null;
  const path = prompt.slice(start, nameStart + filename.length);
  return isDirectory(win32.dirname(path)) ? { path, start } : null;
}

/** Nothing tells where a path with blanks ends, so the disk is asked for the longest one that exists. */
export function extractExistingWindowsDirectory(
  prompt: string,
  end = prompt.length,
  isDirectory = pathExistsAndIsDirectory,
): string | null {
  const text = prompt.slice(0, end);
  for (const { 0: drive, index } of text.matchAll(DRIVE_PREFIX)) {
    const [longest = ""] = text.slice(index).split(/[\r\n]/, 1);
    for (let length = longest.length; length >= drive.length; length--) {
      const candidate = longest.slice(0, length).trim();
      if (isDirectory(candidate)) return normalizeDirectoryPath(candidate);
    }
  }
  return null;
}
