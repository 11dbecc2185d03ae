// A turn must not claim a finished web page whose stylesheets, scripts, images or fonts are missing.
import { existsSync } from "node:fs";
import { realpath } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { statsOf } from "../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildFolders, foldersAround } from "./folders-around.ts";
import type { HtmlDeliveryReport } from "./report.ts";

export const MAX_VERIFIED_PAGES = 64;

const tooManyPages: Record<Language, string> = {
  "zh-CN": `本轮超过${MAX_VERIFIED_PAGES}个HTML页面，超出逐页核验范围，尚未完整验收。`,
  "en-US": `the other pages of this turn, which wrote more than ${MAX_VERIFIED_PAGES}`,
};

export const isHtmlPath = (path: string): boolean => /\.html?$/i.test(path);

/** Verifies the pages among the paths; `overflow` says that the caller has left some out. */
export async function inspectHtmlDeliveries(
  host: CorvantaBackendHost,
  paths: readonly string[],
  workspacePath: string,
  overflow = false,
): Promise<HtmlDeliveryReport[]> {
  const pages = [...new Set(paths.filter(isHtmlPath))];
  const reports = await Promise.all(
    pages.slice(0, MAX_VERIFIED_PAGES).map((page) => verifyHtmlDelivery(host, page, workspacePath)),
  );
  if (overflow || pages.length > MAX_VERIFIED_PAGES) {
    reports.push({
      entryPath: workspacePath,
      status: "unverified",
      missingLocal: [],
      externalReferences: [],
      unresolvedReferences: [tooManyPages[host.preferences.language]],
    });
  }
  return reports;
}

/** Every problem with the page becomes an entry of its report. */
export async function verifyHtmlDelivery(
  host: CorvantaBackendHost,
  entryPath: string,
  workspacePath: string,
): Promise<HtmlDeliveryReport> {
  // The parsers are loaded with the first page.
  const { Verification } = await import("./verification.ts");
  const root = resolve(workspacePath);
  const source = resolve(root, entryPath);
  const entry = builtPageOf(source, root) ?? source;
  const verification = new Verification(host, root, entry);
  try {
    if ((await realpath(root)) === root) await verification.html();
    else verification.unresolved(root, "workspace path is not canonical");
  } catch {
    verification.unresolved(entry, "unreadable workspace or source");
  }
  return verification.report();
}

/** What a project's build has made of a page since it was written. Its source may name what only the build supplies. */
function builtPageOf(page: string, root: string): string | undefined {
  const project = foldersAround(dirname(page), root).find((folder) => existsSync(join(folder, "package.json")));
  if (!project) return undefined;
  const writtenAt = statsOf(page)?.mtimeMs ?? Number.POSITIVE_INFINITY;
  const inProject = relative(project, page).replace(/^public[\\/]/, "");
  return buildFolders
    .map((output) => join(project, output, inProject))
    .find((path) => (statsOf(path)?.mtimeMs ?? 0) > writtenAt);
}
