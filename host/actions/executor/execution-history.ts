/*
 * Keeps what a session remembers of its runs and clears what it was waiting for. A finished record
 * goes to the front of the session's history and, as a receipt, into the workspace memory.
 * Settling then drops the intent that the run fulfilled, and the panels are rebuilt from the
 * latest user prompt. The functions look the session up by its id at each call, since the state
 * may have changed since the caller last read it.
 */
import { type ExecutionRecord, MAX_EXECUTION_RECORDS } from "../../../shared/agent/execution-record.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { buildStructuredReceiptFromSettlement } from "../../context/receipts/receipt-builders.ts";
import { createMessage, getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread } from "../../permissions/approvals/thread-updates.ts";
import { matchesExecutedPendingIntent } from "../../permissions/gate/pending-intent.ts";
import { buildCommitSuggestion } from "../outline/commit-proposal.ts";
import { buildExecutionBlocks, buildExecutionSummary } from "../results/execution-message.ts";

/**
 * Puts the record in front and removes an earlier one with the same `executionId`, so a run that
 * is recorded twice keeps one entry. With B, A in the history, a new A gives A, B. Beyond the
 * maximum the oldest drop off. `recordOfCommand` relies on this order to find the newest run.
 */
export function addToHistory(host: CorvantaBackendHost, sessionId: string, record: ExecutionRecord): void {
  const earlier = host.sessions.get(sessionId)?.executionHistory ?? [];
  const others = earlier.filter(({ executionId }) => executionId !== record.executionId);
  changeThread(host, sessionId, { executionHistory: [record, ...others].slice(0, MAX_EXECUTION_RECORDS) });
}

/** The newest run of the command in the response's session. */
export const recordOfCommand = (
  { executionHistory }: SessionResponse,
  commandId: string,
): ExecutionRecord | undefined => executionHistory.find((record) => record.commandId === commandId);

export const executionMessage = (record: ExecutionRecord): SessionMessage =>
  createMessage("system", record.label, buildExecutionSummary(record), buildExecutionBlocks(record));

/** Later turns in the same workspace recall the run by its receipt. */
export function rememberRun(
  host: CorvantaBackendHost,
  sessionId: string,
  record: ExecutionRecord,
  heading: Partial<Pick<StructuredMemoryReceipt, "kind" | "title">> = {},
): void {
  // An empty path falls back to the active project as well. If that has none either, nothing is
  // remembered.
  const workspacePath = host.sessions.get(sessionId)?.workspacePath || host.activeProject.path;
  if (!workspacePath) return;
  host.workspaceMemory.append(buildStructuredReceiptFromSettlement({ sessionId, workspacePath, record, ...heading }));
}

/** Ends what the session waited to do, if that is what has run. A newer intent stays. */
export function settleIntents(host: CorvantaBackendHost, sessionId: string, executed: PendingIntent | null): void {
  if (matchesExecutedPendingIntent(host.sessions.get(sessionId)?.pendingIntent, executed)) {
    changeThread(host, sessionId, { pendingIntent: null });
  }
  // The host holds one active local action for all sessions, so it's cleared only if it belongs to
  // this one.
  if (host.activeLocalActionSessionId !== sessionId) return;
  host.activeLocalActionSessionId = null;
  host.activeLocalActionIntent = null;
}

export function refreshPanels(host: CorvantaBackendHost, sessionId: string): void {
  const session = host.sessions.get(sessionId);
  // For a session that is gone, the panels keep what they show.
  if (!session) return;
  const prompt = getLatestUserPrompt(session) ?? "";
  // The thread's summary tells how its last command ended, which says nothing of the changes.
  host.commitHelper = buildCommitSuggestion(host.activeProject, host.workspaceContext, prompt);
  host.signals = host.buildSignals(prompt);
}
