/*
 * Sends numbered commands down one pipe and matches the answers from the other to the promises
 * that wait for them. Incoming chunks are split into frames, parsed and checked, and then settle a
 * pending command or, as events, are passed over. A timeout, an abort, a pipe error or a malformed
 * frame all lead to one failure path, which rejects what is pending and calls the terminate
 * callback. A normal close takes the same path without that callback.
 */
import type { Readable, Writable } from "node:stream";
import { isNonBlank, isRecord, isSafeInteger } from "../../../../shared/rules.ts";
import { PipeFrames } from "./pipe-frames.ts";

/**
 * Bounds both directions: a command with its closing NUL, and the unfinished input together with
 * the next chunk.
 */
export const MAX_MESSAGE_BYTES = 24 * 1024 * 1024;
export const TIMED_OUT = "Chrome CDP capture timed out";
export const CANCELLED = "Chrome CDP capture was cancelled";
const MALFORMED = "Chrome CDP frame is malformed";
const TOO_LARGE = "Chrome CDP message exceeds limit";
const CLOSED = "Chrome CDP client is closed";

interface PendingCommand extends PromiseWithResolvers<unknown> {
  sessionId: string | undefined;
}

/** Speaks the DevTools protocol over a browser's pipes. The first breach of the protocol ends the browser. */
export class CdpClient {
  readonly #commands: Writable;
  readonly #answers: Readable;
  readonly #signal: AbortSignal | undefined;
  readonly #terminate: () => void;
  readonly #timer: NodeJS.Timeout;
  readonly #frames = new PipeFrames();
  readonly #pending = new Map<number, PendingCommand>();
  #nextId = 1;
  #isClosed = false;
  #failure: Error | undefined;

  /** `timeoutMs` bounds the whole session. */
  constructor(
    commands: Writable,
    answers: Readable,
    timeoutMs: number,
    signal: AbortSignal | undefined,
    terminate: () => void,
  ) {
    this.#commands = commands.on("error", this.connectionFailed);
    this.#answers = answers.on("error", this.connectionFailed).on("data", this.#onData).on("end", this.#onEnd);
    this.#signal = signal;
    this.#terminate = terminate;
    this.#timer = setTimeout(() => this.#fail(TIMED_OUT), timeoutMs);
    signal?.addEventListener("abort", this.#onAbort);
    // A signal that was aborted earlier sends no event, so it is asked directly. This comes last
    // because failing needs the timer and the terminate callback in place.
    if (signal?.aborted) this.#onAbort();
  }

  async command<Result>(method: string, params?: object, sessionId?: string): Promise<Result | null> {
    if (this.#isClosed) throw this.#failure ?? new Error(CLOSED);
    const id = this.#nextId++;
    const message = Buffer.from(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    if (message.length > MAX_MESSAGE_BYTES) throw new Error(TOO_LARGE);
    const command = { ...Promise.withResolvers<unknown>(), sessionId };
    // Registered before the write, so that a write that throws rejects this command along with the
    // others.
    this.#pending.set(id, command);
    try {
      this.#commands.write(message);
    } catch {
      this.connectionFailed();
    }
    const result = await command.promise;
    // A fatal frame may have followed the answer in the same chunk.
    this.assertHealthy();
    return result as Result | null;
  }

  assertHealthy(): void {
    if (this.#failure) throw this.#failure;
  }

  /** The normal end, which leaves the browser running. */
  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#timer);
    // The error listeners stay on the pipes, since a pipe can still break after the close. They
    // come off through releaseTerminalListeners, once the shutdown has put its own in place.
    this.#answers.off("data", this.#onData).off("end", this.#onEnd);
    this.#signal?.removeEventListener("abort", this.#onAbort);
    for (const { reject } of this.#pending.values()) reject(this.#failure ?? new Error(CLOSED));
    this.#pending.clear();
  }

  readonly connectionFailed = (): void => this.#fail("Chrome CDP connection failed");

  readonly releaseTerminalListeners = (): void => {
    for (const pipe of [this.#commands, this.#answers]) pipe.off("error", this.connectionFailed);
  };

  readonly #onAbort = () => this.#fail(CANCELLED);
  /**
   * Bytes left over at the end are a message that was cut off, which is another failure than a
   * pipe that ends between messages.
   */
  readonly #onEnd = () => this.#fail(this.#frames.bufferedBytes > 0 ? MALFORMED : "Chrome CDP pipe closed");

  readonly #onData = (chunk: Buffer) => {
    // Counts the whole chunk before it is split, even if it would complete a message. With
    // 25,165,820 bytes buffered, a chunk of 4 bytes still fits and one of 5 fails.
    if (this.#frames.bufferedBytes + chunk.length > MAX_MESSAGE_BYTES) return this.#fail(TOO_LARGE);
    for (const frame of this.#frames.push(chunk)) {
      const breach = this.#receive(parseFrame(frame));
      if (breach) return this.#fail(breach);
    }
  };

  /** Returns how the frame breaks the protocol, if it does. */
  #receive(frame: unknown): string | undefined {
    if (!isRecord(frame)) return MALFORMED;
    // A frame without an id is an event. Nothing here waits for events, so it needs only a method
    // name to pass.
    if (!("id" in frame)) return isNonBlank(frame.method) ? undefined : MALFORMED;
    const outcomes = ["result", "error"].filter((member) => member in frame);
    if (!isSafeInteger(frame.id) || "method" in frame || outcomes.length !== 1) return MALFORMED;
    const command = this.#pending.get(frame.id);
    if (!command) return "Chrome CDP response id is invalid";
    // Checked only for commands that were sent to a session. Those to the browser itself have no
    // session to compare.
    if (command.sessionId && command.sessionId !== frame.sessionId) return "Chrome CDP response session is invalid";
    // An id is answered once. A second answer finds no command and counts as a breach.
    this.#pending.delete(frame.id);
    // A refused command rejects its own promise and leaves the connection open, for it does not
    // break the protocol.
    if ("error" in frame) command.reject(new Error("Chrome CDP command failed"));
    else command.resolve(frame.result);
    return undefined;
  }

  #fail(message: string): void {
    if (this.#isClosed) return;
    // The reason is stored before the close, so that the pending commands are rejected with it and
    // not with the general message. The close also makes later failures return early, so the first
    // reason stands.
    this.#failure = new Error(message);
    this.close();
    this.#terminate();
  }
}

function parseFrame(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // Refused like any other frame that is no object.
    return undefined;
  }
}
