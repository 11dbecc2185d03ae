// Events that change nothing in the host: the page alone acts on them.
import type { ImageGalleryDelta } from "../../../shared/session/progress/runtime-event.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { runtimeSummaryForSession } from "./session-summary.ts";
import { createRuntimeStep } from "./steps/runtime-step.ts";
import { forgetToolArgsProgress } from "./streams/tool-args-delta.ts";

/** Shows how far a gallery is; to be called after its every change. */
export function emitImageGalleryDelta(
  host: CorvantaBackendHost,
  sessionId: string,
  imageGallery: ImageGalleryDelta,
): void {
  // An empty session id ends the call before anything is logged.
  if (!sessionId) return;
  const { turnMessageId, galleryId, content, items } = imageGallery;
  const step = createRuntimeStep("command", "Image gallery updated", content, "active", turnMessageId);
  // Logged before the summary is looked up, so a gallery whose session the host doesn't hold still
  // leaves a trace, though the page gets no event. The items are copied field by field, with null
  // for a missing label or error.
  host.logDebugEvent("image_gallery_delta", sessionId, {
    step: { kind: step.kind, title: step.title, detail: content, status: step.status, turnMessageId },
    imageGallery: {
      turnMessageId,
      galleryId,
      content,
      itemCount: items.length,
      items: items.map(({ id, path, label = null, status, error = null }) => ({ id, path, label, status, error })),
    },
  });
  // The event needs a summary, and there is none for a session that the host doesn't hold.
  const runtimeSummary = runtimeSummaryForSession(host, sessionId);
  if (!runtimeSummary) return;
  host.pushRuntimeEvent({ type: "image_gallery_delta", sessionId, runtimeSummary, step, imageGallery });
}

/** Tells that the user cancelled the running turn. */
export function emitInterruption(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): void {
  // Looked up first, because without a summary the call must end with the tool progress untouched
  // and nothing sent.
  const runtimeSummary = runtimeSummaryForSession(host, sessionId);
  if (!runtimeSummary) return;
  // Done before the event goes out, so the progress kept for the session's streamed tool arguments
  // is dropped by the time the page hears of the interruption.
  forgetToolArgsProgress(host, sessionId);
  host.pushRuntimeEvent({
    type: "interruption",
    sessionId,
    runtimeSummary,
    step: createRuntimeStep(
      "runtime",
      "Turn interrupted",
      "The user cancelled the active turn.",
      "done",
      turnMessageId,
    ),
    interruption: { turnMessageId, reason: "user_cancelled", at: nowIso() },
  });
}
