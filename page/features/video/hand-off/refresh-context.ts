/*
 * Brings a task's envelope up to date with its thread. The thread is read and, if its revision has
 * moved, classified and merged with what the envelope holds. Both requests take time in which the
 * user may go on, so each is followed by a check that the opening and envelope are still the ones
 * it began with. The opening is changed only after the last such check.
 */
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import { resolveVideoCorvantaTaskClassification } from "../context/apply-classification.ts";
import { collectTaskVideoCorvantaContext } from "../context/collect-task.ts";
import {
  buildVideoCorvantaRefreshOutcome,
  checkedAgainst,
  type VideoReelmarkRefreshResult,
} from "../context/conflicts.ts";
import { mergeVideoCorvantaDelta } from "../context/merge.ts";
import { adopt, keepAttachments, type VideoRoad } from "./road.ts";

/** Reads the source thread again, and takes what is new in it into the envelope. */
export async function refreshVideoReelmarkTaskContext(
  road: VideoRoad,
  envelope: VideoCorvantaContextEnvelope,
): Promise<VideoReelmarkRefreshResult> {
  const { opening, page } = road;
  const current = { envelope, records: opening.videoCorvantaSourceRecords };
  const { kind, sessionId, revision } = envelope.source;
  // Reads the envelope from the opening anew at each call. The version also catches a correction
  // made to the same source while a request was running, which adopting the result would
  // overwrite.
  function isCurrent(): boolean {
    const { source, version } = opening.videoCorvantaEnvelope;
    const isSameSource = source.kind === kind && source.sessionId === sessionId && source.revision === revision;
    return road.opening === opening && isSameSource && version === envelope.version;
  }
  if (!isCurrent()) return { kind: "cancelled" };
  if (kind === "direct") return { kind: "unchanged", result: { ...current, conflicts: [] } };

  const session = sessionId && (await page.api.getSession(sessionId));
  if (!isCurrent()) return { kind: "cancelled" };
  // A source without a session id ends here too, without a request.
  if (!session) return { kind: "missing" };
  const collected = collectTaskVideoCorvantaContext(
    session,
    opening.videoCorvantaInvocationFocus,
    opening.videoCorvantaInvocationAttachments,
  );
  // Merging the same chat again would raise every conflict that the user has settled, at each confirmation anew.
  if (collected.envelope.source.revision === revision) {
    // No merge, but the revision is noted as checked, and `adopt` puts that into the opening.
    const result = { ...current, envelope: checkedAgainst(envelope, revision), conflicts: [] };
    adopt(opening, result);
    return { kind: "unchanged", result };
  }

  const { collection } = await resolveVideoCorvantaTaskClassification(collected, (request) =>
    page.api.videoCorvantaClassifyContext(request),
  );
  if (!isCurrent()) return { kind: "cancelled" };
  const merged = mergeVideoCorvantaDelta(current, collection);
  const outcome = buildVideoCorvantaRefreshOutcome(current, merged, collection.envelope.source.revision);
  // The envelope names attachments only by id, so their files are kept before the merged envelope
  // is adopted.
  keepAttachments(opening, session.attachmentMemory);
  adopt(opening, outcome.result);
  return outcome;
}
