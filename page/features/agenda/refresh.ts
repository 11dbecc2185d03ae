// Reading the agenda again, and the sheet that connects its outside sources.
import { isBound } from "../../../shared/agenda/source-connection.ts";
import { readStoredValue, writeStoredJson } from "../../controls/stored-value.ts";
import type { Agenda } from "./agenda.ts";
import { logAgendaRendererDebug } from "./frame/diagnostics.ts";
import { formatAgendaErrorMessage } from "./model/failure-text.ts";
import { topOverlay } from "./model/panel-state.ts";
import { t } from "./texts.ts";

const promptKey = "corvanta.agenda-connection-prompt";

/** Shows what the host has at once. The outside sources are refreshed behind it, and disable nothing meanwhile. */
export async function refreshAgendaPanel(
  agenda: Agenda,
  refreshSources = agenda.controller.refreshConnections,
): Promise<void> {
  const { controller, state } = agenda;
  await readAgenda(agenda, controller.load);
  if (!controller.connections.some(isBound)) return;
  const refreshed = refreshSources();
  agenda.render();
  await refreshed.catch((error) => {
    state.error ??= formatAgendaErrorMessage(t("loadFailed"), error);
  });
  agenda.render();
}

/** Also offers to connect Feishu, until the user has connected a source or turned that down once. */
async function readAgenda(agenda: Agenda, read: () => Promise<unknown>): Promise<void> {
  const { controller, state, root } = agenda;
  const isAnyConnected = () => controller.connections.some(isBound);
  logAgendaRendererDebug(agenda, "refresh_start");
  await agenda.runForOverlay(
    read,
    () => {
      if (isAnyConnected() || agenda.isFeishuMissing || readStoredValue(promptKey) || topOverlay(state)) return;
      agenda.focus.rememberOpener(root.querySelector('[data-agenda-action="source-status"]'));
      agenda.showOverlay({ connectionPrompt: true });
    },
    t("loadFailed"),
  );
  const { loading, error, connectionPrompt } = state;
  logAgendaRendererDebug(agenda, "refresh_end", {
    loading,
    error,
    connectionPrompt,
    connectionCount: controller.connections.length,
  });
}

export function dismissConnectionPrompt(agenda: Agenda, reason: "escape" | "close" | "local-only"): void {
  // Someone who only looked while the client was missing is still offered the connection once it is there.
  if (!agenda.isFeishuMissing) writeStoredJson(promptKey, { reason, dismissedAt: new Date().toISOString() });
  agenda.closeOverlays();
}

export async function connectFeishu(agenda: Agenda): Promise<void> {
  const { state, controller } = agenda;
  state.sourceConnecting = true;
  const connect = () =>
    controller.connectFeishu().catch((error) => {
      // Unless the user has cancelled it.
      if (state.sourceConnecting) throw error;
    });
  await agenda.runMutation(connect, t("connectFailed"));
  agenda.change({ sourceConnecting: false });
}

export async function cancelConnecting(agenda: Agenda): Promise<void> {
  agenda.change({ sourceConnecting: false });
  await agenda.page.api.cancelFeishuAuthorization();
}
