/*
 * Turns the callbacks of one streamed model reply into deltas for the session's thread. Answer and
 * reasoning text passes through write, which gathers it in a shared map, and flush, which hands it
 * to emit at intervals; answer text also goes to an ArrivingAnswer. Tool arguments take a separate
 * path through a coalescer and are added up per call. A withdrawal swaps the current answer for a
 * new stream, which later callbacks then write to. The host's map of last streams follows that
 * swap, so that discardAnswerStream takes back the current one.
 */
import { randomUUID } from "node:crypto";
import { MODEL_RETRY_STEP } from "../../../shared/session/progress/runtime-step.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderStreamObserver } from "../../providers/transport/streams/stream-observer.ts";
import type { LiveAnswerStream } from "../../sessions/events/event-state.ts";
import { ToolArgsDeltaCoalescer } from "../../sessions/timeline/args-delta-coalescer.ts";
import type { StreamedToolArguments } from "../plans/streamed-calls.ts";
import { ArrivingAnswer } from "./arriving-answer.ts";
import type { ModelCall, StreamTarget } from "./model-call.ts";

export interface ThreadStream {
  readonly observer: ProviderStreamObserver;
  /** The arguments of each tool call, as far as they have arrived. */
  toolArguments(): StreamedToolArguments[];
  /** Hands on what still waits and ends the streams that have shown text, however the attempt ended. */
  close(): void;
}

const flushIntervalMs = 50;

interface ArrivingStream extends LiveAnswerStream {
  /** Of the text that has been handed on. */
  length: number;
}

