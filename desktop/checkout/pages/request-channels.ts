/*
 * Joins what is registered under a channel's name with what arrives for it. A request goes to the
 * channel's one handler and comes back as an outcome, while a message goes to its one listener and
 * brings nothing back.
 */
import type { RequestChannels, RequestSender } from "../../desktop-runtime.ts";
import type { Parcel } from "./parcel.ts";

/** What a handler has returned, or failed with. */
export interface Outcome {
  value?: unknown;
  /**
   * Its absence means success, since the value may be undefined as well.
   */
  failure?: string;
}

/** The same as it travels to the page. */
export interface Answer extends Outcome {
  value?: Parcel;
}

export function createRequestChannels() {
  const handlers = new Map<string, (sender: RequestSender, ...args: unknown[]) => unknown>();
  const listeners = new Map<string, (sender: RequestSender, ...args: unknown[]) => void>();

  const channels: RequestChannels = {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`The channel ${channel} has a handler already`);
      handlers.set(channel, handler);
    },
    listen(channel, listener) {
      if (listeners.has(channel)) throw new Error(`The channel ${channel} has a listener already`);
      listeners.set(channel, listener);
    },
  };

  return {
    channels,
    async answer(sender: RequestSender, channel: string, args: unknown[]): Promise<Outcome> {
      const handler = handlers.get(channel);
      if (!handler) return { failure: `Error: No handler registered for '${channel}'` };
      try {
        // Awaited inside the try, so that a rejected promise becomes a failure just as a throw
        // does.
        return { value: await handler(sender, ...args) };
      } catch (error) {
        // Only text remains: new TypeError("x") gives "TypeError: x", a thrown "x" gives "Error:
        // x".
        return { failure: error instanceof Error ? `${error.name}: ${error.message}` : `Error: ${String(error)}` };
      }
    },
    deliver(sender: RequestSender, channel: string, args: unknown[]): void {
      // Without a listener the message is dropped, and what a listener throws reaches the caller.
      listeners.get(channel)?.(sender, ...args);
    },
  };
}
