import { type Dir, opendirSync } from "node:fs";
import { sep } from "node:path";
import { hostPlatform } from "../../core/platform.ts";
import { assertSafeFilePathSpelling, canonicalSecurityPath } from "./canonical-path.ts";
import { isDirectory } from "./is-directory.ts";

/**
 * Yields once for every entry of a tree, depth first and through links: the canonical target for a link, else null.
 * Only a link can lead out of the tree, so no other entry needs resolving, which keeps large trees affordable.
 */
export function* walkForLinks(canonicalRoot: string): Generator<string | null> {
  const platform = hostPlatform();
  const visited = new Set([canonicalRoot]);
  const open: Dir[] = [opendirSync(canonicalRoot)];
  try {
    for (let folder = open.at(-1); folder; folder = open.at(-1)) {
      const entry = folder.readSync();
      if (!entry) {
        open.pop()!.closeSync();
        continue;
      }
      const name = platform === "win32" ? entry.name.toLowerCase() : entry.name;
      const path = folder.path.endsWith(sep) ? folder.path + name : folder.path + sep + name;
      assertSafeFilePathSpelling(path, platform);
      const linkTarget = entry.isSymbolicLink() ? canonicalSecurityPath(path) : null;
      yield linkTarget;

      const canonicalPath = linkTarget ?? path;
      if (!(linkTarget ? isDirectory(linkTarget) : entry.isDirectory()) || visited.has(canonicalPath)) continue;
      visited.add(canonicalPath);
      open.push(opendirSync(canonicalPath));
    }
  } finally {
    for (const folder of open) folder.closeSync();
  }
}
