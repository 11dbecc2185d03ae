import { respondWithFile } from "../../../core/http/file-response.ts";
import { realPathOf, statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

const headers = { "access-control-allow-origin": "*" };

export async function serveLocalVideo(host: CorvantaBackendHost, request: Request): Promise<Response> {
  const notFound = () => new Response("", { status: 404, headers });
  const path = host.localVideoPreviews.resolve(request.url);
  // Since it got its address the file may have been removed, or replaced by a link or a pipe.
  if (!path || realPathOf(path) !== path || !statsOf(path)?.isFile()) return notFound();
  return respondWithFile(path, request, { ...headers, "content-type": "video/mp4" }).catch(notFound);
}
