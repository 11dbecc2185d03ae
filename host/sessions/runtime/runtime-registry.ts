/*
 * Keeps one runtime per session id in a map, so that callers who open the same session share its
 * state and its queue of exclusive work; `get` answers undefined for an unknown id where `require`
 * throws.
 */
import { type RuntimeOwner, SessionExecutionRuntime } from "./session-runtime.ts";

/** The runtimes of the loaded sessions. */
export class SessionExecutionRuntimeRegistry {
  readonly #runtimes = new Map<string, SessionExecutionRuntime>();

  /** The session's runtime; the owner counts only for one that is new. */
  open({ sessionId, ...owner }: { sessionId: string } & RuntimeOwner): SessionExecutionRuntime {
    const runtime = this.#runtimes.get(sessionId) ?? new SessionExecutionRuntime(sessionId, owner);
    this.#runtimes.set(sessionId, runtime);
    return runtime;
  }

  get(sessionId: string): SessionExecutionRuntime | undefined {
    return this.#runtimes.get(sessionId);
  }

  require(sessionId: string): SessionExecutionRuntime {
    const runtime = this.#runtimes.get(sessionId);
    if (!runtime) throw new Error(`No session execution runtime found for session "${sessionId}"`);
    return runtime;
  }

  /**
   * Only drops the entry: whoever still holds the runtime can go on using it, and the next `open`
   * builds a fresh one.
   */
  delete(sessionId: string): void {
    this.#runtimes.delete(sessionId);
  }
}
