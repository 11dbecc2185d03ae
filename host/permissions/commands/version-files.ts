// Under a version manager, `node` is whichever program the nearest version file names, and that can be the project's own.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { statsOf } from "../../core/path-identity.ts";

const versionFiles = [".tool-versions", ".node-version", ".nvmrc"];
const largestBytes = 16 * 1024;

/** asdf takes "path:folder"; others append the version to the folder of their installations. */
const folderInPlaceOfVersion = /\bpath:|\.\./;

/** True if a version file in this folder names something else than a version, or is too odd to be read. */
export function choosesOwnNode(folder: string): boolean {
  return versionFiles.some((name) => {
    const path = join(folder, name);
    const stats = statsOf(path);
    if (!stats) return false;
    return !stats.isFile() || stats.size > largestBytes || folderInPlaceOfVersion.test(readFileSync(path, "utf8"));
  });
}
