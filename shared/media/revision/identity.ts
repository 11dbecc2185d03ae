/*
 * Derives the identity that ties a request or response to one version of a context, and compares a
 * claimed identity with it. identityOf reads a checked context, while claimedIdentity salvages
 * what it can from unchecked input for an error response. identityErrors then reports each way in
 * which a claim differs. The draft helpers build and recognize session ids from a target id.
 */
import type { MediaKind } from "../../account/media-models.ts";
import { isRecord, isText } from "../../rules.ts";
import { isSafeIdentifier } from "../identifiers.ts";
import type { PromptCorvantaRevisionContext, RevisionIdentity, RevisionValidationCode } from "./records.ts";

export const IDENTITY_KEYS = ["contextVersion", "mediaType", "sessionId", "taskId", "jobId"] as const;

export const targetIdOf = (context: PromptCorvantaRevisionContext): string =>
  context.mediaType === "image" ? context.taskId : context.jobId;

export function identityOf(context: PromptCorvantaRevisionContext): RevisionIdentity {
  const { contextVersion, mediaType, sessionId } = context;
  // The id of the other medium is null rather than absent, because the key checks require both
  // members.
  const taskId = context.mediaType === "image" ? context.taskId : null;
  const jobId = context.mediaType === "video" ? context.jobId : null;
  return { contextVersion, mediaType, sessionId, taskId, jobId };
}

/** As much of an identity as an unchecked request has. */
export function claimedIdentity(request: unknown): RevisionIdentity {
  // A request that is no record ends as version 0, "image", an empty session and two null ids.
  const { contextVersion, mediaType, sessionId, taskId, jobId } = isRecord(request) ? request : {};
  const isVideo = mediaType === "video";
  return {
    contextVersion: Number.isInteger(contextVersion) ? (contextVersion as number) : 0,
    mediaType: isVideo ? "video" : "image",
    sessionId: isText(sessionId) ? sessionId : "",
    taskId: !isVideo && isText(taskId) ? taskId : null,
    jobId: isVideo && isText(jobId) ? jobId : null,
  };
}

export function identityErrors(
  claimed: Record<string, unknown>,
  context: PromptCorvantaRevisionContext,
): RevisionValidationCode[] {
  // The comparison is strict: an image request without jobId has undefined where null is due, and
  // gets target_mismatch.
  const own = identityOf(context);
  const errors: RevisionValidationCode[] = [];
  if (claimed.contextVersion !== own.contextVersion) errors.push("context_version_stale");
  if (claimed.mediaType !== own.mediaType) errors.push("media_type_mismatch");
  if (claimed.sessionId !== own.sessionId) errors.push("session_mismatch");
  if (claimed.taskId !== own.taskId || claimed.jobId !== own.jobId) errors.push("target_mismatch");
  return errors;
}

/** The thread in which a studio keeps the unsent draft of a task or job. */
export function draftSessionId(mediaType: MediaKind, targetId: string): string {
  return `${mediaType === "image" ? "prompt-corvanta-draft-" : "prompt-corvanta-video-draft-"}${targetId}`;
}

/** Only there may a video's prompt and settings be incomplete. */
export function isInOwnVideoDraft({ sessionId, jobId }: { sessionId?: unknown; jobId?: unknown }): boolean {
  // The job id is checked first, which also narrows it to the string that draftSessionId needs.
  return isSafeIdentifier(jobId) && sessionId === draftSessionId("video", jobId);
}
