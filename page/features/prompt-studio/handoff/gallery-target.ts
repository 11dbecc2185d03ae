import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { MediaType, Refusal, ResultSelector } from "../../../conversation/media/studios.ts";
import { t } from "./texts.ts";

interface GalleryRequest {
  galleries: readonly { id: string; kind: MediaType; items: readonly GalleryItem[] }[];
  galleryId: string;
  resultId: string;
  /** The threads that still exist. */
  availableSessionIds: readonly string[];
}

/** Finds the task or job that made a result of a chat's gallery. */
export function resolvePromptCorvantaComposerAction({
  galleries,
  galleryId,
  resultId,
  availableSessionIds,
}: GalleryRequest): Refusal | { kind: MediaType; item: GalleryItem; selector: ResultSelector } {
  const refuse = (message: string): Refusal => ({ kind: "error", message });
  const gallery = galleries.find(({ id }) => id === galleryId);
  const item = gallery?.items.find(({ id }) => id === resultId);
  if (!gallery || !item) return refuse(t("resultGone"));
  // Without an owner it belongs to the thread that shows it.
  if (item.sessionId && !availableSessionIds.includes(item.sessionId)) return refuse(t("threadGone"));

  const { kind } = gallery;
  const id = item.promptCorvanta?.[kind === "image" ? "taskId" : "jobId"];
  const targetId = typeof id === "string" ? id.trim() : "";
  if (!targetId) return refuse(t("noTarget"));
  const target = kind === "image" ? { taskId: targetId, jobId: null } : { taskId: null, jobId: targetId };
  return { kind, item, selector: { mediaType: kind, ...target } };
}
