// The debugging protocol over the browser's pipes: JSON messages, each ended by a zero byte. The driver of the main window
// would follow every console line, frame and worker of a page, with which a hostile one could flood the host.
import type { Readable, Writable } from "node:stream";
import type { CDPSession } from "playwright-core";

/** The browser, or one page of it. */
export interface Devtools {
  send: CDPSession["send"];
  on: CDPSession["on"];
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

export class DevtoolsPipe {
  readonly #toBrowser: Writable;
  readonly #calls = new Map<number, PromiseWithResolvers<unknown>>();
  readonly #listeners = new Map<string, (event: unknown) => void>();
  #lastId = 0;
  #failure: Error | undefined;

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser;
    // A pipe breaks when the browser ends, which its owner hears from the process.
    for (const pipe of [toBrowser, fromBrowser]) pipe.on("error", () => {});
    let unfinished = "";
    fromBrowser.setEncoding("utf8").on("data", (chunk: string) => {
      const messages = chunk.split("\0");
      messages[0] = unfinished + messages[0];
      unfinished = messages.pop() ?? "";
      for (const message of messages) this.#receive(JSON.parse(message));
    });
  }

  /** Without an id, the browser's own session. Each event has one listener. */
  session(sessionId?: string): Devtools {
    return {
      send: (method: string, params?: object) => this.#call({ sessionId, method, params }),
      on: (method: string, listener: (event: unknown) => void) =>
        this.#listeners.set(`${sessionId} ${method}`, listener),
    } as unknown as Devtools;
  }

  /** Makes every open and later call fail. */
  end(failure: Error): void {
    this.#failure = failure;
    this.#listeners.clear();
    for (const call of this.#calls.values()) call.reject(failure);
    this.#calls.clear();
  }

  #call(message: Message): Promise<unknown> {
    if (this.#failure) return Promise.reject(this.#failure);
    const call = Promise.withResolvers<unknown>();
    this.#calls.set(++this.#lastId, call);
    this.#toBrowser.write(`${JSON.stringify({ ...message, id: this.#lastId })}\0`);
    return call.promise;
  }

  #receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) return void this.#listeners.get(`${sessionId} ${method}`)?.(params);
    const call = this.#calls.get(id);
    this.#calls.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }
}
