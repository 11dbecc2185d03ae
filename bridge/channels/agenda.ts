import type { AgendaSourceConnection } from "../../shared/agenda/source-connection.ts";
import { plannedRequests, push, request } from "../members.ts";

export const agendaMembers = {
  ...plannedRequests("agenda", [
    "agendaGetSnapshot",
    "agendaGetItem",
    "agendaCreateItem",
    "agendaUpdateItem",
    "agendaRestoreItem",
    "agendaCompleteItem",
    "agendaArchiveItem",
    "agendaCloseoutPreview",
    "agendaApplyCloseout",
    "agendaGetConflict",
    "agendaResolveConflict",
    "agendaRefreshSource",
  ]),
  agendaGetConnections: request<[], AgendaSourceConnection[]>("agenda:agenda-get-connections"),
  /** Resolves once the user has authorized the account in the browser. */
  agendaConnectSource: request<[request: Pick<AgendaSourceConnection, "source">], AgendaSourceConnection>(
    "agenda:agenda-connect-source",
  ),
  agendaDisconnectSource: request<
    [request: Pick<AgendaSourceConnection, "source" | "accountId">],
    { disconnected: true }
  >("agenda:agenda-disconnect-source"),
  connectFeishu: request<[], AgendaSourceConnection>("agenda:connect-feishu"),
  onAgendaEvent: push<unknown>("agenda:event"),
};
