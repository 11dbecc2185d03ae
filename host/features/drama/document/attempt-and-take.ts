/*
 * Turns unknown data into generation attempts and takes. The fields of an attempt stand in tables
 * that pair each name with its check, and the same tables supply the list of known keys, so a new
 * field needs just one entry. A take has a fixed list of keys, and its hash is checked by hand
 * because it may be null.
 */
import { DRAMA_GENERATION_STATUSES } from "../../../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaTake } from "../../../../shared/drama/project-records.ts";
import { isText } from "../../../../shared/rules.ts";
import {
  type Check,
  count,
  exactKeys,
  identifier,
  knownKeys,
  members,
  oneOf,
  optionalMembers,
  text,
  textOrNull,
} from "./field-checks.ts";
import { parseShot } from "./shot.ts";

/** Of a file's content. Documents may hold either letter case. */
export const isSha256 = (value: unknown): value is string => isText(value) && /^[0-9a-f]{64}$/i.test(value);

/**
 * Absent and null both become null, so the result holds the key either way. The members in order,
 * in contrast, may stay absent.
 */
const orNull =
  <Value>(check: Check<Value>): Check<Value | null> =>
  (value, label) =>
    value === undefined || value === null ? null : check(value, label);

const status = oneOf(DRAMA_GENERATION_STATUSES);

const attemptMembers = { id: identifier, shotId: identifier, provider: text, status, createdAt: text };
const results = {
  outputUri: textOrNull,
  jobId: orNull(text),
  errorMessage: orNull(text),
  takeId: orNull(identifier),
};
/**
 * The submitted shot goes through the full shot parser, so it must meet the same rules as a shot
 * of the project.
 */
const order = { errorCode: text, episodeId: identifier, submittedShot: parseShot, submittedContext: text };
const known = [attemptMembers, results, order].flatMap(Object.keys);

export function parseAttempt(value: unknown): DramaGenerationAttempt {
  const label = "generation attempt";
  const fields = knownKeys(value, label, known);
  // Called for its error alone, so a wrong status is reported ahead of other wrong members. The
  // value itself is taken by members below.
  status(fields.status, `${label}.status`);
  return {
    ...members(fields, label, attemptMembers),
    ...members(fields, label, results),
    ...optionalMembers(fields, label, order),
  };
}

export function parseTake(value: unknown): DramaTake {
  const fields = exactKeys(value, "take", [
    "id",
    "shotId",
    "generationAttemptId",
    "uri",
    "sha256",
    "durationMs",
    "createdAt",
  ]);
  const { sha256 } = fields;
  // Null passes but undefined does not, so the key must be there. The letter case is kept as
  // given, and whoever compares hashes has to level it.
  if (sha256 !== null && !isSha256(sha256)) throw new Error("take.sha256 is invalid");
  return {
    ...members(fields, "take", { id: identifier, shotId: identifier, generationAttemptId: identifier, uri: text }),
    sha256,
    ...members(fields, "take", { durationMs: count, createdAt: text }),
  };
}
