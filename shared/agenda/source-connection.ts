export type FeishuSource = "feishu_calendar" | "feishu_task";
export type ExternalAgendaSource = FeishuSource | "wecom_calendar" | "wecom_todo";

/** An outside calendar or task list, and the account that it is bound to. */
export interface AgendaSourceConnection {
  source: ExternalAgendaSource;
  state:
    | "disconnected"
    | "runtime_missing"
    | "runtime_installing"
    | "authorizing"
    | "refreshing"
    | "connected"
    | "offline"
    | "error";
  accountId: string;
  accountLabel: string;
}

export function connectionFor(
  connections: readonly AgendaSourceConnection[],
  source: ExternalAgendaSource,
): AgendaSourceConnection | undefined {
  return connections.find((connection) => connection.source === source);
}

export function isConnectedFeishuAccount({ source, state }: AgendaSourceConnection): boolean {
  return source === "feishu_task" && state === "connected";
}
