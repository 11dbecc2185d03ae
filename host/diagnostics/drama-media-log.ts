import { safeSupportId } from "../../shared/account/support-id.ts";
import { words } from "../../shared/text/words.ts";
import { nowIso } from "../core/clock.ts";
import { createBoundedJsonlLog } from "../core/storage/bounded-jsonl-log.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { parseProviderRequests } from "../velmora/media/provider-diagnostics.ts";

const identifierMembers = words(`
  phase providerId jobId batchId taskId model requestedModel deliveredModel mode
  resolution aspectRatio status creditSettlementStatus relayCode failureKind errorCode
  errorName providerTaskId providerRequestId outputMimeType
`);
const numberMembers = words(`
  index count shortfall elapsedMs durationSeconds pollIndex relayStatus upstreamStatus
  outputSizeBytes targetWidth targetHeight
`);

/**
 * Keeps the record of a paid generation for a drama project, whether this run writes logs or not: it is what a support
 * request is answered from. Returns true if the record was a drama media record.
 */
export function logDramaMediaRecord(
  host: CorvantaBackendHost,
  kind: string,
  sessionId: string,
  payload: Record<string, unknown>,
): boolean {
  if (kind !== "prompt_corvanta_image" && kind !== "prompt_corvanta_video") return false;
  const path = host.getDramaGenerationLogPath(sessionId);
  if (path === undefined) return false;

  const record = { ts: nowIso(), kind, sessionId, payload: dramaMediaLogMetadata(payload) };
  if (host.sessionLog.enabled) {
    host.sessionLog.appendDebug(record);
    return true;
  }
  try {
    createBoundedJsonlLog(path).append(JSON.stringify(record));
  } catch {
    // The generation itself went well, and its caller can do nothing about the log.
  }
  return true;
}

/** The members that tell how a generation went, and nothing of what was generated. */
export function dramaMediaLogMetadata(payload: Record<string, unknown>): Record<string, unknown> {
  const isKept = (member: string) => {
    const value = payload[member];
    if (value === null) return true;
    if (numberMembers.includes(member)) return Number.isFinite(value);
    return safeSupportId(value) !== undefined || (member === "outputMimeType" && isOutputType(value));
  };
  const kept = [...identifierMembers, ...numberMembers].filter(isKept);
  const { providerRequests } = payload;
  return {
    ...Object.fromEntries(kept.map((member) => [member, payload[member]])),
    ...(Array.isArray(providerRequests) && { providerRequests: parseProviderRequests(providerRequests) }),
  };
}

const isOutputType = (value: unknown) => value === "image/png" || value === "video/mp4";
