import type { AgendaErrorEnvelope } from "./errors.ts";

export const EXTERNAL_AGENDA_SOURCES = ["feishu_calendar", "feishu_task", "wecom_calendar", "wecom_todo"] as const;
export type ExternalAgendaSource = (typeof EXTERNAL_AGENDA_SOURCES)[number];
export type FeishuSource = Extract<ExternalAgendaSource, `feishu_${string}`>;
export type WecomSource = Exclude<ExternalAgendaSource, FeishuSource>;

export type AgendaConnectionState =
  | "disconnected"
  | "runtime_missing"
  | "runtime_installing"
  | "authorizing"
  | "refreshing"
  | "connected"
  | "offline"
  | "error";

/** An outside calendar or task list, and the account that it is bound to. */
export interface AgendaSourceConnection {
  source: ExternalAgendaSource;
  state: AgendaConnectionState;
  accountId: string;
  accountLabel: string;
  scopeLabels: string[];
  connectedAt: string | null;
  error: AgendaErrorEnvelope | null;
}

export function connectionFor(
  connections: readonly AgendaSourceConnection[],
  source: ExternalAgendaSource,
): AgendaSourceConnection | undefined {
  return connections.find((connection) => connection.source === source);
}

/** An account that is offline is still the user's: its data is shown, and edits wait for it. */
export const isBound = ({ state }: AgendaSourceConnection): boolean => state === "connected" || state === "offline";

/** Feishu can be reached, but the user has to sign in again. */
export const isSignedOut = ({ error }: Pick<AgendaSourceConnection, "error">): boolean =>
  error?.messageKey === "agenda.authorizationFailed";

/** The account is connected, but the user or their company hasn't allowed this source, or to change anything in it. */
export const lacksPermission = (connection: Pick<AgendaSourceConnection, "error">): boolean =>
  connection.error?.messageKey === "agenda.permissionMissing" || isReadOnly(connection);

export const isReadOnly = ({ error }: Pick<AgendaSourceConnection, "error">): boolean =>
  error?.messageKey === "agenda.writePermissionMissing";

export function isConnectedFeishuAccount({ source, state }: AgendaSourceConnection): boolean {
  return source === "feishu_task" && state === "connected";
}
