/*
 * Holds navigation requests until the page is ready and sends them in the order they came. A
 * request waits in a list, is removed only after its send succeeded, and then leaves a timer
 * behind that marks its id as pending. Both places count as pending, so repeats for an id are
 * dropped. Readiness is set from outside but withdrawn here when a send throws.
 */
import type { TaskAttentionNavigation } from "../../shared/attention/records.ts";
import { succeeds } from "./notification-port.ts";

/** Further requests for a record are absorbed this long after its navigation was sent. */
export const NAVIGATION_PENDING_MS = 5500;

/** Carries navigations to the page in order, and keeps them while the page can't hear. */
export class NavigationQueue {
  readonly #send: (navigation: TaskAttentionNavigation) => void;
  readonly #expiryTimers = new Map<string, NodeJS.Timeout>();
  #waiting: TaskAttentionNavigation[] = [];
  #rendererReady = false;

  constructor(send: (navigation: TaskAttentionNavigation) => void) {
    this.#send = send;
  }

  get rendererReady(): boolean {
    return this.#rendererReady;
  }

  setRendererReady(ready: boolean): void {
    this.#rendererReady = ready;
    this.#flush();
  }

  isPending(id: string): boolean {
    return this.#expiryTimers.has(id) || this.#waiting.some((navigation) => navigation.id === id);
  }

  request(navigation: TaskAttentionNavigation): void {
    if (this.isPending(navigation.id)) return;
    this.#waiting.push(structuredClone(navigation));
    this.#flush();
  }

  forget(id: string): void {
    // clearTimeout accepts undefined, so an id that has no timer needs no check.
    clearTimeout(this.#expiryTimers.get(id));
    this.#expiryTimers.delete(id);
    this.#waiting = this.#waiting.filter((navigation) => navigation.id !== id);
  }

  clear(): void {
    for (const id of this.#expiryTimers.keys()) this.forget(id);
    this.#waiting = [];
  }

  #flush(): void {
    while (this.#rendererReady && this.#waiting.length > 0) {
      const navigation = this.#waiting[0]!;
      // A failed send leaves the navigation at the head of the list and ends the loop until
      // setRendererReady(true) comes again.
      this.#rendererReady = succeeds(() => this.#send(navigation));
      if (!this.#rendererReady) return;
      const { id } = this.#waiting.shift()!;
      // unref keeps a running timer from holding the process open.
      this.#expiryTimers.set(id, setTimeout(() => this.#expiryTimers.delete(id), NAVIGATION_PENDING_MS).unref());
    }
  }
}
