/*
 * Takes reminders from an agenda item through to its notification, on a test desktop and a clock
 * that moves only when a test moves it. `openWithDesktop` opens an agenda, a test adds items and
 * waits in `reloaded` until the scheduler holds the new candidates, and `pass` then lets time go
 * by. The wait has to come first, because a timer that isn't set yet can't fire. Opening the same
 * folder again stands for a second process or a restart, since items, claims and snoozes are kept
 * there.
 */
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import { DAY_MS, MINUTE_MS } from "../../../../shared/zoned-time.ts";
import { takeDamagedFiles } from "../../../core/storage/damaged-files.ts";
import { createTestDesktop } from "../../../test-desktop.fixture.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import { openAgenda } from "../agenda.fixture.ts";

const start = Date.parse("2026-03-05T08:00:00+08:00");
/**
 * Runs the timers that fall due on the way, so a reminder has been delivered by the time the call
 * returns.
 */
const pass = (minutes: number) => vi.advanceTimersByTime(minutes * MINUTE_MS);

/** An item whose reminder fires so many minutes after the test's start. */
const remindIn = (minutes: number, title = "开会"): AgendaPatch => ({
  title,
  scheduledStart: new Date(start + (minutes + 15) * MINUTE_MS).toISOString(),
  reminder: { offsetMinutes: 15, channel: "in_app_windows", remoteManaged: false },
});

function openWithDesktop(folder?: string) {
  const desktop = createTestDesktop();
  const log: string[] = [];
  const agenda = openAgenda(folder, { desktop, writeDebugLog: (line) => log.push(line) });
  const runtime = agenda.host.agendaReminderRuntime!;
  // The spy still calls the real method and keeps the promise of each call, which `reloaded` waits
  // for.
  const invalidate = vi.spyOn(runtime, "invalidate");
  // Otherwise the timer and the desktop subscriptions would outlive the test.
  onTestFinished(() => runtime.dispose());
  return {
    ...agenda,
    desktop,
    log,
    runtime,
    titles: () => desktop.notified.map(({ title }) => title),
    /** Waits for the reloads that the host has begun by itself. */
    reloaded: () => Promise.all(invalidate.mock.results.map(({ value }) => value)),
  };
}

beforeEach(() => {
  // Only the clock and the timeouts are faked. Promises and file access stay real, so a reload can
  // finish while the time stands still.
  vi.useFakeTimers({ now: start, toFake: ["Date", "setTimeout", "clearTimeout"] });
  return () => vi.useRealTimers();
});

// Both schedulers set a timer for the same reminder, and the claim in the shared folder lets one
// of them deliver. The focus change and the hour after it show that a reload doesn't bring the
// reminder back.
test("a reminder comes once, also with a second process on the same data, and a click opens it", async () => {
  const first = openWithDesktop();
  const { id } = await first.add(remindIn(30));
  const second = openWithDesktop(first.folder);
  await Promise.all([first.reloaded(), second.runtime.invalidate()]);
  pass(29);
  expect([...first.titles(), ...second.titles()]).toEqual([]);
  // Now 31 minutes have passed, and the reminder was due after 30. Its item starts 15 minutes
  // later, hence the 08:45 below.
  pass(2);
  first.desktop.focusChanged.emit(true);
  await first.reloaded();
  pass(60);
  expect([...first.titles(), ...second.titles()]).toEqual(["开会"]);

  // Either process may have won the claim, so the test goes on with the one that delivered.
  const { desktop, events } = first.titles().length > 0 ? first : second;
  expect(desktop.notified[0]).toMatchObject({ body: "08:45" });
  desktop.notified[0]!.clicked.emit();
  expect(events.slice(-2)).toMatchObject([
    { type: "reminder-fired", itemId: id },
    { type: "reminder-opened", itemId: id },
  ]);
});

