// Cloudflare, Feishu and WeCom as the host reports them, without a host.
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { AgendaSourceConnection } from "../../shared/agenda/source-connection.ts";
import {
  type CloudflareConnectorSnapshot,
  createDefaultCloudflareConfig,
  disconnectedCloudflare,
  REVOKE_UNCONFIRMED,
} from "../../shared/publishing/cloudflare.ts";
import type { McpRegistry } from "../../shared/session/workbench-records.ts";
import { type WecomConnectionSnapshot, wecomSnapshot } from "../../shared/wecom/connection.ts";

/**
 * The only token that `cfTestWorkersAi` accepts; saving takes any other as well.
 */
export const VALID_TOKEN = "workers-ai-token";

const accounts = [
  { id: "account-1", name: "晨光工作室" },
  { id: "account-2", name: "Personal" },
];

/**
 * A connected source by default. `changes` is spread last, so a test names only the fields that
 * differ, such as `state` or `error`.
 */
export const feishuSource = (
  source: AgendaSourceConnection["source"],
  changes: Partial<AgendaSourceConnection> = {},
): AgendaSourceConnection => ({
  source,
  state: "connected",
  accountId: "ou_1",
  accountLabel: "林晓",
  scopeLabels: [],
  connectedAt: null,
  error: null,
  ...changes,
});

export const connectedWecom: WecomConnectionSnapshot = {
  ...wecomSnapshot("connected"),
  accountLabel: "林晓",
  botLabel: "日程助理",
};

