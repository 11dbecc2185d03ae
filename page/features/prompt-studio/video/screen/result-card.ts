/*
 * Draws the card of the single result on display, whatever its state: pending, finished, failed,
 * or of uncertain submission. The item's status, path and error decide which parts resultFrame
 * receives, so a film and its actions appear only once the item is completed and has a path. The
 * film loads through localMedia, and trouble with playing it is told in a note beside the player.
 * Both the retry button and the adjust action lead back to the prompt, and every card ends with a
 * line for support.
 */
import { html, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { isOwnMediaModel } from "../../../../../shared/account/media-models.ts";
import { hydrateLocalVideoPreview } from "../../../../conversation/media/local-video-preview.ts";
import { isSubmissionUncertain } from "../../generation/failure-text.ts";
import { resultFrame, resultFrameStyle } from "../../look/result-frame.ts";
import { iconAction } from "../../look/task-card.ts";
import { mediaTaskBillingLabel } from "../../media-tasks/task-labels.ts";
import { friendlyFailure } from "../results/failure-texts.ts";
import { isPending } from "../results/result-state.ts";
import { saveResult } from "../results/save-result.ts";
import { promptCorvantaVideoInvestigationLabel } from "../results/support-line.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoGalleryItem } from "../video-records.ts";
import { stateOf } from "./history-list.ts";
import { localMedia } from "./local-media.ts";
import { showPrompt } from "./prompt-section.ts";
import { resultDurationLabel } from "./settings.ts";
import { t } from "./texts.ts";

/** The film on display, from its order on. */
export function resultCard(studio: VideoStudio, item: PromptCorvantaVideoGalleryItem): TemplateResult {
  const { ratio = "16:9", resolution, durationSeconds, billing, model } = item.promptCorvanta ?? {};
  const isDone = item.status === "completed" && item.path !== "";
  // An uncertain submission is shown as failed whatever the item's status says, but it gets no
  // retry button below, because a second order could be charged on top of the first.
  const isUncertain = isSubmissionUncertain(item.error);
  const isFailed = item.status === "failed" || isUncertain;
  // Missing values stay in the list as empty entries and are filtered out when it is joined. With
  // "720p", "adaptive", 8 seconds and no billing, only the resolution and the duration label
  // remain, with one dot between them.
  const settings = [
    resolution,
    ratio === "adaptive" ? "" : ratio,
    durationSeconds && resultDurationLabel(durationSeconds),
    billing && mediaTaskBillingLabel(billing, model),
  ];
  // The frame's style needs a real proportion, so "adaptive" starts at 16:9 and takeProportion
  // corrects it once the film's size is known.
  return html`<div class="result-grid">
    <article
      class="result-frame prompt-corvanta-video-result-card status-${item.status}"
      style=${resultFrameStyle(ratio === "adaptive" ? "16:9" : ratio)}
    >
      ${resultFrame({
        state: isFailed ? "failed" : item.status,
        ratio,
        text: isFailed
          ? friendlyFailure(item.error ?? "")
          : isDone
            ? settings.filter(Boolean).join(" · ")
            : stateOf(item).label,
        since: studio.state.resultSource?.startedAt,
        media: isDone ? film(studio, item) : undefined,
        actions: isDone ? doneActions(studio, item) : undefined,
        retry: isFailed && !isUncertain ? continueButton(studio) : undefined,
        notes: renderVideoReceipt(studio, item),
      })}
    </article>
  </div>`;
}

const doneActions = (studio: VideoStudio, item: PromptCorvantaVideoGalleryItem): TemplateResult =>
  html`${iconAction({ label: t("save"), icon: "download", run: () => void saveResult(studio, item) })}
  ${iconAction({ label: t("continue"), icon: "adjustments", run: () => continueResult(studio) })}`;

const continueButton = (studio: VideoStudio): TemplateResult =>
  html`<button type="button" class="button small" @click=${() => continueResult(studio)}>${t("continue")}</button>`;

/**
 * Starts no generation by itself. The prompt field is disabled while isGenerating is set, so the
 * flag is cleared before showPrompt takes over.
 */
function continueResult(studio: VideoStudio): void {
  studio.state = { ...studio.state, isGenerating: false };
  showPrompt(studio, t("continued"));
}

/** The player stays the same for as long as the film does, so that a drawing never interrupts it. */
function film({ options: { api } }: VideoStudio, { path }: PromptCorvantaVideoGalleryItem): unknown {
  function load(video: HTMLVideoElement): void {
    // The outcome is read from data-load-state after the promise has resolved, since resolving
    // alone doesn't mean that the film can be played.
    void hydrateLocalVideoPreview(video, path, api.prepareLocalVideoPreview, {
      prepareCompatibleLocalVideoPreview: api.prepareCompatibleLocalVideoPreview,
      onCompatibilityFailure: (message) => tellInPlace(video, message),
    }).then(() => video.dataset.loadState === "failed" && tellInPlace(video, t("notPlayable")));
  }
  // A new path replaces the player and its note together, so a message about the former film
  // doesn't stay under the next one.
  return keyed(
    path,
    html`<video controls controlslist="nodownload" playsinline preload="metadata" @loadedmetadata=${takeProportion} ${localMedia(path, load)}></video>
      <p class="told" role="status" aria-atomic="true" data-prompt-video-compatibility-error hidden></p>`,
  );
}

function tellInPlace(video: HTMLVideoElement, message: string): void {
  // Relies on the note standing directly after the video in the template of film; an element put
  // between them would receive the message instead.
  const note = video.nextElementSibling as HTMLElement;
  video.hidden = true;
  note.hidden = false;
  // The note is a live region, so writing the same text again could make a screen reader repeat
  // it.
  if (note.textContent !== message) note.textContent = message;
}

/** The order may have left the proportion to its material. */
function takeProportion(event: Event): void {
  const video = event.target as HTMLVideoElement;
  // Without a height the division would give Infinity or NaN. A film of 1280 by 720 sets --ratio
  // to about 1.78.
  if (!video.videoHeight) return;
  video.closest<HTMLElement>(".result-frame")?.style.setProperty("--ratio", `${video.videoWidth / video.videoHeight}`);
}

/** By what support finds the film, and what it cost. */
function renderVideoReceipt(studio: VideoStudio, item: PromptCorvantaVideoGalleryItem): TemplateResult[] {
  const { billing, model } = item.promptCorvanta ?? {};
  // A finished film has its charge beside its size.
  const charge = item.status !== "completed" && billing && mediaTaskBillingLabel(billing, model);
  const number = html`<span class="prompt-corvanta-result-investigation">${supportLine(studio, item)}</span>`;
  return charge ? [html`<span>${charge}</span>`, number] : [number];
}

/**
 * Picks one identifier in a fixed order. For models that aren't the user's own media models, a
 * request id that isn't blank comes first, then the task id. All else goes to the general label,
 * where an own model offers its task id and others their supportId, before the provider's request
 * and task ids.
 */
function supportLine({ videoSubmissionFailures }: VideoStudio, item: PromptCorvantaVideoGalleryItem): string {
  const { support, supportId, jobId, model = "" } = item.promptCorvanta ?? {};
  const isOwn = isOwnMediaModel(model);
  const requestId = support?.velmoraRequestId?.trim();
  if (requestId && !isOwn) return t("velmoraRequest", { id: requestId });
  if (support?.velmoraTaskId && !isOwn) return t("velmoraTask", { id: support.velmoraTaskId });
  return promptCorvantaVideoInvestigationLabel(
    (isOwn ? support?.velmoraTaskId : supportId) ?? support?.providerRequestId ?? support?.providerTaskId,
    jobId ?? item.id,
    isPending(item),
    videoSubmissionFailures.get(item),
  );
}
