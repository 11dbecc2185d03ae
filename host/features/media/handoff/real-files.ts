import { isAbsolute } from "node:path";
import { pathKey, realPathOf } from "../../../core/path-identity.ts";
import { hostPlatform } from "../../../core/platform.ts";

/** Letter case is ignored on Windows only. */
export const exactPathKey = (path: string): string => pathKey(path, hostPlatform() === "win32" ? "win32" : "linux");

export const isSamePath = (left: string, right: string): boolean => exactPathKey(left) === exactPathKey(right);

/** Returns the real path, and fails if the file or a folder on the way to it is a link. */
export function realPathWithoutLinks(path: string): string {
  const realPath = isAbsolute(path) ? realPathOf(path) : null;
  if (!realPath || !isSamePath(realPath, path)) throw new Error("The file is missing or lies behind a link.");
  return realPath;
}
