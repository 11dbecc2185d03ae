// The button that tries an expert's failed preparation again.
import type { ExpertPreparationRetry } from "../../../shared/session/session.ts";
import { clearRuntimeError, showToast } from "../../shell/notices.ts";
import { render, renderPlace } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { refreshBootstrap } from "../../shell/threads/bootstrap-refresh.ts";
import { defineTexts } from "../../texts/texts.ts";
import { button } from "../element.ts";
import type { Turn } from "../turn/turn.ts";

const t = defineTexts({
  retry: { "zh-CN": "重试技能准备", "en-US": "Retry skill preparation" },
  failed: {
    "zh-CN": "技能准备重试失败，请检查后重试。",
    "en-US": "Skill preparation failed. Review the issue and retry.",
  },
});

/**
 * Carries the operation and the attempt that the button was drawn for, even if newer ones exist by
 * the time of the click.
 */
export interface ExpertRetryRequest {
  sessionId: string;
  submissionId: string;
  expectedOperationId: string;
  mutationId: string;
  expertPreparationRetry: { preparationId: string; expectedAttempt: number };
}

/**
 * What the button needs from its surroundings, so that it can run without the page's state. A
 * click calls resume, then refresh on success or onError on failure, and skips both once the
 * session is no longer the current one. A refresh that fails ends in onError too.
 */
export interface ExpertRetryOptions {
  label: string;
  isCurrentSession(): boolean;
  resume(request: ExpertRetryRequest): Promise<unknown>;
  refresh(): Promise<void>;
  onError(error: unknown): void;
  createMutationId(): string;
}

/** One id for each attempt, so that the host takes a second click for the same request and doesn't retry twice. */
const expertRetryMutations = new Map<string, string>();

/**
 * Draws nothing for a turn that has no preparation to retry.
 */
export function renderExpertPreparationRetry(
  target: Element,
  { expertPreparationRetry: retry, sessionId }: Pick<Turn, "expertPreparationRetry" | "sessionId">,
): void {
  if (!retry) return;
  // Is a function because the user may change the session while a request is under way, so each
  // check has to read the state anew.
  const isCurrentSession = () => state.session?.id === sessionId;
  target.append(
    createExpertPreparationRetryButton(retry, sessionId, {
      label: t("retry"),
      isCurrentSession,
      resume(request) {
        // What is told of the attempt before would outlive its cause.
        clearRuntimeError();
        renderPlace("errorNotice");
        return corvantaApi.resumePausedSubmission(request);
      },
      async refresh() {
        // The session is checked again after the wait, since it may have changed during the
        // refresh itself.
        if ((await refreshBootstrap(true)) && isCurrentSession()) render();
      },
      onError: () => showToast(t("failed"), "danger"),
      createMutationId: () => crypto.randomUUID(),
    }),
  );
}

export function createExpertPreparationRetryButton(
  { preparationId, submissionId, operationId, attempt }: ExpertPreparationRetry,
  sessionId: string,
  options: ExpertRetryOptions,
): HTMLButtonElement {
  // Preparation "p" at attempt 1 gives "p:1". With the preparation alone, a second attempt would
  // send the id of the first.
  const key = `${preparationId}:${attempt}`;
  // The attempt is in the markup, or a render would keep the button of the one before.
  const marks = { "data-expert-preparation-retry": preparationId, "data-attempt": String(attempt) };
  const retry = button({ class: "button small expert-preparation-retry", ...marks }, options.label);
  retry.addEventListener("click", async () => {
    // Happens before the first wait, so a quick second click finds the button disabled.
    retry.disabled = true;
    const mutationId = expertRetryMutations.get(key) ?? options.createMutationId();
    // Is stored before the request goes out and stays after a failure, so another click for this
    // attempt repeats the same id.
    expertRetryMutations.set(key, mutationId);
    try {
      const expertPreparationRetry = { preparationId, expectedAttempt: attempt };
      await options.resume({
        sessionId,
        submissionId,
        expectedOperationId: operationId,
        mutationId,
        expertPreparationRetry,
      });
      if (options.isCurrentSession()) await options.refresh();
    } catch (error) {
      // An error in a session that the user has left isn't shown in the one they are in now.
      if (options.isCurrentSession()) options.onError(error);
    } finally {
      // Runs on success and failure alike; otherwise a refused request would leave a button that
      // can't be clicked again.
      retry.disabled = false;
    }
  });
  return retry;
}
