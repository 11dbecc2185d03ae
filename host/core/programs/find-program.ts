import { accessSync } from "node:fs";
import { pathRulesOf } from "../path-identity.ts";
import { hostPlatform, type Platform } from "../platform.ts";

export interface ProgramSearch {
  platform?: Platform;
  env?: NodeJS.ProcessEnv | undefined;
  exists?(path: string): boolean;
}

/** Every program of this name in the absolute folders of the search path, in their order. */
export function programsOnPath(name: string, search: ProgramSearch = {}): string[] {
  const { platform = hostPlatform(), env = process.env, exists = isPresent } = search;
  const endings = platform === "win32" && !/\.(exe|com|cmd|bat)$/i.test(name) ? [".exe", ".cmd"] : [""];
  return absoluteFolders(env.PATH ?? env.Path ?? process.env.PATH, platform)
    .flatMap((folder) => endings.map((ending) => pathRulesOf(platform).join(folder, name + ending)))
    .filter((path) => exists(path));
}

function absoluteFolders(searchPath = "", platform: Platform): string[] {
  const { delimiter, isAbsolute } = pathRulesOf(platform);
  // An entry may stand in quotes.
  const folders = searchPath.split(delimiter).map((folder) => folder.replace(/^"(.*)"$/, "$1"));
  return [...new Set(folders)].filter((folder) => isAbsolute(folder));
}

/** A relative folder leads into the one where a program runs, and a project could keep its own "git" there. */
export function withAbsoluteSearchPath(env = process.env, platform = hostPlatform()): NodeJS.ProcessEnv {
  // A copy of Windows' environment spells it "Path".
  const name = env.PATH === undefined ? "Path" : "PATH";
  const searchPath = env[name];
  if (searchPath === undefined) return env;
  return { ...env, [name]: absoluteFolders(searchPath, platform).join(pathRulesOf(platform).delimiter) };
}

const carriedPrograms = new Map<string, string>();

/** Makes a name stand for a program that the application carries, if that is there. Stored commands keep the name. */
export function carryProgram(name: string, path: string | undefined): void {
  if (path && isPresent(path)) carriedPrograms.set(name, path);
  else carriedPrograms.delete(name);
}

export const carriedProgram = (name: string): string | undefined => carriedPrograms.get(name);

/**
 * What to start for a program's name. Windows looks for a bare name in the working folder first, where a project could
 * keep its own "git.exe"; so there it becomes a path from the search path, or fails as a missing program does.
 */
export function installedProgram(executable: string, search: ProgramSearch = {}): string {
  const { platform = hostPlatform() } = search;
  const carried = carriedPrograms.get(executable);
  if (carried) return carried;
  if (platform !== "win32" || /[\\/]/.test(executable)) return executable;
  const [path] = programsOnPath(executable, search);
  if (!path) throw Object.assign(new Error(`spawn ${executable} ENOENT`), { code: "ENOENT" });
  return path;
}

/** The path of a program that is part of Windows. */
export const windowsSystemProgram = (name: string, env = process.env): string =>
  pathRulesOf("win32").join(env.SystemRoot || "C:\\Windows", "System32", name);

/** Unlike `existsSync` it doesn't follow the entry, which fails for Windows' aliases of store applications. */
function isPresent(path: string): boolean {
  try {
    accessSync(path);
    return true;
  } catch {
    return false;
  }
}
