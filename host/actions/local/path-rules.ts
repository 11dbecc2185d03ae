import { posix, win32 } from "node:path";
import { hostPlatform } from "../../core/platform.ts";

export const isAbsoluteWindowsPath = (path: string): boolean => /^([a-z]:[\\/]|\\\\)/i.test(path);

/** Windows rules for a Windows path wherever it is read, else the platform's own. */
export function pathRulesFor(path: string, platform: string = hostPlatform()): typeof posix {
  return platform === "win32" || isAbsoluteWindowsPath(path) ? win32 : posix;
}
