// Which files a page consists of. What HTML Studio shows and what is published is decided here.
import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, parse, relative } from "node:path";
import { sharedFolder } from "../../../../shared/paths.ts";
import { isHtmlArtifactPath } from "../../../../shared/publishing/publish-source.ts";
import { foldersAround } from "../../../agent/html-delivery/folders-around.ts";
import type { NamedByPage } from "../../../agent/html-delivery/verification.ts";
import { canonicalPath, isInside } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { editedCopyOf, isEditedCopy, latestVersionOf, originalOf } from "./edited-copy.ts";
import { filesNamed } from "./named-files.ts";
import { ownFolders, skippedByWrangler } from "./own-folders.ts";

export interface Site {
  /** All of its files lie in it, and others may too. */
  folder: string;
  /** The folder holds nothing else. */
  isWholeFolder: boolean;
  /** By the path in the folder, with "/", the file that is shown there: a page's edited copy takes its place. */
  files: ReadonlyMap<string, string>;
  /** The path of the page that it was asked for. */
  page: string;
}

const program = /\.(?:m?js|json|webmanifest)$/i;
const mostProgramBytes = 16 * 1024 * 1024;
const unlimited = { builtSite: null, mostFiles: Infinity, mostSourceBytes: Infinity };

/** What browsers and servers look for in a site without being told of it. */
const unnamed = [
  "favicon.ico",
  "apple-touch-icon.png",
  "robots.txt",
  "sitemap.xml",
  "404.html",
  "_headers",
  "_redirects",
];

/** With the start page of a folder, also the pages of that folder to which it leads. */
export function siteOfPage(host: CorvantaBackendHost, pagePath: string): Promise<Site> {
  const isStart = /^index\.html?$/i.test(basename(originalOf(pagePath)));
  return siteWith(host, pagePath, isStart ? canonicalPath(dirname(pagePath)) : null);
}

/** What the page shows without being left. */
export const filesOfPage = (host: CorvantaBackendHost, pagePath: string): Promise<Site> =>
  siteWith(host, pagePath, null);

/**
 * The page is shown as it is given: its edited copy and its original have two different sites. What a project has built
 * belongs together, and any other page has what it refers to.
 */
async function siteWith(host: CorvantaBackendHost, pagePath: string, ownFolder: string | null): Promise<Site> {
  // The page itself may be a link that leads elsewhere.
  const shown = join(canonicalPath(dirname(pagePath)), basename(pagePath));
  const place = originalOf(shown);
  const built = host.builtSiteOf(place);
  if (built) return siteAt(built, true, (await filesIn(built)).set(place, shown), place);
  const { folder, files } = await referredFiles(host, { place, shown, ownFolder });
  return siteAt(folder, false, files, place);
}

/** All that lies in a folder, but for what a user has never meant to be seen. */
export async function siteOfFolder(folder: string): Promise<Site> {
  return siteAt(folder, true, await filesIn(folder), join(folder, "index.html"));
}

function siteAt(folder: string, isWholeFolder: boolean, files: ReadonlyMap<string, string>, page: string): Site {
  const pathOf = (path: string) => relative(folder, path).replaceAll("\\", "/");
  return {
    folder,
    isWholeFolder,
    files: new Map([...files].map(([path, file]) => [pathOf(path), file])),
    page: pathOf(page),
  };
}

async function filesIn(folder: string): Promise<Map<string, string>> {
  const paths: string[] = [];
  async function list(inside: string): Promise<void> {
    for (const entry of await readdir(inside, { withFileTypes: true })) {
      const path = join(inside, entry.name);
      if (skippedByWrangler.has(entry.name) || ownFolders.has(entry.name)) continue;
      if (entry.isDirectory()) await list(path);
      else paths.push(path);
    }
  }
  await list(folder);
  const copies = new Set(paths.map(editedCopyOf));
  const isCopy = (path: string) => isEditedCopy(path) && copies.has(path.replace(/-earlier(?:-\d+)?\.html$/, ".html"));
  return new Map(paths.filter((path) => !isCopy(path)).map((path) => [path, latestVersionOf(path)]));
}

/** `folder` is the one from which the pages' addresses count. */
async function referredFiles(
  host: CorvantaBackendHost,
  { place, shown, ownFolder }: { place: string; shown: string; ownFolder: string | null },
): Promise<Pick<Site, "folder" | "files">> {
  // The parsers are loaded with the first page.
  const { Verification } = await import("../../../agent/html-delivery/verification.ts");
  const root = await surroundingsOf(host, place);
  const references = new Verification(host, shown, { root, ...unlimited });

  async function namesIn(path: string, file: string): Promise<NamedByPage[]> {
    if (isHtmlArtifactPath(path)) {
      await references.html(file);
      return references.named.splice(0);
    }
    if (!program.test(path)) return [];
    const { bytes } = await host.readProjectFile(root, file, mostProgramBytes);
    return bytes ? [{ kind: "program", text: bytes.toString(), folders: [dirname(path), dirname(place)] }] : [];
  }
  const files = new Map([[place, shown]]);
  const add = (path: string) => files.has(path) || files.set(path, latestVersionOf(path));
  if (ownFolder)
    unnamed
      .map((name) => join(ownFolder, name))
      .filter(existsSync)
      .forEach(add);
  const belongs = (path: string) => !isHtmlArtifactPath(path) || (ownFolder && isInside(path, ownFolder));
  // This also reaches the files that it adds.
  for (const [path, file] of files) {
    for (const named of await namesIn(path, file)) (await filesNamed(named, root)).filter(belongs).forEach(add);
    references.found
      .splice(0)
      .filter((found) => found !== file)
      .forEach(add);
  }
  const siteFolders = [...references.siteFolders].map((folder) => join(folder, "index.html"));
  return { folder: canonicalPath(sharedFolder([...files.keys(), ...siteFolders])), files };
}

/**
 * References lead no further than the project. A page from elsewhere lies beside other people's files, so it only has
 * those around it if a start page there links to it.
 */
async function surroundingsOf(host: CorvantaBackendHost, page: string): Promise<string> {
  const { activeProject, recentProjects } = host;
  const workspaces = [activeProject, ...recentProjects].flatMap(({ path }) => (path ? canonicalPath(path) : []));
  const workspace = workspaces.find((path) => isInside(page, path) && !isInside(homedir(), path));
  if (workspace) return workspace;
  const { Verification } = await import("../../../agent/html-delivery/verification.ts");
  const above = foldersAround(dirname(dirname(page)), parse(page).root).filter(
    (folder) => !isInside(homedir(), folder),
  );
  for (const folder of above.toReversed()) {
    const start = new Verification(host, join(folder, "index.html"), { root: folder, ...unlimited });
    await start.html();
    for (const named of start.named) if ((await filesNamed(named, folder)).includes(page)) return folder;
  }
  return dirname(page);
}
