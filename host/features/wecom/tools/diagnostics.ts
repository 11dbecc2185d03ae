// What the debug log may say of a call and its result: names, types and codes, never a value.
import { isSafeInteger, isText } from "../../../../shared/rules.ts";
import { getWecomOperation } from "../catalog/catalog.ts";
import { isExitCode, RUN_PHASES } from "../connector/diagnostics.ts";
import type { WecomOperationResult } from "../connector/records.ts";
import { isKnownDiagnosticCode, safeWecomReceiptDiagnostic } from "../errors.ts";
import { digestOf, membersOf } from "../json.ts";

/**
 * Matches lower-case version 4 ids alone: the third group must open with 4 and the fourth with 8,
 * 9, a or b. The same id in capitals fails.
 */
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

/**
 * Keeps the first 16 characters of the id's digest, so that log lines about one call can be
 * matched without showing the id.
 */
export const wecomToolCorrelation = (toolCallId: string): string => digestOf(toolCallId).slice(0, 16);

export function wecomDiagnosticShape(input: unknown): { fields: Record<string, string>; missingRequired: string[] } {
  // An operation that the catalogue doesn't know leaves both lists empty, so the shape comes out
  // empty instead of throwing.
  const { allowedKeys = [], requiredKeys = [] } = getWecomOperation(membersOf(input).operation) ?? {};
  const parameters = membersOf(membersOf(input).parameters);
  const typeOf = (value: unknown) => (Array.isArray(value) ? "array" : value === null ? "null" : typeof value);
  // Starts from the catalogue's names, so a key that the model made up is never logged. With docid
  // allowed and required, { docid: null, foo: 1 } gives fields { docid: "null" } and lists docid
  // as missing too.
  const given = allowedKeys.filter((key) => Object.hasOwn(parameters, key));
  return {
    fields: Object.fromEntries(given.map((key) => [key, typeOf(parameters[key])])),
    missingRequired: requiredKeys.filter((key) => (parameters[key] ?? "") === ""),
  };
}

export function wecomResultDiagnostic({ outcome, verification, errorCode, data }: WecomOperationResult): object {
  const { remoteCode, diagnostics, requestDispatched } = membersOf(data);
  // Stands in where the data has no boolean requestDispatched. A failure alone doesn't tell
  // whether the request left, hence null.
  const byOutcome = { succeeded: true, partial: true, not_sent: false, failed: null }[outcome];
  return {
    outcome,
    verification: verification ?? (outcome === "succeeded" ? "pending" : "unknown"),
    errorCode: errorCode && safeWecomReceiptDiagnostic(errorCode),
    remoteCode: isSafeInteger(remoteCode) ? remoteCode : undefined,
    diagnostics: runDiagnostic(diagnostics),
    requestDispatched: typeof requestDispatched === "boolean" ? requestDispatched : byOutcome,
  };
}

/** A successful result's data comes from the service, so nothing of it is taken on trust. */
function runDiagnostic(diagnostics: unknown): object | undefined {
  const { requestId, phase, errorCode, exitCode, remoteCode } = membersOf(diagnostics);
  if (!isText(requestId) || !UUID.test(requestId) || !RUN_PHASES.some((known) => known === phase)) return;
  // An unfit id, phase or error code drops the whole entry, whereas an unfit number below is left
  // out alone: a remoteCode of 2147483647 passes and 2147483648 becomes undefined.
  if (!isText(errorCode) || !isKnownDiagnosticCode(errorCode)) return;
  return {
    requestId,
    phase,
    errorCode,
    exitCode: isExitCode(exitCode) ? exitCode : undefined,
    remoteCode: isSafeInteger(remoteCode) && Math.abs(remoteCode) < 2 ** 31 ? remoteCode : undefined,
  };
}