// 1440 minutes before 09:00 on 6 March is 09:00 on 5 March, one hour after the start, so 61
// minutes reach it.
test("a reminder names the time of its item, with the date if that is another day", async () => {
  const { add, desktop, reloaded } = openWithDesktop();
  const reminder = { offsetMinutes: 1440, channel: "in_app_windows", remoteManaged: false } as const;
  await add({ title: "体检", scheduledStart: "2026-03-06T09:00:00+08:00", reminder });
  await reloaded();
  pass(61);
  expect(desktop.notified).toMatchObject([{ body: "3月6日 09:00" }]);
});

test("reminders of the same minute both stay, until a later one replaces them", async () => {
  const { add, desktop, events, reloaded } = openWithDesktop();
  for (const minutes of [10, 10, 30]) await add(remindIn(minutes));
  await reloaded();
  // Empties the shared event list in place, then counts what the clicks add. A notification that
  // has been replaced adds nothing: after the third reminder three are clicked and one answers.
  const clickAll = () => {
    events.length = 0;
    for (const { clicked } of desktop.notified) clicked.emit();
    return events.length;
  };
  pass(11);
  expect(clickAll()).toBe(2);
  pass(20);
  expect(clickAll()).toBe(1);
});

// The moved item falls due after 40 days, longer than one timer can run (2^31 - 1 ms, almost 25
// days). The scheduler's capped timer therefore has to end early, find nothing due and be set
// again.
test("an item that was completed or moved doesn't fire at its old time", async () => {
  const { add, edit, titles, reloaded } = openWithDesktop();
  await edit(await add(remindIn(10, "完成的")), { agendaStatus: "completed" });
  await edit(await add(remindIn(10)), remindIn((40 * DAY_MS) / MINUTE_MS, "挪走的"));
  await reloaded();
  pass(39 * 24 * 60);
  expect(titles()).toEqual([]);
  pass(24 * 60);
  expect(titles()).toEqual(["挪走的"]);
});

test("a snooze outlasts reloads and a restart; a dismissal ends it", async () => {
  const first = openWithDesktop();
  await first.add(remindIn(1));
  await first.reloaded();
  pass(1);
  await first.runtime.invalidate();
  // Button 0 snoozes, here for ten minutes: pressed at minute 1, the reminder is due again at
  // minute 11. The restart comes at minute 6, so 4 more minutes stay silent and the fifth delivers
  // it.
  first.desktop.notified[0]!.actionPressed.emit(0);
  pass(5);
  first.runtime.dispose();

  const { host, runtime, titles } = openWithDesktop(first.folder);
  await runtime.invalidate();
  pass(4);
  expect(titles()).toEqual([]);
  pass(1);
  const { occurrenceId } = (await host.getAgendaReminderCandidates())[0]!;
  const snooze = () => host.handleAgendaReminderAction(occurrenceId, { type: "snooze", delayMinutes: 10 });
  snooze();
  host.handleAgendaReminderAction(occurrenceId, { type: "dismiss" });
  // Dismissing makes the scheduler forget that the occurrence has fired, and a snooze is accepted
  // only for one that has. The snooze made just before is dropped too, so the hour that follows
  // adds no title.
  expect(snooze).toThrow("Only a fired local reminder can be snoozed.");
  await runtime.invalidate();
  pass(60);
  expect(titles()).toEqual(["开会"]);
});

test.for(["snoozed", "dismissed", "completed", "moved"] as const)(
  "a reminder that is %s leaves the screen",
  async (end) => {
    const { add, edit, desktop, events, reloaded } = openWithDesktop();
    const item = await add(remindIn(1));
    await reloaded();
    pass(2);
    const { actionPressed, clicked } = desktop.notified[0]!;
    // The endings are functions so that only the chosen one runs. The `await` takes both those
    // that return a promise and those that return nothing.
    await {
      snoozed: () => actionPressed.emit(0),
      dismissed: () => actionPressed.emit(1),
      completed: () => edit(item, { agendaStatus: "completed" }),
      moved: () => edit(item, remindIn(60)),
    }[end]();
    await reloaded();
    // A click on a reminder that has ended must not be reported, so no "reminder-opened" follows.
    clicked.emit();
    const told = events.map(({ type }) => type).filter((type) => type.startsWith("reminder-"));
    expect(told).toEqual(["reminder-fired", "reminder-ended"]);
  },
);

