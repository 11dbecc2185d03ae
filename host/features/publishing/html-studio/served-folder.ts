// The pictures, styles and scripts beside the previewed page. The page is foreign code: it may show these files, but
// must not be able to read the folder.
import { randomUUID } from "node:crypto";
import { extname, relative } from "node:path";
import { LOCAL_VIDEO_PREVIEW_SCHEME } from "../../../../shared/system/schemes.ts";
import { respondWithFile } from "../../../core/http/file-response.ts";
import { webTypes } from "../../../core/http/web-types.ts";
import { canonicalPath } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

export const servedPrefix = `${LOCAL_VIDEO_PREVIEW_SCHEME}://html-studio/` as const;

export interface ServedFolder {
  baseAddress: string;
  realPath: string;
}

const mostBytes = 512 * 1024 * 1024;

export const serveFolder = (folder: string): ServedFolder => ({
  baseAddress: `${servedPrefix}${randomUUID()}/`,
  realPath: canonicalPath(folder),
});

export function serveHtmlStudioFile(host: CorvantaBackendHost, request: Request): Response | Promise<Response> {
  const folder = host.htmlStudioFolder;
  if (!folder || !request.url.startsWith(folder.baseAddress)) return notFound();
  // The panel asks for the folder itself to learn the address under which the browser reaches it.
  if (request.url === folder.baseAddress) return new Response("", { headers: { "access-control-allow-origin": "*" } });

  const path = decodedPath(request.url.slice(folder.baseAddress.length));
  const type = webTypeOf(path);
  if (!type) return notFound();
  const { realPath } = host.findProjectFile(folder.realPath, path, mostBytes);
  // A link called "app.js" may lead to ".env".
  if (!realPath || webTypeOf(relative(folder.realPath, realPath)) !== type) return notFound();

  // Modules and fonts load only with this permission, which also lets a script read the file. The others name an origin
  // that no page has, since a checkout's interception allows the asking page when the header is missing.
  const needsCors = type === "text/javascript" || type.startsWith("font/");
  return respondWithFile(realPath, request, {
    "content-type": type,
    "access-control-allow-origin": needsCors ? "*" : "https://nobody.invalid",
    "content-security-policy": "sandbox",
    "x-content-type-options": "nosniff",
  });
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
  return path.split(/[\\/]/).some((name) => name.startsWith(".")) ? undefined : webTypes[extname(path).toLowerCase()];
}

const notFound = () => new Response("", { status: 404 });
