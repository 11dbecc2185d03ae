// Which result a revision that is asked for in a chat applies to. A thread can hold many.

import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import { selectorOf, storedTarget, targetIdOfSelector } from "../../../../shared/media/targets/read-targets.ts";
import type { RevisionTargetSelector } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";

/** The task or job of the latest gallery that a studio has made; null if it shows several. */
export function latestPromptCorvantaGalleryTarget({ messages }: Session): RevisionTargetSelector | null {
  const blocks = messages.flatMap((message) => message.blocks ?? []);
  for (const block of blocks.toReversed()) {
    if (block.kind !== "image_gallery" && block.kind !== "video_gallery") continue;
    const mediaType = block.kind === "image_gallery" ? "image" : "video";
    const ids = block.items
      .map(({ promptCorvanta }) => promptCorvanta?.[mediaType === "image" ? "taskId" : "jobId"])
      .filter((id) => typeof id === "string" && id.trim() !== "");
    if (ids.length > 0) return ids.length === 1 ? selectorOf(mediaType, ids[0] as string) : null;
  }
  return null;
}

const COMMAND = /^(?:use\s+)?\/prompt-corvanta(?![\w-])/i;

/** Remembers the result that the user adjusted last in a thread, until the thread has a newer one. */
export function createChatTargets() {
  const chosen = new Map<string, { target: RevisionTargetSelector; latest: string }>();
  const latestOf = (session: Session) => JSON.stringify(latestPromptCorvantaGalleryTarget(session));

  return {
    choose(session: Session, target: RevisionTargetSelector): void {
      chosen.set(session.id, { target, latest: latestOf(session) });
    },
    /** Undefined for a prompt about something else, and where the host has to say that there is nothing to revise. */
    targetOf(prompt: string, session: Session): RevisionTargetSelector | undefined {
      if (!COMMAND.test(prompt.trim())) return undefined;
      const choice = chosen.get(session.id);
      const target = choice?.latest === latestOf(session) ? choice.target : latestPromptCorvantaGalleryTarget(session);
      const isKnown = target && storedTarget(revisionsOf(session), target.mediaType, targetIdOfSelector(target));
      return isKnown ? target : undefined;
    },
  };
}
