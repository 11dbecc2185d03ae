import type { AgendaErrorEnvelope } from "../../../../shared/agenda/errors.ts";
import type { AgendaSourceConnection, FeishuSource } from "../../../../shared/agenda/source-connection.ts";
import type {
  AgendaSourceRefreshResult,
  AgendaSourceRequest,
  AgendaSourceState,
} from "../../../../shared/agenda/source-state.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import type { AgendaRemoteDeleteRequest, AgendaSourceCoordinator } from "../../agenda/sources/coordinator.ts";
import type { FeishuAuthorizationStatus } from "../connection/status.ts";
import type { FeishuWorkspaceRuntime } from "../connection/workspace-runtime.ts";
import { authenticationError, envelopeOf, policyError } from "../errors.ts";
import { type AccountSources, type AccountSourcesOptions, createAccountSources } from "./account-sources.ts";

const SOURCES = ["feishu_calendar", "feishu_task"] as const;
const RECHECK_MS = 60_000;

export interface LarkAgendaOptions extends AccountSourcesOptions {
  runtime: FeishuWorkspaceRuntime;
  /** The account, or whether Feishu can be reached, has changed. */
  onChange(): void;
}

interface Account {
  status: FeishuAuthorizationStatus;
  sources: AccountSources;
  /** Why its last check failed. */
  unreachable: AgendaErrorEnvelope | null;
}

/**
 * Holds the one Feishu account of the agenda. Reads return what is known and check the account behind them; nothing is
 * synced or deleted until the client has confirmed whose token it holds.
 */
export class LarkAgendaSourceCoordinator implements AgendaSourceCoordinator {
  readonly #options: LarkAgendaOptions;
  readonly #checks = new SingleFlight<void>();
  /** Undefined until the last connection has been read from disk. */
  #account: Account | null | undefined;
  #checkedAt = Number.NEGATIVE_INFINITY;

  constructor(options: LarkAgendaOptions) {
    this.#options = options;
    options.runtime.accountRead.on((status) => {
      const before = this.#account;
      this.#take(status);
      if (before?.unreachable || before?.status.accountId !== status?.accountId) options.onChange();
    });
  }

  async getConnections(): Promise<AgendaSourceConnection[]> {
    const account = await this.#glance();
    return account ? SOURCES.map((source) => connectionOf(account, source)) : [];
  }

  async snapshotState(): Promise<AgendaSourceState> {
    const account = await this.#glance();
    return account?.sources.state(account.unreachable) ?? { calendarProjections: [], sourceHealth: [] };
  }

  /** Connecting either source connects both. */
  async connect(request: Pick<AgendaSourceRequest, "source">): Promise<AgendaSourceConnection> {
    const source = feishuSourceOf(request);
    // The client fails in the same way for an expired token as for a missing network; authorizing mends the first.
    const connected = await this.#confirmed().catch(() => null);
    if (connected) return connectionOf(connected, source);
    await this.#options.runtime.connectDomains(["calendar", "task"]);
    const account = this.#account;
    if (!account) throw authenticationError("lark-account-discovery");
    await account.sources.listCalendars();
    return connectionOf(account, source);
  }

  async disconnect(request: AgendaSourceRequest): Promise<{ disconnected: true }> {
    feishuSourceOf(request);
    sourcesOf(await this.#known(), request);
    await this.#options.runtime.disconnect();
    return { disconnected: true };
  }

  async refresh(request: AgendaSourceRequest): Promise<AgendaSourceRefreshResult> {
    const source = feishuSourceOf(request);
    const sources = sourcesOf(await this.#confirmed(), request);
    const changedCount = await sources.refresh(source);
    return {
      source,
      accountId: sources.accountId,
      health: sources.health(source, null),
      changedCount,
      projectionCount: source === "feishu_calendar" ? changedCount : 0,
      completedAt: this.#options.now(),
    };
  }

  async deleteTask(request: AgendaRemoteDeleteRequest): Promise<unknown> {
    const { source, confirmed, remoteItemId } = request;
    if (source !== "feishu_task" || confirmed !== true || !remoteItemId) throw policyError("lark-task-delete-request");
    return sourcesOf(await this.#confirmed(), request).deleteTask(remoteItemId);
  }

  async #known(): Promise<Account | null> {
    if (this.#account === undefined) {
      const status = await this.#options.runtime.lastConnection();
      if (this.#account === undefined) this.#take(status);
    }
    return this.#account ?? null;
  }

  async #glance(): Promise<Account | null> {
    const account = await this.#known();
    const isDue = Date.parse(this.#options.now()) - this.#checkedAt >= RECHECK_MS;
    // A failed check shows in the account's state.
    if (account && isDue && this.#needsCheck()) this.#check().catch(() => {});
    return account;
  }

  async #confirmed(): Promise<Account | null> {
    if ((await this.#known()) && this.#needsCheck()) await this.#check();
    return this.#account ?? null;
  }

  #needsCheck(): boolean {
    return this.#options.runtime.isAccountInDoubt() || Boolean(this.#account?.unreachable);
  }

  #check(): Promise<void> {
    const { runtime, now, onChange } = this.#options;
    return this.#checks.run(undefined, async () => {
      const account = this.#account;
      this.#checkedAt = Date.parse(now());
      try {
        if (!(await runtime.restoreConnection()) && this.#account === account) this.#take(null);
      } catch (error) {
        if (account) account.unreachable = envelopeOf(error, "lark-account-restore");
        onChange();
        throw error;
      }
    });
  }

  #take(status: FeishuAuthorizationStatus | null): void {
    const previous = this.#account?.sources;
    const kept = previous?.accountId === status?.accountId ? previous : undefined;
    if (!kept) previous?.close();
    this.#account = status && {
      status,
      sources: kept ?? createAccountSources(status.accountId, this.#options.runtime.runner, this.#options),
      unreachable: null,
    };
  }
}

function feishuSourceOf({ source }: Pick<AgendaSourceRequest, "source">): FeishuSource {
  if (source !== "feishu_calendar" && source !== "feishu_task") throw policyError("lark-source");
  return source;
}

function sourcesOf(account: Account | null, { accountId }: AgendaSourceRequest): AccountSources {
  if (account?.status.accountId !== accountId) throw policyError("lark-source-account");
  return account.sources;
}

function connectionOf({ status, unreachable }: Account, source: FeishuSource): AgendaSourceConnection {
  return { source, ...status, state: unreachable ? "offline" : "connected", error: unreachable };
}
