// Every failure of the connector. None carries anything that the client printed.
import { AgendaDomainError, type AgendaErrorCode, type AgendaErrorEnvelope } from "../../../shared/agenda/errors.ts";

/**
 * Fixes everything but the diagnostics id, which the place of the failure supplies:
 * schemaError("lark-task-schema") builds a new error at that moment, with its own stack.
 */
const failure = (code: AgendaErrorCode, messageKey: string, retryable: boolean) => (diagnosticsId: string) =>
  new AgendaDomainError(code, messageKey, retryable, diagnosticsId);

/**
 * Several failures here share one code and differ in message key or in whether a retry is offered,
 * so hasCode can't tell them apart.
 */
export const authenticationError = failure("AGENDA_SOURCE_DISCONNECTED", "agenda.authorizationFailed", false);
/** The login has run out, or a permission of it is missing. */
export const permissionError = failure("AGENDA_SOURCE_DISCONNECTED", "agenda.permissionMissing", false);
/** The login can read, and nothing else. */
export const writePermissionError = failure("AGENDA_SOURCE_DISCONNECTED", "agenda.writePermissionMissing", false);
export const configurationError = failure("AGENDA_SOURCE_DISCONNECTED", "agenda.connectionFailed", true);
export const profileError = failure("AGENDA_SOURCE_DISCONNECTED", "agenda.profileInvalid", false);
/**
 * For answers of the client that don't hold together, such as a receipt whose link and document id
 * disagree, or a page token that comes twice.
 */
export const schemaError = failure("AGENDA_PROVIDER_SCHEMA_INVALID", "agenda.providerSchemaInvalid", false);
/**
 * Also thrown when a task mutation belongs to another account than the adapter's.
 */
export const policyError = failure("AGENDA_SOURCE_POLICY_DENIED", "agenda.sourcePolicyDenied", false);
export const readOnlyError = failure("AGENDA_SOURCE_POLICY_DENIED", "agenda.calendarExternalReadOnly", false);
export const offlineError = failure("AGENDA_SOURCE_OFFLINE", "agenda.sourceOffline", true);
/** The last refresh of the calendars failed, and what is shown is older. */
export const calendarOffline = failure("AGENDA_SOURCE_OFFLINE", "agenda.offline", true);
export const cancelledError = failure("AGENDA_RUNTIME_CANCELLED", "agenda.runtimeCancelled", false);
export const runtimeUnavailable = failure("AGENDA_RUNTIME_INSTALL_FAILED", "agenda.runtimeUnavailable", true);
export const installError = failure("AGENDA_RUNTIME_INSTALL_FAILED", "agenda.runtimeInstallFailed", true);
export const integrityError = failure("AGENDA_RUNTIME_INTEGRITY_FAILED", "agenda.runtimeIntegrityFailed", false);
export const corruptFileError = failure("AGENDA_FILE_QUARANTINED", "agenda.fileQuarantined", true);
export const fileError = failure("AGENDA_WRITE_FAILED", "agenda.writeFailed", true);
export const taskListRequired = failure("AGENDA_SOURCE_POLICY_DENIED", "agenda.taskListRequired", false);
/**
 * Retryable, unlike the next one with the same code. Deleting a task uses it, since a task already
 * gone counts as deleted and a repetition does no harm.
 */
export const failedWrite = failure("AGENDA_WRITE_FAILED", "agenda.remoteMutationFailed", true);
/**
 * The change may have arrived although its answer was lost. It is not retryable, because sending a
 * creation again could make a second task.
 */
export const uncertainWrite = failure("AGENDA_WRITE_FAILED", "agenda.remoteMutationReconciliationRequired", false);
export const revisionConflict = failure("AGENDA_REVISION_CONFLICT", "agenda.revisionConflict", false);
export const idempotencyConflict = failure("AGENDA_IDEMPOTENCY_CONFLICT", "agenda.idempotencyConflict", false);
export const pendingPushError = failure("AGENDA_IDEMPOTENCY_CONFLICT", "agenda.pendingPushInvariantViolation", false);

/**
 * Takes the message key from its caller and returns a finished error, not a function that waits
 * for the id.
 */
export const invalidInput = (messageKey: string, diagnosticsId: string): AgendaDomainError =>
  failure("AGENDA_INVALID_INPUT", messageKey, false)(diagnosticsId);

/** An agenda error stays as it is; anything else becomes the replacement. */
export const asAgendaError = (error: unknown, replacement: AgendaDomainError): AgendaDomainError =>
  error instanceof AgendaDomainError ? error : replacement;

/**
 * An error that is no agenda error is reported as offline, and therefore as retryable.
 */
export const envelopeOf = (error: unknown, diagnosticsId: string): AgendaErrorEnvelope =>
  asAgendaError(error, offlineError(diagnosticsId)).toJSON();

/**
 * Errors of other classes give false, also a FeishuConnectorError, whose codes are a separate set.
 */
export const hasCode = (error: unknown, code: AgendaErrorCode): boolean =>
  error instanceof AgendaDomainError && error.envelope.code === code;

/** What the document tools and the approval are told. They read the code from the message too. */
export class FeishuConnectorError extends Error {
  override readonly name = "FeishuConnectorError";
  /**
   * Two of these divide failed creations: FEISHU_NOT_SENT promises that no document was made,
   * while FEISHU_REMOTE_OUTCOME_UNKNOWN leaves it open, so a repetition might make a double.
   */
  readonly code:
    | "FEISHU_PERMISSION_REQUIRED"
    | "FEISHU_ACCOUNT_CHANGED"
    | "FEISHU_NOT_SENT"
    | "FEISHU_REMOTE_OUTCOME_UNKNOWN";

  /**
   * The code doubles as the message, so it must stay free of any further words. Details go into
   * the cause.
   */
  constructor(code: FeishuConnectorError["code"], options?: ErrorOptions) {
    super(code, options);
    this.code = code;
  }
}
