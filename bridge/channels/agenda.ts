/*
 * Ties the agenda's calls to their channels in two tables: one for items, closeouts, conflicts and
 * reminders, the other for the sources that items are synchronized with. The requests take one
 * object or nothing. `onAgendaEvent` is made with `push` instead, so it has the type of an event
 * but no arguments and no answer.
 */
import type {
  AgendaCloseoutAction,
  AgendaCloseoutPreview,
  AgendaCloseoutResult,
} from "../../shared/agenda/closeout.ts";
import type { AgendaConflictResolution, AgendaSyncConflict } from "../../shared/agenda/conflicts.ts";
import type { AgendaEvent, ReminderAction } from "../../shared/agenda/events.ts";
import type { AgendaItem } from "../../shared/agenda/item.ts";
import type {
  AgendaArchiveRequest,
  AgendaCompleteRequest,
  AgendaCompletionResult,
  AgendaMutation,
  AgendaMutationResult,
  AgendaSaveRequest,
} from "../../shared/agenda/mutations.ts";
import type { AgendaSnapshotRequest, SentAgendaSnapshot } from "../../shared/agenda/snapshot.ts";
import type { AgendaSourceConnection } from "../../shared/agenda/source-connection.ts";
import type { AgendaSourceRefreshResult, AgendaSourceRequest } from "../../shared/agenda/source-state.ts";
import { push, request } from "../members.ts";

/**
 * Creating, updating, restoring, archiving and resolving a conflict share `AgendaMutationResult`,
 * so one handler can take their answers; completing has a result of its own. Restoring takes a
 * whole `AgendaMutation` and not an item id, so the caller must still have that mutation. The
 * closeout preview needs a timezone because a date alone doesn't fix when the day begins: in Tokyo
 * the same date starts nine hours before it does in UTC. `agendaStopCloseout` carries no id and so
 * can't choose between closeouts.
 */
export const agendaMembers = {
  agendaGetSnapshot: request<[request: AgendaSnapshotRequest], SentAgendaSnapshot>("agenda:agenda-get-snapshot"),
  agendaGetItem: request<[request: { itemId: string }], AgendaItem | null>("agenda:agenda-get-item"),
  agendaCreateItem: request<[request: AgendaSaveRequest], AgendaMutationResult>("agenda:agenda-create-item"),
  agendaUpdateItem: request<[request: AgendaSaveRequest], AgendaMutationResult>("agenda:agenda-update-item"),
  agendaRestoreItem: request<[request: { mutation: AgendaMutation }], AgendaMutationResult>(
    "agenda:agenda-restore-item",
  ),
  agendaCompleteItem: request<[request: AgendaCompleteRequest], AgendaCompletionResult>("agenda:agenda-complete-item"),
  agendaArchiveItem: request<[request: AgendaArchiveRequest], AgendaMutationResult>("agenda:agenda-archive-item"),
  agendaCloseoutPreview: request<[request: { date: string; timezone: string }], AgendaCloseoutPreview>(
    "agenda:agenda-closeout-preview",
  ),
  /** A failed action is a failed row; the others are still applied. */
  agendaApplyCloseout: request<[request: { actions: AgendaCloseoutAction[] }], AgendaCloseoutResult>(
    "agenda:agenda-apply-closeout",
  ),
  /** The running closeout leaves out what it hasn't begun, as failed rows that can be tried again. */
  agendaStopCloseout: request<[], void>("agenda:agenda-stop-closeout"),
  /** Null once the conflict is resolved. */
  agendaGetConflict: request<[request: { conflictId: string }], AgendaSyncConflict | null>(
    "agenda:agenda-get-conflict",
  ),
  agendaResolveConflict: request<
    [request: { conflictId: string; resolution: AgendaConflictResolution }],
    AgendaMutationResult
  >("agenda:agenda-resolve-conflict"),
  /** Snoozes or dismisses a reminder that has fired. */
  agendaActOnReminder: request<[request: { occurrenceId: string; action: ReminderAction }], void>(
    "agenda:agenda-act-on-reminder",
  ),
  onAgendaEvent: push<AgendaEvent>("agenda:event"),
};

/**
 * Connecting takes only the `source` field of a connection, and the answer brings the full record.
 * `disconnected` has the literal type `true`, so there is no false to test for: a disconnect that
 * doesn't succeed can't be told from this value. `connectFeishu` takes no argument but answers
 * with the same type as `agendaConnectSource`.
 */
export const agendaSourceMembers = {
  agendaGetConnections: request<[], AgendaSourceConnection[]>("agenda:agenda-get-connections"),
  /** Resolves once the user has authorized the account in the browser. */
  agendaConnectSource: request<[request: Pick<AgendaSourceConnection, "source">], AgendaSourceConnection>(
    "agenda:agenda-connect-source",
  ),
  agendaRefreshSource: request<[request: AgendaSourceRequest], AgendaSourceRefreshResult>(
    "agenda:agenda-refresh-source",
  ),
  agendaDisconnectSource: request<[request: AgendaSourceRequest], { disconnected: true }>(
    "agenda:agenda-disconnect-source",
  ),
  connectFeishu: request<[], AgendaSourceConnection>("agenda:connect-feishu"),
};
