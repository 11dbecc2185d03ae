import { join, relative, sep } from "node:path";

/** From a folder outwards to one around it. */
export function foldersAround(folder: string, root: string): string[] {
  const names = relative(root, folder).split(sep);
  return [...names.map((_, index) => join(root, ...names.slice(0, names.length - index))), root];
}
