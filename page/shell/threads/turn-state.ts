// What the page keeps of the viewed thread's turns beside the thread's own record.

import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { Session } from "../../../shared/session/session.ts";
import { sanitizeWorkbenchMessageBlocks } from "../../conversation/messages/block-sanitizer.ts";
import { liveTailRecords } from "../../runtime/live/live-tail-records.ts";
import { runtimeActivityKeepsTurnActive, runtimeSummaryKeepsTurnActive } from "../../runtime/settlement.ts";
import { chainKeepsOperationAlive } from "../../runtime/task-chain.ts";
import { newestFirst, workTime } from "../../runtime/turn/turn-records.ts";
import { currentSessionRuntimeActive, currentSessionUserPaused, latestUserMessageId } from "../selectors.ts";
import { state } from "../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../stores.ts";
import { clearOperation, hasInFlightOperation } from "../turns/operation.ts";

/** The form in which a session of the host enters the state: without blocks that nothing can show. */
export function sanitizeWorkbenchSession(session: Session): Session {
  const messages = session.messages.map((message) =>
    message.blocks ? { ...message, blocks: sanitizeWorkbenchMessageBlocks(message.blocks) } : message,
  );
  return { ...session, messages };
}

/** A record that was on its way takes back nothing that the host has told since. */
export function hydrateTaskTimeline(session: Session): void {
  const entries = session.taskTimeline ?? session.timeline?.entries ?? [];
  const told = entries.filter(({ visibility }) => visibility === "user");
  const heard = new Map(state.taskTimeline.map((entry) => [entry.id, entry]));
  const turn = latestUserMessageId(session.messages);
  const last = Math.max(0, ...told.map(({ turnMessageId, sequence }) => (turnMessageId === turn ? sequence : 0)));
  state.taskTimeline = [
    ...told.map((entry) => {
      const known = heard.get(entry.id);
      return known && known.revision > entry.revision ? known : entry;
    }),
    // The text of an answer may have become a message meanwhile.
    ...state.taskTimeline.filter(
      ({ turnMessageId, sequence, kind }) => turnMessageId === turn && sequence > last && kind !== "assistant_segment",
    ),
  ];
}

/** The same for the thread's actions: one that has ended doesn't run again, and one that began since isn't forgotten. */
export function withHeardActions(told: readonly ToolActionResult[]): ToolActionResult[] {
  const actions = new Map(told.map((action) => [action.actionId, action]));
  for (const heard of state.toolActionResults) {
    if (actions.get(heard.actionId)?.finishedAt == null) actions.set(heard.actionId, heard);
  }
  return newestFirst([...actions.values()], workTime);
}

/** Forgets the turns of the thread that was viewed so far. */
export function resetTurnRuntimeProjection(): void {
  Object.assign(state, {
    submitting: false,
    runningCommandId: null,
    operationSessionId: null,
    operationTurnMessageId: null,
    operationStartedAt: null,
    runtimeSteps: [],
    toolActionResults: [],
    loggedRuns: new Map(),
    interruptions: [],
    planPhases: [],
    activity: [],
    expandedThreadTurnId: null,
    expandedThreadCommandId: null,
    taskDockCollapsed: false,
    approvalResolution: null,
    approvalResolutionAttempt: null,
    commandApprovalFailureOwner: null,
    ...liveTailRecords(),
  } satisfies Partial<typeof state>);
}

export function resetWelcomeRuntimeProjection(): void {
  const { session } = state;
  Object.assign(state, {
    runtimeSummary: session?.runtimeSummary ?? null,
    executionHistory: session?.executionHistory ?? [],
    runtimeSteps: session?.runtimeSteps ?? [],
    toolActionResults: session?.toolActionResults ?? [],
    pendingApproval: null,
    planPhases: [],
    activity: [],
    submissionQueue: null,
    contextBudget: null,
  } satisfies Partial<typeof state>);
}

/** Starts, keeps or ends the page's operation as the viewed thread's work stands. */
export function syncViewingSessionOperation(): void {
  const { session } = state;
  if (!session) return;
  state.submitting = pendingSubmissions.forSession(session.id).length > 0;
  const projection = sessionRuntimeProjectionStore.get(session.id);
  const isInChain = chainKeepsOperationAlive(state.taskChainBySession[session.id]);
  if (projection?.activeOperationId || currentSessionRuntimeActive()) {
    const { latestTurn } = projection?.lifecycleProjection ?? {};
    // Until the host takes up a prompt that has left the queue, only the queue names its turn.
    const next = projection?.queue?.items.find((item) => item.submissionId === projection.queue?.activeSubmissionId);
    const inWork = latestTurn?.end === null ? latestTurn.id : next?.turnMessageId;
    const turn = state.pendingUserMessage?.id ?? inWork ?? latestUserMessageId();
    if (turn !== state.operationTurnMessageId) state.operationStartedAt = null;
    state.operationSessionId = session.id;
    state.operationTurnMessageId = turn;
    state.operationStartedAt ??= Date.now();
  } else if (!hasInFlightOperation() && !isInChain) {
    clearOperation();
  }
}

/** Whether the page's operation is the viewed thread's and still at work. */
export function isCurrentSessionOperationActive(): boolean {
  const { session, operationSessionId, operationTurnMessageId } = state;
  if (!session || currentSessionUserPaused()) return false;
  if (operationSessionId !== null && operationSessionId !== session.id) return false;
  if (hasInFlightOperation()) return true;
  if (runtimeActivityKeepsTurnActive(state.runtimeSteps, operationTurnMessageId)) return true;
  return session.id.startsWith("ui-corvanta-") && runtimeSummaryKeepsTurnActive(state.runtimeSummary);
}
