/*
 * Keeps the agenda's Feishu account together with its sources, and decides for each request how
 * sure it must be of that account. Reads go through `#glance`, which returns what is held and may
 * start a check behind it; refreshing and deleting go through `#confirmed`, which waits for the
 * check. Every status, from disk or from `accountRead`, enters through `#take`, which makes a new
 * account object. After waiting for a check, `#account` must therefore be read again.
 */
import type { AgendaErrorEnvelope } from "../../../../shared/agenda/errors.ts";
import type {
  AgendaSourceConnection,
  ExternalAgendaSource,
  FeishuSource,
} from "../../../../shared/agenda/source-connection.ts";
import type {
  AgendaSourceRefreshResult,
  AgendaSourceRequest,
  AgendaSourceState,
} from "../../../../shared/agenda/source-state.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { AgendaRemoteDeleteRequest, AgendaSourceCoordinator } from "../../agenda/sources/coordinator.ts";
import { areGranted } from "../connection/capabilities.ts";
import type { FeishuAuthorizationStatus } from "../connection/status.ts";
import type { FeishuWorkspaceRuntime } from "../connection/workspace-runtime.ts";
import {
  authenticationError,
  envelopeOf,
  hasCode,
  permissionError,
  policyError,
  writePermissionError,
} from "../errors.ts";
import { type AccountSources, type AccountSourcesOptions, createAccountSources } from "./account-sources.ts";

const SOURCES = ["feishu_calendar", "feishu_task"] as const;
const CAPABILITIES = { feishu_calendar: "calendar", feishu_task: "tasks" } as const;
const NOT_GRANTED = permissionError("lark-permission-missing").toJSON();
/**
 * This and the one above are shown as part of a state; a refused request throws an error of its
 * own.
 */
const READ_ONLY = writePermissionError("lark-permission-read-only").toJSON();
/**
 * Spaces the checks that reads start. A request that needs a confirmed account doesn't wait for
 * it.
 */
const RECHECK_MS = 60_000;

export interface LarkAgendaOptions extends AccountSourcesOptions {
  runtime: FeishuWorkspaceRuntime;
  /** The account, or whether Feishu can be reached, has changed. */
  onChange(): void;
}

/**
 * Made anew for each status that comes in, so `unreachable` and `refused` start empty. The sources
 * live on as long as the account id stays the same.
 */
interface Account {
  status: FeishuAuthorizationStatus;
  sources: AccountSources;
  /** Why its last check failed: Feishu is out of reach, or the login has run out. */
  unreachable: AgendaErrorEnvelope | null;
  /** For these Feishu has refused the login at the last refresh, whatever the client says of it. */
  refused: Set<FeishuSource>;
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
  /**
   * Makes the first check due at once, whatever the clock says.
   */
  #checkedAt = Number.NEGATIVE_INFINITY;

  constructor(options: LarkAgendaOptions) {
    this.#options = options;
    options.runtime.accountRead.on((status) => {
      // Must be held before `#take` replaces it.
      const before = this.#account;
      this.#take(status);
      // The same status read again tells nobody, unless the account was out of reach until now.
      if (before?.unreachable || JSON.stringify(before?.status) !== JSON.stringify(status)) options.onChange();
    });
  }

  async getConnections(): Promise<AgendaSourceConnection[]> {
    const account = await this.#glance();
    return account && hasAgenda(account) ? SOURCES.map((source) => connectionOf(account, source)) : [];
  }

  async snapshotState(): Promise<AgendaSourceState> {
    const account = await this.#glance();
    if (!account || !hasAgenda(account)) return { calendarProjections: [], sourceHealth: [] };
    const { calendarProjections, sourceHealth } = await account.sources.state(account.unreachable);
    // Cached events are held back while the calendar permission is missing, even if they could
    // still be read.
    const missing: ExternalAgendaSource[] = SOURCES.filter((source) => !isGranted(account, source));
    const isReadOnly = !mayChange(account, "feishu_task");
    return {
      calendarProjections: missing.includes("feishu_calendar") ? [] : calendarProjections,
      sourceHealth: sourceHealth.map((health) => {
        // A missing permission replaces any other error. A read-only login is mentioned only when
        // the tasks have no error already.
        if (missing.includes(health.source)) return { ...health, syncState: "error", error: NOT_GRANTED };
        return isReadOnly && health.source === "feishu_task" ? { ...health, error: health.error ?? READ_ONLY } : health;
      }),
    };
  }

