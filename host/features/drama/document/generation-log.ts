/*
 * Checks one entry of the generation log and builds it anew in a fixed member order. Type, status
 * and `logAvailable` are checked before the texts, so their failures come first.
 */
import {
  DRAMA_GENERATION_STATUSES,
  DRAMA_LOG_TYPES,
  type DramaGenerationLogEntry,
} from "../../../../shared/drama/generation-records.ts";
import { boundedText, exactKeys, identifier, members, oneOf, optionalMembers, text } from "./field-checks.ts";

const LABEL = "generation log";

const entryMembers = { id: identifier, label: boundedText(1000), createdAt: text, updatedAt: text };

const optionalOfEntry = {
  episodeId: identifier,
  targetId: identifier,
  sourceJobId: identifier,
  errorMessage: boundedText(4000),
};

/**
 * Type, status and `logAvailable` aren't in `entryMembers`, so this list must name them for
 * `exactKeys` to accept and require them.
 */
const required = ["id", "type", "label", "status", "createdAt", "updatedAt", "logAvailable"];

export function parseDramaGenerationLogEntry(value: unknown): DramaGenerationLogEntry {
  const fields = exactKeys(value, LABEL, required, Object.keys(optionalOfEntry));
  const type = oneOf(DRAMA_LOG_TYPES)(fields.type, `${LABEL} type`);
  const status = oneOf(DRAMA_GENERATION_STATUSES)(fields.status, `${LABEL} status`);
  // Takes real booleans only; 1 or "true" is refused.
  const logAvailable = oneOf([true, false])(fields.logAvailable, `${LABEL} logAvailable`);
  const { id, label, ...times } = members(fields, LABEL, entryMembers);
  return { id, type, label, status, ...times, ...optionalMembers(fields, LABEL, optionalOfEntry), logAvailable };
}