test("after sleep a recent reminder is delivered, and older ones are only counted", async () => {
  const { add, desktop, titles, reloaded, log } = openWithDesktop();
  await add(remindIn(60, "早过了"));
  await add(remindIn(295, "刚过"));
  await reloaded();
  // Moves the clock without running any timers, as sleep does. At minute 300 one reminder is 240
  // minutes late and only counted, while the other is 5 minutes late, inside the grace of 15.
  vi.setSystemTime(start + 300 * MINUTE_MS);
  // At the second wake the recent reminder is still queued, because its timer runs only in `pass`.
  // It must be neither lost nor delivered twice, and the old one must not be counted again.
  for (let wake = 0; wake < 2; wake++) {
    desktop.resumed.emit();
    await reloaded();
  }
  pass(600);
  expect([titles(), log]).toEqual([["刚过"], ["Agenda reminders summarized after resume: 1."]]);
});

// The rule that is refused ends up in the log and doesn't stop the other series, whose two
// occurrences both fall within the three days.
test("a series reminds of each occurrence, whatever is wrong with another; without notifications the page is told", async () => {
  const { add, desktop, events, reloaded, log } = openWithDesktop();
  desktop.notifications.supported = false;
  const repeating = (rrule: string) => ({ rrule, timezone: "Asia/Shanghai", excludedStarts: [], readOnly: false });
  await add({ ...remindIn(5, "每小时"), recurrence: repeating("FREQ=HOURLY") });
  await add({ ...remindIn(5, "每天"), recurrence: repeating("FREQ=DAILY;COUNT=2") });
  await reloaded();
  pass(3 * 24 * 60);
  expect(events.filter(({ type }) => type === "reminder-in-app")).toMatchObject([{ title: "每天" }, { title: "每天" }]);
  expect(log[0]).toContain("agenda.invalidRecurrenceRule");
});

// This record parses as JSON, but its claim isn't a whole number. Unlike the damaged records of
// the next test, it holds deliveries back.
test("nothing is delivered while the record of deliveries can't be read", async () => {
  const { add, titles, reloaded } = openWithDesktop(
    folderWith({ "agenda-reminders.json": '{"version":1,"claims":{"a":1.5}}' }),
  );
  await add(remindIn(1));
  await reloaded();
  pass(2);
  expect(titles()).toEqual([]);
});

// Neither text parses as JSON. The file is set aside with its content unchanged, and reminders go
// on without it.
test.for(['{"version":1,"claims":{"a":17', "\0".repeat(40)])(
  "a damaged record silences no reminder: %j",
  async (damaged) => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    const { add, folder, titles, reloaded } = openWithDesktop(folderWith({ "agenda-reminders.json": damaged }));
    await add(remindIn(1));
    await reloaded();
    pass(2);
    expect(titles()).toEqual(["开会"]);
    // Keeps to files under this test's folder, so that damage noted elsewhere can't satisfy the
    // check.
    const [told] = takeDamagedFiles().filter(({ keptAt }) => keptAt?.startsWith(folder));
    expect([told?.holds["en-US"], readFileSync(told!.keptAt!, "utf8")]).toEqual([
      expect.stringContaining("reminders"),
      damaged,
    ]);
  },
);

test("a full disk costs only the reminders that fall due meanwhile", async () => {
  const { add, folder, titles, reloaded } = openWithDesktop();
  await add(remindIn(10, "磁盘已满"));
  await add(remindIn(20, "又有空间"));
  await reloaded();
  // A folder in the file's place makes every write fail.
  const file = join(folder, "agenda-reminders.json");
  mkdirSync(join(file, "full"), { recursive: true });
  // The reminder of minute 10 falls due while its claim can't be written, so it isn't delivered.
  // It has left the queue by then and isn't tried again once there is space.
  pass(11);
  rmSync(file, { recursive: true });
  pass(10);
  expect(titles()).toEqual(["又有空间"]);
});
