import { gatewayBilling } from "../../../../../shared/account/media-billing.ts";
import type { PromptCorvantaVideoGenerationRequest } from "../../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../../shared/media/image-feedback.ts";
import { draftSessionId } from "../../../../../shared/media/revision/identity.ts";
import { expectDialog } from "../../../../controls/floating/dialog-moment.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { promptCorvantaAiGenerationBlock } from "../../revision/collaboration.ts";
import { promptCorvantaVideoStateError } from "../draft/draft-error.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import { promptCorvantaVideoPromptLimitError } from "../prompt-length.ts";
import { newDraftIdentity } from "../saved-drafts/initial-state.ts";
import { flushVideoDraft } from "../saved-drafts/save-draft.ts";
import { markUntouched } from "../saved-drafts/untouched-result.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoGalleryItem } from "../video-records.ts";
import { friendlyFailure, localVideoSubmissionFailure } from "./failure-texts.ts";
import { followUpVideoJob, watchSelectedVideoJob } from "./job-watch.ts";
import { resultSourceFor } from "./restore-result.ts";

const t = defineTexts({
  changed: {
    "zh-CN": "确认期间草稿已变化，未提交。请重新生成。",
    "en-US": "The draft changed while you were confirming, so nothing was submitted. Generate it again.",
  },
});

type Order = PromptCorvantaVideoGenerationRequest & { jobId: string };

/** Orders the draft as one film, once the user has confirmed its price. */
export async function runPromptCorvantaVideoGeneration(studio: VideoStudio): Promise<void> {
  const { state, options } = studio;
  if (state.isGenerating || state.currentJobId || studio.referenceUpload || state.prompt.trim() === "") return;
  const revision = studio.promptCorvantaVideoAiCollaboration?.collaboration;
  const order = orderOf(studio);
  const { resolution = "", model = "" } = order;
  const quote = options.videoBilling.quote([{ model, resolution }]);
  const refusal =
    promptCorvantaAiGenerationBlock(revision?.snapshot().state) ??
    promptCorvantaVideoStateError(studio) ??
    promptCorvantaVideoPromptLimitError(state.prompt, state.providerId) ??
    (quote.allowed ? null : quote.message);
  if (refusal) return show(studio, { statusText: refusal });

  expectDialog();
  const moment = momentOf(studio);
  // If the order is refused, the draft is there to be sent again, also after a restart.
  const saving = leaveSettledJob(studio).then(() => flushVideoDraft(studio));
  const isConfirmed = await options.confirmGeneration({
    media: "video",
    taskCount: 1,
    ratios: [order.ratio],
    durationSeconds: order.durationSeconds,
    referenceCount: order.references?.length ?? 0,
    billing: {
      modelSummary: providerProfile(studio).label,
      resolutionSummary: resolution,
      quote,
    },
    prompts: [order.prompt],
  });
  if (!isConfirmed) return;
  await saving;
  if (moment !== momentOf(studio)) return;
  const { jobId } = orderOf(studio);
  // The user pays for exactly what the dialog showed.
  if (JSON.stringify({ ...order, jobId }) !== JSON.stringify(orderOf(studio))) {
    return show(studio, { statusText: t("changed") });
  }
  submit(studio, { ...order, jobId });
}

const momentOf = (studio: VideoStudio): string =>
  [studio.videoDraftBindingEpoch, studio.promptCorvantaVideoExactOpenSequence, studio.state.isGenerating].join();

function orderOf({ state }: VideoStudio): Order {
  const { providerId, model, prompt, ratio, durationSeconds, mode, resolution, generateAudio, inspiration } = state;
  return {
    jobId: state.revisionJobId,
    providerId,
    // A draft of another provider has none until the user chooses it, and is refused.
    ...(providerId === "velmora" && { model }),
    ...gatewayBilling,
    ...{ prompt: prompt.trim(), ratio, durationSeconds, mode, resolution, generateAudio },
    references: state.references.map(({ path, role }) => ({ path, role })),
    inspiration: inspiration && { ...inspiration },
  };
}

/**
 * Asked for a job that it knows, the host returns the old one. That is right while the job may still bring its film; a
 * settled one would keep the user from ever ordering again.
 */
async function leaveSettledJob(studio: VideoStudio): Promise<void> {
  const receipts = (await studio.options.loadAccountTasks?.().catch(() => [])) ?? [];
  const { revisionJobId } = studio.state;
  const known = receipts.find(({ kind, logicalTaskId }) => kind === "video" && logicalTaskId === revisionJobId);
  if (known && ["succeeded", "failed", "cancelled"].includes(known.generation)) takeNewIdentity(studio);
}

