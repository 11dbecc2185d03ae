import { randomUUID } from "node:crypto";
import type { ToolCallUse } from "../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";

/** What a model call came to, without a word of what was said. */
export interface ProviderTrace {
  protocolVersion: 1;
  sessionId: string;
  phase: string;
  mode: string;
  routeKind: string;
  healthy: boolean;
  reason: string;
  toolCalls: { id: string; name: string; operation: string | null }[];
}

/** The part of a model call's result that a trace tells of. */
export interface TracedCompletion extends Pick<ProviderTrace, "mode" | "routeKind" | "healthy" | "reason"> {
  toolCalls?: readonly ToolCallUse[];
}

const tracedOperations = ["command", "copy_file", "move_file", "copy_directory", "move_directory"];

/** Tells the observer, where there is one, how a model call went. */
export function emitProviderTrace(
  host: CorvantaBackendHost,
  sessionId: string,
  phase: string,
  { mode, routeKind, healthy, reason, toolCalls = [] }: TracedCompletion,
): void {
  const observe = host.options.providerTraceObserver;
  if (!observe) return;
  const trace: ProviderTrace = {
    protocolVersion: 1,
    sessionId,
    phase,
    mode,
    routeKind,
    healthy,
    reason,
    toolCalls: toolCalls.map(({ id, name, input }) => ({
      id,
      name,
      operation:
        name === "run_command" ? (tracedOperations.find((operation) => operation === input.operation) ?? null) : null,
    })),
  };
  host.appendSessionEvent(sessionId, "provider.trace", `provider-trace:${phase}:${randomUUID()}`, { phase, trace });
  // An observer that fails, now or later, is its own affair.
  void (async () => observe(trace))().catch(() => {});
}
