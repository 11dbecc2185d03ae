import type { AgendaCalendarProjection } from "../../../../shared/agenda/source-state.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { DAY_MS } from "../../../../shared/zoned-time.ts";
import { MAX_WINDOW_SECONDS } from "../client/command-table.ts";
import { sameVerifiedLarkProfileContext } from "../client/profile.ts";
import { cancelledError, invalidInput, readOnlyError, schemaError } from "../errors.ts";
import type { CalendarWindow, FeishuCalendarAdapter } from "./adapter.ts";
import type { CalendarProjectionCache } from "./projection-cache.ts";
import { byText, canonicalSelection, selectionError } from "./selection.ts";

const DAYS_BACK = 30;
const DAYS_AHEAD = 90;

/** The whole range that is kept, and the windows in which Feishu hands it out. */
export function buildWindows(now: string): CalendarWindow & { windows: CalendarWindow[] } {
  const second = Math.floor(Date.parse(now) / 1000) * 1000;
  if (Number.isNaN(second)) throw invalidInput("agenda.invalidCalendarWindow", "calendar-sync-now");
  const [first, last, length] = [second - DAYS_BACK * DAY_MS, second + DAYS_AHEAD * DAY_MS, MAX_WINDOW_SECONDS * 1000];
  const between = (start: number, next: number) => ({
    windowStart: new Date(start).toISOString(),
    windowEnd: new Date(Math.min(next, last) - 1000).toISOString(),
  });
  const windows = [];
  for (let start = first; start < last; start += length) windows.push(between(start, start + length));
  return { ...between(first, last), windows };
}

export interface CalendarRefresh {
  projectionCount: number;
  /** How many events could not be read, and so aren't among them. */
  unreadableCount: number;
}

/** Refreshes the cache. One refresh runs at a time, and the newest supersedes all before it that aren't writing yet. */
export class CalendarSyncService {
  readonly #adapter: Pick<FeishuCalendarAdapter, "pull">;
  readonly #cache: CalendarProjectionCache;
  readonly #enqueue = createSerialQueue();
  #newest: { key: string; superseded: AbortController; result: Promise<CalendarRefresh> } | null = null;

  constructor(adapter: Pick<FeishuCalendarAdapter, "pull" | "context">, cache: CalendarProjectionCache) {
    if (!sameVerifiedLarkProfileContext(adapter.context, cache.context)) throw readOnlyError("calendar-sync-profile");
    this.#adapter = adapter;
    this.#cache = cache;
  }

  /** After a failure the old events stay, marked as stale. */
  async refresh(selection: readonly string[], now: string): Promise<CalendarRefresh> {
    const calendarIds = canonicalSelection(selection);
    if (calendarIds.length === 0) throw selectionError("calendar-selection");
    const range = buildWindows(now);
    const key = JSON.stringify([calendarIds, now]);
    if (this.#newest?.key === key) return this.#newest.result;
    this.#newest?.superseded.abort(cancelledError("calendar-refresh-superseded"));
    const superseded = new AbortController();
    const result = this.#enqueue(async () => {
      const { windows, ...bounds } = range;
      try {
        const { projections, unreadableCount } = await this.#pull(calendarIds, windows, superseded.signal);
        await this.#cache.replace({ calendarIds, ...bounds, fetchedAt: new Date(now).toISOString(), projections });
        return { projectionCount: projections.length, unreadableCount };
      } catch (error) {
        superseded.signal.throwIfAborted();
        await this.#cache.markStale(calendarIds);
        throw error;
      } finally {
        if (this.#newest?.superseded === superseded) this.#newest = null;
      }
    });
    this.#newest = { key, superseded, result };
    return result;
  }

  async #pull(calendarIds: string[], windows: CalendarWindow[], superseded: AbortSignal) {
    // An event that overlaps two windows comes with both.
    const found = new Map<string, AgendaCalendarProjection>();
    let unreadableCount = 0;
    for (const calendarId of calendarIds) {
      for (const window of windows) {
        superseded.throwIfAborted();
        const pulled = await this.#adapter.pull(calendarId, window);
        unreadableCount += pulled.unreadableCount;
        for (const event of pulled.events) found.set(`${event.start} ${event.end} ${event.projectionId}`, event);
      }
    }
    superseded.throwIfAborted();
    // Then it isn't one odd event: Feishu answers otherwise than it did, and the old events are better than none.
    if (found.size === 0 && unreadableCount > 0) throw schemaError("calendar-event-malformed");
    const projections = [...found].sort(([one], [other]) => byText(one, other)).map(([, event]) => event);
    return { projections, unreadableCount };
  }
}
