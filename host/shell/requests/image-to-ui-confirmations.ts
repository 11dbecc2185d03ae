/*
 * Turns a question to the page into a promise of yes or no. `ask` files the promise's resolver
 * under a fresh request id, starts a timer and sends the question; the page's answer, the timer
 * and the end of the application all go through `settle`, and the first of them wins. After `end`,
 * or without a usable window, a question is declined without being sent.
 */
import { randomUUID } from "node:crypto";
import {
  IMAGE_TO_UI_EVENTS,
  type ImageToUiGenerationQuestion,
  type ImageToUiRuntimeQuestion,
} from "../../../bridge/channels/image-to-ui.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import type { MainWindow } from "../window/main-window.ts";

const answerWithin = 5 * 60_000;

export type ImageToUiConfirmations = ReturnType<typeof createImageToUiConfirmations>;

/** Asks the user in the main window's page; whoever doesn't answer has declined. */
export function createImageToUiConfirmations(mainWindow: Pick<MainWindow, "window" | "sendToPage">) {
  const lifetime = new AbortController();
  const pending = new Map<string, (confirmed: boolean) => void>();

  async function ask(channel: string, question: object): Promise<boolean> {
    if (!mainWindow.window || mainWindow.window.isDestroyed || lifetime.signal.aborted) return false;
    const requestId = randomUUID();
    const { promise, resolve } = Promise.withResolvers<boolean>();
    // The entry and the timer stand before the question goes out, so even an immediate answer
    // finds its entry.
    pending.set(requestId, resolve);
    const timer = setTimeout(() => settle(requestId, false), answerWithin);
    mainWindow.sendToPage(channel, { ...question, requestId });
    return promise.finally(() => clearTimeout(timer));
  }

  function settle(requestId: string, confirmed: boolean): void {
    const answer = pending.get(requestId);
    // Removing the entry makes a second answer for the same id do nothing.
    pending.delete(requestId);
    answer?.(confirmed);
  }

  return {
    /** Ends the feature's work when the application quits. */
    lifetime: lifetime.signal,
    confirmGeneration: (question: ImageToUiGenerationQuestion) => ask(IMAGE_TO_UI_EVENTS.confirmationRequest, question),
    confirmRuntime: async (question: ImageToUiRuntimeQuestion | undefined) =>
      question !== undefined &&
      ask(IMAGE_TO_UI_EVENTS.runtimeConfirmationRequest, { ...question, operation: "prepare-runtime" }),
    /** Takes an answer of the page; a malformed or late one changes nothing. */
    resolveConfirmation(response: unknown): void {
      // Only a real boolean counts, so "true" as text leaves the question open.
      if (!isRecord(response) || !isText(response.requestId) || typeof response.confirmed !== "boolean") return;
      settle(response.requestId, response.confirmed);
    },
    end(): void {
      // Aborting comes first, so a question that arrives from now on is declined rather than added
      // to those being settled. Deleting entries while walking the keys of a Map is allowed.
      lifetime.abort();
      for (const requestId of pending.keys()) settle(requestId, false);
    },
  };
}
