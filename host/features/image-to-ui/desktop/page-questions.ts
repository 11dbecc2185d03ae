import { randomUUID } from "node:crypto";
import {
  IMAGE_TO_UI_EVENTS,
  type ImageToUiGenerationQuestion,
  type ImageToUiRuntimeQuestion,
} from "../../../../bridge/channels/image-to-ui.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { HostOptions } from "../../../host-options.ts";

const answerWithin = 5 * 60_000;

export type ImageToUiQuestions = ReturnType<typeof createImageToUiQuestions>;

/** Asks the user in the main window's page; whoever doesn't answer has declined. */
export function createImageToUiQuestions(sendToPage: HostOptions["sendToPage"]) {
  const lifetime = new AbortController();
  const pending = new Map<string, (confirmed: boolean) => void>();

  async function ask(channel: string, question: object): Promise<boolean> {
    if (lifetime.signal.aborted) return false;
    const requestId = randomUUID();
    const { promise, resolve } = Promise.withResolvers<boolean>();
    pending.set(requestId, resolve);
    const timer = setTimeout(() => settle(requestId, false), answerWithin);
    const isAsked = sendToPage?.(channel, { ...question, requestId }) ?? false;
    if (!isAsked) settle(requestId, false);
    return promise.finally(() => clearTimeout(timer));
  }

  function settle(requestId: string, confirmed: boolean): void {
    const answer = pending.get(requestId);
    pending.delete(requestId);
    answer?.(confirmed);
  }

  /** For when the page is gone, and its dialogs with it: nobody could answer any more. */
  function declineAll(): void {
    for (const requestId of pending.keys()) settle(requestId, false);
  }

  return {
    declineAll,
    /** Ends the feature's work when the application quits. */
    lifetime: lifetime.signal,
    confirmGeneration: (question: ImageToUiGenerationQuestion) => ask(IMAGE_TO_UI_EVENTS.confirmationRequest, question),
    confirmRuntime: async (question: ImageToUiRuntimeQuestion | undefined) =>
      question !== undefined &&
      ask(IMAGE_TO_UI_EVENTS.runtimeConfirmationRequest, { ...question, operation: "prepare-runtime" }),
    /** Takes an answer of the page; a malformed or late one changes nothing. */
    resolveConfirmation(response: unknown): void {
      if (!isRecord(response) || !isText(response.requestId) || typeof response.confirmed !== "boolean") return;
      settle(response.requestId, response.confirmed);
    },
    end(): void {
      lifetime.abort();
      declineAll();
    },
  };
}
