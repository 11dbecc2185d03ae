/*
 * Derives what the Feishu dialog shows from two parts of the tab's state, the outcome of the last
 * attempt and the list of source connections, and carries out connecting and disconnecting. Both
 * actions work inside the tab's run and return their changes instead of writing them, except that
 * connectFeishu marks the attempt as connecting beforehand. On success they fetch the connections
 * again, so the phase follows what the host reports and not what was asked for.
 */
import {
  type AgendaSourceConnection,
  connectionFor,
  type FeishuSource,
} from "../../../../shared/agenda/source-connection.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import type { ConnectorsTab, TabState } from "../tab-state.ts";

export type FeishuPhase = TabState["feishuAttempt"] | "connected" | "offline";

/** Feishu counts as connected only with calendar and tasks on one account. */
export function confirmedFeishuConnection(
  connections: readonly AgendaSourceConnection[],
): AgendaSourceConnection | undefined {
  const calendar = connectionFor(connections, "feishu_calendar");
  const tasks = connectionFor(connections, "feishu_task");
  if (calendar?.state !== "connected" || tasks?.state !== "connected") return undefined;
  // Two empty account ids would be equal, so the id must also be non-empty before the match
  // counts.
  return calendar.accountId && calendar.accountId === tasks.accountId ? tasks : undefined;
}

const isAuthorizing = (connections: readonly AgendaSourceConnection[]) =>
  connections.some(({ state }) => state === "authorizing");

const awaitsAuthorization = ({ feishuAttempt, connections }: TabState) =>
  feishuAttempt === "waiting" || isAuthorizing(connections);

export function feishuPhase(state: TabState): FeishuPhase {
  if (["connecting", "failed", "withheld", "noClient"].includes(state.feishuAttempt)) return state.feishuAttempt;
  // Stands before the waiting test so that a leftover "waiting" gives way once both sources are
  // connected.
  if (confirmedFeishuConnection(state.connections)) return "connected";
  if (awaitsAuthorization(state)) return "waiting";
  return connectionFor(state.connections, "feishu_task")?.state === "offline" ? "offline" : "idle";
}

/** The dialog has one text for every failure but these two, which trying again doesn't mend. */
function attemptAfter(reason: string): TabState["feishuAttempt"] {
  if (reason.includes("agenda.permissionMissing")) return "withheld";
  return reason.includes("agenda.runtimeUnavailable") ? "noClient" : "failed";
}

/** While an authorization waits in the browser this only checks, and starts no second one. */
export async function connectFeishu(
  { state, options: { api }, run }: ConnectorsTab,
  source: FeishuSource = "feishu_task",
): Promise<void> {
  if (state.busy) return;
  // Must be read before the next line, which overwrites the "waiting" that it looks for.
  const onlyChecks = awaitsAuthorization(state);
  state.feishuAttempt = "connecting";
  await run(async (isCurrent) => {
    try {
      if (!onlyChecks) await api.agendaConnectSource({ source });
      if (!isCurrent()) return {};
      const connections = await api.agendaGetConnections();
      // The attempt goes back to idle because feishuPhase derives "connected" from the connections
      // themselves.
      if (confirmedFeishuConnection(connections)) return { connections, feishuAttempt: "idle" };
      return { connections, feishuAttempt: isAuthorizing(connections) ? "waiting" : "failed" };
    } catch (error) {
      return { feishuAttempt: attemptAfter(errorReason(error)) };
    }
  });
}

export function disconnectFeishuSource(
  { state, options: { api }, run }: ConnectorsTab,
  source: FeishuSource,
): Promise<void> {
  return run(async () => {
    // With no record there is nothing to disconnect, but the list is still fetched and the dialog
    // still returns to Feishu.
    const connection = connectionFor(state.connections, source);
    if (connection) await api.agendaDisconnectSource({ source, accountId: connection.accountId });
    return { connections: await api.agendaGetConnections(), modal: "feishu" };
  });
}
