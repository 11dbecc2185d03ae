import type { ContextItem, ContextMessageKind } from "../../../shared/context/context-item.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import { normalizeContextItems } from "./normalize-items.ts";

/** Makes a change of a history last; the change counts only once it returns. */
export interface ContextPersistence {
  /** The items stand at the end, or directly before the named one. */
  append(sessionId: string, items: readonly ContextItem[], beforeItemId?: string): void;
  /** The history is now exactly this list. */
  replace(sessionId: string, items: readonly ContextItem[], reason: string): void;
}

/** User messages that come with a turn's input without being it. */
const companionKinds: readonly (ContextMessageKind | undefined)[] = ["host_action", "context_update", "skill"];

/** The histories of all loaded sessions. What goes in or out is a copy, so they change only through its operations. */
export class ContextManager {
  readonly #persistence: ContextPersistence;
  readonly #histories = new Map<string, ContextItem[]>();

  constructor(persistence: ContextPersistence) {
    this.#persistence = persistence;
  }

  /** Takes up a history that already lasts. */
  load(sessionId: string, items: readonly ContextItem[]): void {
    this.#histories.set(sessionId, copyPlainData([...items]));
  }

  has(sessionId: string): boolean {
    return this.#histories.has(sessionId);
  }

  items(sessionId: string): ContextItem[] {
    return copyPlainData(this.#stored(sessionId));
  }

  /** The history as a model accepts it. */
  normalizedItems(sessionId: string): ContextItem[] {
    return normalizeContextItems(this.items(sessionId));
  }

  append(sessionId: string, items: readonly ContextItem[]): void {
    this.#add(sessionId, items);
  }

  /** Appends where the history holds no item of that id. */
  insertBefore(sessionId: string, beforeItemId: string, items: readonly ContextItem[]): void {
    this.#add(sessionId, items, this.hasItem(sessionId, beforeItemId) ? beforeItemId : undefined);
  }

  replace(sessionId: string, items: readonly ContextItem[], reason: string): void {
    const history = copyPlainData([...items]);
    this.#persistence.replace(sessionId, history, reason);
    this.#histories.set(sessionId, history);
  }

  forget(sessionId: string): void {
    this.#histories.delete(sessionId);
  }

  clear(): void {
    this.#histories.clear();
  }

  hasItem(sessionId: string, itemId: string): boolean {
    return this.#stored(sessionId).some(({ id }) => id === itemId);
  }

  hasTurnInput(sessionId: string, turnId: string | undefined): boolean {
    return this.#stored(sessionId).some(
      (item) =>
        item.type === "message" &&
        item.role === "user" &&
        item.turnId === turnId &&
        !companionKinds.includes(item.kind),
    );
  }

  /** The calls that the turn's items hold. */
  recordedCallIds(sessionId: string, turnId: string | undefined): Set<string> {
    return this.#callIds(sessionId, turnId, "function_call");
  }

  /** The tool that each call names; of two calls with one id the newer one counts. */
  toolsByCallId(sessionId: string): Map<string, string> {
    return new Map(
      this.#stored(sessionId).flatMap((item) => (item.type === "function_call" ? [[item.callId, item.name]] : [])),
    );
  }

  /** The calls that the turn's items answer. */
  answeredCallIds(sessionId: string, turnId: string | undefined): Set<string> {
    return this.#callIds(sessionId, turnId, "function_call_output");
  }

  /** Whether any call still waits for its output. */
  hasPendingCalls(sessionId: string): boolean {
    const pending = new Set<string>();
    for (const item of this.#stored(sessionId)) {
      if (item.type === "function_call") pending.add(item.callId);
      else if (item.type === "function_call_output") pending.delete(item.callId);
    }
    return pending.size > 0;
  }

  /** Without a turn the whole history. */
  turnItems(sessionId: string, turnId: string | undefined): ContextItem[] {
    return copyPlainData(this.#ofTurn(sessionId, turnId));
  }

  /** Where the turn begins in a list; its end when the list holds nothing of the turn. */
  turnStartIndex(items: readonly ContextItem[], turnId: string | undefined): number {
    const index = turnId ? items.findIndex((item) => item.turnId === turnId) : -1;
    return index < 0 ? items.length : index;
  }

  #add(sessionId: string, items: readonly ContextItem[], beforeItemId?: string): void {
    if (items.length === 0) return;
    const added = copyPlainData([...items]);
    this.#persistence.append(sessionId, added, beforeItemId);
    const history = this.#stored(sessionId);
    const position = beforeItemId === undefined ? history.length : history.findIndex(({ id }) => id === beforeItemId);
    this.#histories.set(sessionId, history.toSpliced(position, 0, ...added));
  }

  #callIds(sessionId: string, turnId: string | undefined, type: "function_call" | "function_call_output"): Set<string> {
    return new Set(this.#ofTurn(sessionId, turnId).flatMap((item) => (item.type === type ? [item.callId] : [])));
  }

  #ofTurn(sessionId: string, turnId: string | undefined): ContextItem[] {
    const history = this.#stored(sessionId);
    return turnId ? history.filter((item) => item.turnId === turnId) : history;
  }

  #stored(sessionId: string): ContextItem[] {
    return this.#histories.get(sessionId) ?? [];
  }
}
