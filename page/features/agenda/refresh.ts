// Reading the agenda again, and the sheet that connects its outside sources.
import { readStoredValue, writeStoredJson } from "../../controls/stored-value.ts";
import type { Agenda } from "./agenda.ts";
import { logAgendaRendererDebug } from "./frame/diagnostics.ts";
import { topOverlay } from "./model/panel-state.ts";
import { t } from "./texts.ts";

const promptKey = "corvanta.agenda-connection-prompt";

/** Also offers to connect Feishu, until the user has connected a source or turned that down once. */
export async function refreshAgendaPanel(agenda: Agenda): Promise<void> {
  const { controller, state, root } = agenda;
  const isAnyConnected = () => controller.connections.some((connection) => connection.state === "connected");
  logAgendaRendererDebug(agenda, "refresh_start");
  await agenda.runForOverlay(
    isAnyConnected() ? controller.refreshConnections : controller.load,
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
  // Someone who only looked at a connector that doesn't exist yet is still offered it when it does.
  if (!agenda.isFeishuMissing) writeStoredJson(promptKey, { reason, dismissedAt: new Date().toISOString() });
  agenda.closeOverlays();
}

export async function connectFeishu(agenda: Agenda): Promise<void> {
  agenda.state.sourceConnecting = true;
  await agenda.runMutation(agenda.controller.connectFeishu, t("connectFailed"));
  agenda.change({ sourceConnecting: false });
}
