// What a thread has stored is checked again at every read. One target that is not valid makes them all unreadable.
import type { MediaKind } from "../../account/media-models.ts";
import { hasExactKeys, isCount, isNonBlank, isRecord, isText } from "../../rules.ts";
import type { RevisionTargetSelector } from "../../session/queue/submission.ts";
import { isSafeIdentifier } from "../identifiers.ts";
import { isDraftPrompt } from "../revision/context.ts";
import { isInOwnVideoDraft, targetIdOf } from "../revision/identity.ts";
import { validatePromptCorvantaRevisionProposal } from "../revision/proposal.ts";
import type { PromptCorvantaRevisionContext } from "../revision/records.ts";
import { fullPromptRequest } from "../revision/request.ts";
import { normalizeLegacyVideoContext } from "./legacy-video.ts";
import type {
  PromptCorvantaRevisionIteration,
  PromptCorvantaRevisionSessionContext,
  PromptCorvantaRevisionTarget,
  PromptCorvantaVideoDraftSource,
} from "./records.ts";

export const TARGET_LISTS = { image: "imageTasks", video: "videoJobs" } as const;

export type TargetLookup =
  | { ok: true; target: PromptCorvantaRevisionTarget }
  | { ok: false; code: "target_unavailable" | "reference_unavailable" | "proposal_stale" };

export function normalizePromptCorvantaRevisionSessionContext(
  stored: unknown,
): { ok: true; context: PromptCorvantaRevisionSessionContext } | { ok: false; code: "context_invalid" } {
  // Anything but a version 1 record is replaced by an empty one. Its lists are then undefined,
  // which `normalizeTargets` refuses, so the result is "context_invalid". A thread without targets
  // therefore still needs both lists, even if empty.
  const lists = isRecord(stored) && stored.schemaVersion === 1 ? stored : {};
  const imageTasks = normalizeTargets(lists.imageTasks, "image");
  const videoJobs = normalizeTargets(lists.videoJobs, "video");
  if (!imageTasks || !videoJobs) return { ok: false, code: "context_invalid" };
  return { ok: true, context: { schemaVersion: 1, imageTasks, videoJobs } };
}

/** Finds a target that can be revised. A dismissed one still can. */
export function getPromptCorvantaRevisionTarget(
  revisions: PromptCorvantaRevisionSessionContext,
  mediaType: unknown,
  targetId: unknown,
): TargetLookup {
  // Any other media type is looked up among the videos.
  const target = storedTarget(revisions, mediaType === "image" ? "image" : "video", targetId);
  if (!target) return { ok: false, code: "target_unavailable" };
  // An empty list doesn't block. Missing references are reported before a stale proposal if a
  // target has both.
  if (target.unavailableReferenceIds?.length) return { ok: false, code: "reference_unavailable" };
  if (target.proposal?.status === "stale") return { ok: false, code: "proposal_stale" };
  return { ok: true, target };
}

/**
 * Entries are returned as they are, so `revisions` has to come from the normaliser above. An
 * unsafe or absent id gives undefined.
 */
export function storedTarget(
  revisions: PromptCorvantaRevisionSessionContext,
  mediaType: MediaKind,
  targetId: unknown,
): PromptCorvantaRevisionTarget | undefined {
  const targets = revisions[TARGET_LISTS[mediaType]];
  // "constructor" is a safe identifier too.
  return isSafeIdentifier(targetId) && Object.hasOwn(targets, targetId) ? targets[targetId] : undefined;
}

/**
 * The id goes into the member of its media type and the other one is null; `targetIdOfSelector`
 * reads it back by the same rule.
 */
export const selectorOf = (mediaType: MediaKind, targetId: string): RevisionTargetSelector =>
  mediaType === "image" ? { mediaType, taskId: targetId, jobId: null } : { mediaType, taskId: null, jobId: targetId };

export const targetIdOfSelector = (selector: RevisionTargetSelector): string =>
  selector.mediaType === "image" ? selector.taskId : selector.jobId;

/** Images first. */
export function targetSelectors({
  imageTasks,
  videoJobs,
}: PromptCorvantaRevisionSessionContext): RevisionTargetSelector[] {
  // Within each list the order is that of `Object.keys`: ids that look like array indices come
  // first in ascending order, the others as they were added.
  return [
    ...Object.keys(imageTasks).map((taskId) => selectorOf("image", taskId)),
    ...Object.keys(videoJobs).map((jobId) => selectorOf("video", jobId)),
  ];
}

/**
 * Null means refused. `upsertPromptCorvantaRevisionTarget` keeps that apart from undefined, which
 * stands for no source given.
 */
