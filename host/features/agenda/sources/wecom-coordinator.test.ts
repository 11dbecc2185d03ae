/*
 * Runs the WeCom coordinator against a fake connection and connector, from a refresh to the state
 * that the agenda sees. openWecom queues the replies and returns the coordinator's methods
 * together with the handles of a test: status changes the binding, asked holds the parameters
 * sent, and whileReading acts in the middle of a request. The clock stands still, so the expected
 * dates can be written out.
 */
import { expect, test } from "vitest";
import { createDisconnectedAgendaSourceCoordinator } from "./coordinator.ts";
import { createWecomAgendaSourceCoordinator } from "./wecom-coordinator.ts";

const calendar = { source: "wecom_calendar", accountId: "print" } as const;
const todos = { source: "wecom_todo", accountId: "print" } as const;
const schedule = (id: string, more = {}) => ({
  schedule_id: id,
  subject: id,
  begin_time: "2026-03-06 09:00:00",
  end_time: "2026-03-06 10:00:00",
  ...more,
});
/**
 * The count follows the list, so an incomplete reply has to override it.
 */
const schedules = (...list: object[]) => ({ schedule_list: list, schedule_list_count: list.length });
const todo = (id: string, more = {}) => ({ todo_id: id, title: id, status: "proceed", ...more });
/**
 * A cursor also sets has_more, so a page without one is the last.
 */
const page = (items: object[], cursor?: string) => ({ items, has_more: Boolean(cursor), next_cursor: cursor });

/** WeCom gives these replies in their order. */
function openWecom(...replies: object[]) {
  const status = { connected: true, fingerprint: "print", errorCode: "" };
  const asked: object[] = [];
  const wecom = { status, asked, whileReading: () => {} };
  // A copy, so that an answer already given doesn't change when a test alters the status later.
  const readStatus = async () => ({ ...status });
  const coordinator = createWecomAgendaSourceCoordinator({
    base: createDisconnectedAgendaSourceCoordinator(),
    // Already 01:00 on 6 March at +08:00, so the expected window shows that the local day counts
    // and not the UTC one.
    now: () => "2026-03-05T17:00:00.000Z",
    connection: { status: readStatus, lastStatus: readStatus },
    connector: {
      bindingFingerprint: () => status.fingerprint,
      async execute({ operation, parameters }) {
        asked.push(parameters);
        // Runs after the first binding check and before the reply, so a change made here must be
        // caught by the second check.
        wecom.whileReading();
        // Gives undefined once the replies have run out.
        return { outcome: "succeeded", operation, data: replies.shift() };
      },
    },
  });
  // Extends wecom itself instead of a copy: execute looks up whileReading on this same object, so
  // a test can replace it on the result.
  return Object.assign(wecom, coordinator);
}

test("to-dos are read page by page, once for two callers, and stay as stale when WeCom fails", async () => {
  const wecom = openWecom(
    page(
      [todo("a", { deadline: { type: "date", value: "2026-03-09" } }), todo("b", { user_status: "reject" })],
      "next",
    ),
    page([todo("c", { user_status: "finished", deadline: { type: "datetime", value: "2026-03-09 18:00:00" } })]),
  );
  // Both calls start before either ends, so the two requests recorded are the two pages of one
  // shared read.
  await Promise.all([wecom.refresh(todos), wecom.refresh(todos)]);
  expect(wecom.asked).toEqual([{ limit: 20 }, { limit: 20, cursor: "next" }]);

  // No reply is left from here on; the snapshot has to turn the error into stale entries without
  // asking WeCom.
  wecom.status.errorCode = "WECOM_TIMEOUT";
  const { readonlyTasks, sourceHealth } = await wecom.snapshotState();
  // Arrays must match in length, so this also shows that the rejected "b" was left out.
  expect(readonlyTasks).toMatchObject([
    { dueDate: "2026-03-09", dueAt: null, cacheState: "stale" },
    { dueAt: "2026-03-09T18:00:00+08:00", completed: true },
  ]);
  // The base adds no health here and the calendar comes first, so index 1 is the to-dos.
  expect(sourceHealth[1]).toMatchObject({
    connectionState: "offline",
    error: { messageKey: "WECOM_TIMEOUT", retryable: true },
  });
  expect(await wecom.getConnections()).toMatchObject([
    { state: "offline", accountLabel: "企业微信账号" },
    { scopeLabels: ["待办只读"] },
  ]);
});

