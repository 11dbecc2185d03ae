// What a thread has stored of its unsent drafts. Older versions left members out, so each reader fills its own gaps.
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import { draftSessionId, targetIdOf } from "../../../../shared/media/revision/identity.ts";
import type { ImageRevisionContext, VideoRevisionContext } from "../../../../shared/media/revision/records.ts";
import type { PromptCorvantaRevisionTarget } from "../../../../shared/media/targets/records.ts";
import { isRecord } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { Session } from "../../../../shared/session/session.ts";

/**
 * Ties each media kind to its context type, so that readers of an `UnsentDraft` get the right
 * settings without a cast.
 */
interface ContextOf {
  image: ImageRevisionContext;
  video: VideoRevisionContext;
}

/**
 * `appliedAtMs` is the time of the last iteration, or 0 for a draft that has none.
 */
export interface UnsentDraft<Kind extends MediaKind> {
  session: Session;
  target: PromptCorvantaRevisionTarget & { context: ContextOf[Kind] };
  appliedAtMs: number;
}

/** The targets that have produced something, as far as these threads show it. */
export function submittedPromptCorvantaTargets(sessions: readonly Session[]) {
  const imageTaskIds = new Set<string>();
  const videoJobIds = new Set<string>();
  const addAll = (ids: Set<string>, items: readonly GalleryItem[], key: "taskId" | "jobId") => {
    for (const { promptCorvanta } of items) {
      const id = promptCorvanta?.[key];
      if (typeof id === "string" && id) ids.add(id);
    }
  };
  for (const { id, messages } of sessions) {
    for (const block of messages.flatMap(({ blocks = [] }) => blocks)) {
      if (block.kind === "image_gallery") addAll(imageTaskIds, block.items, "taskId");
      if (block.kind !== "video_gallery") continue;
      addAll(videoJobIds, block.items, "jobId");
      // An empty id yields the bare prefix. This rests on `draftSessionId` putting the id at the
      // end.
      const prefix = draftSessionId("video", "");
      // In the session of a video draft, a gallery with items marks the job as sent even if the
      // items carry no job id. An empty gallery doesn't.
      if (block.items.length > 0 && id.startsWith(prefix)) videoJobIds.add(id.slice(prefix.length));
    }
  }
  return { imageTaskIds, videoJobIds };
}

/** The drafts that were neither sent nor given up, newest first. */
export function unsentDrafts<Kind extends MediaKind>(
  sessions: readonly Session[],
  mediaType: Kind,
): UnsentDraft<Kind>[] {
  const { imageTaskIds, videoJobIds } = submittedPromptCorvantaTargets(sessions);
  const sent = mediaType === "image" ? imageTaskIds : videoJobIds;
  // Sorted by the time of the last iteration, then by version: of two drafts without iterations at
  // versions 2 and 5, the one at 5 comes first.
  return sessions
    .flatMap((session) => {
      const stored = session.promptCorvantaRevisionContext;
      const targets = stored?.[mediaType === "image" ? "imageTasks" : "videoJobs"] ?? {};
      return Object.entries(targets).flatMap(([id, target]): UnsentDraft<Kind>[] => {
        // The target must lie in the session derived from its own id, so one that turns up in
        // another thread is passed over.
        const isOwn = session.id === draftSessionId(mediaType, id) && isTargetOf<Kind>(target, session.id, id);
        if (!isOwn || target.dismissedAtMs !== undefined || sent.has(id)) return [];
        return [{ session, target, appliedAtMs: target.iterations.at(-1)?.appliedAtMs ?? 0 }];
      });
    })
    .sort(
      (left, right) =>
        right.appliedAtMs - left.appliedAtMs ||
        right.target.context.contextVersion - left.target.context.contextVersion,
    );
}

function isTargetOf<Kind extends MediaKind>(
  target: unknown,
  sessionId: string,
  targetId: string,
): target is UnsentDraft<Kind>["target"] {
  // Stored data may lack members whatever its type says. The checks cover what is read later: the
  // iterations here, the settings and references by those who use the context.
  if (!isRecord(target) || !isRecord(target.context) || !Array.isArray(target.iterations)) return false;
  const context = target.context as unknown as PromptCorvantaRevisionTarget["context"];
  const isReadable = isRecord(context.settings) && Array.isArray(context.references);
  return isReadable && context.sessionId === sessionId && targetIdOf(context) === targetId;
}
