import { join } from "node:path";
import { realPathOf } from "../../../core/path-identity.ts";
import { folderEntries } from "../../security/folder-entries.ts";
import { isDirectory } from "../../security/is-directory.ts";

/** So many entries are read in some 30 ms, which hold the host. To open a folder takes as long as to read some more. */
export const mostEntries = 10_000;
const entriesPerFolder = 10;

/** Installed packages hold no links of the project: the registry refuses them. */
const passedOver = new Set(["node_modules", ".git"]);

export interface LinksBelow {
  links: string[];
  isAll: boolean;
}

/** The links in a tree and in what they lead to, those near its top first. */
export function linksBelow(root: string, most = mostEntries): LinksBelow {
  const links: string[] = [];
  const folders = new Set([root]);
  let entriesLeft = most;
  for (const folder of folders) {
    if (entriesLeft < 0) return { links, isAll: false };
    entriesLeft -= entriesPerFolder;
    for (const entry of folderEntries(folder)) {
      entriesLeft -= 1;
      const path = join(folder, entry.name);
      if (entry.isSymbolicLink()) {
        links.push(path);
        if (isDirectory(path)) folders.add(realPathOf(path) ?? path);
      } else if (entry.isDirectory() && !passedOver.has(entry.name)) folders.add(path);
    }
  }
  return { links, isAll: true };
}
