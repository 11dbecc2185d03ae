import { plannedRequests, push } from "../members.ts";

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
    "agendaGetConnections",
    "agendaConnectSource",
    "agendaDisconnectSource",
    "agendaRefreshSource",
    "connectFeishu",
  ]),
  onAgendaEvent: push<unknown>("agenda:event"),
};