  /**
   * Connecting either source connects both, as far as the company allows it: it fails only when that adds nothing.
   * Whoever has first used documents has a login without the agenda's permissions.
   */
  async connect(request: Pick<AgendaSourceRequest, "source">): Promise<AgendaSourceConnection> {
    const source = feishuSourceOf(request);
    const { runtime } = this.#options;
    // Taken before the wait, so that a cancellation during the check is noticed as well.
    const cancelled = runtime.authorizationCancelled();
    // Without a network this fails too, and authorizing then says so. It may also have to download the client.
    const connected = await waitForAbortableProvider(this.#confirmed(), cancelled).catch(() => null);
    // The catch above swallows a cancellation too. Without this line a cancelled request would go
    // on to authorize.
    if (cancelled.aborted) throw authenticationError("lark-authorization-cancelled");
    // A refused source has access "none" here, so its login is authorized again although the
    // permissions look complete.
    if (connected && accessTo(connected, source) === "full") return connectionOf(connected, source);
    await runtime.connectDomains(["calendar", "task"]);
    // Authorizing may have replaced the account; `connected` still holds the access from before.
    const account = this.#account;
    if (!account) throw authenticationError("lark-account-discovery");
    // Tasks that go from "read" to "full" are new, and so is anything that goes from "none" to
    // "read". Access that stays the same isn't.
    const isNew = (one: FeishuSource) => {
      const access = accessTo(account, one);
      return access !== "none" && access !== (connected ? accessTo(connected, one) : "none");
    };
    // A gain for either source is enough. If tasks were asked for and only the calendar was added,
    // the tasks' connection is returned with its error.
    if (!SOURCES.some(isNew)) throw permissionError("lark-permission-withheld");
    // The list itself isn't used, but a failure to get it fails the connecting.
    if (isGranted(account, "feishu_calendar")) await account.sources.listCalendars();
    return connectionOf(account, source);
  }

  async disconnect(request: AgendaSourceRequest): Promise<{ disconnected: true }> {
    feishuSourceOf(request);
    // Called for its check alone: a request for another account must not end this login. The
    // account needn't be confirmed, so this step runs no check.
    sourcesOf(await this.#known(), request);
    await this.#options.runtime.disconnect();
    return { disconnected: true };
  }

  async refresh(request: AgendaSourceRequest): Promise<AgendaSourceRefreshResult> {
    const source = feishuSourceOf(request);
    const account = await this.#confirmed();
    const sources = sourcesOf(account, request);
    if (account && !isGranted(account, source)) throw permissionError("lark-permission-missing");
    // Without the permission to change tasks they are still pulled, and local changes go on
    // waiting.
    const changedCount = await sources.refresh(source, !account || mayChange(account, source)).catch(async (error) => {
      // The login has run out or lost a permission since it was read, and the agenda must offer to renew it.
      if (hasCode(error, "AGENDA_SOURCE_DISCONNECTED")) {
        // If this check fails, the refresh's own error is still the one to throw.
        await this.#check().catch(() => {});
        // Marked after the check, which may bring a new account object with an empty set; a mark
        // made before would be lost with the old one.
        this.#account?.refused.add(source);
      }
      throw error;
    });
    // The source has just accepted the login. The account is read again, as it may have been
    // replaced during the refresh.
    this.#account?.refused.delete(source);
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
    // Refused before any check or command is run, and only a literal `true` counts as confirmed.
    if (source !== "feishu_task" || confirmed !== true || !remoteItemId) throw policyError("lark-task-delete-request");
    // The account is compared after it was confirmed, so that a task of one account is never
    // deleted with the token of another.
    return sourcesOf(await this.#confirmed(), request).deleteTask(remoteItemId);
  }

  async #known(): Promise<Account | null> {
    if (this.#account === undefined) {
      const status = await this.#options.runtime.lastConnection();
      // Asked again after the wait: a status that `accountRead` has brought meanwhile is newer
      // than the one from disk.
      if (this.#account === undefined) this.#take(status);
    }
    return this.#account ?? null;
  }

  /**
   * Returns the account as it is now; what the check finds shows in a later read, for which
   * `onChange` gives the sign.
   */
  async #glance(): Promise<Account | null> {
    const account = await this.#known();
    const isDue = Date.parse(this.#options.now()) - this.#checkedAt >= RECHECK_MS;
    // A failed check shows in the account's state.
    if (account && isDue && this.#needsCheck()) this.#check().catch(() => {});
    return account;
  }

  /**
   * Rejects if the check fails. Without an account there is nothing to check, and the result is
   * null.
   */
  async #confirmed(): Promise<Account | null> {
    if ((await this.#known()) && this.#needsCheck()) await this.#check();
    return this.#account ?? null;
  }

  /**
   * An account out of reach stays in need of a check until `#take` replaces it.
   */
  #needsCheck(): boolean {
    return this.#options.runtime.isAccountInDoubt() || Boolean(this.#account?.unreachable);
  }

  #check(): Promise<void> {
    const { runtime, now, onChange } = this.#options;
    return this.#checks.run(undefined, async () => {
      const account = this.#account;
      // Set before the outcome is known, so failed checks are spaced too. Otherwise a read brought
      // on by `onChange` below could start the next check right away.
      this.#checkedAt = Date.parse(now());
      try {
        // A login that is gone takes the same path as a network that fails: the account is kept
        // and marked.
        if (!(await runtime.restoreConnection())) throw authenticationError("lark-auth-status-disconnected");
      } catch (error) {
        // Marks the account that was being checked, not one that has taken its place since.
        if (account) account.unreachable = envelopeOf(error, "lark-account-restore");
        onChange();
        throw error;
      }
    });
  }

  #take(status: FeishuAuthorizationStatus | null): void {
    const previous = this.#account?.sources;
    // For the same account id the sources are kept, with the record of their last refreshes. For
    // another account, or none, they are closed, which ends their running commands.
    const kept = previous?.accountId === status?.accountId ? previous : undefined;
    if (!kept) previous?.close();
    this.#account = status && {
      status,
      sources: kept ?? createAccountSources(status.accountId, this.#options.runtime.runner, this.#options),
      unreachable: null,
      refused: new Set(),
    };
  }
}

