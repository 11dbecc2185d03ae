/*
 * Connects the attention runtime to the host: it creates the runtime once a port is given, offers
 * operations to the host's other services and answers the page's requests. The runtime lives in
 * the host's state and is null before that. Services tolerate its absence and their records are
 * then dropped, whereas page requests throw. Ending the host disposes of the runtime.
 */
import { join } from "node:path";
import { taskAttentionMembers } from "../../bridge/channels/task-attention.ts";
import { isApprovalRecord } from "../../shared/attention/attention-rules.ts";
import { taskAttentionApprovalId } from "../../shared/attention/record-ids.ts";
import type { TaskAttentionRequest } from "../../shared/attention/records.ts";
import { invalidRequest, sanitizeRequest } from "../../shared/attention/validation.ts";
import type { RequestDoor } from "../core/request-door.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import type { Subject } from "../subject.ts";
import { TaskAttentionCenter } from "./attention-center.ts";
import { TaskAttentionRuntime } from "./attention-runtime.ts";
import type { TaskAttentionPort } from "./notification-port.ts";

export interface AttentionState {
  /** Null until the shell has given it a port: a host without a desktop has nobody to tell. */
  taskAttention: TaskAttentionRuntime | null;
}

function initializeTaskAttentionRuntime(
  host: CorvantaBackendHost,
  port: TaskAttentionPort,
  writeDebugLog: (message: string) => void,
): TaskAttentionRuntime {
  // A second call returns the running runtime and ignores the new port, so one center alone works
  // on the stored file.
  if (host.taskAttention) return host.taskAttention;
  const center = new TaskAttentionCenter({
    filePath: join(host.storageRoot, "task-attention.json"),
    reportError: () => writeDebugLog("Task attention state could not be restored or persisted."),
  });
  host.taskAttention = new TaskAttentionRuntime(center, port);
  // Publishes once at the start, so that the badge matches the restored records before anything
  // new is recorded.
  host.taskAttention.initialize();
  return host.taskAttention;
}

/** For the services whose work has ended; a notice that can't be made must not fail that work. */
function recordTaskAttention(host: CorvantaBackendHost, request: TaskAttentionRequest | null): void {
  // A null request, which the builders return for a report they can't use, is passed over
  // silently. Whatever recording throws ends in a warning, so the caller needs no handling of its
  // own.
  try {
    if (request) host.taskAttention?.record(request);
  } catch (error) {
    console.warn("[attention] A record was refused:", error);
  }
}

/** The page records each approval when it first waits. A review keeps its id when it waits again after a message. */
function reopenApprovalAttention(host: CorvantaBackendHost, approvalId: string): void {
  host.taskAttention?.reopen(taskAttentionApprovalId(approvalId));
}

function answerAttentionRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  function runtime(): TaskAttentionRuntime {
    // Thrown at the time of the request, not when the answers are registered, because the runtime
    // may be created after that.
    if (!host.taskAttention) throw new Error("Task attention has not started.");
    return host.taskAttention;
  }
  door.answer(taskAttentionMembers, {
    getTaskAttentionSnapshot() {
      // A page that asks for the snapshot is taken to be listening. This sends the waiting
      // navigations and, with the window in the foreground, the kept toasts before the snapshot is
      // returned.
      runtime().setRendererReady(true);
      return runtime().snapshot();
    },
    upsertTaskAttention(request) {
      // The page may record approvals only. Results of finished work come in through
      // recordTaskAttention on the host's side, so a page request for such a record is refused.
      if (!isApprovalRecord(sanitizeRequest(request))) throw invalidRequest();
      return runtime().record(request);
    },
    markTaskAttentionViewed: (id) => runtime().markViewed(id),
    resolveTaskAttention: (id) => runtime().resolve(id),
    requestTaskAttentionNavigation: (id) => runtime().requestNavigation(id),
  });
}

const operations = { initializeTaskAttentionRuntime, recordTaskAttention, reopenApprovalAttention };

export const attention: Subject<AttentionState, typeof operations> = {
  operations,
  // A fresh object for each call, so that hosts don't share a runtime.
  createState: () => ({ taskAttention: null }),
  answer: answerAttentionRequests,
  dispose: { others: (host) => host.taskAttention?.dispose() },
};