test("a failure shows also before anything has been read", async () => {
  const wecom = openWecom();
  wecom.status.errorCode = "WECOM_STATUS_UNAVAILABLE";
  expect((await wecom.snapshotState()).sourceHealth).toMatchObject(
    Array(2).fill({ connectionState: "offline", error: { messageKey: "WECOM_STATUS_UNAVAILABLE" } }),
  );
});

test("a calendar with a repeating schedule is partial, and loses what was cancelled", async () => {
  const wecom = openWecom(
    schedules(schedule("cancelled")),
    schedules(schedule("new"), schedule("weekly", { repeat_rule: { is_repeat: true } })),
  );
  await wecom.refresh(calendar);
  // The stale mark comes from the weekly schedule; "new" itself was read in full.
  expect((await wecom.refresh(calendar)).health).toMatchObject({
    stale: true,
    error: { messageKey: "WECOM_AGENDA_RECURRENCE_PARTIAL" },
  });
  expect(wecom.asked[0]).toEqual({ begin_time: "2026-02-27 00:00:00", end_time: "2026-03-20 23:59:59" });
  expect((await wecom.snapshotState()).calendarProjections).toMatchObject([
    { eventId: "new", start: "2026-03-06T09:00:00+08:00", cacheState: "fresh" },
  ]);
});

test("odd events are shown as far as they can be read, and the others beside them", async () => {
  const wecom = openWecom(
    schedules(
      schedule("abroad", { timezone: { timezone_id: "Europe/Berlin", timezone_offset: 3600 } }),
      schedule("untitled", { subject: "" }),
      schedule("moment", { end_time: "2026-03-06 09:00:00" }),
      schedule("backwards", { end_time: "2026-03-06 08:00:00" }),
      schedule("nowhere", { timezone: { timezone_id: "Moon/Crater" } }),
    ),
  );
  // Unreadable events add an error but leave the source fresh, unlike a repeating one.
  expect((await wecom.refresh(calendar)).health).toMatchObject({
    stale: false,
    error: { diagnosticsId: "wecom-agenda-calendar-event" },
  });
  // Three of five remain: "backwards" ends before it starts and "nowhere" names no real zone,
  // while "moment" may end when it starts.
  expect((await wecom.snapshotState()).calendarProjections).toMatchObject([
    { start: "2026-03-06T09:00:00+01:00", timezone: "Europe/Berlin" },
    { title: "未命名日程" },
    { start: "2026-03-06T09:00:00+08:00", end: "2026-03-06T09:00:00+08:00" },
  ]);
});

test("what was read while the binding changed is never kept", async () => {
  const wecom = openWecom(page([todo("theirs")]));
  wecom.whileReading = () => Object.assign(wecom.status, { fingerprint: "other" });
  await expect(wecom.refresh(todos)).rejects.toThrow("AGENDA_SOURCE_DISCONNECTED");
  // Back on the first binding, an empty list proves that the read was dropped and not just hidden
  // behind the other account.
  wecom.status.fingerprint = "print";
  expect((await wecom.snapshotState()).readonlyTasks).toEqual([]);
});

// Each row holds the end of the diagnostics id, the request and the replies. The account row needs
// no reply, as it fails before anything is asked. In the last row the only event is unreadable,
// which fails the read instead of leaving an empty calendar.
test.for([
  ["account-binding", { ...todos, accountId: "other" }, []],
  ["todo-cursor-repeat", todos, [page([], "same"), page([], "same")]],
  ["todo-duplicate", todos, [page([todo("a"), todo("a")])]],
  ["native-time", todos, [page([todo("a", { deadline: { type: "date", value: "2026-02-30" } })])]],
  ["calendar-incomplete", calendar, [{ ...schedules(), schedule_list_count: 1 }]],
  ["calendar-event", calendar, [schedules(schedule("a", { end_time: "2026-03-06 08:00:00" }))]],
] as const)("a refresh fails for %s", async ([what, request, replies]) => {
  await expect(openWecom(...replies).refresh(request)).rejects.toMatchObject({
    envelope: { diagnosticsId: `wecom-agenda-${what}` },
  });
});
