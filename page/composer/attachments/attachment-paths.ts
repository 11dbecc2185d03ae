// Paths as they arrive in drops, pastes and the host's records, from either platform.
import { displayNameForPath, distinctNames } from "../../../shared/paths.ts";

const drivePath = /^[a-z]:[\\/]/i;
const uncPath = /^(?:\\\\|\/\/)[^\\/\s]/;

export const isWindowsPath = (path: string): boolean => drivePath.test(path) || uncPath.test(path);

export function normalizeAttachmentPath(path: string): string {
  const trimmed = path.trim();
  if (!isWindowsPath(trimmed)) return trimmed.replace(/\/{2,}/g, "/");
  return (uncPath.test(trimmed) ? "\\" : "") + trimmed.replace(/[\\/]+/g, "\\");
}

/** Two paths with the same key are one attachment; letter case counts except on Windows. */
export function attachmentPathKey(path: string): string {
  const normalized = normalizeAttachmentPath(path);
  return (isWindowsPath(normalized) ? normalized.toLowerCase() : normalized).replace(/(?<=.)[\\/]$/, "");
}

/** One record for each path: a later one takes the place of an earlier one. */
export function uniqueByPath<Record extends { path: string }>(records: readonly Record[]): Record[] {
  return [...new Map(records.map((record) => [attachmentPathKey(record.path), record])).values()];
}

const linesOf = (text: string): string[] =>
  text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== "");

/** The local paths in a "text/uri-list". */
export function pathsFromFileUriText(text: string): string[] {
  return linesOf(text)
    .map(pathOfFileUrl)
    .filter((path) => path !== "");
}

function pathOfFileUrl(line: string): string {
  const url = URL.parse(line);
  if (url?.protocol !== "file:") return "";
  try {
    const path = decodeURIComponent(url.pathname);
    const isRemote = url.host !== "" && url.host.toLowerCase() !== "localhost";
    return normalizeAttachmentPath(isRemote ? `//${url.host}${path}` : path.replace(/^\/(?=[a-z]:\/)/i, ""));
  } catch {
    // A broken escape names no file.
    return "";
  }
}

/** The paths of a text that consists of nothing else, as the Explorer's "Copy as path" writes it. */
export function parsePlainWindowsPaths(text: string): string[] {
  const lines = linesOf(text).map((line) => line.replace(/^"(.*)"$/, "$1"));
  // Two slashes more often open a comment than a network path.
  const arePaths = lines.every((line) => isWindowsPath(line) && !line.startsWith("//"));
  return arePaths ? lines.map(normalizeAttachmentPath) : [];
}

interface NamedFile {
  name: string;
  path: string;
}

/** Namesakes among the attachments beside it are told apart by their folders. */
export function shownAttachmentName({ name, path }: NamedFile, beside: readonly NamedFile[] = []): string {
  // The host stores an upload under its name with a time and random digits, which mean nothing to the user.
  if (/[\\/]quenvara-composer-upload[\\/]/.test(path)) return name.replace(/-\d{13}-[0-9a-f]{6}(?=\.|$)/, "");
  const distinct = distinctNames([path, ...beside.map((other) => other.path)]).get(path)!;
  return distinct === displayNameForPath(path) ? name : distinct;
}
