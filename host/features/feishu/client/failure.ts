import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import { authenticationError, cancelledError, runtimeUnavailable, schemaError } from "../errors.ts";

export type ExitKind = "start" | "nonzero" | "schema" | "timeout" | "cancelled" | "termination";

const failures: Record<ExitKind, (diagnosticsId: string) => AgendaDomainError> = {
  start: runtimeUnavailable,
  schema: schemaError,
  cancelled: cancelledError,
  nonzero: (id) => new AgendaDomainError("AGENDA_SOURCE_OFFLINE", "agenda.larkCommandFailed", true, id),
  timeout: (id) => new AgendaDomainError("AGENDA_RUNTIME_TIMEOUT", "agenda.runtimeTimeout", true, id),
  termination: (id) => new AgendaDomainError("AGENDA_SOURCE_OFFLINE", "agenda.runtimeTerminationFailed", false, id),
};

/** The client's output may hold tokens, so a failure is named by a hash of what was asked and how it ended. */
export function sanitizeLarkFailure(command: string, timeoutMs: number, exitKind: ExitKind): AgendaDomainError {
  const diagnosticsId = `lark-${fnv1a(`${command}:${timeoutMs}:${exitKind}`).toString(16)}`;
  const isUnauthorized = exitKind === "nonzero" && command.startsWith("auth.");
  return (isUnauthorized ? authenticationError : failures[exitKind])(diagnosticsId);
}

function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  return hash >>> 0;
}
