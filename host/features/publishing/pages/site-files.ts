// Wrangler uploads nearly all that lies in a folder, and follows links. This keeps what isn't the site on the machine.
import { constants } from "node:fs";
import { copyFile, mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import { canonicalPath } from "../../../core/path-identity.ts";
import { isSecretPath, secretIn } from "../../../core/storage/secret-files.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { ownFolders, skippedByWrangler } from "../site/own-folders.ts";
import type { Site } from "../site/page-site.ts";
import { linkFile } from "./folder-entries.ts";

/** Returns the real path of a regular file that lies in the folder and that no file rule guards. */
export type FindSiteFile = (folder: string, path: string) => string | undefined;

/** What an address without a path shows. */
const START = "index.html";

/** Without a real path, a file stays on this machine. */
export function checkFiles({ folder, files }: Site, findFile: FindSiteFile) {
  const root = canonicalPath(folder);
  // A link called "logo.png" may lead to ".env".
  function isPrivate(realPath: string): boolean {
    const path = relative(root, realPath);
    return isSecretPath(path) || path.split(sep).some((name) => name === ".git" || ownFolders.has(name));
  }
  return mapInSlices(files, async ([path, file]) => {
    const staysHere = isSecretPath(path) || path.split("/").some((name) => skippedByWrangler.has(name));
    const found = staysHere ? undefined : findFile(folder, file);
    const realPath = found && !isPrivate(found) ? found : undefined;
    const secret = realPath ? await secretIn(realPath) : null;
    return { path, realPath: secret === "private-key" ? undefined : realPath, secret };
  });
}

/** Makes `copy` one of the site, without what may be secret. `doubtful` are the files in it that may hold a key. */
export async function copySite(
  site: Site,
  findFile: FindSiteFile,
  copy: string,
): Promise<{ withheld: string[]; doubtful: string[] }> {
  const { files, page, isWholeFolder } = site;
  const checked = await checkFiles(site, findFile);
  const withheld = checked.filter(({ realPath }) => !realPath).map(({ path }) => path);
  const doubtful = checked.filter(({ secret }) => secret === "access-key").map(({ path }) => path);
  if (withheld.includes(page)) {
    throw new Error(
      `This file is protected, holds a private key, or is a link that leads out of its folder: ${files.get(page)}`,
    );
  }
  // On the same disk a link takes no room. The copy of a page's files stays, and must not change with them.
  const placeFile = isWholeFolder
    ? linkFile
    : (from: string, to: string) => copyFile(from, to, constants.COPYFILE_FICLONE);
  const placeOf = (path: string) => join(copy, path);
  await rm(copy, { recursive: true, force: true });
  for (const { path, realPath } of checked) {
    if (!realPath) continue;
    await mkdir(dirname(placeOf(path)), { recursive: true });
    await placeFile(realPath, placeOf(path));
  }
  if (!files.has(START) && page.includes("/"))
    await writeFile(placeOf(START), `<!doctype html><meta http-equiv="refresh" content="0; url=${addressPath(page)}">`);
  else if (!files.has(START)) await rename(placeOf(page), placeOf(START));
  return { withheld, doubtful };
}

const addressPath = (path: string) => path.split("/").map(encodeURIComponent).join("/");

/** The page's own address, if the site has another first page. */
export const pageAddress = ({ files, page }: Site, siteAddress: string): string =>
  files.has(START) && page !== START ? `${siteAddress}/${addressPath(page)}` : siteAddress;
