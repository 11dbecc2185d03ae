import { join, relative, sep } from "node:path";

/** Where the build of a web project puts what it makes. */
export const buildFolders = ["dist", "build", "out"];

/** From a folder outwards to the workspace's root. */
export function foldersAround(folder: string, root: string): string[] {
  const names = relative(root, folder).split(sep);
  return [...names.map((_, index) => join(root, ...names.slice(0, names.length - index))), root];
}
