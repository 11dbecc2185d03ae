// Each change returns a new thread and leaves the given one as it is.
import type { MediaKind } from "../../account/media-models.ts";
import type { Session } from "../../session/session.ts";
import { isSafeIdentifier } from "../identifiers.ts";
import { isInOwnVideoDraft, targetIdOf } from "../revision/identity.ts";
import type { PromptCorvantaRevisionContext } from "../revision/records.ts";
import { normalizeLegacyVideoContext } from "./legacy-video.ts";
import {
  isMoment,
  normalizePromptCorvantaRevisionSessionContext,
  normalizePromptCorvantaVideoDraftSource,
  storedTarget,
  TARGET_LISTS,
} from "./read-targets.ts";
import type { PromptCorvantaRevisionSessionContext, PromptCorvantaRevisionTarget } from "./records.ts";

/** Records what a task or job is made from. Returns the same thread if nothing is new, or if something is not valid. */
export function upsertPromptCorvantaRevisionTarget(
  session: Session,
  rawContext: unknown,
  appliedAtMs = Date.now(),
  videoDraftSource?: unknown,
): Session {
  const context = normalizeLegacyVideoContext(rawContext);
  // A key that the next read refuses would take all other targets with it.
  if (context?.sessionId !== session.id || !isSafeIdentifier(targetIdOf(context))) return session;
  const previous = storedTarget(revisionsOf(session), context.mediaType, targetIdOf(context));

  const source =
    videoDraftSource === undefined ? previous?.source : normalizePromptCorvantaVideoDraftSource(videoDraftSource);
  if (source === null || (source && !isInOwnVideoDraft(context))) return session;
  if (previous?.source && !isSame(previous.source, source)) return session;

  if (previous && sameCreationContext(previous.context, context)) {
    return source && !previous.source ? withTarget(session, { ...previous, source }) : session;
  }
  const contextVersion = Math.max(previous ? previous.context.contextVersion + 1 : 0, context.contextVersion);
  return withTarget(session, {
    context: { ...context, contextVersion },
    iterations: [...(previous?.iterations ?? []), { contextVersion, prompt: context.prompt, appliedAtMs }],
    ...(source && { source }),
    ...(previous?.dismissedAtMs !== undefined && { dismissedAtMs: previous.dismissedAtMs }),
  });
}

/** Null if the thread has no such target of its own. The time of the first dismissal stays. */
export function dismissPromptCorvantaRevisionTarget(
  session: Session,
  mediaType: MediaKind,
  targetId: string,
  dismissedAtMs = Date.now(),
): Session | null {
  const target = storedTarget(revisionsOf(session), mediaType, targetId);
  if (!isMoment(dismissedAtMs) || target?.context.sessionId !== session.id) return null;
  return withTarget(session, { ...target, dismissedAtMs: target.dismissedAtMs ?? dismissedAtMs });
}

/** The thread's targets; none if what it has stored is unreadable. */
export function revisionsOf(session: Session): PromptCorvantaRevisionSessionContext {
  const stored = normalizePromptCorvantaRevisionSessionContext(session.promptCorvantaRevisionContext);
  return stored.ok ? stored.context : { schemaVersion: 1, imageTasks: {}, videoJobs: {} };
}

/** Puts a target in the place of the one with the same id. */
export function withTarget(session: Session, target: PromptCorvantaRevisionTarget): Session {
  const revisions = revisionsOf(session);
  const list = TARGET_LISTS[target.context.mediaType];
  const targets = { ...revisions[list], [targetIdOf(target.context)]: target };
  return { ...session, promptCorvantaRevisionContext: { ...revisions, [list]: targets } };
}

/** A generation records its task with version 1 each time, so only a higher version counts as a change. */
function sameCreationContext(stored: PromptCorvantaRevisionContext, next: PromptCorvantaRevisionContext): boolean {
  return (
    next.contextVersion <= stored.contextVersion && isSame(stored, { ...next, contextVersion: stored.contextVersion })
  );
}

/** For normalised records, whose members have a fixed order. */
const isSame = (left: unknown, right: unknown) => JSON.stringify(left) === JSON.stringify(right);
