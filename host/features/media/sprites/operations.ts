/*
 * Makes a sprite sheet of one action from a source picture and shows its progress in a thread of
 * its own. The request is checked inside that thread, so a refusal ends there as a failed command,
 * and paid work starts after the checks. The run shows a gallery with one item that is still
 * generating, hands the item to deliverImage, and replaces it with the ended one through one of
 * two settling functions. Gallery, folder and item share the gallery id.
 */
import {
  SPRITE_ACTIONS,
  type SpriteActionId,
  type SpriteAnimateRequest,
} from "../../../../shared/media/panel-images.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { validateFigmaSourceImagePath } from "../../../actions/native/image-files.ts";
import { normalizeSpriteAnimateActions } from "../../../agent/tools/media-results.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { deliverImage } from "../agent-images/deliver-image.ts";
import { type GalleryRun, outputWorkspace, showGallery } from "../agent-images/gallery-run.ts";
import { runInOwnThread } from "../agent-images/own-thread.ts";
import { resolveGeneratedImageBatchDir } from "../output/output-folders.ts";
import { buildSpritePrompt, SPRITE_PROMPT_VERSION } from "./sprite-prompt.ts";

const ACTION_IDS = SPRITE_ACTIONS.map(({ id }) => id);

export function runSpriteAnimate(host: CorvantaBackendHost, request: SpriteAnimateRequest): Promise<SessionResponse> {
  return runInOwnThread(host, { panel: "sprite_animate" }, wishOf(host, request), (session) => {
    // Both refusals come before the tracked work, so they cost no provider call.
    const refuse = (id: string, reason: string) =>
      host.finalizeCommandFailure(session, id, "Revuro Revazer", "sprite_animate", reason);
    const fault = validateFigmaSourceImagePath(request.sourceImagePath);
    if (fault) return refuse("sprite-animate-source-invalid", fault);
    // Of the requested actions that remain after normalizing, the first is used and the rest are
    // ignored. That is why the progress texts count to a fixed 1.
    const [action] = normalizeSpriteAnimateActions(request.actions, ACTION_IDS);
    if (!action) return refuse("sprite-animate-empty-actions", "Select at least one sprite action.");
    // Tracked from start to end, so that the run counts as paid work while it is still going.
    return host.paidWork.track(runSpriteAnimateInternal(host, session.id, action, request));
  });
}

/** The picture and its movement, unless the user has described one. */
function wishOf({ preferences }: CorvantaBackendHost, request: SpriteAnimateRequest): string {
  // Runs before the thread has checked the request, so there may be no usable action; the label is
  // then missing.
  const [id] = normalizeSpriteAnimateActions(request.actions, ACTION_IDS);
  const action = SPRITE_ACTIONS.find((one) => one.id === id);
  const label = preferences.language === "zh-CN" ? action?.label : action?.subLabel;
  // A source "cat.png" and a label "Run" give "cat.png · Run"; without a label the name stands
  // alone, with no separator.
  const names = [request.sourceName || displayNameForPath(request.sourceImagePath), label].filter(Boolean).join(" · ");
  // A description of nothing but spaces counts as none.
  return request.customPrompt?.trim() || names;
}

async function runSpriteAnimateInternal(
  host: CorvantaBackendHost,
  sessionId: string,
  action: SpriteActionId,
  { sourceImagePath, customPrompt = "", size, workspace: preferred }: SpriteAnimateRequest,
): Promise<void> {
  const run = { sessionId, galleryId: timedId("sprite-batch"), turnMessageId: null };
  const workspace = await outputWorkspace(host, preferred);
  const folder = resolveGeneratedImageBatchDir(workspace, run.galleryId);
  const prompt = buildSpritePrompt(action, customPrompt);
  const label = `${action}.png`;
  // The empty path marks an item without a picture. Whether it is filled at the end decides
  // between success and failure.
  const item: GalleryItem = { id: `${run.galleryId}-${action}`, path: "", label, prompt, status: "generating" };
  host.setRuntimeSummary("executing", {
    currentPhase: "Generating sprite sheets",
    nextStep: "Wait for the image edit provider to return each selected action sheet.",
  });
  // Shown before the provider is asked, so that the thread has something to display during the
  // wait.
  showGallery(host, run, "Generating 0/1 sprite sheets...", [item]);
  host.pushRuntimeStep("command", "Generating sprite action 1/1", action, "active", "file");

  const probe = { probe: "sprite_animate_image_request", action, promptVersion: SPRITE_PROMPT_VERSION };
  // The thread may be gone by the time the picture arrives; then nothing is shown or changed. The
  // path is what counts here, not the item's status.
  const settle = (ended: GalleryItem) => {
    if (host.sessions.has(sessionId)) (ended.path ? settleDelivered : settleFailed)(host, run, ended, folder);
  };
  // The same settling function also goes in as onStoredLater. If it is called after a failure was
  // shown, the same gallery changes over to the delivered picture.
  const ended = await deliverImage(host, item, {
    workspace,
    folder,
    // An empty size falls back to the square default as well, hence || and not ??.
    ask: (report) => host.providerService.editImage(sourceImagePath.trim(), prompt, size || "1024x1024", report),
    filename: () => label,
    // The record is spread last, so its members win over those of the probe.
    log: (record) => host.logDebugEvent("runtime_step", sessionId, { ...probe, ...record }),
    onStoredLater: settle,
  });
  settle(ended);
}

/**
 * Step, gallery, summary and thread are changed together, so that none of them still shows the run
 * as active.
 */
function settleDelivered(host: CorvantaBackendHost, run: GalleryRun, item: GalleryItem, folder: string): void {
  host.pushRuntimeStep("command", "Sprite action completed 1/1", item.path, "done", "file");
  showGallery(host, run, `Generated 1 sprite sheets. Results saved to ${folder}.`, [item]);
  host.setRuntimeSummary("completed", {
    currentPhase: "Sprite batch completed",
    nextStep: "Preview, trim frames, or export the generated loops.",
  });
  changeThread(host, run.sessionId, { summary: "Generated sprite sheets: 1/1" });
}

/**
 * The counterpart for an item without a path. The item is shown again with its error, and a
 * missing error text becomes an empty one in the step.
 */
function settleFailed(host: CorvantaBackendHost, run: GalleryRun, item: GalleryItem, folder: string): void {
  host.pushRuntimeStep("command", "Sprite action failed 1/1", item.error ?? "", "failed", "file");
  showGallery(host, run, `Generated 0/1 sprite sheets with 1 failure(s). Results saved to ${folder}.`, [item]);
  host.setRuntimeSummary("failed", {
    currentPhase: "Sprite batch partially completed",
    nextStep: "Review completed sheets and retry failed actions.",
    blockingReason: "1 sprite action(s) failed.",
  });
  changeThread(host, run.sessionId, { summary: "Generated sprite sheets: 0/1" });
}
