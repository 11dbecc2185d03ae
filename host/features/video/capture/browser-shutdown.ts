/*
 * Ends a browser process and tells the waiting code when it is gone. A close event and a timer
 * race to settle one promise, and whichever comes first cancels the other. Error listeners are
 * handed over on the way, from those of the running session to a silent sink. Call connect before
 * terminate, or the session's listeners are not released.
 */
import type { ChildProcess } from "node:child_process";
import type { EventEmitter } from "node:events";

/** An ending browser breaks its pipes, and an error that nobody listens to would end the host. */
const lateShutdownErrorSink = () => {};

export class ChromeShutdownController {
  readonly #child: ChildProcess;
  readonly #emitters: EventEmitter[];
  readonly #timeoutMs: number;
  readonly #completion = Promise.withResolvers<void>();
  #giveUpTimer: NodeJS.Timeout | undefined;
  #disconnect = () => {};
  #isClosed = false;

  constructor(child: ChildProcess, pipes: (EventEmitter | null | undefined)[], timeoutMs: number) {
    this.#child = child.once("close", this.#onClose);
    this.#emitters = [child, ...pipes].filter((emitter) => !!emitter);
    this.#timeoutMs = timeoutMs;
  }

  connect(onChildError: () => void, releaseTerminalListeners: () => void): void {
    this.#child.on("error", onChildError);
    this.#disconnect = () => {
      this.#child.off("error", onChildError);
      releaseTerminalListeners();
    };
  }

  terminate(): void {
    // The timer is also the mark that the end has begun. It stays set after it is cleared, so a
    // second call does nothing.
    if (this.#giveUpTimer) return;
    // The sink goes on before the session's listeners come off, so no emitter is without an error
    // listener in between.
    for (const emitter of this.#emitters) emitter.on("error", lateShutdownErrorSink);
    this.#disconnect();
    this.#giveUpTimer = setTimeout(() => this.#complete(), this.#timeoutMs).unref();
    // A browser that closed earlier sends no second close event, so the wait is settled here
    // without a kill.
    if (this.#isClosed) this.#onClose();
    else this.#signal();
  }

  #signal(): void {
    try {
      this.#child.kill();
    } catch {
      // The wait gives up by itself.
    }
  }

  /** Resolves when the browser has closed, or after the time limit. */
  terminateAndWait(): Promise<void> {
    this.terminate();
    return this.#completion.promise;
  }

  /**
   * A close before terminate is only noted, because the session's own listeners are still in
   * charge then.
   */
  readonly #onClose = () => {
    this.#isClosed = true;
    if (!this.#giveUpTimer) return;
    for (const emitter of this.#emitters) emitter.off("error", lateShutdownErrorSink);
    this.#complete();
  };

  /**
   * After the time limit the close listener goes but the sinks stay, as a browser that still runs
   * may yet break its pipes.
   */
  #complete(): void {
    clearTimeout(this.#giveUpTimer);
    this.#child.off("close", this.#onClose);
    this.#completion.resolve();
  }
}
