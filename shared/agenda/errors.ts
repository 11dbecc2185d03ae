import { isNonBlank, isOneOf, isRecord } from "../rules.ts";

export const AGENDA_ERROR_CODES = [
  "AGENDA_INVALID_INPUT",
  "AGENDA_NOT_FOUND",
  "AGENDA_REVISION_CONFLICT",
  "AGENDA_IDEMPOTENCY_CONFLICT",
  "AGENDA_FILE_QUARANTINED",
  "AGENDA_WRITE_FAILED",
  "AGENDA_REMOTE_CONFLICT",
  "AGENDA_REMOTE_DELETED",
  "AGENDA_SOURCE_POLICY_DENIED",
  "AGENDA_SOURCE_OFFLINE",
  "AGENDA_SOURCE_DISCONNECTED",
  "AGENDA_PROVIDER_SCHEMA_INVALID",
  "AGENDA_RUNTIME_INSTALL_FAILED",
  "AGENDA_RUNTIME_INTEGRITY_FAILED",
  "AGENDA_RUNTIME_TIMEOUT",
  "AGENDA_RUNTIME_CANCELLED",
] as const;
export type AgendaErrorCode = (typeof AGENDA_ERROR_CODES)[number];

export interface AgendaErrorEnvelope {
  code: AgendaErrorCode;
  /** Such as "agenda.notFound". An error of WeCom carries its own code here. */
  messageKey: string;
  retryable: boolean;
  /** Names the place or the record concerned. */
  diagnosticsId: string;
}

export function isAgendaErrorEnvelope(value: unknown): value is AgendaErrorEnvelope {
  return (
    isRecord(value) &&
    isOneOf(AGENDA_ERROR_CODES)(value.code) &&
    isNonBlank(value.messageKey) &&
    typeof value.retryable === "boolean" &&
    isNonBlank(value.diagnosticsId)
  );
}

/** Only the message crosses the bridge, so it holds the key and the code: "agenda.notFound AGENDA_NOT_FOUND". */
export class AgendaDomainError extends Error {
  override readonly name = "AgendaDomainError";
  readonly envelope: AgendaErrorEnvelope;

  constructor(code: AgendaErrorCode, messageKey: string, retryable: boolean, diagnosticsId: string) {
    super(`${messageKey} ${code}`);
    this.envelope = { code, messageKey, retryable, diagnosticsId };
  }

  toJSON(): AgendaErrorEnvelope {
    return { ...this.envelope };
  }
}

/** The message with which connecting and refreshing fail while there is no connector for the source. */
export const SOURCES_NOT_CONFIGURED = "Agenda external sources are not configured.";