/**
 * Goes by the permissions alone and leaves `refused` to `accessTo`. A refused source can thus
 * still be refreshed, and a success clears the mark.
 */
const isGranted = ({ status }: Account, source: FeishuSource) => areGranted([CAPABILITIES[source]], status.scopeLabels);

/** Calendars are only ever read. */
const mayChange = ({ status }: Account, source: FeishuSource) =>
  source === "feishu_calendar" || areGranted(["task_changes"], status.scopeLabels);

/**
 * Only tasks can have "read", since `mayChange` holds for every calendar.
 */
function accessTo(account: Account, source: FeishuSource): "none" | "read" | "full" {
  if (account.refused.has(source) || !isGranted(account, source)) return "none";
  return mayChange(account, source) ? "full" : "read";
}

/** False for a login that has only served documents so far. */
const hasAgenda = (account: Account) => SOURCES.some((source) => isGranted(account, source));

function feishuSourceOf({ source }: Pick<AgendaSourceRequest, "source">): FeishuSource {
  if (source !== "feishu_calendar" && source !== "feishu_task") throw policyError("lark-source");
  return source;
}

/**
 * Compares the request with the account held now: one made for a previous account fails here once
 * another has logged in.
 */
function sourcesOf(account: Account | null, { accountId }: AgendaSourceRequest): AccountSources {
  if (account?.status.accountId !== accountId) throw policyError("lark-source-account");
  return account.sources;
}

function connectionOf(account: Account, source: FeishuSource): AgendaSourceConnection {
  const { status, unreachable } = account;
  // Out of reach outranks a missing permission. Otherwise the state is "connected" even with
  // access "none", and the error tells what is lacking.
  const error = unreachable ?? { none: NOT_GRANTED, read: READ_ONLY, full: null }[accessTo(account, source)];
  return { source, ...status, state: unreachable ? "offline" : "connected", error };
}
