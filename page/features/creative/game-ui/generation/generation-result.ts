/*
 * Boils a session response down to what the panel shows: a gallery of pictures, or a failure with
 * its message. Failed pictures are looked for first, then pictures at all, and the execution
 * history is consulted only when there are none.
 */
import type { GalleryItem } from "../../../../../shared/session/message-block.ts";
import type { SessionResponse } from "../../../../../shared/session/session-response.ts";
import { executionFailure, extractGalleryItems, failedExecution } from "../../pictures/run-results.ts";
import { t } from "../texts.ts";

export interface GameUiGenerationResult {
  kind: "gallery" | "failure";
  items: GalleryItem[];
  text: string;
}

export function deriveGameUiGenerationResult(
  response: Pick<SessionResponse, "session" | "executionHistory">,
): GameUiGenerationResult {
  const items = extractGalleryItems(response);
  // Every status but "failed" counts as completed: five items with two failed report 3 and 2.
  const missing = items.filter(({ status }) => status === "failed").length;
  if (missing > 0) {
    return { kind: "failure", items, text: t("partlyDone", { completed: items.length - missing, failed: missing }) };
  }
  if (items.length > 0) return { kind: "gallery", items, text: t("done") };
  const failed = failedExecution(response);
  if (!failed) return { kind: "gallery", items, text: t("doneWithoutPictures") };
  const error = executionFailure(failed, t("failedShort"));
  // The run listed no pictures, so the run itself becomes the one item that carries the error.
  const item: GalleryItem = { id: failed.executionId, path: "", label: failed.label, status: "failed", error };
  return { kind: "failure", items: [item], text: t("runFailed", { reason: error }) };
}
