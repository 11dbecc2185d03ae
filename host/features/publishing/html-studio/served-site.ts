// The pictures, styles and scripts of the previewed page. The page is foreign code: it may show these files, but must not
// be able to read them.
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { extname, relative } from "node:path";
import { LOCAL_VIDEO_PREVIEW_SCHEME } from "../../../../shared/system/schemes.ts";
import { respondWithFile } from "../../../core/http/file-response.ts";
import { webTypes } from "../../../core/http/web-types.ts";
import { isSecretPath } from "../../../core/storage/secret-files.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { Site } from "../site/page-site.ts";

export const servedPrefix = `${LOCAL_VIDEO_PREVIEW_SCHEME}://html-studio/` as const;

/** The site of the page that was read last. */
export interface ServedSite {
  baseAddress: string;
  /** Null until it is known. */
  site: Site | null;
}

const mostStyleBytes = 16 * 1024 * 1024;
const mostBytes = 512 * 1024 * 1024;

export const newAddress = (): string => `${servedPrefix}${randomUUID()}/`;

export function serveHtmlStudioFile(host: CorvantaBackendHost, request: Request): Response | Promise<Response> {
  const { baseAddress = "", site } = host.htmlStudioSite ?? {};
  if (!site || !request.url.startsWith(baseAddress)) return notFound();
  // The panel asks for the folder itself to learn the address under which the browser reaches it.
  if (request.url === baseAddress) return new Response("", { headers: { "access-control-allow-origin": "*" } });

  const path = decodedPath(request.url.slice(baseAddress.length));
  const file = site.files.get(path);
  const type = webTypeOf(path);
  if (!file || !type) return notFound();
  const { realPath, size } = host.findProjectFile(site.folder, file, mostBytes);
  // A link called "app.js" may lead to ".env".
  if (!realPath || webTypeOf(relative(site.folder, realPath)) !== type) return notFound();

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
  if (isSecretPath(path) || path.split(/[\\/]/).includes(".git")) return undefined;
  // A browser that saves a page appends this to its scripts.
  return webTypes[extname(path.replace(/\.(?:download|下载)$/i, "")).toLowerCase()];
}

const notFound = () => new Response("", { status: 404 });
