/*
 * Opens a real host on a test folder and replaces its runTurn with one that waits for the test.
 * Prompts go in through ask, each begun turn lands in the list with the functions that settle it,
 * and statuses reads the result from the inbox.
 */
import { randomUUID } from "node:crypto";
import { onTestFinished } from "vitest";
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import type { PromptSubmission, TurnOptions } from "./agent-turn.ts";

export interface RunningTurn extends TurnOptions {
  sessionId: string;
  prompt: string;
  end(): void;
  fail(error: Error): void;
}

/** A host whose turns do nothing until the test ends them; another one on its folder stands for the next start. */
export function openHost(folder = createTestFolder()) {
  const events: RuntimeEvent[] = [];
  const host = new CorvantaBackendHost(folder, (event) => events.push(event), { backgroundAutomationEnabled: false });
  onTestFinished(() => {
    host.disposed = true;
  });
  const turns: RunningTurn[] = [];
  host.runTurn = async (submission: PromptSubmission, options) => {
    const { promise, resolve: end, reject: fail } = Promise.withResolvers<void>();
    const { sessionId, prompt } = submission;
    // Listed before the wait, so a test can see and end a turn that is still running.
    turns.push({ ...options, sessionId, prompt, end, fail });
    // A call of fail throws here, so neither the summary nor the response is made.
    await promise;
    host.setRuntimeSummary("completed", { nextStep: `Look at "${prompt}".` });
    return host.composeResponse(host.sessions.get(sessionId)!);
  };
  const ask = (sessionId: string, prompt: string, mutationId: string = randomUUID()) =>
    host.enqueuePrompt({ sessionId, mutationId, prompt, attachments: [] });
  // Keyed by prompt: of two items with the same text, only the later one shows.
  const statuses = (sessionId: string) =>
    Object.fromEntries(
      host
        .getSessionInbox(sessionId)
        .snapshot()
        .items.map(({ prompt, status }) => [prompt, status]),
    );
  return { host, folder, events, turns, ask, statuses, begun: () => turns.map(({ prompt }) => prompt) };
}
