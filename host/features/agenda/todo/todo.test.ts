/*
 * Checks the grammar through a table of lines, then the life of a candidate through the host: two
 * confirmations at once, and one that comes too late. The clock is set by hand, because expiry
 * depends on it.
 */
import { expect, test, vi } from "vitest";
import { openAgenda, sampleItem, setNow } from "../agenda.fixture.ts";
import { parseTodoCommand } from "./grammar.ts";

/**
 * In Shanghai this is 01:00 on 6 March, so the "Tomorrow" row expects 7 March and would fail if
 * the day were counted in UTC.
 */
const context = { now: "2026-03-05T17:00:00Z", timezone: "Asia/Shanghai" };
/**
 * Both titles contain "写" and only the first contains "周报", which gives the update rows one
 * ambiguous and one unique search.
 */
const items = [sampleItem({ title: "写周报" }), sampleItem({ id: "two", title: "写月报" })];

test.for([
  ["/todo", "agenda.todoAmbiguous"],
  ["/todo CREATE", "agenda.todoAmbiguous"],
  ["/TODO 买菜", "agenda.todoAmbiguous"],
  ["/todo 买菜 @ 2026-02-30", "agenda.todoInvalidDate"],
  ["/todo 买菜 tomorrow 24:00", "agenda.todoInvalidDate"],
  ["/todo query 年报", "agenda.todoNoMatches"],
  ["/todo update 写 -> 别的", "agenda.todoMultipleMatches"],
  ["/todo create 买 菜 @ 2026-03-09", { title: "买 菜", scheduledStart: "2026-03-09T09:00:00.000+08:00" }],
  ["/todo 买菜 Tomorrow 08:15", { title: "买菜", scheduledStart: "2026-03-07T08:15:00.000+08:00" }],
  ["/todo update 周报  ->  交 -> 周报", { title: "交 -> 周报" }],
] as const)("reads %j", ([text, expected]) => {
  const { change, clarificationKey } = parseTodoCommand(text, { ...context, items });
  expect(change?.patch ?? clarificationKey).toEqual(expected);
});

test("a candidate is applied once, and only while it is fresh", async () => {
  setNow(context.now);
  const { host, events } = openAgenda();
  const parse = async (text: string) => (await host.parseAgendaTodoCommand({ ...context, text })).candidate!;
  const [wanted, forgotten] = [await parse("/todo 买菜"), await parse("/todo 洗车")];
  // Both calls start before either has finished, so the second has to share the first one's write:
  // equal results and a single event.
  const [first, second] = await Promise.all([
    host.confirmAgendaTodoMutation(wanted),
    host.confirmAgendaTodoMutation(wanted),
  ]);
  expect([second, events.length]).toEqual([first, 1]);

  // Set to the exact moment of expiry, which must already be refused.
  vi.setSystemTime(forgotten.expiresAt);
  await expect(host.confirmAgendaTodoMutation(forgotten)).rejects.toThrow("agenda.todoExpired");
  expect(await host.agendaStore.listItems()).toMatchObject([{ title: "买菜" }]);
});