/** Carries what one attempt streams into the session's thread, until its signal fires. */
export function openThreadStream(host: CorvantaBackendHost, call: ModelCall, target: StreamTarget): ThreadStream {
  const { sessionId } = call;
  const { agentRole, abortSignal, unfinishedAnswer } = call.options;
  const { turnMessageId } = target;
  const streamId = `stream-${randomUUID()}`;
  let answer: ArrivingStream = {
    streamId: unfinishedAnswer?.streamId ?? streamId,
    ...target,
    sawText: false,
    length: 0,
  };
  const reasoning: ArrivingStream = {
    streamId: `${streamId}-reasoning`,
    turnMessageId,
    phase: "reasoning",
    sawText: false,
    length: 0,
  };
  let kept = new ArrivingAnswer(host, sessionId, answer);
  // Keyed by the stream object, so answer and reasoning gather separately but share one pause.
  const waiting = new Map<ArrivingStream, string>();
  let pause: NodeJS.Timeout | undefined;
  const calls = new Map<number, StreamedToolArguments>();
  const coalescer = new ToolArgsDeltaCoalescer({
    flushIntervalMs,
    flushBytes: 2_048,
    emit: (_, delta) => host.emitToolArgsDelta(sessionId, delta, agentRole),
  });
  host.lastAssistantStreamBySession.set(sessionId, answer);

  function emit(stream: ArrivingStream, textDelta: string, done: boolean): void {
    // The offset is taken before the length grows: "Hel" goes out at 0, then "lo" at 3, which
    // leaves a length of 5.
    const { streamId, phase, length: textOffset } = stream;
    stream.length += textDelta.length;
    // It stands there with its last word, which the model writes anew.
    const replaces = stream.streamId === unfinishedAnswer?.streamId && textOffset === 0;
    const delta = { streamId, turnMessageId, textDelta, textOffset, phase, done, ...(replaces && { replaces }) };
    host.emitAssistantDelta(sessionId, delta, agentRole);
  }

  /** Fast models send a thousand pieces a second: after the first, what comes within a moment goes as one. */
  function write(stream: ArrivingStream, text: string): void {
    if (abortSignal?.aborted || text === "") return;
    stream.sawText = true;
    waiting.set(stream, (waiting.get(stream) ?? "") + text);
    if (!pause) flush();
  }

  // The pause is set before the map is cleared: a flush that finds text starts another pause, and
  // one that finds none lifts it. With pieces at 0, 10 and 30 ms, the first goes out at once, the
  // other two together at 50, and the empty flush at 100 lets the next piece through immediately.
  function flush(): void {
    clearTimeout(pause);
    pause = waiting.size > 0 ? setTimeout(flush, flushIntervalMs) : undefined;
    const texts = [...waiting];
    waiting.clear();
    for (const [stream, text] of texts) {
      if (stream === answer) kept.write(text);
      emit(stream, text, false);
    }
  }

  /** What comes after it is an answer of its own. */
  function withdrawAnswer(): void {
    // Text that still waits was not shown, so it is dropped before it can be flushed under the old
    // stream.
    waiting.delete(answer);
    const { streamId: withdrawnId, phase, sawText } = answer;
    const delta = { streamId: withdrawnId, turnMessageId, phase, textDelta: "", done: true };
    if (sawText) host.emitAssistantDelta(sessionId, { ...delta, discarded: true, withdrawn: true }, agentRole);
    kept.end();
    // The new id makes offsets start at 0 again without touching what was sent under the old one.
    // The unfinished text is then written again, because the withdrawal took it away with the
    // rest.
    answer = { ...answer, streamId: `stream-${randomUUID()}`, sawText: false, length: 0 };
    kept = new ArrivingAnswer(host, sessionId, answer);
    host.lastAssistantStreamBySession.set(sessionId, answer);
    write(answer, unfinishedAnswer?.text ?? "");
  }

  // An unfinished answer is seeded first, under its old stream id, so the model's continuation
  // follows it at the right offset.
  write(answer, unfinishedAnswer?.text ?? "");
  return {
    observer: {
      onTextDelta: (text) => write(answer, text),
      onTextWithdrawn: withdrawAnswer,
      onReasoningDelta: (text) => write(reasoning, text),
      onToolArgsDelta({ index: toolCallIndex, name, argsDelta }) {
        if (abortSignal?.aborted) return;
        const earlier = calls.get(toolCallIndex);
        // Providers may send the name with just one piece, so an earlier name is kept. '{"a"'
        // followed by ':1}' gives a total length of 7.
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
      onRetryWait(isWaiting) {
        // Waiting and done share one id per turn, so both states belong to the same step.
        const id = MODEL_RETRY_STEP + turnMessageId;
        host.pushRuntimeStepWithId(id, "runtime", "Model retry", "", isWaiting ? "pending" : "done");
      },
    },
    toolArguments: () => [...calls.values()],
    close() {
      coalescer.flush();
      flush();
      // The flush above starts a new pause if it found text; without this the timer would outlive
      // the attempt.
      clearTimeout(pause);
      if (reasoning.sawText) emit(reasoning, "", true);
      // Also true when there was no unfinished answer, since a number differs from undefined. If
      // 12 characters were seeded and the length is still 12, the model added nothing, and the
      // final delta puts back the last word that the seed lacks.
      const hasGoneOn = answer.length !== unfinishedAnswer?.text.length;
      if (answer.sawText) emit(answer, hasGoneOn ? "" : unfinishedAnswer.lastWord, true);
      if (answer.sawText) kept.end();
    },
  };
}

/** Takes back the answer that has just been streamed. */
export function discardAnswerStream(host: CorvantaBackendHost, { sessionId, options }: ModelCall): void {
  const stream = host.lastAssistantStreamBySession.get(sessionId);
  // The last stream may belong to another turn or be none at all; then nothing is taken back. The
  // entry is deleted at the end, so a second call does nothing.
  if (!stream || stream.turnMessageId !== options.streamToThread?.turnMessageId || stream.phase !== "answer") return;
  const { streamId, turnMessageId, phase } = stream;
  const delta = { streamId, turnMessageId, phase, textDelta: "", done: true, discarded: true };
  host.emitAssistantDelta(sessionId, delta, options.agentRole);
  host.lastAssistantStreamBySession.delete(sessionId);
}
