import { join } from "node:path";
import type { AgendaErrorEnvelope } from "../../../../shared/agenda/errors.ts";
import type { FeishuSource } from "../../../../shared/agenda/source-connection.ts";
import type { AgendaSourceHealth, AgendaSourceState } from "../../../../shared/agenda/source-state.ts";
import type { LocalAgendaSyncRepository } from "../../agenda/sync/sync-repository.ts";
import { FeishuCalendarAdapter } from "../calendar/adapter.ts";
import { DurableOwnedCalendarEventRegistry } from "../calendar/owned-events.ts";
import { asStale, CalendarProjectionCache } from "../calendar/projection-cache.ts";
import { FeishuCalendarSourceService } from "../calendar/source-service.ts";
import { CalendarSyncService } from "../calendar/sync-service.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import { envelopeOf, hasCode } from "../errors.ts";
import { LarkTaskAdapter } from "../tasks/adapter.ts";
import { LarkTaskSyncEngine } from "../tasks/sync-engine.ts";

export interface AccountSourcesOptions {
  agendaRoot: string;
  repository: LocalAgendaSyncRepository;
  now(): string;
  log(line: string): void;
}

interface LastRefresh {
  succeededAt: string | null;
  error: AgendaErrorEnvelope | null;
}

export type AccountSources = ReturnType<typeof createAccountSources>;

/** The calendars and the tasks of one account, and how the last refresh of each went. */
export function createAccountSources(accountId: string, shared: LarkCliCommandRunner, options: AccountSourcesOptions) {
  const { agendaRoot, repository, now, log } = options;
  const closed = new AbortController();
  const runner = shared.until(closed.signal);
  const context = { ...runner.profile, accountId };
  const ownedEvents = new DurableOwnedCalendarEventRegistry(context, join(agendaRoot, "lark-ownership"));
  const cache = new CalendarProjectionCache(context, join(agendaRoot, "lark-calendar-cache"));
  const sync = new CalendarSyncService(new FeishuCalendarAdapter(runner, ownedEvents, now), cache);
  const calendars = new FeishuCalendarSourceService(runner, context, sync, join(agendaRoot, "lark-calendar-selection"));
  const tasks = new LarkTaskAdapter(runner, accountId, now);
  const engine = new LarkTaskSyncEngine(tasks, repository, ({ path, reason }) =>
    log(`Feishu task skipped at ${path}: ${reason}`),
  );
  const last: Record<FeishuSource, LastRefresh> = {
    feishu_calendar: { succeededAt: null, error: null },
    feishu_task: { succeededAt: null, error: null },
  };

  /** `unreachable` is why the account itself could not be checked. */
  function health(source: FeishuSource, unreachable: AgendaErrorEnvelope | null): AgendaSourceHealth {
    const { succeededAt } = last[source];
    const error = unreachable ?? last[source].error;
    const isOld = source === "feishu_calendar" || unreachable !== null;
    return {
      source,
      accountId,
      connectionState: unreachable ? "offline" : "connected",
      syncState: !error ? "synced" : isOld ? "stale" : "error",
      lastSuccessfulSyncAt: succeededAt,
      nextRetryAt: null,
      stale: error !== null && (isOld || succeededAt !== null),
      error,
    };
  }

  return {
    accountId,
    health,
    listCalendars: () => calendars.listCalendars(),
    deleteTask: (taskId: string) => tasks.deleteRemote(taskId),
    /** Ends its running commands, which must not go on with another account's token. */
    close: () => closed.abort(),

    /** Returns the number of cached events, or of changed tasks. */
    async refresh(source: FeishuSource): Promise<number> {
      const startedAt = now();
      try {
        const count = await (source === "feishu_task" ? engine.sync() : calendars.refresh(startedAt));
        last[source] = { succeededAt: startedAt, error: null };
        return count;
      } catch (error) {
        if (!hasCode(error, "AGENDA_RUNTIME_CANCELLED"))
          last[source].error = envelopeOf(error, source === "feishu_task" ? "lark-task-pull" : "calendar-refresh");
        throw error;
      }
    },

    /** Runs no command. A damaged cache costs the events, not the whole agenda. */
    async state(unreachable: AgendaErrorEnvelope | null): Promise<AgendaSourceState> {
      const cached = await cache.read().catch((error) => {
        last.feishu_calendar.error = envelopeOf(error, "calendar-cache-read");
        return null;
      });
      last.feishu_calendar.succeededAt ??= cached?.fetchedAt ?? null;
      const calendarHealth = health("feishu_calendar", unreachable);
      const projections = cached?.projections ?? [];
      return {
        calendarProjections: calendarHealth.stale ? asStale(projections) : projections,
        sourceHealth: [calendarHealth, health("feishu_task", unreachable)],
      };
    },
  };
}
