/*
 * Replays the events in the threads' log files onto a stored workbench document. A thread that the
 * document has gets the events after its stored cursor, and its log leaves the map, so that what
 * remains there belongs to threads the document lacks. Those are replayed from nothing and kept if
 * they hold a prompt or if their creations are found on disk. Both ways go through one inner
 * function, which returns the thread and also writes its queue, approval, action and cursor into
 * tables shared by the whole call.
 */
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { isCount, isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { isApprovalRequest } from "../../core/records/approval-request.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { deriveSessionTitle } from "../../core/records/session-message.ts";
import { hasReadableLog } from "../../core/session-log/durable-session-log.ts";
import type { SessionEvent } from "../../core/session-log/session-event.ts";
import { createSessionEventLog, type SessionEventLog } from "../../core/session-log/session-event-log.ts";
import { logIdentifier, sessionLogFileName } from "../../core/session-log/session-log-names.ts";
import { actionUnderWay } from "../../permissions/approvals/interrupted-actions.ts";
import { replaySessionEvents, type SessionReplayState } from "../../sessions/replay/session-replay.ts";
import type { StoredWorkbenchState } from "../document/read-document.ts";
import { findCreations } from "./lost-creations.ts";

type StoredThread = Partial<Session> & Pick<Session, "id" | "messages">;

export const isStoredThread = (stored: unknown): stored is StoredThread =>
  isRecord(stored) && isNonBlank(stored.id) && Array.isArray(stored.messages);

/** Most of a log serves other readers. */
const threadEvents = [
  "message.",
  "execution.completed",
  "runtime.step",
  "queue.snapshot",
  "approval.",
  "receipt.upsert",
  "skill.invocation",
  "subagent.main-registered",
];

/**
 * Completes a document by the threads' own logs: with what its threads did after it was saved, and with the threads that it
 * lacks, the one that was used last at the end.
 */
export function withLoggedThreads(document: StoredWorkbenchState, logFolder: string): StoredWorkbenchState {
  // This copy is shallow, so each table is copied too before it is written to; the document passed
  // in keeps its own.
  const completed = { ...document };
  const tableOf = (member: string) => {
    const table = isRecord(completed[member]) ? { ...completed[member] } : {};
    completed[member] = table;
    return table;
  };
  const cursors = tableOf("sessionEventCursors");
  const runtimes = tableOf("sessionRuntimeSnapshots");
  const queues = tableOf("sessionInboxSnapshots");
  const approvals = tableOf("pendingApprovalsBySession");
  const actions = tableOf("actionsUnderWay");
  const receipts = new Map(listOf(document.workspaceMemoryReceipts).map((receipt) => [receiptId(receipt), receipt]));

  // Without events the thread and its tables stay as they were. Otherwise it is brought up to its
  // last event, and the tables change as a side effect.
  function follow(thread: StoredThread, events: readonly SessionEvent[]): StoredThread {
    const { id, messages, executionHistory = [], runtimeSteps, skillInvocations } = thread;
    const last = events.at(-1);
    if (!last) return thread;
    // The history is stored in the reverse of the order in which the replay takes it, so it is
    // turned here and turned back below.
    const initialState = {
      messages,
      executionRecords: executionHistory.toReversed(),
      runtimeSteps,
      skillInvocations,
      pendingApproval: approvals[id],
    } as Partial<SessionReplayState>;
    const { state } = replaySessionEvents(events, id, { initialState });
    // Has to come before the next line, which replaces the pending approval that this one starts
    // from.
    actions[id] = actionAfter({ action: actions[id], pending: approvals[id] }, events, state.messages);
    approvals[id] = state.pendingApproval ?? undefined;
    queues[id] = queueAfter(queues[id], events);
    for (const receipt of state.receipts) receipts.set(receipt.receiptId, receipt);
    cursors[id] = last.sequence;
    delete runtimes[id];
    return {
      ...thread,
      // What the thread was at when the document was saved is over.
      runtimeSummary: undefined,
      lifecycleState: undefined,
      messages: state.messages,
      executionHistory: state.executionRecords.reverse(),
      runtimeSteps: state.runtimeSteps,
      skillInvocations: state.skillInvocations,
    };
  }

  const logs = logsIn(logFolder);
  // Without this, the log of a deleted thread would bring it back as one that the document lacks.
  for (const id of listOf(document.deletedSessions)) {
    if (isNonBlank(id)) logs.delete(sessionLogFileName(logIdentifier(id)));
  }
  const known = listOf(document.sessions).map((thread) => {
    if (!isStoredThread(thread)) return thread;
    const name = sessionLogFileName(logIdentifier(thread.id));
    const log = logs.get(name);
    // Taken out even when the cursor is unusable, or the thread could be added a second time from
    // its log.
    logs.delete(name);
    const cursor = cursors[thread.id];
    return log && isCount(cursor) ? follow(thread, log.readAfter(cursor)) : thread;
  });
  // Sorted by the time of the last event read, oldest first; a log without any of these events
  // sorts first and then yields nothing.
  const told = [...logs.values()]
    .map((log) => log.readTypes(...threadEvents))
    .sort((one, other) => (one.at(-1)?.at ?? "").localeCompare(other.at(-1)?.at ?? ""))
    .flatMap((events) => {
      const last = events.at(-1);
      if (!last) return [];
      const thread = { ...follow({ id: last.sessionId, messages: [] }, events), workspacePath: folderOf(events) };
      return { thread, runtimeSummary: { ...createRuntimeSummary("completed"), updatedAt: last.at } };
    });
  const threads = [...known, ...told.map(({ thread }) => thread)].filter(isStoredThread);
  const folders = new Set(threads.flatMap(({ workspacePath }) => workspacePath || []));
  const shown = new Set<string>();
  const lost = told.flatMap(({ thread, runtimeSummary }) => {
    const prompt = thread.messages.find(({ role }) => role === "user")?.content;
    // A prompt with text is enough to keep a thread and to title it. The rest are kept only if
    // their files are found.
    if (prompt) return { ...thread, title: deriveSessionTitle(prompt, "") };
    const creations = findCreations(thread, folders, shown);
    return creations ? { ...thread, ...creations, runtimeSummary } : [];
  });
  return { ...completed, sessions: [...known, ...lost], workspaceMemoryReceipts: [...receipts.values()] };
}

/**
 * Keyed by file name, since a thread's log is looked up by the name made from its id.
 */
function logsIn(folder: string): Map<string, SessionEventLog> {
  const names = existsSync(folder) ? readdirSync(folder) : [];
  const readable = names.filter((name) => name.endsWith(".jsonl") && hasReadableLog(join(folder, name)));
  return new Map(readable.map((name) => [name, createSessionEventLog(join(folder, name))]));
}

/** What the user had approved last, unless its outcome is known. */
function actionAfter(
  before: { action: unknown; pending: unknown },
  events: readonly SessionEvent[],
  messages: readonly SessionMessage[],
): unknown {
  // An approval followed by nothing leaves its action under way; a new request or a completed
  // execution clears it. Whether the answer was a yes is read at the end, from the blocks of the
  // newest message.
  let { action, pending } = before;
  for (const { type, payload, sessionId } of events) {
    if (type === "approval.requested") pending = payload.approval;
    if (type === "approval.requested" || type === "execution.completed") action = undefined;
    if (type === "approval.resolved" && isApprovalRequest(pending, sessionId)) action = actionUnderWay(pending);
  }
  const { blocks } = messages.at(-1) ?? {};
  const isNewest = (block: MessageBlock) => block.kind === "approval" && block.decision === "approved";
  return Array.isArray(blocks) && blocks.some(isNewest) ? action : undefined;
}

/** An event tells only a part of the queue, and the whole of a long prompt only when that is new. */
function queueAfter(before: unknown, events: readonly SessionEvent[]): unknown {
  const logged = events.filter(({ type }) => type === "queue.snapshot").map(({ payload }) => payload.queue);
  const queues = [before, ...logged].filter((queue) => isRecord(queue)) as unknown as SessionQueueSnapshot[];
  const items = new Map<string, SessionSubmissionSnapshot>();
  for (const item of queues.flatMap((queue) => queue.items)) {
    // A snapshot may carry a shortened prompt, so the earlier text stays where it begins with the
    // new one: "Write a long story" survives a later "Write a", but not "Draw a cat". Items that
    // later snapshots leave out are kept too.
    const { prompt = "", displayPrompt = "" } = items.get(item.submissionId) ?? {};
    items.set(item.submissionId, {
      ...item,
      ...(prompt.startsWith(item.prompt) && { prompt }),
      ...(displayPrompt.startsWith(item.displayPrompt) && { displayPrompt }),
    });
  }
  return queues.length > 0 ? { ...queues.at(-1), items: [...items.values()] } : undefined;
}

/** Each turn tells the folder that it works in. */
function folderOf(events: readonly SessionEvent[]): string {
  // The last registration read wins; without a usable one the folder is empty.
  const registration = events.findLast(({ type }) => type === "subagent.main-registered")?.payload.registration;
  return isRecord(registration) && isText(registration.workspacePath) ? registration.workspacePath : "";
}

/** What is no list counts as one broken entry, so that it is told as such. */
const listOf = (stored: unknown = []): unknown[] => (Array.isArray(stored) ? stored : [stored]);
/**
 * What is no record serves as its own key, so a broken entry stays in the list.
 */
const receiptId = (receipt: unknown) => (isRecord(receipt) ? receipt.receiptId : receipt);
