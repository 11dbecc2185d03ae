// A video's context goes to a model and into the project's files, so it must not tell where the user keeps things.
import { isRecord } from "../rules.ts";

const starts = [
  String.raw`\bfile:\/\/`,
  String.raw`\\\\`,
  String.raw`\b[a-z]:[\\/]`,
  String.raw`(?<![\w./~-])\/(?:Users|home|Volumes|tmp|var|private|opt|mnt)\/`,
];
const pathValue = new RegExp(`(?:${starts.join("|")})[^\\s"'\`<>，。；、）]+`, "gi");

/** True if the value, or any text inside it, names a local path. */
export function mentionsLocalPath(value: unknown): boolean {
  if (typeof value === "string") return value.search(pathValue) >= 0;
  return (Array.isArray(value) || isRecord(value)) && Object.values(value).some(mentionsLocalPath);
}

/** Cuts every local path down to its last segment, which is usually what the sentence is about. */
export function withoutLocalPaths(text: string): string {
  const cut = text.replace(pathValue, (path) => path.split(/[\\/]/).findLast(Boolean) ?? "");
  return cut === text ? text : withoutLocalPaths(cut);
}
