/*
 * Joins the calendar and task parts of one account on a runner that ends when the account is
 * closed, and remembers how the last refresh of each source went. `refresh` runs the commands and
 * records their outcome, `state` reads the calendar cache without any, and `health` turns the
 * record into what the agenda shows. The record is held in memory; after a restart the calendar's
 * last success is taken from its cache, while the tasks have none until they are refreshed.
 */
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
import { asAgendaError, calendarOffline, envelopeOf, hasCode, schemaError } from "../errors.ts";
import { LarkTaskAdapter } from "../tasks/adapter.ts";
import { LarkTaskSyncEngine } from "../tasks/sync-engine.ts";

export interface AccountSourcesOptions {
  agendaRoot: string;
  repository: LocalAgendaSyncRepository;
  now(): string;
  log(line: string): void;
}

/**
 * A failed refresh replaces the error but keeps the time of the last success.
 */
interface LastRefresh {
  succeededAt: string | null;
  error: AgendaErrorEnvelope | null;
  /** What the error names is missing; everything else is up to date. */
  isPartial?: boolean;
}

export type AccountSources = ReturnType<typeof createAccountSources>;

/** The calendars and the tasks of one account, and how the last refresh of each went. */
export function createAccountSources(accountId: string, shared: LarkCliCommandRunner, options: AccountSourcesOptions) {
  const { agendaRoot, repository, now, log } = options;
  const closed = new AbortController();
  const runner = shared.until(closed.signal);
  const context = { ...runner.profile, accountId };
  const ownedEvents = new DurableOwnedCalendarEventRegistry(context, join(agendaRoot, "lark-ownership"));
  // `sync` is given the same cache that `state` reads.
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
    const { succeededAt, isPartial } = last[source];
    // Why the account is out of reach outranks whatever the last refresh reported.
    const error = unreachable ?? last[source].error;
    // A partial refresh carries an error and still counts as synced, unless the account itself is
    // out of reach.
    const hasFailed = error !== null && (unreachable !== null || !isPartial);
    // Decides between "stale" and "error". After a failed refresh the calendar is stale, while the
    // tasks are in error; their `stale` flag is then set only if an earlier refresh succeeded.
    // With the account out of reach, both are stale.
    const isOld = source === "feishu_calendar" || unreachable !== null;
    return {
      source,
      accountId,
      connectionState: unreachable ? "offline" : "connected",
      syncState: !hasFailed ? "synced" : isOld ? "stale" : "error",
      lastSuccessfulSyncAt: succeededAt,
      nextRetryAt: null,
      stale: hasFailed && (isOld || succeededAt !== null),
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

    /** Returns the number of cached events, or of changed tasks. What may not be sent goes on waiting. */
    async refresh(source: FeishuSource, maySend = true): Promise<number> {
      // The start counts as the time of success, because a change made at the source while the
      // refresh runs may not be in its result.
      const startedAt = now();
      try {
        if (source === "feishu_task") {
          const changedCount = await engine.sync(maySend);
          last.feishu_task = { succeededAt: startedAt, error: null };
          return changedCount;
        }
        // With two unreadable events, for example, the others are kept and counted, the error is
        // recorded as partial, and the call still succeeds.
        const { projectionCount, unreadableCount } = await calendars.refresh(startedAt);
        const isPartial = unreadableCount > 0;
        const error = isPartial ? schemaError("calendar-event-malformed").toJSON() : null;
        if (isPartial) log(`Feishu events left out because they can't be read: ${unreadableCount}`);
        last.feishu_calendar = { succeededAt: startedAt, error, isPartial };
        return projectionCount;
      } catch (error) {
        // A cancelled run says nothing about the source, so its record stays as it was.
        if (hasCode(error, "AGENDA_RUNTIME_CANCELLED")) throw error;
        const { succeededAt } = last[source];
        // Without `isPartial` this counts as a full failure, even if the refresh before was
        // partial.
        last[source] = {
          succeededAt,
          error:
            source === "feishu_task"
              ? envelopeOf(error, "lark-task-pull")
              : asAgendaError(error, calendarOffline("calendar-refresh")).toJSON(),
        };
        // Recorded and thrown on: the caller decides by its code whether the login must be
        // renewed.
        throw error;
      }
    },

    /** Runs no command. A damaged cache costs the events, not the whole agenda. */
    async state(unreachable: AgendaErrorEnvelope | null): Promise<AgendaSourceState> {
      const cached = await cache.read().catch((error) => {
        // Clearing `isPartial` matters here: left over from a partial refresh, it would make
        // `health` report the calendar as synced although no events could be read.
        last.feishu_calendar = {
          ...last.feishu_calendar,
          error: envelopeOf(error, "calendar-cache-read"),
          isPartial: false,
        };
        return null;
      });
      // Fills a gap only; a time recorded by a refresh is kept.
      last.feishu_calendar.succeededAt ??= cached?.fetchedAt ?? null;
      // Must follow the two steps above, which change the record it reads. The events are marked
      // as stale by the same verdict that the health shows.
      const calendarHealth = health("feishu_calendar", unreachable);
      const projections = cached?.projections ?? [];
      return {
        calendarProjections: calendarHealth.stale ? asStale(projections) : projections,
        sourceHealth: [calendarHealth, health("feishu_task", unreachable)],
      };
    },
  };
}
