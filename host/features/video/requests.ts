/*
 * Connects the host's video functions to the outside: `answerVideoRequests` registers a handler
 * for each video request, and `serveRenderedClip` answers HTTP requests for finished clips. Both
 * work on state that the host holds, such as its provider service, its sessions and its private
 * store.
 */
import { videoMembers } from "../../../bridge/channels/video.ts";
import { RENDERED_CLIP_PREFIX } from "../../../shared/video/artifact-reference.ts";
import { respondWithFile } from "../../core/http/file-response.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { recommendVideoReelmark } from "./advisors/recommend-styles.ts";
import { suggestClipCustomization } from "./advisors/suggest-clip-text.ts";
import { classifyVideoCorvantaContext } from "./context/classify-context.ts";

export function answerVideoRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(videoMembers, {
    videoReelmarkRecommend: (request) => recommendVideoReelmark(request, host.providerService),
    clipCorvantaSuggestCustomization: (request) => suggestClipCustomization(request, host.providerService),
    videoCorvantaClassifyContext: (request) => classifyVideoCorvantaContext(request, host.providerService),
    videoCorvantaPersistContext: host.confirmVideoSelection,
    // An unknown session and one without a customization both give `null`, so the caller need not
    // tell them apart.
    videoCorvantaLastClip: (sessionId) =>
      host.videoCorvantaRenderAuthorityBySession.get(sessionId)?.clipCustomization ?? null,
    videoCorvantaPrepareRuntime: host.videoRenderer.prepare,
  });
}

/** Plays a rendered clip in its thread, as long as the file is the one that was verified. */
export async function serveRenderedClip(host: CorvantaBackendHost, request: Request): Promise<Response> {
  // Relies on the URL starting with the prefix, because only its length is cut off. Anything after
  // the id, such as a query, would become part of it.
  const artifactId = request.url.slice(RENDERED_CLIP_PREFIX.length);
  // The player only needs to know that there is nothing to play.
  const artifact = await host.videoPrivateStore.resolveArtifact(artifactId).catch(() => undefined);
  // An artifact of another kind, such as a preview, gets the same 404 as an unknown id.
  if (artifact?.kind !== "mp4") return new Response("", { status: 404 });
  return respondWithFile(artifact.path, request, { "content-type": "video/mp4" });
}
