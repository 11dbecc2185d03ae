// What came of a batch, from the host's final answer.
import type { ImageBatchResponse } from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { isSubmissionUncertain, promptCorvantaFailureText } from "./failure-text.ts";
import { t } from "./texts.ts";

export interface GenerationOutcome {
  items: ImageResultItem[];
  statusText: string;
}

export const promptCorvantaImageCompletionText = (items: readonly ImageResultItem[]): string =>
  t("completed", { count: countOf(items, "completed") });

/**
 * Uncertain submissions are counted apart from plain failures. With 1 completed and 3 failed, 1 of
 * them uncertain, the text gets 1, 1 and 2. The fixed sentence about uncertainty appears only if
 * nothing was completed and no failure is of another kind.
 */
export function promptCorvantaSettledStatusText(items: readonly ImageResultItem[]): string {
  const completed = countOf(items, "completed");
  const failed = items.filter(({ status }) => status === "failed");
  const uncertain = failed.filter(({ error }) => isSubmissionUncertain(error)).length;
  if (uncertain > 0 && completed === 0 && uncertain === failed.length) {
    return PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain;
  }
  if (uncertain > 0) return t("completedAndUncertain", { completed, uncertain, failed: failed.length - uncertain });
  if (failed.length > 0 && completed === 0) return setupFailureIn(failed) ?? t("failedCount", { count: failed.length });
  if (failed.length > 0) return t("completedAndFailed", { completed, failed: failed.length });
  return completed > 0 ? promptCorvantaImageCompletionText(items) : t("noPicture");
}

export function extractPromptCorvantaGalleryItems(answer: ImageBatchResponse): ImageResultItem[] {
  // A batch record wins even if its list is empty; the session's messages are searched only
  // without one.
  const { promptCorvantaBatch, session } = answer;
  if (promptCorvantaBatch) return promptCorvantaBatch.items;
  const blocks = (session?.messages ?? []).flatMap((message) => message.blocks ?? []);
  // Of several galleries the last one counts, as blocks are in message order.
  return blocks.findLast((block) => block.kind === "image_gallery")?.items ?? [];
}

export function derivePromptCorvantaGenerationResult(answer: ImageBatchResponse): GenerationOutcome {
  const items = extractPromptCorvantaGalleryItems(answer);
  if (items.length > 0) return { items, statusText: outcomeText(items) };

  // Without items, the first failed execution stands in as a single failed item with an empty
  // path, so the failure can be shown like a picture's.
  const failure = answer.executionHistory.find(({ status }) => status === "failed");
  if (!failure) return { items: [], statusText: t("noPicture") };
  const { executionId, label, stderr, summary } = failure;
  // An empty stderr falls through to the summary, then to the fixed words.
  const statusText = promptCorvantaFailureText(stderr || summary || "generation failed");
  return { items: [{ id: executionId, path: "", label, status: "failed", error: statusText }], statusText };
}

/**
 * Differs from the settled text when nothing is uncertain: with 0 completed and 2 failed it names
 * both numbers, unless a setup failure explains it.
 */
function outcomeText(items: ImageResultItem[]): string {
  if (items.some(({ error }) => isSubmissionUncertain(error))) return promptCorvantaSettledStatusText(items);
  const completed = countOf(items, "completed");
  const failed = items.filter(({ status }) => status === "failed");
  if (failed.length === 0) return promptCorvantaImageCompletionText(items);
  return (completed === 0 && setupFailureIn(failed)) || t("completedAndFailed", { completed, failed: failed.length });
}

const countOf = (items: readonly ImageResultItem[], status: ImageResultItem["status"]): number =>
  items.filter((item) => item.status === status).length;

/**
 * Compares the translated sentences, so the patterns that recognise a setup failure stay in
 * failure-text.ts. One such failure among several is enough.
 */
const setupFailureIn = (failed: readonly ImageResultItem[]): string | undefined =>
  failed.map(({ error }) => promptCorvantaFailureText(error ?? "")).find((text) => text === t("setupFailure"));
