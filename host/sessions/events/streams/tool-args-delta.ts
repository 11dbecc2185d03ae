import type { ToolArgsDelta } from "../../../../shared/session/progress/runtime-event.ts";
import type { AgentRole } from "../../../../shared/session/progress/step-rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { runtimeSummaryForSession } from "../session-summary.ts";
import { streamStep } from "../steps/runtime-step.ts";
import { holdStreamDelta } from "./pause-buffer.ts";

/** A silence that counts as a stall of the provider, in milliseconds. */
export const toolArgsStallThresholdMs = 15_000;
const loggedStretch = 1024;

/** Sends a piece of a tool call's arguments to the page, and logs how they come in. */
export function emitToolArgsDelta(
  host: CorvantaBackendHost,
  sessionId: string,
  delta: ToolArgsDelta,
  agentRole?: AgentRole,
): void {
  if (holdStreamDelta(host.userPausedSessions.get(sessionId), { kind: "tool", delta, agentRole })) return;

  logProgress(host, sessionId, delta, agentRole);
  const runtimeSummary = runtimeSummaryForSession(host, sessionId);
  if (!runtimeSummary) return;
  host.pushRuntimeEvent({
    type: "tool_args_delta",
    sessionId,
    runtimeSummary,
    step: streamStep(
      delta,
      "Tool arguments streaming",
      "The provider is streaming tool-call arguments.",
      "active",
      agentRole,
    ),
    toolArgsDelta: delta,
  });
}

/** To be called when a turn has ended: nothing more comes of its tool calls. */
export function forgetToolArgsProgress(host: CorvantaBackendHost, sessionId: string): void {
  for (const known of [host.toolArgsLastDeltaAtByStream, host.toolArgsDebugBucketByStream]) {
    for (const key of known.keys()) if (key.startsWith(`${sessionId}::`)) known.delete(key);
  }
}

/** A stretch of arguments is logged once, and every piece in which a file's path or content begins. */
function logProgress(host: CorvantaBackendHost, sessionId: string, delta: ToolArgsDelta, agentRole?: AgentRole): void {
  const { streamId, toolCallIndex, toolName, turnMessageId, argsDelta, totalArgsLength } = delta;
  const call = { streamId, toolCallIndex, toolName, turnMessageId };
  const key = [sessionId, streamId, toolCallIndex].join("::");

  const now = Date.now();
  const gapMs = now - (host.toolArgsLastDeltaAtByStream.get(key) ?? now);
  host.toolArgsLastDeltaAtByStream.set(key, now);
  if (gapMs >= toolArgsStallThresholdMs) {
    host.logDebugEvent("runtime_stall", sessionId, { ...call, gapMs, totalArgsLength });
  }

  const bucket = Math.floor(totalArgsLength / loggedStretch);
  const hasPathToken = argsDelta.includes('"path"');
  const hasContentToken = argsDelta.includes('"content"');
  if (bucket <= (host.toolArgsDebugBucketByStream.get(key) ?? -1) && !hasPathToken && !hasContentToken) return;
  host.toolArgsDebugBucketByStream.set(key, bucket);
  host.logDebugEvent("tool_args_delta", sessionId, {
    ...call,
    argsDeltaLength: argsDelta.length,
    totalArgsLength,
    hasPathToken,
    hasContentToken,
    agentRole: agentRole ?? null,
  });
}
