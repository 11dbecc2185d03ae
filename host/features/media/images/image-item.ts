/*
 * Derives what the page shows of a batch of pictures from its gallery items, without changing
 * them.
 */
import { basename } from "node:path";
import type { PromptCorvantaImageProgress } from "../../../../shared/media/generation.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { ImageResult } from "../../../velmora/media-execution/image-run.ts";
import { itemIn } from "../gateway/gallery-session.ts";

/**
 * The path and label come after the spread, so they win over those of the item. A file cat.png of
 * 1024 by 1024 gets the label "cat.png · 1024x1024".
 */
export function deliveredImage(item: GalleryItem, { path, width, height, receipt }: ImageResult): GalleryItem {
  return { ...itemIn("completed", item, receipt), path, label: `${basename(path)} · ${width}x${height}` };
}

/**
 * Counts the items anew on each call, so the numbers can't drift from the list they are sent with.
 * An item whose status is none of these four shows up in the list but in no count.
 */
export function batchProgress(batchId: string, items: GalleryItem[]): PromptCorvantaImageProgress {
  const count = (status: GalleryItem["status"]) => items.filter((item) => item.status === status).length;
  return {
    batchId,
    items,
    activeCount: count("generating"),
    queuedCount: count("queued"),
    completedCount: count("completed"),
    failedCount: count("failed"),
  };
}
