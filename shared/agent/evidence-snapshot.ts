// What one turn searched, read and changed, as it is stored with the session.
import { z } from "zod";
import { count, nonEmptyText, timestamp } from "../schemas.ts";

/**
 * The key itself must be present: null passes, but a record that leaves the key out fails to
 * parse.
 */
const textOrNull = z.string().nullable();
const texts = z.array(z.string());

/**
 * Only the shape is checked here. That discoveredByObservationId names an observation of the same
 * snapshot is up to the code that builds the record.
 */
export const EvidenceResource = z.object({
  id: nonEmptyText,
  kind: z.enum(["file", "directory", "url", "artifact"]),
  canonicalUri: nonEmptyText,
  /** The path shown to the model and the user. */
  displayValue: z.string(),
  scope: z.object({ kind: z.enum(["workspace", "attachment", "external"]), root: textOrNull }),
  identity: z.object({
    realPath: textOrNull,
    canonicalKey: textOrNull,
    sizeBytes: z.number().nullable(),
    mtimeMs: z.number().nullable(),
    /** Of the contents read in this turn. */
    contentDigest: textOrNull,
  }),
  trust: z.enum(["host_verified", "tool_reported", "unverified"]),
  discoveredByObservationId: nonEmptyText,
});
/**
 * Shares its name with the schema and is inferred from it, so a field changed above changes the
 * type too.
 */
export type EvidenceResource = z.infer<typeof EvidenceResource>;

export const EvidenceObservation = z.object({
  id: nonEmptyText,
  toolActionId: nonEmptyText,
  toolName: nonEmptyText,
  kind: z.enum(["discovery", "content_read", "content_match", "metadata_read", "command_output", "mutation"]),
  status: z.enum(["succeeded", "failed", "degraded"]),
  resourceRefs: texts,
  trust: z.enum(["host_verified", "tool_verified", "unstructured"]),
  /** The round of the tool loop; 0 for what the host registers itself. */
  round: count,
  summary: z.string(),
  contentDigest: textOrNull,
  createdAt: timestamp,
});
export type EvidenceObservation = z.infer<typeof EvidenceObservation>;

/**
 * Nothing ties completeness to the numbers: a set with totalObserved 250 and limit 100 parses with
 * any of the three values, so the writer has to keep them consistent.
 */
export const EvidenceResultSet = z.object({
  id: nonEmptyText,
  observationId: nonEmptyText,
  query: z.object({
    tool: z.enum(["glob_search", "grep_search", "run_command"]),
    rootResourceRef: nonEmptyText,
    pattern: z.string(),
  }),
  resourceRefs: texts,
  completeness: z.enum(["complete", "truncated", "unknown"]),
  totalObserved: count,
  limit: count,
  createdAtRound: count,
});
export type EvidenceResultSet = z.infer<typeof EvidenceResultSet>;

/**
 * The schema doesn't compare the two lists, so a selected ref that is absent from candidateRefs
 * still parses.
 */
export const EvidenceSelection = z.object({
  id: nonEmptyText,
  resultSetId: nonEmptyText,
  candidateRefs: texts,
  selectedRefs: texts,
  status: z.enum(["required", "resolved", "user_input_required"]),
  rationale: textOrNull,
  invalidAttemptCount: count,
});
export type EvidenceSelection = z.infer<typeof EvidenceSelection>;

/**
 * One malformed entry in any of the lists fails the whole snapshot, as does a schemaVersion other
 * than 1. A change of shape therefore affects whether stored snapshots can still be read.
 */
export const EvidenceSnapshot = z.object({
  schemaVersion: z.literal(1),
  sessionId: z.string(),
  turnMessageId: nonEmptyText,
  workspaceResourceRef: nonEmptyText,
  resources: z.array(EvidenceResource),
  observations: z.array(EvidenceObservation),
  resultSets: z.array(EvidenceResultSet),
  selections: z.array(EvidenceSelection),
  /** The observations of successful content reads. */
  terminalEvidenceRefs: texts,
  createdAt: timestamp,
  updatedAt: timestamp,
});
export type EvidenceSnapshot = z.infer<typeof EvidenceSnapshot>;

/**
 * A failed parse leaves data undefined, which never equals a session id, so malformed values and
 * snapshots of another session both give false. The caller keeps the original value, including
 * unknown keys that zod strips only from its parsed copy.
 */
export const isEvidenceSnapshot = (value: unknown, sessionId: string): value is EvidenceSnapshot =>
  EvidenceSnapshot.safeParse(value).data?.sessionId === sessionId;
