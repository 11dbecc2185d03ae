import type { AssistantDelta, ToolArgsDelta } from "../../../../shared/session/progress/runtime-event.ts";
import type { AgentRole } from "../../../../shared/session/progress/step-rules.ts";

/** A streamed piece that waits until the session's pause is confirmed. */
export type HeldStreamDelta =
  | { kind: "assistant"; delta: AssistantDelta; agentRole?: AgentRole }
  | { kind: "tool"; delta: ToolArgsDelta; agentRole?: AgentRole };

export interface StreamHold {
  /** While the pieces are handed on, they pass. */
  flushing: boolean;
  /** In the order of their arrival. */
  streams: HeldStreamDelta[];
}

/**
 * Keeps a piece back while its session is being paused, and returns true if it did. One that continues the last piece of
 * its stream is joined to it.
 */
export function holdStreamDelta(pause: StreamHold | undefined, next: HeldStreamDelta): boolean {
  if (!pause || pause.flushing) return false;
  const { streams } = pause;
  const last = streams.at(-1);
  const joined = last && last.agentRole === next.agentRole ? joinDeltas(last, next) : undefined;
  if (joined) streams[streams.length - 1] = joined;
  else streams.push({ ...next });
  return true;
}

/** Returns both as one if the second continues the first. */
export function joinDeltas(last: HeldStreamDelta, next: HeldStreamDelta): HeldStreamDelta | undefined {
  if (last.delta.streamId !== next.delta.streamId) return undefined;
  if (last.kind === "assistant" && next.kind === "assistant") {
    if (next.delta.replaces) return next;
    const { textDelta, textOffset, replaces } = last.delta;
    return { ...next, delta: { ...next.delta, textDelta: textDelta + next.delta.textDelta, textOffset, replaces } };
  }
  if (last.kind === "tool" && next.kind === "tool" && last.delta.toolCallIndex === next.delta.toolCallIndex) {
    return { ...next, delta: { ...next.delta, argsDelta: last.delta.argsDelta + next.delta.argsDelta } };
  }
  return undefined;
}
