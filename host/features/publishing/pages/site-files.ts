// Wrangler uploads nearly all that lies in a folder, and follows links. This keeps what isn't the site on the machine.
import { constants } from "node:fs";
import { copyFile, mkdir, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { isSecretPath, secretIn } from "../../../core/storage/secret-files.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { editedCopyOf, isEditedCopy, latestVersionOf } from "../html-studio/edited-copy.ts";

export const WORKING_FOLDER = ".quenvara-cloudflare-pages";

/** Returns the real path of a regular file that lies in the folder and that no file rule guards. */
export type FindSiteFile = (folder: string, path: string) => string | undefined;

const skippedByWrangler = new Set(["node_modules", ".git", ".DS_Store"]);
/** They hold local paths, the account's address, and earlier copies of pages. */
export const ownFolders = new Set([WORKING_FOLDER, ".html-studio", ".wrangler"]);

/**
 * Hands `publish` the folder itself if all of it belongs to the site, else a temporary copy of what does. A page that was
 * edited goes out as it is now, without its copies beside it. `doubtful` are the files in it that may hold a key.
 */
export async function withSiteFolder<Result>(
  folder: string,
  findFile: FindSiteFile,
  publish: (site: string, withheld: string[], doubtful: string[]) => Promise<Result>,
  onCopy: (copy: string) => void = () => {},
): Promise<Result> {
  const entries = await listEntries(folder, "");
  const copies = new Set(entries.map(({ path }) => editedCopyOf(path)));
  const isCopy = (path: string) => isEditedCopy(path) && copies.has(path.replace(/-earlier(?:-\d+)?\.html$/, ".html"));
  const files = await mapInSlices(
    entries.filter(({ name, path }) => !ownFolders.has(name) && !isCopy(path)),
    async ({ path }) => {
      const realPath = isSecretPath(path) ? undefined : findFile(folder, latestVersionOf(join(folder, path)));
      const secret = realPath ? await secretIn(realPath) : null;
      return { path, realPath: secret === "private-key" ? undefined : realPath, secret };
    },
  );
  const withheld = files.filter(({ realPath }) => !realPath).map(({ path }) => path);
  const doubtful = files.filter(({ secret }) => secret === "access-key").map(({ path }) => path);
  if (withheld.includes("index.html")) {
    throw new Error(
      `This file is protected, holds a private key, or is a link that leads out of its folder: ${join(folder, "index.html")}`,
    );
  }
  if (withheld.length === 0 && files.length === entries.length) return publish(folder, withheld, doubtful);

  const copy = await mkdtemp(join(tmpdir(), "corvanta-site-"));
  onCopy(copy);
  try {
    for (const { path, realPath } of files) {
      if (!realPath) continue;
      await mkdir(dirname(join(copy, path)), { recursive: true });
      await copyFile(realPath, join(copy, path), constants.COPYFILE_FICLONE);
    }
    return await publish(copy, withheld, doubtful);
  } finally {
    await rm(copy, { recursive: true, force: true });
  }
}

/** Files and links, and our own folders as one entry each. */
async function listEntries(root: string, folder: string): Promise<{ name: string; path: string }[]> {
  const found = [];
  for (const entry of await readdir(join(root, folder), { withFileTypes: true })) {
    const { name } = entry;
    const path = join(folder, name);
    if (skippedByWrangler.has(name)) continue;
    found.push(entry.isDirectory() && !ownFolders.has(name) ? await listEntries(root, path) : { name, path });
  }
  return found.flat();
}
