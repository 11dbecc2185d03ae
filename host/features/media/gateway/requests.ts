/*
 * Connects the media calls of the window to the host's operations. Most calls are handed over as
 * they are, while ordering an image or a video also reports progress under its call id and records
 * what should draw attention. For images that happens with each progress report. For videos it
 * happens here only when the response holds no video item, since a job's own end is recorded by
 * its worker.
 */
import { mediaGenerationMembers } from "../../../../bridge/channels/media-generation.ts";
import {
  promptImageAttentionFromProgress,
  promptVideoAttentionFromFinalResponse,
} from "../../../attention/media-attention.ts";
import { progressReporter, type RequestDoor } from "../../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { chooseVideoJobId } from "../videos/video-request.ts";
import { galleryItemsOf } from "./gallery-session.ts";

export function answerGenerationRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const { runPromptCorvantaImageGen: images, enqueuePromptCorvantaVideoGeneration: videos } = mediaGenerationMembers;
  door.answer(mediaGenerationMembers, {
    currentVelmoraOwner: host.currentVelmoraOwner,
    getPromptCorvantaMediaCatalog: host.vidoraAccountSync.getMediaCatalog,
    getPromptCorvantaMediaTasks: host.vidoraAccountSync.getMediaTasks,
    readPromptCorvantaMediaSessions: host.readPromptCorvantaMediaSessions,
    recoverPromptCorvantaImageTask: host.recoverPromptCorvantaImageTask,
    // Each report is recorded for attention first and then passed on to the caller with this
    // `callId`.
    runPromptCorvantaImageGen: (request, callId) =>
      host.runPromptCorvantaImageGen(request, (progress) => {
        host.recordTaskAttention(promptImageAttentionFromProgress(progress));
        progressReporter(host, images, callId)(progress);
      }),
    async enqueuePromptCorvantaVideoGeneration(request, callId) {
      // Taken before the order is placed, so a refusal is recorded with the whole time it took.
      const startedAtMs = Date.now();
      const response = await host.enqueuePromptCorvantaVideoGeneration(request, progressReporter(host, videos, callId));
      // The end of a job is recorded by its worker, also when nobody waits for it any more.
      if (galleryItemsOf(response.session, "video").length === 0) {
        // The request may come without a job id, but the attention record is given one, so it is
        // chosen here from the request.
        const refused = { ...request, jobId: chooseVideoJobId(request) };
        host.recordTaskAttention(promptVideoAttentionFromFinalResponse(refused, response, startedAtMs, Date.now()));
      }
      return response;
    },
  });
}
