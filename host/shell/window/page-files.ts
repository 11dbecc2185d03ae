import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { respondWithFile } from "../../core/http/file-response.ts";
import { mainPagePolicy, previewFramePolicy } from "./content-policies.ts";

export const pageScheme = "corvanta-app";
export const mainPageAddress = `${pageScheme}://page/index.html`;

const types: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".woff2": "font/woff2",
  ".mp4": "video/mp4",
  ".webm": "video/webm",
};

/** Serves the built page from a folder; addresses can't leave it, since URLs hold no ".." by the time they arrive. */
export function createPageFiles(folder: string, theme: () => string, services: () => string[]) {
  return async (request: Request): Promise<Response> => {
    const path = decodeURIComponent(new URL(request.url).pathname);
    if (path.split(/[\\/]/).includes("..")) return new Response("", { status: 400 });
    try {
      const type = types[extname(path)] ?? "application/octet-stream";
      const policy = path === "/preview-frame.html" ? previewFramePolicy : mainPagePolicy(services());
      const headers = { "content-type": type, "content-security-policy": policy };
      if (path === "/index.html")
        return new Response(inTheme(await readFile(join(folder, path), "utf8"), theme()), { headers });
      return await respondWithFile(join(folder, path), request, headers);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
      return new Response("", { status: 404 });
    }
  };
}

/** The first paint comes before any script of the page has run. Without a theme the page follows the system. */
function inTheme(page: string, theme: string): string {
  return page.replace(' data-theme="dark"', theme === "system" ? "" : ` data-theme="${theme}"`);
}
