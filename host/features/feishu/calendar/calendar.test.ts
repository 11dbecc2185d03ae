/*
 * Tests the calendar from the adapter up to the agenda's refresh, against a practice Feishu whose
 * data and faults the tests control. They change the practice user's events in place, pull or
 * refresh, and then look at the projections, the source health or the number of client calls.
 * Together they pin down the sync windows, partial and failed pulls, superseded refreshes, the
 * calendar selection and the guard against double creates.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { newEvent, PRACTICE_USER } from "../../../../dev/feishu/company.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { DAY_MS } from "../../../../shared/zoned-time.ts";
import { nowIso } from "../../../core/clock.ts";
import type { AgendaCalendarMutation } from "../../agenda/items/contracts.ts";
import { LarkCliCommandRunner } from "../client/runner.ts";
import { openFeishuAgenda } from "../feishu.fixture.ts";
import { FeishuCalendarAdapter } from "./adapter.ts";
import { DurableOwnedCalendarEventRegistry } from "./owned-events.ts";
import { CalendarProjectionCache } from "./projection-cache.ts";
import { FeishuCalendarSourceService } from "./source-service.ts";
import { buildWindows, CalendarSyncService } from "./sync-service.ts";

vi.setConfig({ testTimeout: 120_000 });

async function openCalendar() {
  const world = await openFeishuAgenda();
  await world.connect();
  const { folder, feishu } = world;
  // The same profile and account that the connected agenda uses. The registry, cache and selection
  // below get folders of their own, so what a test does with them directly stays apart from the
  // state behind refresh.
  const profile = { profileId: "corvanta-agenda", configRoot: join(folder, "agenda/lark-config") };
  const context = { ...profile, accountId: PRACTICE_USER };
  const runner = new LarkCliCommandRunner(
    { profile, executable: async () => feishu.client },
    new AbortController().signal,
  );
  const registry = new DurableOwnedCalendarEventRegistry(context, join(folder, "owned"));
  const adapter = new FeishuCalendarAdapter(runner, registry, nowIso);
  const cache = new CalendarProjectionCache(context, join(folder, "cache"));
  const sync = new CalendarSyncService(adapter, cache);
  const calendars = new FeishuCalendarSourceService(runner, context, sync, join(folder, "selection"));
  // The events are the live list of the calendar "cal_own": a test that pushes to it or removes
  // from it changes what the next listing returns.
  return { ...world, adapter, cache, sync, calendars, events: world.user.calendars[1]!.events };
}

test("three windows cover 120 days without a gap", () => {
  // Each window is 40 days, and the first starts 30 days before the given day. A window ends one
  // second before the next begins, because both bounds are inclusive and count in whole seconds.
  // The 900 milliseconds of the input must not show up in any bound.
  expect(buildWindows("2025-03-31T00:00:00.900Z").windows.flatMap(Object.values)).toEqual([
    ...["2025-03-01T00:00:00.000Z", "2025-04-09T23:59:59.000Z"],
    ...["2025-04-10T00:00:00.000Z", "2025-05-19T23:59:59.000Z"],
    ...["2025-05-20T00:00:00.000Z", "2025-06-28T23:59:59.000Z"],
  ]);
});

test("an event over two windows is kept once; odd ones are left out, and a damaged cache never costs the agenda", async () => {
  const { events, folder, refresh, today, start } = await openCalendar();
  // The first window ends with the ninth day from today, so an event that starts nine days ahead
  // and lasts three days reaches into the second one as well.
  events.push({ ...newEvent("", Date.now() + 9 * DAY_MS, 3 * 24 * 60) });
  expect(await refresh("feishu_calendar")).toMatchObject({ projectionCount: 3 });

  // Starts on a date but ends at a time, which can't be read as one event. The other odd one has a
  // title of 5000 characters. Neither may change the count or make the source stale.
  const mixedTimes = { ...newEvent("坏", Date.now()), start_time: { date: "2020-01-01" } };
  events.push(mixedTimes, newEvent("长".repeat(5000), Date.now()));
  expect(await refresh("feishu_calendar")).toMatchObject({ projectionCount: 3, health: { stale: false } });
  // A partial pull still counts as synced, but the health names what was wrong with it.
  const [partial] = (await today()).sourceHealth;
  expect(partial).toMatchObject({ syncState: "synced", error: { diagnosticsId: "calendar-event-malformed" } });

  // Takes out everything before the first odd event, so that nothing readable is left. Such a pull
  // has to fail as a whole, while the earlier projections stay visible as stale.
  const readable = events.splice(0, events.indexOf(mixedTimes));
  await expect(refresh("feishu_calendar")).rejects.toThrow("AGENDA_PROVIDER_SCHEMA_INVALID");
  const failed = await today();
  expect(failed.today.scheduled).toMatchObject([{ cacheState: "stale" }]);
  expect(failed.sourceHealth).toMatchObject([{ syncState: "stale" }, { syncState: "synced" }]);

  events.splice(0, events.length, ...readable);
  const cacheFolder = join(folder, "agenda/lark-calendar-cache");
  // Valid JSON, but not a valid cache. The agenda started next must report the file and still
  // answer, and one refresh must bring all three events back.
  writeFileSync(join(cacheFolder, readdirSync(cacheFolder)[0]!), "{}");
  const next = start();
  expect((await next.today()).sourceHealth[0]?.error?.code).toBe("AGENDA_FILE_QUARANTINED");
  expect(await next.refresh("feishu_calendar")).toMatchObject({ projectionCount: 3, health: { stale: false } });
});

test("a calendar with more occurrences than Feishu gives at once is read in parts", async () => {
  const { adapter, events } = await openCalendar();
  const start = Date.now() + 20 * DAY_MS;
  // One-minute events, one after another, take less than 17 hours and so fit well into the two-day
  // window. Their number is what forces the split.
  events.push(...Array.from({ length: 1001 }, (_, index) => newEvent(`会议 ${index}`, start + index * 60_000, 1)));
  const windowEnd = new Date(start + 2 * DAY_MS).toISOString();
  const { events: pulled } = await adapter.pull("cal_own", { windowStart: new Date(start).toISOString(), windowEnd });
  // Counts distinct titles, so an event that two parts both return is not counted twice, and a gap
  // between the parts would show.
  expect(new Set(pulled.map(({ title }) => title)).size).toBe(1001);
});

test("of three quick refreshes only the last one runs to its end", async () => {
  const { feishu, sync, cache, callsOf } = await openCalendar();
  const answer = Promise.withResolvers<void>();
  const at = (second: number) => new Date(Date.now() + second * 1000).toISOString();
  feishu.behaviour.holds.set("calendar events instance_view", answer.promise);
  const first = sync.refresh(["cal_own"], at(0));
  // The first refresh must already be waiting in the client. Otherwise the later ones could
  // replace it before it has sent anything.
  await eventually(() => expect(callsOf("calendar events instance_view")).toHaveLength(1));
  const last = at(2);
  const outcomes = Promise.allSettled([first, ...[at(1), last, last].map((now) => sync.refresh(["cal_own"], now))]);
  answer.resolve();
  // The order is that of the calls: the held one and the one at second 1 are superseded, while the
  // two with the latest time both succeed.
  expect((await outcomes).map(({ status }) => status)).toEqual(["rejected", "rejected", "fulfilled", "fulfilled"]);
  expect(await cache.read()).toMatchObject({ fetchedAt: last, stale: false });
  // One call came from the first refresh before it was given up, and three from the last, one for
  // each window. The middle refresh sent none, and the two equal ones shared a single run.
  expect(callsOf("calendar events instance_view")).toHaveLength(4);
});

test("a selection whose calendars have gone falls back to the primary ones; an empty one stays empty", async () => {
  const { user, calendars } = await openCalendar();
  const selected = async () =>
    (await calendars.listCalendars()).filter((one) => one.selected).map(({ label }) => label);
  expect(await selected()).toEqual(["我的日历"]);
  await expect(calendars.setSelectedCalendarIds(["cal_boss"])).rejects.toThrow("invalidCalendarSelection");
  // Naming a calendar twice is accepted and selects it once.
  await calendars.setSelectedCalendarIds(["cal_team", "cal_team"]);
  expect(await selected()).toEqual(["项目组"]);
  // Removes the selected team calendar from the account, which leaves the stored selection without
  // any calendar that still exists.
  user.calendars.shift();
  expect(await selected()).toEqual(["我的日历"]);
  // Choosing nothing is a choice of its own, and must not be mistaken for a selection that was
  // lost.
  await calendars.setSelectedCalendarIds([]);
  expect(await selected()).toEqual([]);
});

test("an event is created at most once, and only our own are changed", async () => {
  const { feishu, adapter, events, callsOf } = await openCalendar();
  const base = { accountId: PRACTICE_USER, calendarId: "cal_own", ownership: "corvanta", mutationId: "m" } as const;
  const times = { start: "2025-03-01T00:00:00+08:00", end: "2025-03-02T00:00:00+08:00" };
  const fields = { ...base, ...times, title: "出差", timezone: "Asia/Shanghai", allDay: true, location: null };
  const create = { ...fields, kind: "create", eventId: null } as const;
  const push = (mutation: AgendaCalendarMutation) => adapter.pushCalendar([mutation]);
  // The same mutation twice in one batch: the second is answered from the receipt with the same
  // event id.
  const [made, replayed] = await adapter.pushCalendar([create, create]);
  expect(replayed).toEqual(made);
  // The all-day date stays 1 March, although midnight at +08:00 is 16:00 UTC on 28 February.
  expect(await adapter.pull("cal_own", { windowStart: times.start, windowEnd: times.end })).toMatchObject({
    events: [{ start: "2025-03-01T00:00:00.000Z", allDay: true, ownership: "corvanta" }],
  });
  // The mutation id is the same but the title differs, so the payload hash no longer matches the
  // receipt.
  await expect(push({ ...create, title: "别的" })).rejects.toThrow("AGENDA_IDEMPOTENCY_CONFLICT");

  feishu.behaviour.faults.set("calendar events create", "dies after sending");
  for (const _ of [1, 2]) await expect(push({ ...create, mutationId: "n" })).rejects.toThrow("ReconciliationRequired");
  // One call for "m" and one for the first attempt at "n". The second attempt stops at its
  // receipt, before the client is called.
  expect(callsOf("calendar events create")).toHaveLength(2);

  const own = { eventId: made!.eventId };
  await expect(push({ ...base, ...own, kind: "delete", eventId: events[0]!.event_id })).rejects.toThrow(
    "POLICY_DENIED",
  );
  await push({ ...fields, ...own, kind: "update", title: "改期" });
  await push({ ...base, ...own, kind: "delete" });
  // The calendar held three events before, so ours is at index 3. A deleted event stays in the
  // practice list, marked as cancelled.
  expect(events[3]).toMatchObject({ summary: "改期", status: "cancelled" });
  // The first delete took the event out of the registry, so it no longer counts as our own.
  await expect(push({ ...base, ...own, kind: "delete" })).rejects.toThrow("POLICY_DENIED");
});