export function normalizePromptCorvantaVideoDraftSource(value: unknown): PromptCorvantaVideoDraftSource | null {
  if (!isRecord(value)) return null;
  const { kind, sessionId, messageId, artifactPath } = value;
  if (!isSafeIdentifier(sessionId) || !isSafeIdentifier(messageId)) return null;
  const keys = ["kind", "sessionId", "messageId"];
  // A message source that also has an `artifactPath` is refused, not trimmed.
  if (kind === "assistant-message" && hasExactKeys(value, keys)) return { kind, sessionId, messageId };
  if (kind !== "assistant-artifact" || !hasExactKeys(value, [...keys, "artifactPath"])) return null;
  return isAbsolutePath(artifactPath) ? { kind, sessionId, messageId, artifactPath } : null;
}

/**
 * `Number.isFinite` doesn't convert, so "5" fails like NaN and Infinity; 0 passes.
 */
export const isMoment = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0;

/**
 * "/a", "\a" and "C:/a" pass, while "a/b" and "C:a" fail. The form is checked without regard to
 * the platform, and nothing is looked up on disk.
 */
const isAbsolutePath = (value: unknown): value is string =>
  isText(value) && value.length <= 32_768 && !value.includes("\0") && /^(?:[A-Za-z]:)?[\\/]/.test(value);

function normalizeTargets(stored: unknown, mediaType: MediaKind): Record<string, PromptCorvantaRevisionTarget> | null {
  if (!isRecord(stored)) return null;
  const targets: Record<string, PromptCorvantaRevisionTarget> = {};
  for (const [key, value] of Object.entries(stored)) {
    // A refused key gives false and a refused value null; either one ends the read.
    const target = isSafeIdentifier(key) && normalizeTarget(value, mediaType, key);
    if (!target) return null;
    targets[key] = target;
  }
  return targets;
}

function normalizeTarget(stored: unknown, mediaType: MediaKind, key: string): PromptCorvantaRevisionTarget | null {
  if (!isRecord(stored)) return null;
  const context = normalizeLegacyVideoContext(stored.context);
  // The key has to equal the id inside the context, and the list has to fit its media type.
  // Selectors are made from the keys alone, so a mismatch would point them at another task.
  if (context?.mediaType !== mediaType || targetIdOf(context) !== key) return null;
  const isDraft = isInOwnVideoDraft(context);
  const iterations = normalizeIterations(stored.iterations, isDraft);
  if (!iterations) return null;

  // Each returns null for a value that is not valid.
  const optionalMembers = {
    // On a target that isn't a draft, even a well-formed source makes the target invalid.
    source: (value: unknown) => (isDraft ? normalizePromptCorvantaVideoDraftSource(value) : null),
    // Repeated ids are dropped, so ["a", "a"] is read as ["a"].
    unavailableReferenceIds: (ids: unknown) =>
      Array.isArray(ids) && ids.every(isSafeIdentifier) ? [...new Set(ids)] : null,
    dismissedAtMs: (value: unknown) => (isMoment(value) ? value : null),
    proposal: (value: unknown) => normalizedProposal(value, context),
  };
  // Undefined counts as absent and the member is left out of the result. A stored null is present:
  // it goes to its reader, which refuses it.
  const present = Object.entries(optionalMembers)
    .filter(([name]) => stored[name] !== undefined)
    .map(([name, read]) => [name, read(stored[name])] as const);
  return present.some(([, value]) => value === null) ? null : { context, iterations, ...Object.fromEntries(present) };
}

function normalizeIterations(stored: unknown, isDraft: boolean): PromptCorvantaRevisionIteration[] | null {
  if (!Array.isArray(stored)) return null;
  // A draft may have been saved with its prompt emptied, and its iterations must still be
  // readable. Elsewhere a blank prompt is refused.
  const isPrompt = isDraft ? isDraftPrompt : isNonBlank;
  const iterations: PromptCorvantaRevisionIteration[] = [];
  for (const item of stored) {
    // An item that isn't a record is read as an empty one and fails at the missing version.
    const { contextVersion, prompt, appliedAtMs, parentResultId } = isRecord(item) ? item : {};
    if (!isCount(contextVersion) || !isPrompt(prompt) || !isMoment(appliedAtMs)) return null;
    if (parentResultId !== undefined && !isSafeIdentifier(parentResultId)) return null;
    // Spreading false adds nothing, so an absent parent doesn't become a member with the value
    // undefined.
    iterations.push({ contextVersion, prompt, appliedAtMs, ...(parentResultId !== undefined && { parentResultId }) });
  }
  return iterations;
}

function normalizedProposal(
  stored: unknown,
  context: PromptCorvantaRevisionContext,
): PromptCorvantaRevisionTarget["proposal"] | null {
  if (!isRecord(stored) || (stored.status !== "current" && stored.status !== "stale")) return null;
  // The stored target holds no request, so one is rebuilt from the context for the validator. A
  // proposal that doesn't pass against this context makes the whole target invalid.
  const request = fullPromptRequest(context, "Restore persisted proposal");
  const checked = validatePromptCorvantaRevisionProposal({ context, request, proposal: stored.proposal });
  // The status is taken over as stored, not worked out again.
  return checked.ok ? { status: stored.status, proposal: checked.proposal } : null;
}
