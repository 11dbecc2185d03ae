/*
 * Puts an earlier film back on display and describes where a result came from. Restoring stops the
 * old job watch, fills the editor, sets the result over it and, for a job still pending, starts a
 * new watch. That watch goes on only while resultSource names its job, so the state has to carry
 * the source built here.
 */
import type { TaskAttentionRequest } from "../../../../../shared/attention/records.ts";
import { formatElapsed } from "../../../../../shared/meetings/elapsed.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import { openPromptCorvantaVideoContinuation } from "../entries/continue-video.ts";
import { deferVideoDraftNavigation } from "../saved-drafts/draft-navigation.ts";
import type { VideoStudio } from "../studio.ts";
import type {
  PromptCorvantaVideoGalleryItem,
  PromptCorvantaVideoHistoryEntry,
  PromptCorvantaVideoResultSource,
} from "../video-records.ts";
import { watchSelectedVideoJob } from "./job-watch.ts";
import { isPending, jobIdOf, promptCorvantaVideoResultTargetForEntry } from "./result-state.ts";

const t = defineTexts({
  submitted: { "zh-CN": "上次提交", "en-US": "Last submitted" },
  elapsed: { "zh-CN": "用时 {time}", "en-US": "took {time}" },
});

/** The notice that led to a result. */
export type ResultAttention = Pick<TaskAttentionRequest, "metadata">;

/** Shows an earlier result, and fills the editor with what it was made from. */
export function restoreHistoryResult(
  studio: VideoStudio,
  entry: PromptCorvantaVideoHistoryEntry,
  attention?: ResultAttention,
): void {
  // If the navigation is deferred, nothing has been changed yet, and the callback runs the whole
  // restore again later.
  if (deferVideoDraftNavigation(studio, () => restoreHistoryResult(studio, entry, attention))) return;
  // A settled entry starts no new watch that would replace the old one, so the old one is stopped
  // here in either case.
  studio.selectedJobCleanup?.();
  // Goes before the assignment below, which spreads the state that this call leaves and then sets
  // the result fields over it.
  openPromptCorvantaVideoContinuation(studio, entry.item);
  const pending = isPending(entry.item);
  studio.state = {
    ...studio.state,
    activeStep: "results",
    result: entry.item,
    resultSource: resultSourceFor(studio, entry, attention),
    history: { ...studio.state.history, view: "current" },
    isGenerating: pending,
    currentJobId: pending ? jobIdOf(entry.item) : null,
  };
  studio.render();
  // An entry without a target is shown all the same, but not reported as viewed.
  const target = promptCorvantaVideoResultTargetForEntry(entry);
  if (target) studio.options.onResultViewed?.(target);
  if (pending) watchSelectedVideoJob(studio, entry);
}

export function resultSourceFor(
  studio: VideoStudio,
  { sessionId, timestampLabel, item }: PromptCorvantaVideoHistoryEntry,
  attention?: ResultAttention,
): PromptCorvantaVideoResultSource {
  const { modelLabel, elapsedMs } = attention?.metadata ?? {};
  // A function, so the texts and the provider's label are looked up when it is called. Empty parts
  // drop out: a new order without label or attention gives "Last submitted · " and the provider's
  // label. An elapsed time of 0 is kept.
  const provenance = () =>
    [
      t("submitted"),
      modelLabel?.trim() || providerLabel(studio, item),
      timestampLabel,
      elapsedMs !== undefined && t("elapsed", { time: formatElapsed(elapsedMs) }),
    ]
      .filter(Boolean)
      .join(" · ");
  // Date.parse gives NaN for a label that it can't read, and startedAt is then the current time.
  return {
    sessionId,
    jobId: jobIdOf(item),
    provenance,
    // A film that was just ordered has no label yet.
    startedAt: Date.parse(timestampLabel) || Date.now(),
  };
}

const providerLabel = (studio: VideoStudio, { promptCorvanta: info }: PromptCorvantaVideoGalleryItem): string =>
  providerProfile(studio, { providerId: info?.providerId ?? "", model: info?.model }).label;
