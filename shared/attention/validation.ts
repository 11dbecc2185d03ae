/*
 * Decides whether an unknown value may serve as an attention request or a stored record. Both go
 * through `parseRequest`, which tests the shape, then how kind, target and status fit together,
 * then the id. It answers null, where the sanitizing functions throw. A stored record is also
 * searched for members that the schemas would silently drop.
 */
import { hasExactKeys } from "../rules.ts";
import { expectedId } from "./record-ids.ts";
import {
  AttentionId,
  type TaskAttentionKind,
  TaskAttentionMetadata,
  TaskAttentionRecord,
  TaskAttentionRequest,
  type TaskAttentionStatus,
  type TaskAttentionTarget,
} from "./records.ts";

const mediaStatuses = ["succeeded", "partially-succeeded", "failed"] as const;

/**
 * Typed as a Record over the kinds, so a new kind doesn't compile until it has an entry here.
 */
const combinations: Record<
  TaskAttentionKind,
  { target: TaskAttentionTarget["kind"]; statuses: readonly TaskAttentionStatus[] }
> = {
  "prompt-image-terminal": { target: "prompt-image-result", statuses: mediaStatuses },
  "prompt-video-terminal": { target: "prompt-video-result", statuses: mediaStatuses },
  "image-to-ui-terminal": {
    target: "image-to-ui-result",
    statuses: ["succeeded", "failed", "cancelled", "interrupted"],
  },
  "prompt-drama-terminal": { target: "prompt-drama-result", statuses: ["succeeded", "failed"] },
  "thread-approval-required": { target: "thread-approval", statuses: ["approval-required", "resolved"] },
};

export const invalidRequest = () => new Error("Invalid task attention request");

export function sanitizeId(id: unknown): string {
  const { data } = AttentionId.safeParse(id);
  if (data === undefined) throw invalidRequest();
  return data;
}

/** Returns the request without unknown members, or null if the store would refuse it. */
export function parseRequest(value: unknown): TaskAttentionRequest | null {
  const { data } = TaskAttentionRequest.safeParse(value);
  // The id is computed again from the parsed status and target, so a caller can't choose its own.
  if (!data || !isValidCombination(data) || data.id !== expectedId(data.status, data.target)) return null;
  const { metadata, ...request } = data;
  // An optional member can be present as undefined. Metadata of `{ modelLabel: undefined }` leaves
  // nothing, and the result then has no metadata member at all.
  const kept = Object.entries(metadata ?? {}).filter(([, member]) => member !== undefined);
  return kept.length === 0 ? request : { ...request, metadata: Object.fromEntries(kept) };
}

export function sanitizeRequest(value: unknown): TaskAttentionRequest {
  const request = parseRequest(value);
  if (!request) throw invalidRequest();
  return request;
}

/** Stricter than for a request: we wrote the file, so an unknown member means that it is damaged. */
export function sanitizeStoredRecord(value: unknown): TaskAttentionRecord {
  // Strict at the top level only: unknown members of target and metadata are stripped here without
  // an error, so the checks below read the raw value.
  const { createdAtMs, updatedAtMs, unread, resolvedAtMs } = TaskAttentionRecord.parse(value);
  const stored = value as TaskAttentionRecord;
  const request = sanitizeRequest(stored);
  const tolerated = request.target.kind === "prompt-image-result" ? ["sessionIds"] : [];
  // Compares the raw target's keys with those that survived parsing. An image target with a text
  // as `sessionId` matches the first form of the union, which drops `sessionIds`; hence that one
  // exception.
  if (!hasExactKeys(stored.target, Object.keys(request.target), tolerated)) throw invalidRequest();
  TaskAttentionMetadata.strict().optional().parse(stored.metadata);
  return { ...request, createdAtMs, updatedAtMs, unread, resolvedAtMs };
}

function isValidCombination({ kind, status, target }: TaskAttentionRequest): boolean {
  const valid = combinations[kind];
  if (target.kind !== valid.target || !valid.statuses.includes(status)) return false;
  // The schema lets both ids be null, which suits a failed job, but a succeeded one must name its
  // document and revision.
  const needsDocument = target.kind === "image-to-ui-result" && status === "succeeded";
  return !needsDocument || (target.documentId !== null && target.revisionId !== null);
}