/** What a test may change between two requests stands in `stored`. */
export function recordedServices() {
  // Each call of `recordedServices` makes its own state, so tests don't share any. The methods
  // read it when called, so a test can write to a field here and see the next answer change.
  const stored = {
    config: createDefaultCloudflareConfig(),
    connector: disconnectedCloudflare(),
    connections: [] as AgendaSourceConnection[],
    hasFeishuLogin: false,
    /** The company allows a Feishu login neither the calendar nor the tasks. */
    withholdsAgenda: false,
    wecom: wecomSnapshot("disconnected"),
    registry: { servers: [], lastUpdatedAt: "" } as McpRegistry,
    token: "",
  };
  const wecomListeners = new Set<(snapshot: WecomConnectionSnapshot) => void>();
  // Stores a value and returns it in one step, as a request that changes something answers with
  // the new state. The `Key` parameter ties the type of the value to the field.
  const keep = <Key extends keyof typeof stored>(key: Key, value: (typeof stored)[Key]) =>
    Object.assign(stored, { [key]: value })[key];
  // `accountId` must be one of the two accounts above, since the `!` only silences the type and
  // finds nothing for another id. R2 lacks its permission, so a test meets a connected account
  // with one capability missing.
  const connectedTo = (accountId: string): CloudflareConnectorSnapshot => ({
    phase: "connected",
    accounts,
    account: accounts.find(({ id }) => id === accountId)!,
    capabilities: {
      pages: { state: "available" },
      r2: { state: "needs-permission" },
      workersAi: { state: "available" },
    },
    checkedAt: "2026-01-05T09:00:00.000Z",
  });
  // The login is recorded before the agenda can refuse. With `withholdsAgenda` set, the call
  // rejects, yet `hasFeishuLogin` is true and `connections` stays as it was: a user who may open
  // documents but has no tasks.
  async function connectFeishu(): Promise<AgendaSourceConnection> {
    stored.hasFeishuLogin = true;
    if (stored.withholdsAgenda) throw new Error("agenda.permissionMissing AGENDA_SOURCE_DISCONNECTED");
    // Both sources are stored at once, replacing the earlier list. The answer is the second, the
    // tasks.
    return keep("connections", [feishuSource("feishu_calendar"), feishuSource("feishu_task")])[1]!;
  }

  // Tells the subscribers and stores the snapshot, so that pushed and requested states agree
  // afterwards. It is also returned to the test, which can use it to play a change that the page
  // didn't ask for.
  function pushWecom(snapshot: WecomConnectionSnapshot): WecomConnectionSnapshot {
    for (const listener of wecomListeners) listener(snapshot);
    return keep("wecom", snapshot);
  }

  const api = {
    openExternalUrl: async () => true,
    getMcpRegistry: async () => stored.registry,
    // Only the servers are replaced; `lastUpdatedAt` stays as it was.
    updateMcpRegistry: async ({ servers }) => keep("registry", { ...stored.registry, servers }),

    onCfRuntimeInstalling: () => () => {},
    cfGetConfig: async () => stored.config,
    cfCheckStatus: async () => stored.config,
    cfAuthorize: async () => keep("config", { ...stored.config, authStatus: "authorized", accountId: "account-1" }),
    // The token is taken out of the settings and kept beside the configuration, so `cfGetConfig`
    // doesn't return it. The model keeps its stored value when none is given. Saving marks the
    // credential as configured without trying it.
    async cfSaveConfig({ workersAiApiToken, workersAiEmbeddingModel: model, ...names }) {
      stored.token = workersAiApiToken ?? "";
      const settings = { ...names, workersAiEmbeddingModel: model ?? stored.config.workersAiEmbeddingModel };
      return keep("config", { ...stored.config, ...settings, workersAiCredentialConfigured: true });
    },
    // Tests what was saved last, so `cfSaveConfig` must come before it. The time and vector
    // dimension reach the configuration only on success.
    async cfTestWorkersAi() {
      const { token, config } = stored;
      const result = {
        ok: token === VALID_TOKEN,
        model: config.workersAiEmbeddingModel,
        vectorDimension: 1024,
        testedAt: "2026-01-05T09:00:00.000Z",
      };
      // A refusal quotes the account and the token in its message and leaves the stored
      // configuration untouched.
      if (!result.ok) return { ...result, message: `账号 ${config.workersAccountId} 不接受 ${token}` };
      keep("config", {
        ...config,
        workersAiLastTestAt: result.testedAt,
        workersAiVectorDimension: result.vectorDimension,
      });
      return { ...result, message: "连接成功" };
    },
    cfConnectorGetState: async () => stored.connector,
    cfConnectorCheck: async () => stored.connector,
    cfConnectorCancel: async () => stored.connector,
    // Connecting takes two steps: this one stops at the choice of an account, and
    // `cfConnectorSelectAccount` completes it.
    cfConnectorConnect: async () =>
      keep("connector", { ...disconnectedCloudflare(), phase: "select-account", accounts }),
    cfConnectorSelectAccount: async (accountId) => keep("connector", connectedTo(accountId)),
    // The connector is disconnected here, but the message says that the revocation wasn't
    // confirmed.
    cfConnectorDisconnect: async () => keep("connector", { ...disconnectedCloudflare(), message: REVOKE_UNCONFIRMED }),

    connectFeishu,
    hasFeishuClient: async (): Promise<boolean> => true,
    hasFeishuLogin: async () => stored.hasFeishuLogin,
    agendaConnectSource: connectFeishu,
    agendaGetConnections: async () => stored.connections,
    // Removes both agenda sources, whichever was asked for. The login flag stays, so documents may
    // still count as reachable.
    async agendaDisconnectSource() {
      stored.connections = [];
      return { disconnected: true };
    },

    getWecomConnection: async () => stored.wecom,
    connectWecom: async () => pushWecom(connectedWecom),
    disconnectWecom: async () => pushWecom(wecomSnapshot("disconnected")),
    openWecomAuthorization: async () => false,
    // The listener isn't called with the present state, only with later ones. The returned
    // function ends the subscription.
    onWecomConnectionSnapshot(listener) {
      wecomListeners.add(listener);
      return () => wecomListeners.delete(listener);
    },
  } satisfies Partial<CorvantaApi>;

  // `satisfies` checked the methods against the bridge; the cast now gives them its declared
  // signatures. Limiting it to the keys above makes a call to any other method a type error.
  return { api: api as Pick<CorvantaApi, keyof typeof api>, stored, pushWecom };
}

/** A request that stays unanswered until the test answers it. */
export function heldRequest<Result>() {
  // Each call of `request` returns the same promise, so one answer settles them all, and calls
  // after it get that answer too. A second, separate answer needs another `heldRequest`.
  const { promise, resolve, reject } = Promise.withResolvers<Result>();
  return { request: () => promise, resolve, reject };
}
