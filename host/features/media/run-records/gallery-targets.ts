// What a thread's galleries say of its image tasks and video jobs.
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import { isSafeIdentifier } from "../../../../shared/media/identifiers.ts";
import { selectorOf, targetIdOfSelector } from "../../../../shared/media/targets/read-targets.ts";
import { isText } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { RevisionTargetSelector } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";

/**
 * The member of an item's promptCorvanta that holds its target's id, by media type. Records print
 * the id under the same name.
 */
export const TARGET_ID_KEYS = { image: "taskId", video: "jobId" } as const;

/** Becomes part of an article's id, and so of a file's name. */
export const isGalleryIdentifier = (value: unknown): value is string =>
  isSafeIdentifier(value) && !value.includes("..");

/**
 * Targets come in the order in which the messages first show them. An item whose id is missing or
 * unfit for a file name gives no target.
 */
export function galleryTargetSelectors(session: Session): RevisionTargetSelector[] {
  return distinctSelectors(
    ownItems(session).flatMap(({ mediaType, targetId }) =>
      isGalleryIdentifier(targetId) ? selectorOf(mediaType, targetId) : [],
    ),
  );
}

/**
 * The media type is part of the key, so an image task "cat" and a video job "cat" both stay. A
 * repeated target keeps its first place.
 */
export function distinctSelectors(selectors: readonly RevisionTargetSelector[]): RevisionTargetSelector[] {
  return [...new Map(selectors.map((one) => [`${one.mediaType}:${targetIdOfSelector(one)}`, one])).values()];
}

/** An item that is shown twice keeps its first place and its latest values. */
export function matchingGalleryItems(session: Session, selector: RevisionTargetSelector): GalleryItem[] {
  const items = ownItems(session)
    .filter(({ mediaType, targetId }) => mediaType === selector.mediaType && targetId === targetIdOfSelector(selector))
    .map(({ item }) => item);
  // Image items with the same id and path in two batches stay apart; for videos the batch is left
  // out of the comparison.
  const batchOf = (item: GalleryItem) => (selector.mediaType === "image" ? item.promptCorvanta?.batchId : null);
  // The path is part of the key too, so an item without a path and the same item with one count as
  // two.
  return [...new Map(items.map((item) => [JSON.stringify([batchOf(item), item.id, item.path]), item])).values()];
}

export function galleryReferenceLines({ promptCorvanta: info = {} }: GalleryItem): string[] {
  const lines = (role: string, paths: unknown[]) =>
    paths.filter((path) => isText(path) && path).map((path) => `- referenceRole: ${role}; path: ${path}`);
  // The presence of taskId decides, not its value.
  if (!("taskId" in info)) return lines("smart", [info.referencePath]);
  const paths = info.referenceImagePaths;
  // An array wins even if it is empty; the single path is read when there is no array.
  return lines("not recorded", Array.isArray(paths) ? paths : [info.referenceImagePath]);
}

function ownItems({ id, messages }: Session): { mediaType: MediaKind; targetId: unknown; item: GalleryItem }[] {
  return messages
    .flatMap(({ blocks = [] }) => blocks)
    .flatMap((block) => {
      if (!("galleryId" in block)) return [];
      const mediaType = block.kind === "image_gallery" ? "image" : "video";
      // An item that names another thread is left out; one that names none counts as this thread's
      // own.
      return block.items
        .filter(({ sessionId }) => !sessionId || sessionId === id)
        .map((item) => ({ mediaType, targetId: item.promptCorvanta?.[TARGET_ID_KEYS[mediaType]], item }) as const);
    });
}
