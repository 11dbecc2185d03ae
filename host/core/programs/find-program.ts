import { existsSync } from "node:fs";
import { delimiter, isAbsolute, join } from "node:path";
import { hostPlatform } from "../platform.ts";

/** Every program of this name on the search path, the one that would be started first. */
export function programsOnPath(name: string, searchPath = process.env.PATH ?? ""): string[] {
  const endings = hostPlatform() === "win32" && !/\.(exe|cmd|bat)$/i.test(name) ? [".exe", ".cmd"] : [""];
  return [...new Set(searchPath.split(delimiter))]
    .filter((folder) => isAbsolute(folder))
    .flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
    .filter((path) => existsSync(path));
}
