/*
 * Sends each request for a media address to the subject that serves it, or answers 404.
 */
import type { Schemes } from "../../../desktop/desktop-runtime.ts";
import { LOCAL_VIDEO_PREVIEW_SCHEME, PROMPT_LIBRARY_SCHEME } from "../../../shared/system/schemes.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Schemes can only be registered at start-up, before the host exists. */
export function registerMediaSchemes(schemes: Pick<Schemes, "register">, host: () => CorvantaBackendHost): void {
  for (const scheme of [LOCAL_VIDEO_PREVIEW_SCHEME, PROMPT_LIBRARY_SCHEME]) {
    // `host` is called for each request, so nothing asks for it during registration.
    schemes.register(scheme, (request) => serve(host(), request));
  }
}

function serve(host: CorvantaBackendHost, request: Request): Response | Promise<Response> {
  const served = host.subjects.flatMap((subject) => Object.entries(subject.serve ?? {}));
  // The first matching prefix in the order of the subjects wins, and it is compared with the whole
  // address, scheme included.
  const respond = served.find(([prefix]) => request.url.startsWith(prefix))?.[1];
  // The header lets a page of another origin read the 404 instead of meeting a bare network error.
  return respond?.(host, request) ?? new Response("", { status: 404, headers: { "access-control-allow-origin": "*" } });
}
