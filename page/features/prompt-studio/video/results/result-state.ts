// What state a result is in, and how other parts of the window name it.
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../../shared/media/image-feedback.ts";
import type { VideoResultTarget } from "../studio.ts";
import type { PromptCorvantaVideoGalleryItem, PromptCorvantaVideoHistoryEntry } from "../video-records.ts";

type ItemState = Pick<PromptCorvantaVideoGalleryItem, "status" | "error">;

/** The order may have reached the gateway or not: it isn't followed, and it must not be ordered again unseen. */
const isSubmissionUncertain = ({ status, error }: ItemState): boolean =>
  status === "queued" && error === PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain;

export const isPending = (item: ItemState): boolean =>
  item.status === "generating" || (item.status === "queued" && !isSubmissionUncertain(item));

export const terminalHistoryEntry = ({ item }: PromptCorvantaVideoHistoryEntry): boolean => !isPending(item);

export const jobIdOf = ({ id, promptCorvanta }: PromptCorvantaVideoGalleryItem): string => promptCorvanta?.jobId ?? id;

export function promptCorvantaVideoResultTargetForEntry({
  sessionId,
  item,
}: PromptCorvantaVideoHistoryEntry): VideoResultTarget | null {
  const jobId = item.promptCorvanta?.jobId;
  return sessionId && jobId ? { kind: "prompt-video-result", sessionId, jobId } : null;
}
