import { lstat } from "node:fs/promises";
import { lookup } from "mime-types";
import { pathRulesOf } from "../../core/path-identity.ts";
import { BLOCKED_DEFAULT_OPEN_EXTENSIONS } from "../file-types.ts";

export interface InspectedTarget {
  path: string;
  exists: boolean;
  isDirectory: boolean;
  size: number;
  /** In lower case, with its dot. */
  extension: string;
  /** Opening it with the system's default would run it. */
  isProgram: boolean;
}

export interface TargetRules {
  platform: NodeJS.Platform;
  /** Returns the file of a video artifact's id, and any other target unchanged. */
  resolveTarget(target: string): string | Promise<string>;
}

/** Targets come from a model, so nothing about them is trusted. */
export async function inspectPath(target: unknown, rules: TargetRules): Promise<InspectedTarget> {
  const { platform } = rules;
  const resolved = validateTarget(await rules.resolveTarget(validateTarget(target)));
  if (!isLocalAbsolutePath(resolved, platform)) throw new Error("Artifact target must be an absolute local path");

  // "link/" and "link/." would make `lstat` follow the link, and hide a bundle's extension.
  const path = pathRulesOf(platform).resolve(resolved);
  const extension = extensionOf(path, platform);
  const status = await lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== "ENOENT" && error.code !== "ENOTDIR") throw error;
  });
  if (!status) return { path, exists: false, isDirectory: false, size: 0, extension, isProgram: false };
  if (!status.isFile() && !status.isDirectory()) throw new Error("Artifact target must be a file or directory");

  // macOS runs an executable file of no known type in the terminal, whatever it is called.
  const isBareExecutable = status.isFile() && (status.mode & 0o111) !== 0 && !isDocumentType(extension);
  const isProgram = BLOCKED_DEFAULT_OPEN_EXTENSIONS.has(extension) || isBareExecutable;
  return { path, exists: true, isDirectory: status.isDirectory(), size: status.size, extension, isProgram };
}

function validateTarget(target: unknown): string {
  if (typeof target !== "string") throw new Error("Artifact target must be a string");
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
  if (/[\x00-\x1f\x7f]/.test(target)) throw new Error("Artifact target contains control characters");
  if (/^(?:file|https?):/i.test(target)) throw new Error("Artifact target must not be a URL");
  return target;
}

/** On Windows that is a path on a drive: no network share, which would be sent the login, and no alternate stream. */
export function isLocalAbsolutePath(path: string, platform: NodeJS.Platform): boolean {
  return platform === "win32" ? /^[a-z]:[\\/][^:]*$/i.test(path) : path.startsWith("/");
}

export function extensionOf(path: string, platform: NodeJS.Platform): string {
  // Windows opens "setup.exe. " as "setup.exe", and ".bat" is a batch file like any other.
  const name = pathRulesOf(platform)
    .basename(path)
    .replace(/[. ]+$/, "");
  return /\.[^.]+$/.exec(name)?.[0].toLowerCase() ?? "";
}

function isDocumentType(extension: string): boolean {
  const type = lookup(extension);
  return type !== false && type !== "application/octet-stream";
}
