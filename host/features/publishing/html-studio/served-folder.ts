// The pictures, styles and scripts of the previewed page's site. The page is foreign code: it may show these files, but
// must not be able to read the folder.
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, extname, join, relative } from "node:path";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { LOCAL_VIDEO_PREVIEW_SCHEME } from "../../../../shared/system/schemes.ts";
import { respondWithFile } from "../../../core/http/file-response.ts";
import { webTypes } from "../../../core/http/web-types.ts";
import { canonicalPath, isInside } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

export const servedPrefix = `${LOCAL_VIDEO_PREVIEW_SCHEME}://html-studio/` as const;

export interface ServedFolder {
  baseAddress: string;
  realPath: string;
}

const mostStyleBytes = 16 * 1024 * 1024;
const mostBytes = 512 * 1024 * 1024;

export const serveFolder = (folder: string): ServedFolder => ({
  baseAddress: `${servedPrefix}${randomUUID()}/`,
  realPath: canonicalPath(folder),
});

/** From the page's own folder outwards, short of the user's home. */
export function foldersAround(pagePath: string, mostLevels = 5): string[] {
  const folders = [dirname(pagePath)];
  while (folders.length < mostLevels) folders.push(dirname(folders.at(-1)!));
  return folders.filter((folder, index) => index === 0 || !isInside(homedir(), folder));
}

/**
 * The page's folder, or the highest one around it that has a start page: "about/index.html" uses "../site.css" too. The
 * start page of a project itself is only what its site is built from.
 */
export function siteFolderOf(pagePath: string, project: Pick<HtmlStudioProject, "path"> | null): string {
  const folders = foldersAround(pagePath).filter((folder) => !project || !isInside(project.path, folder));
  return folders.findLast((folder) => existsSync(join(folder, "index.html"))) ?? dirname(pagePath);
}

export function serveHtmlStudioFile(host: CorvantaBackendHost, request: Request): Response | Promise<Response> {
  const folder = host.htmlStudioFolder;
  if (!folder || !request.url.startsWith(folder.baseAddress)) return notFound();
  // The panel asks for the folder itself to learn the address under which the browser reaches it.
  if (request.url === folder.baseAddress) return new Response("", { headers: { "access-control-allow-origin": "*" } });

  const path = decodedPath(request.url.slice(folder.baseAddress.length));
  const type = webTypeOf(path);
  if (!type) return notFound();
  const { realPath, size } = host.findProjectFile(folder.realPath, path, mostBytes);
  // A link called "app.js" may lead to ".env".
  if (!realPath || webTypeOf(relative(folder.realPath, realPath)) !== type) return notFound();

  // Modules and fonts load only with this permission, which also lets a script read the file. The others name an origin
  // that no page has, since a checkout's interception allows the asking page when the header is missing.
  const needsCors = type === "text/javascript" || type.startsWith("font/");
  const headers = {
    "content-type": type,
    "access-control-allow-origin": needsCors ? "*" : "https://nobody.invalid",
    "content-security-policy": "sandbox",
    "x-content-type-options": "nosniff",
  };
  return type === "text/css" && size <= mostStyleBytes
    ? respondWithStyles(realPath, path, headers)
    : respondWithFile(realPath, request, headers);
}

/** An address from the site's root would miss the folder under which the site is served. */
async function respondWithStyles(realPath: string, path: string, headers: Record<string, string>): Promise<Response> {
  const toRoot = "../".repeat(path.split("/").length - 1) || "./";
  const styles = (await readFile(realPath, "utf8")).replace(/((?:url\(|@import)\s*["']?)\/(?![/*])/gi, `$1${toRoot}`);
  return new Response(styles, { headers });
}

function decodedPath(address: string): string {
  try {
    return decodeURIComponent(address.replace(/[?#].*/s, ""));
  } catch {
    // Broken escapes name no file.
    return "";
  }
}

function webTypeOf(path: string): string | undefined {
  if (path.split(/[\\/]/).some((name) => name.startsWith("."))) return undefined;
  // A browser that saves a page appends this to its scripts.
  return webTypes[extname(path.replace(/\.(?:download|下载)$/i, "")).toLowerCase()];
}

const notFound = () => new Response("", { status: 404 });
