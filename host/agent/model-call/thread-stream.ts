import { randomUUID } from "node:crypto";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderStreamObserver } from "../../providers/transport/streams/stream-observer.ts";
import type { LiveAnswerStream } from "../../sessions/events/event-state.ts";
import { ToolArgsDeltaCoalescer } from "../../sessions/timeline/args-delta-coalescer.ts";
import type { StreamedToolArguments } from "../plans/streamed-calls.ts";
import type { ModelCall, StreamTarget } from "./model-call.ts";

export interface ThreadStream {
  readonly observer: ProviderStreamObserver;
  /** The arguments of each tool call, as far as they have arrived. */
  toolArguments(): StreamedToolArguments[];
  /** Hands on what still waits and ends the streams that have shown text, however the attempt ended. */
  close(): void;
}

/** Carries what one attempt streams into the session's thread, until its signal fires. */
export function openThreadStream(host: CorvantaBackendHost, call: ModelCall, target: StreamTarget): ThreadStream {
  const { sessionId } = call;
  const { agentRole, abortSignal } = call.options;
  const { turnMessageId } = target;
  const streamId = `stream-${randomUUID()}`;
  const answer = { streamId, ...target, sawText: false };
  const reasoning = { streamId: `${streamId}-reasoning`, turnMessageId, phase: "reasoning" as const, sawText: false };
  const calls = new Map<number, StreamedToolArguments>();
  const coalescer = new ToolArgsDeltaCoalescer({
    flushIntervalMs: 50,
    flushBytes: 2_048,
    emit: (_, delta) => host.emitToolArgsDelta(sessionId, delta, agentRole),
  });
  host.lastAssistantStreamBySession.set(sessionId, answer);

  function emit({ streamId, phase }: LiveAnswerStream, textDelta: string, done: boolean): void {
    host.emitAssistantDelta(sessionId, { streamId, turnMessageId, textDelta, phase, done }, agentRole);
  }

  function write(stream: LiveAnswerStream, text: string): void {
    if (abortSignal?.aborted || text === "") return;
    stream.sawText = true;
    emit(stream, text, false);
  }

  return {
    observer: {
      onTextDelta: (text) => write(answer, text),
      onReasoningDelta: (text) => write(reasoning, text),
      onToolArgsDelta({ index: toolCallIndex, name, argsDelta }) {
        if (abortSignal?.aborted) return;
        const earlier = calls.get(toolCallIndex);
        const argumentsText = (earlier?.argumentsText ?? "") + argsDelta;
        calls.set(toolCallIndex, { index: toolCallIndex, name: name ?? earlier?.name, argumentsText });
        coalescer.push(sessionId, {
          streamId,
          turnMessageId,
          toolCallIndex,
          toolName: name ?? null,
          argsDelta,
          totalArgsLength: argumentsText.length,
        });
      },
    },
    toolArguments: () => [...calls.values()],
    close() {
      coalescer.flush();
      for (const stream of [reasoning, answer]) if (stream.sawText) emit(stream, "", true);
    },
  };
}

/** Takes back the answer that has just been streamed. */
export function discardAnswerStream(host: CorvantaBackendHost, { sessionId, options }: ModelCall): void {
  const stream = host.lastAssistantStreamBySession.get(sessionId);
  if (!stream || stream.turnMessageId !== options.streamToThread?.turnMessageId || stream.phase !== "answer") return;
  const { streamId, turnMessageId, phase } = stream;
  const delta = { streamId, turnMessageId, phase, textDelta: "", done: true, discarded: true };
  host.emitAssistantDelta(sessionId, delta, options.agentRole);
  host.lastAssistantStreamBySession.delete(sessionId);
}