/** Otherwise the draft would come back as soon as enough newer threads hide its film. */
function dismissDraft({ options, savedVideoDrafts }: VideoStudio, jobId: string): void {
  savedVideoDrafts.delete(jobId);
  const draft = { sessionId: draftSessionId("video", jobId), mediaType: "video", taskId: null, jobId } as const;
  // The host refuses it for a draft that was never saved.
  options.api.dismissPromptCorvantaRevisionDraft(draft).catch(() => {});
}

/** What the user changes from now on is another draft: the host takes that of a sent job as sent. */
function takeNewIdentity(studio: VideoStudio): void {
  studio.savedVideoDrafts.delete(studio.state.revisionJobId);
  studio.videoDraftSaveStatus = "";
  studio.state = { ...studio.state, ...newDraftIdentity(), videoDraftSource: undefined };
}

function submit(studio: VideoStudio, order: Order): void {
  const { jobId } = order;
  const epoch = studio.videoDraftBindingEpoch;
  const isShown = () => epoch === studio.videoDraftBindingEpoch && studio.state.currentJobId === jobId;
  let isQueued = false;
  let sessionId = "";
  const item = queuedItem(order);
  show(studio, {
    isGenerating: true,
    currentJobId: jobId,
    activeStep: "results",
    result: item,
    resultSource: null,
    statusText: "",
    history: { ...studio.state.history, view: "current" },
  });

  function follow(queued: PromptCorvantaVideoGalleryItem): void {
    if (isQueued || !queued.sessionId) return;
    isQueued = true;
    sessionId = queued.sessionId;
    if (epoch !== studio.videoDraftBindingEpoch) return;
    dismissDraft(studio, jobId);
    if (!isShown()) {
      studio.renderDraftControls();
      return;
    }
    const entry = { id: `${sessionId}:${queued.id}`, sessionId, threadTitle: "", timestampLabel: "", item: queued };
    takeNewIdentity(studio);
    markUntouched(studio);
    show(studio, { result: queued, resultSource: resultSourceFor(studio, entry), continuationSessionId: sessionId });
    watchSelectedVideoJob(studio, entry);
  }

  function fail(failure: unknown, error: string): void {
    // The watch tells of a job that has been queued.
    if (isQueued || epoch !== studio.videoDraftBindingEpoch) return;
    const text = friendlyFailure(error);
    if (!isShown()) {
      studio.options.notify(text);
      return;
    }
    const isUncertain = error === PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain;
    const result: PromptCorvantaVideoGalleryItem = { ...item, status: isUncertain ? "queued" : "failed", error };
    const notSubmitted = localVideoSubmissionFailure(failure);
    if (notSubmitted) studio.videoSubmissionFailures.set(result, notSubmitted);
    show(studio, { isGenerating: false, currentJobId: null, result, statusText: text });
  }

  // The answer comes when the film does, in up to half an hour.
  studio.options.api
    .enqueuePromptCorvantaVideoGeneration(order, (progress) => follow(progress.item))
    .then(
      ({ session, runtimeSummary }) => {
        fail(null, runtimeSummary.blockingReason ?? "");
        // A refused order has no result that its notice could open.
        if (!isQueued) {
          studio.options.onResultViewed?.({ kind: "prompt-video-result", sessionId: session.id, jobId });
        }
        // Otherwise the watch sees to it.
        const isWatched = studio.state.resultSource?.jobId === jobId;
        if (isQueued && !isWatched && epoch === studio.videoDraftBindingEpoch) void followUpVideoJob(studio, sessionId);
      },
      // Nobody knows whether the host has taken the order. Under the same id it can't be paid for twice.
      (error) =>
        fail(
          error,
          localVideoSubmissionFailure(error) ? String(error) : PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain,
        ),
    );
}

function queuedItem(order: Order): PromptCorvantaVideoGalleryItem {
  const { jobId, prompt, inspiration: _case, references: _files, ...settings } = order;
  return { id: jobId, path: "", status: "queued", prompt, promptCorvanta: { jobId, ...settings } };
}

function show(studio: VideoStudio, changes: Partial<PromptCorvantaVideoState>): void {
  studio.state = { ...studio.state, ...changes };
  studio.render();
}
