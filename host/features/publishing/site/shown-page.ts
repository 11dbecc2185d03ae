// Which file a page is shown as. Opening, editing, publishing and checking it all ask here.
import { existsSync } from "node:fs";
import { basename, dirname, join, parse, relative } from "node:path";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { foldersAround } from "../../../agent/html-delivery/folders-around.ts";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { enumerateRepairProjectSourceFiles } from "../../website-cloner/project/project-listing.ts";
import { projectOfPage } from "../html-studio/built-project.ts";
import {
  buildCommandOf,
  isViteProject,
  looksLikeNextStaticExportProject,
  outputDirectoryOf,
} from "../pages/node-project.ts";
import { latestVersionOf } from "./edited-copy.ts";

/** What a project has built of the page since it was changed, and what the user has made of that in HTML Studio. */
export const shownPageOf = (host: CorvantaBackendHost, pagePath: string): string =>
  latestVersionOf(builtPageOf(host, pagePath) ?? pagePath);

/** Null if the user has not edited the page, or somebody has changed it since. */
export function editedCopyInPlaceOf(_: CorvantaBackendHost, pagePath: string): string | null {
  const latest = latestVersionOf(pagePath);
  return latest === pagePath ? null : latest;
}

function builtPageOf(host: CorvantaBackendHost, page: string): string | undefined {
  const folders = foldersAround(dirname(page), parse(page).root);
  const project = folders.find((folder) => existsSync(join(folder, "package.json")));
  if (!project) return undefined;
  const inProject = relative(project, page).replace(/^public[\\/]/, "");
  const built = join(outputDirectoryOf(project), inProject);
  const builtAt = changedAt(built);
  const isOutdated =
    builtAt <= changedAt(page) || (unbuiltProjectOf(host, page) && hasChangedSince(project, builtAt + togetherMs));
  return isOutdated ? undefined : built;
}

const changedAt = (path: string) => statsOf(path)?.mtimeMs ?? 0;

/** A build can write among the sources too, and a checkout writes both at once. */
const togetherMs = 10_000;
/** Not what tools keep in hidden folders, nor what "public" holds in thousands of pictures. */
const folderOrProgram = /^(?!\.|public\/).*(?:\/|\.(?:[cm]?[jt]sx?|vue|svelte|s?css|json))$/i;

function hasChangedSince(project: string, time: number): boolean {
  const { files } = enumerateRepairProjectSourceFiles(project, (path) => folderOrProgram.test(path));
  return files.some((file) => changedAt(join(project, file)) > time);
}

/**
 * The project that has to build a page before there is anything to see. Vite begins at a page whose scripts no browser
 * reads, and Next writes it only then.
 */
export function unbuiltProjectOf(_: CorvantaBackendHost, pagePath: string): HtmlStudioProject | null {
  if (basename(pagePath) !== "index.html") return null;
  const path = dirname(pagePath);
  const isSource = existsSync(pagePath) ? isViteProject(path) : looksLikeNextStaticExportProject(path);
  const buildCommand = isSource ? buildCommandOf(path) : null;
  return buildCommand ? { path, buildCommand, canRebuild: false } : null;
}

/** The folder with all that a project has built, if the page lies in one. */
export function builtSiteOf(_: CorvantaBackendHost, pagePath: string): string | null {
  const project = projectOfPage(pagePath);
  if (!project) return null;
  const folders = foldersAround(dirname(pagePath), project.path).filter((folder) => !isInside(project.path, folder));
  return folders.findLast((folder) => existsSync(join(folder, "index.html"))) ?? dirname(pagePath);
}
