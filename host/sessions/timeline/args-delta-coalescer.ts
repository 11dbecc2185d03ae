import type { ToolArgsDelta } from "../../../shared/session/progress/runtime-event.ts";

export interface ToolArgsDeltaCoalescerOptions {
  /** The longest time that a piece waits, in milliseconds. */
  flushIntervalMs: number;
  /** The length of the joined text, in characters, that is passed on at once. */
  flushBytes: number;
  emit: (sessionId: string, delta: ToolArgsDelta) => void;
  schedule?: (flush: () => void, delayMs: number) => unknown;
  cancel?: (timer: unknown) => void;
}

/**
 * Joins the many small pieces of a streamed tool call, so that the page hears of them a few times a second. One piece
 * never mixes two calls, and the pieces of a call keep their order.
 */
export class ToolArgsDeltaCoalescer {
  readonly #options: Required<ToolArgsDeltaCoalescerOptions>;
  #waiting: { sessionId: string; delta: ToolArgsDelta } | null = null;
  #timer: unknown = null;

  constructor(options: ToolArgsDeltaCoalescerOptions) {
    this.#options = {
      schedule: setTimeout,
      cancel: (timer) => clearTimeout(timer as NodeJS.Timeout),
      ...options,
    };
  }

  push(sessionId: string, delta: ToolArgsDelta): void {
    if (this.#waiting && !this.#isOfWaitingCall(sessionId, delta)) this.flush();
    const earlier = this.#waiting?.delta;
    const joined = earlier
      ? {
          ...earlier,
          toolName: earlier.toolName ?? delta.toolName,
          argsDelta: earlier.argsDelta + delta.argsDelta,
          totalArgsLength: delta.totalArgsLength,
        }
      : { ...delta };
    this.#waiting = { sessionId, delta: joined };
    if (joined.argsDelta.length >= this.#options.flushBytes) this.flush();
    else this.#timer ??= this.#options.schedule(() => this.flush(), this.#options.flushIntervalMs);
  }

  /** Passes on what waits; to be called at the end of a stream. */
  flush(): void {
    if (this.#timer !== null) this.#options.cancel(this.#timer);
    this.#timer = null;
    const waiting = this.#waiting;
    this.#waiting = null;
    if (waiting) this.#options.emit(waiting.sessionId, waiting.delta);
  }

  #isOfWaitingCall(sessionId: string, { streamId, toolCallIndex }: ToolArgsDelta): boolean {
    const waiting = this.#waiting;
    return (
      waiting?.sessionId === sessionId &&
      waiting.delta.streamId === streamId &&
      waiting.delta.toolCallIndex === toolCallIndex
    );
  }
}
