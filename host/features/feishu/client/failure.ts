import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { parseJson } from "../account-file.ts";
import {
  authenticationError,
  cancelledError,
  offlineError,
  permissionError,
  runtimeUnavailable,
  schemaError,
} from "../errors.ts";

export type ExitKind = "start" | "nonzero" | "schema" | "timeout" | "cancelled" | "termination";

export interface ClientExit {
  exitCode: number;
  stderr: string;
}

const BAD_ARGUMENTS = 2;
/** The login is missing or has run out, or the user hasn't the permission. */
export const NOT_PERMITTED = 3;
const NO_NETWORK = 4;
const NEEDS_CONFIRMATION = 10;

const failures: Record<ExitKind, (diagnosticsId: string) => AgendaDomainError> = {
  start: runtimeUnavailable,
  schema: schemaError,
  cancelled: cancelledError,
  nonzero: (id) => new AgendaDomainError("AGENDA_SOURCE_OFFLINE", "agenda.larkCommandFailed", true, id),
  timeout: (id) => new AgendaDomainError("AGENDA_RUNTIME_TIMEOUT", "agenda.runtimeTimeout", true, id),
  termination: (id) => new AgendaDomainError("AGENDA_SOURCE_OFFLINE", "agenda.runtimeTerminationFailed", false, id),
};

/** The client has run and said no. */
export class LarkRefusal extends AgendaDomainError {
  /** The service has certainly changed nothing. */
  readonly isUnsent: boolean;
  /** The service's own number of the failure. */
  readonly serviceCode: number | null;

  constructor({ envelope }: AgendaDomainError, { exitCode, stderr }: ClientExit) {
    super(envelope.code, envelope.messageKey, envelope.retryable, envelope.diagnosticsId);
    this.isUnsent = [BAD_ARGUMENTS, NOT_PERMITTED, NEEDS_CONFIRMATION].includes(exitCode);
    const printed = parseJson(stderr);
    const code = isRecord(printed) && isRecord(printed.error) ? printed.error.code : null;
    this.serviceCode = typeof code === "number" ? code : null;
  }
}

/** The client's output may hold tokens, so a failure is named by a hash of what was asked and how it ended. */
export function sanitizeLarkFailure(
  command: string,
  timeoutMs: number,
  exitKind: ExitKind,
  exit?: ClientExit,
): AgendaDomainError {
  const diagnosticsId = `lark-${fnv1a(`${command}:${timeoutMs}:${exitKind}`).toString(16)}`;
  const isOwnCommand = command.startsWith("auth.");
  const isUnauthorized = exitKind === "nonzero" && isOwnCommand;
  const failure = (isUnauthorized ? authenticationError : failures[exitKind])(diagnosticsId);
  if (!exit) return failure;
  if (exit.exitCode === NO_NETWORK) return new LarkRefusal(offlineError(diagnosticsId), exit);
  const isWithheld = exit.exitCode === NOT_PERMITTED && !isOwnCommand;
  return new LarkRefusal(isWithheld ? permissionError(diagnosticsId) : failure, exit);
}

function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  return hash >>> 0;
}
