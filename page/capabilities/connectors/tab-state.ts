import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { AgendaSourceConnection, FeishuSource } from "../../../shared/agenda/source-connection.ts";
import type { CloudflareConfig, CloudflareConnectorSnapshot } from "../../../shared/publishing/cloudflare.ts";
import type { McpRegistry } from "../../../shared/session/workbench-records.ts";
import type { WecomApi } from "./wecom/wecom-connection.ts";

export type Service = "cloudflare" | "feishu" | "wecom";
export type OpenDialog = Service | "mcp-new" | `disconnect:${"cloudflare" | "wecom" | FeishuSource}`;

type Members<Name extends string> = Pick<CorvantaApi, Extract<keyof CorvantaApi, Name>>;

export type ConnectorsApi = Members<`agenda${"GetConnections" | "ConnectSource" | "DisconnectSource"}`> &
  Members<"getMcpRegistry" | "updateMcpRegistry" | "cfGetConfig" | "cfCheckStatus" | "cfAuthorize"> &
  Members<`cfConnector${string}` | "hasFeishuClient"> &
  Partial<WecomApi>;

export interface ConnectorsOptions {
  api: ConnectorsApi;
  onOpenCloudflare(): void;
  onOpenMeeting?(): void;
  onOpenAgenda(): void;
  onUseFeishuDocs?(prompt?: string): void;
  onUseWecomDocs?(prompt?: string): void;
  onRegistryChange(registry: McpRegistry): void;
}

export const createTabState = () => ({
  cloudflare: null as CloudflareConfig | null,
  cloudflareConnector: null as CloudflareConnectorSnapshot | null,
  connections: [] as AgendaSourceConnection[],
  registry: null as McpRegistry | null,
  hasFeishuClient: true,
  modal: null as OpenDialog | null,
  busy: false,
  message: "",
  searchQuery: "",
  composingSearch: false,
  feishuAttempt: "idle" as "idle" | "connecting" | "waiting" | "failed" | "withheld" | "noClient",
});

export type TabState = ReturnType<typeof createTabState>;

/** What the cards and dialogs of the tab draw from and act on. */
export interface ConnectorsTab {
  readonly state: TabState;
  readonly options: ConnectorsOptions;
  change(changes: Partial<TabState>): void;
  /** Drops all running work but WeCom's. Returns the test of whether the new work still counts. */
  begin(): () => boolean;
  /** Keeps the dialog busy during `operation`, then applies the changes that it returns, if it still counts. */
  run(operation: (isCurrent: () => boolean) => Promise<Partial<TabState>>): Promise<void>;
  openModal(modal: Service | "mcp-new"): void;
  closeModal(): void;
  refresh(): Promise<void>;
}
