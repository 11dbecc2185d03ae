import { respondWithFile } from "../../../core/http/file-response.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

const headers = { "access-control-allow-origin": "*" };

export async function serveLocalVideo(host: CorvantaBackendHost, request: Request): Promise<Response> {
  const notFound = () => new Response("", { status: 404, headers });
  const path = host.localVideoPreviews.resolve(request.url);
  // The user may have removed the file since it got its address.
  return path
    ? respondWithFile(path, request, { ...headers, "content-type": "video/mp4" }).catch(notFound)
    : notFound();
}
