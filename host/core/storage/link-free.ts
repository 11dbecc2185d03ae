import { lstatSync, opendirSync } from "node:fs";
import { join } from "node:path";

/** The look holds the host, so a larger tree counts as one with links. */
const mostEntries = 50_000;

/** Both are tested against paths below the root, written with "/". */
interface Exceptions {
  /** Entries that may be links. */
  ignored?: RegExp;
  /** Folders that must be real ones, but whose entries don't matter. */
  unopened: RegExp;
}

/** True if neither the folder nor anything in it is a link, or if it is missing. Throws when it can't be read. */
export function isFreeOfLinks(root: string, { ignored, unopened }: Exceptions): boolean {
  const found = lstatSync(root, { throwIfNoEntry: false });
  if (!found?.isDirectory()) return !found?.isSymbolicLink();
  const folders = [""];
  let entries = 0;
  for (const folder of folders) {
    using listing = opendirSync(join(root, folder));
    for (let entry = listing.readSync(); entry; entry = listing.readSync()) {
      const path = folder ? `${folder}/${entry.name}` : entry.name;
      if (ignored?.test(path)) continue;
      if (entry.isSymbolicLink() || ++entries > mostEntries) return false;
      if (entry.isDirectory() && !unopened.test(path)) folders.push(path);
    }
  }
  return true;
}
