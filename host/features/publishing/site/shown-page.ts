// Which file a page is shown as. Opening, editing, publishing and checking it all ask here.
import { existsSync, readFileSync } from "node:fs";
import { dirname, join, parse, relative } from "node:path";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { foldersAround } from "../../../agent/html-delivery/folders-around.ts";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { projectOfPage } from "../html-studio/built-project.ts";
import {
  buildCommandOf,
  isViteProject,
  looksLikeNextStaticExportProject,
  outputDirectoryOf,
} from "../pages/node-project.ts";
import { isEditedCopy, latestVersionOf } from "./edited-copy.ts";

/** What a project has built of the page since it was written, and what the user has made of that in HTML Studio. */
export const shownPageOf = (_: CorvantaBackendHost, pagePath: string): string =>
  latestVersionOf(builtPageOf(pagePath) ?? pagePath);

/** Null if the user has not edited the page, or somebody has changed it since. */
export function editedCopyInPlaceOf(_: CorvantaBackendHost, pagePath: string): string | null {
  const latest = latestVersionOf(pagePath);
  return latest === pagePath ? null : latest;
}

function builtPageOf(page: string): string | undefined {
  const folders = foldersAround(dirname(page), parse(page).root);
  const project = folders.find((folder) => existsSync(join(folder, "package.json")));
  if (!project) return undefined;
  const inProject = relative(project, page).replace(/^public[\\/]/, "");
  const built = join(outputDirectoryOf(project), inProject);
  return (statsOf(built)?.mtimeMs ?? 0) > (statsOf(page)?.mtimeMs ?? 0) ? built : undefined;
}

/** A report that lies beside the start page has none, and needs no build. */
const ownModule = /<script\b(?=[^>]*\btype=["']?module)[^>]*\bsrc=["']?(?!["']|\w+:|\/\/)/i;

/**
 * The project that has to build a page before there is anything to see. Vite begins at a page whose scripts no browser
 * reads, and Next writes its pages only then.
 */
export function unbuiltProjectOf(_: CorvantaBackendHost, pagePath: string): HtmlStudioProject | null {
  const path = dirname(pagePath);
  const isSource = existsSync(pagePath)
    ? isViteProject(path) && ownModule.test(readFileSync(pagePath, "utf8"))
    : looksLikeNextStaticExportProject(path);
  const buildCommand = isSource && !isEditedCopy(pagePath) ? buildCommandOf(path) : null;
  return buildCommand ? { path, buildCommand, canRebuild: false } : null;
}

/** The folder with all that a project has built, if the page lies in one. */
export function builtSiteOf(_: CorvantaBackendHost, pagePath: string): string | null {
  const project = projectOfPage(pagePath);
  if (!project) return null;
  const folders = foldersAround(dirname(pagePath), project.path).filter((folder) => !isInside(project.path, folder));
  return folders.findLast((folder) => existsSync(join(folder, "index.html"))) ?? dirname(pagePath);
}
