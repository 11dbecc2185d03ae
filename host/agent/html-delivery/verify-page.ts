// A turn must not claim a finished web page whose stylesheets, scripts, images or fonts are missing.
import { realpath } from "node:fs/promises";
import { resolve } from "node:path";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { HtmlDeliveryReport } from "./report.ts";

export const MAX_VERIFIED_PAGES = 64;

/** For each page. */
const budget = { mostFiles: 256, mostSourceBytes: 8 * 1024 * 1024 };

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
  // Its source may name what only the build supplies.
  const entry = host.shownPageOf(resolve(root, entryPath));
  const verification = new Verification(host, entry, { root, builtSite: host.builtSiteOf(entry), ...budget });
  try {
    if ((await realpath(root)) === root) await verification.html();
    else verification.unresolved(root, "workspace path is not canonical");
  } catch {
    verification.unresolved(entry, "unreadable workspace or source");
  }
  return verification.report();
}
