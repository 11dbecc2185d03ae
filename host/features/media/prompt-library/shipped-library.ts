// The offline library and the characters' pictures, which ship with the application.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { respondWithFile } from "../../../core/http/file-response.ts";

/**
 * Relative to this module's own folder, so moving the module means changing the path.
 */
export const SHIPPED_LIBRARY_FOLDER = join(import.meta.dirname, "../../../../resources/prompt-library");

export const readBaselineFile = (): Promise<string> => readFile(join(SHIPPED_LIBRARY_FOLDER, "library.json"), "utf8");

export async function serveLibraryMedia(request: Request): Promise<Response> {
  const notFound = () => new Response(null, { status: 404 });
  const { pathname } = new URL(request.url);
  // The name before the ending may hold neither a dot, a slash nor a percent sign, so the joined
  // path stays in one of the two folders. `/cases/a.webp` passes, `/cases/a.b.webp` does not.
  const ending = /^\/(?:cases|characters)\/[\w-]+\.(webp|mp4)$/.exec(pathname)?.[1];
  if (!ending) return notFound();
  const headers = {
    "content-type": ending === "webp" ? "image/webp" : "video/mp4",
    "access-control-allow-origin": "*",
  };
  // A failure to serve the file gives 404 as well.
  return respondWithFile(join(SHIPPED_LIBRARY_FOLDER, pathname), request, headers).catch(notFound);
}
