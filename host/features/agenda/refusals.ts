// The agenda's errors that trying again can't mend.
import { AgendaDomainError } from "../../../shared/agenda/errors.ts";

/**
 * Returns the error without throwing it, as do the others here. The message key comes first, while
 * `notFound` and `policyDenied` take the diagnostics id first; both are strings, so the compiler
 * won't notice a swap.
 */
export const invalidInput = (messageKey: string, diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_INVALID_INPUT", messageKey, false, diagnosticsId);

/**
 * The default key serves callers that have no more specific message.
 */
export const notFound = (diagnosticsId: string, messageKey = "agenda.notFound") =>
  new AgendaDomainError("AGENDA_NOT_FOUND", messageKey, false, diagnosticsId);

export const revisionConflict = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_REVISION_CONFLICT", "agenda.revisionConflict", false, diagnosticsId);

export const idempotencyConflict = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_IDEMPOTENCY_CONFLICT", "agenda.idempotencyConflict", false, diagnosticsId);

export const remoteConflict = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_REMOTE_CONFLICT", "agenda.remoteConflict", false, diagnosticsId);

/**
 * The code and the message key differ in wording here: AGENDA_FILE_QUARANTINED goes with
 * agenda.stateCorrupt.
 */
export const stateCorrupt = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_FILE_QUARANTINED", "agenda.stateCorrupt", false, diagnosticsId);

/**
 * A caller can replace the message, but the code stays the same for every policy refusal.
 */
export const policyDenied = (diagnosticsId: string, messageKey = "agenda.sourcePolicyDenied") =>
  new AgendaDomainError("AGENDA_SOURCE_POLICY_DENIED", messageKey, false, diagnosticsId);

export const sourceDisconnected = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_SOURCE_DISCONNECTED", "agenda.sourceDisconnected", false, diagnosticsId);

export const providerSchemaInvalid = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_PROVIDER_SCHEMA_INVALID", "agenda.providerSchemaInvalid", false, diagnosticsId);
