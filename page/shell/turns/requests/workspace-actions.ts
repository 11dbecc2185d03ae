// What the workspace inspector has the viewed thread do.
import { scrollConversationToLatest } from "../../../conversation/frame/scrolling.ts";
import { chainKeepsOperationAlive } from "../../../runtime/task-chain.ts";
import { setActiveView } from "../../chrome/views.ts";
import { clearRuntimeError, setRuntimeError } from "../../notices.ts";
import { render } from "../../render.ts";
import { currentSessionRuntimeActive, isViewedSession, latestUserMessageId } from "../../selectors.ts";
import { chainLogView, logSettlementDecision } from "../../start/diagnostics.ts";
import { state } from "../../state.ts";
import { applyResponse } from "../../threads/responses.ts";
import { markThreadLiveTailCompleted } from "../live-tail.ts";
import { clearOperation, hasInFlightOperation, startOperation } from "../operation.ts";
import { t } from "./texts.ts";
import { attemptFor, landResponse } from "./viewed-request.ts";

/**
 * Takes one suggested command at a time. A non-null runningCommandId is the lock, and it is set
 * before the first await, so a second click returns without a request.
 */
export async function handleRunSuggestedCommand(commandId: string): Promise<void> {
  const { session, pendingApproval, pendingUserMessage } = state;
  if (!session || state.runningCommandId !== null) return;
  const sessionId = session.id;
  state.runningCommandId = commandId;
  // The first id that exists wins: the turn that waits for approval, then the prompt just sent,
  // then the latest user message.
  startOperation(sessionId, pendingApproval?.turnMessageId ?? pendingUserMessage?.id ?? latestUserMessageId());
  setActiveView("repository");
  render();
  scrollConversationToLatest();
  // attemptFor catches the failure and gives false, so the settling below runs after an error too.
  const completed = await attemptFor(sessionId, t("suggestionNotRun"), async () =>
    landResponse(await corvantaApi.runSuggestedCommand({ sessionId, commandId })),
  );
  if (!isViewedSession(sessionId)) return;
  settleCommand(sessionId, completed);
  render();
}

/**
 * The time goes into the record even when the clock runs on. A start at 1000 and a settlement at
 * 4500 store 3500 milliseconds.
 */
function settleCommand(sessionId: string, completed: boolean): void {
  const { operationStartedAt } = state;
  if (operationStartedAt !== null) state.lastOperationElapsedBySession[sessionId] = Date.now() - operationStartedAt;
  state.runningCommandId = null;
  const keepClock = shouldKeepOperationClock(sessionId);
  const chain = chainLogView(state.taskChainBySession[sessionId]);
  logSettlementDecision("command-finally", { keepClock, completed, sessionId, chain });
  if (keepClock) return;
  // Needs operationTurnMessageId, so it comes before clearOperation. A failed command doesn't mark
  // its turn as completed.
  if (completed) markThreadLiveTailCompleted(state.operationTurnMessageId);
  clearOperation();
}

function shouldKeepOperationClock(sessionId: string): boolean {
  const waits = state.pendingApproval !== null || chainKeepsOperationAlive(state.taskChainBySession[sessionId]);
  return waits || hasInFlightOperation() || currentSessionRuntimeActive();
}

/**
 * The message is sent trimmed, and one of nothing but spaces sends no request.
 */
export async function handleCreateCommit(commitMessage: string): Promise<void> {
  const { session } = state;
  const message = commitMessage.trim();
  if (!session || message === "") return;
  await reportingAnywhere(t("notCommitted"), async () =>
    landResponse(await corvantaApi.createCommit({ sessionId: session.id, message })),
  );
}

/**
 * The lock is per checkpoint: a second click on the same one is ignored, while another one can be
 * restored alongside.
 */
export async function handleRestoreCheckpoint(checkpointId: string): Promise<void> {
  const { session } = state;
  if (!session || state.restoringCheckpoints.includes(checkpointId)) return;
  state.restoringCheckpoints = [...state.restoringCheckpoints, checkpointId];
  // The id leaves the list in finally, on success and on failure. The code below awaits this
  // derived promise, so the id is gone before the last render.
  const restored = corvantaApi.restoreCheckpoint({ sessionId: session.id, checkpointId }).finally(() => {
    state.restoringCheckpoints = state.restoringCheckpoints.filter((id) => id !== checkpointId);
  });
  render();
  await reportingAnywhere(t("failedRestoreCheckpoint"), async () => applyResponse(await restored));
}

/**
 * Unlike attemptFor, it reports whichever thread is on view by then, clears an earlier notice only
 * after success, and renders by itself.
 */
async function reportingAnywhere(lead: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
    clearRuntimeError();
  } catch (error) {
    setRuntimeError(lead, error);
  }
  render();
}
