import type { Platform } from "../../../core/platform.ts";

/** The name by which programs are compared. Both systems find a program whatever the letter case of its name. */
export function executableName(token: string, platform: Platform): string {
  return comparablePath(token, platform).split("/").at(-1)!.toLowerCase();
}

/**
 * Whether the first token of a rule names the program. A rule that restricts is read widely: "python" and "pip" then
 * stand for all their versions.
 */
export function executableMatches(rule: string, executable: string, platform: Platform, restrictive = false): boolean {
  if (isProgramPath(rule, platform)) return comparablePath(rule, platform) === comparablePath(executable, platform);
  const ruleName = executableName(rule, platform);
  const name = executableName(executable, platform);
  if (ruleName === name) return true;
  if (!restrictive) return false;
  if (ruleName === "python" && name === "py") return platform === "win32";
  return ruleName === /^(python|pip)[23](?:\.\d+)*$/.exec(name)?.[1];
}

export function isProgramPath(token: string, platform: Platform): boolean {
  return comparablePath(token, platform).includes("/");
}

const programFolders = {
  darwin: /^\/(?:s?bin|usr\/s?bin|usr\/local\/bin|opt\/homebrew\/bin)\/[^/]+$/,
  win32: /^[a-z]:\/(?:windows\/system32|program files(?: \(x86\))?)\/(?!(?:.*\/)?\.\.\/)/,
};

/** True for a bare name and for a path into the system's program folders; any other file can call itself "git". */
export function isInstalledProgram(token: string, platform: Platform): boolean {
  return !isProgramPath(token, platform) || programFolders[platform].test(comparablePath(token, platform));
}

function comparablePath(token: string, platform: Platform): string {
  const path = token.replace(/^(["'])(.*)\1$/s, "$2");
  if (platform !== "win32") return path;
  return path
    .replaceAll("\\", "/")
    .replace(/\.(?:exe|cmd)$/i, "")
    .toLowerCase();
}
