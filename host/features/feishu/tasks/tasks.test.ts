/*
 * Runs task sync against a practice Feishu whose tasks are plain objects in memory. A typical test
 * changes those objects or edits the agenda's items, refreshes, and then compares both sides. Two
 * tables need no such world: they call readTask and taskUpdateCommand directly. Faults and holds
 * set on single client commands bring about lost answers and overlapping refreshes. The order
 * matters in these tests, since an edit made before a refresh meets another state than one made
 * during or after it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { newTask, PRACTICE_USER, type Task } from "../../../../dev/feishu/company.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { DAY_MS } from "../../../../shared/zoned-time.ts";
import { nowIso } from "../../../core/clock.ts";
import { mutationOf } from "../../agenda/agenda.fixture.ts";
import { createAccountSources } from "../agenda/account-sources.ts";
import { LarkCliCommandRunner } from "../client/runner.ts";
import { openFeishuAgenda } from "../feishu.fixture.ts";
import { LarkTaskAdapter } from "./adapter.ts";
import { taskUpdateCommand } from "./commands.ts";
import { type RemoteTask, readTask } from "./read-task.ts";

vi.setConfig({ testTimeout: 120_000 });

/**
 * The changes go into the second task before the account is connected, so the first refresh
 * already reads them. The two tasks returned are the live objects of the practice Feishu: a test
 * can change them in place and see in them what a push has written.
 */
async function openSynced(changes: Partial<Task> = {}) {
  const world = await openFeishuAgenda();
  Object.assign(world.user.tasks[1]!, changes);
  await world.connect();
  await world.refresh();
  const [expenses, minutes] = world.user.tasks;
  return { ...world, expenses: expenses!, minutes: minutes! };
}

/**
 * The least that readTask accepts. Without due, start and description it reads as no times and an
 * empty body, so each case below fails or passes by its own change alone.
 */
const sample = { guid: "g", summary: "s", status: "todo", completed_at: "0", updated_at: "1700000000" };

test.each([
  [{ summary: "" }, { reason: "missing guid or summary" }],
  [{ updated_at: "12" }, { reason: "invalid updated_at" }],
  [{ due: { timestamp: "1700000000" } }, { reason: "invalid due" }],
  [{ status: "doing" }, { reason: "invalid task status" }],
  [{ description: 1 }, { path: "p.description" }],
  [
    { completed_at: 0, due: {} },
    { completed: false, dueAt: null, body: "", updatedAt: "2023-11-14T22:13:20.000Z" },
  ],
  [
    { completed_at: "17", updated_at: "1700000000000" },
    { completed: true, updatedAt: "2023-11-14T22:13:20.000Z" },
  ],
])("a task with %j reads as %j", (changes, expected) => {
  expect(readTask({ ...sample, ...changes }, "ou", "p")).toMatchObject(expected);
});

const [start, due, allDay] = ["2026-03-11T01:00:00.000Z", "2026-03-12T10:00:00.000Z", "2026-03-12T00:00:00.000Z"];
/**
 * Has the form that taskTime sends, with the milliseconds as a string, so the results can be
 * compared as they are.
 */
const at = (time: string, is_all_day = false) => ({ timestamp: String(Date.parse(time)), is_all_day });

// The first case sends the unchanged deadline too, because a change of either time sends both. In
// the third, 15:59 UTC is 23:59 at UTC+8, the end of the deadline's day. In the fourth, timesOf
// drops the late start, so the times equal those before and neither is sent. A deadline taken away
// must go out as null, since a missing field would leave it in place.
test.each([
  ["a new start goes with the deadline", { dueAt: due }, { scheduledStart: start, dueAt: due }, [at(start), at(due)]],
  ["no time goes without need", { dueAt: allDay, isDueAllDay: true }, { dueAt: allDay, isDueAllDay: true }, undefined],
  [
    "a start ends a deadline of one day with the day",
    { dueAt: allDay, isDueAllDay: true },
    { scheduledStart: start, dueAt: allDay, isDueAllDay: true },
    [at(start), at("2026-03-12T15:59:00.000Z")],
  ],
  [
    "a start after the deadline stays here",
    { dueAt: due },
    { scheduledStart: "2026-03-13T01:00:00.000Z", dueAt: due },
    undefined,
  ],
  [
    "a deadline that is taken away",
    { scheduledStart: start, dueAt: due },
    { scheduledStart: start },
    [at(start), null],
  ],
] as const)("Feishu takes start and deadline only together: %s", (_, before, wanted, times) => {
  const content = { title: "一", body: "", scheduledStart: null, dueAt: null, completed: false };
  // The title differs in each case, so a command is returned even where no time is sent; without
  // that difference it would be null.
  const command = taskUpdateCommand("t", { ...content, ...wanted, title: "二" }, { ...content, ...before }, nowIso());
  const { task } = JSON.parse(command!.args.data);
  expect(task).toEqual({ summary: "二", ...(times && { start: times[0], due: times[1] }) });
});

test("a long list is read page by page, past a bad task, and only once", async () => {
  const { user, connect, refresh, items, log } = await openFeishuAgenda();
  // The empty title makes this task unreadable, and with two tasks before it, its path is
  // items[2]. The other one has a line break in its title and a description in the form of front
  // matter, and must still become one item.
  user.tasks.push(newTask(""), newTask("两行\n标题", { description: "---\nid: x\n---\n" }));
  user.tasks.push(...Array.from({ length: 100 }, (_, index) => newTask(`任务 ${index}`)));
  await connect();
  // 2 + 2 + 100 tasks make 104, which is more than one page of 100. Less the bad one, 103 are
  // taken in. The second refresh finds the same revisions and applies nothing.
  expect(await refresh()).toMatchObject({ changedCount: 103 });
  expect(await refresh()).toMatchObject({ changedCount: 0 });
  expect(await items()).toHaveLength(103);
  expect(log.join()).toContain("items[2]: missing guid or summary");
});

test("edits of different fields merge and leave the rest alone; edits of the same field wait for the user", async () => {
  const { host, expenses, minutes, edit, item, refresh, today } = await openSynced();
  // The time of the last change stays as it was. The change is noticed all the same, because the
  // revision also covers a hash of description and completed_at.
  Object.assign(expenses, { description: "附发票", completed_at: "1700000000000" });
  // A copy, because a push writes into the live object and a comparison with that would prove
  // nothing.
  const due = structuredClone(expenses.due);
  expect((await today()).backlog).toContainEqual(
    expect.objectContaining({ id: (await item("报销")).id, isDueAllDay: true }),
  );
  // Registered before the clock is moved, so that a failed check can't leave the moved clock to
  // later tests.
  onTestFinished(() => void vi.useRealTimers());
  // Its 08:00 has passed, but its day has not.
  vi.setSystemTime(Number(due!.timestamp) + 3_600_000);
  expect((await today()).today.needsAttention).toEqual([]);
  vi.useRealTimers();
  await edit(await item("报销"), { title: "提交报销" });
  minutes.summary = "对方的纪要";
  await edit(await item("纪要"), { title: "我的纪要" });
  await refresh();
  // The old time of completion shows that only the title was sent: completed_at would have gone
  // out with the present time.
  expect(expenses).toMatchObject({ summary: "提交报销", description: "附发票", due, completed_at: "1700000000000" });
  expect(await item("报销")).toMatchObject({ syncState: "synced", agendaStatus: "completed" });
  const timestamp = String(Number(due!.timestamp) + DAY_MS);
  await edit(await item("报销"), { dueAt: new Date(Number(timestamp)).toISOString(), isDueAllDay: true });
  Object.assign(expenses, { description: "已附", updated_at: `${Number(expenses.updated_at) + 1}` });
  await refresh();
  // The deadline stays a day without a time, because no start goes beside it.
  expect(expenses).toMatchObject({ description: "已附", due: { timestamp, is_all_day: true } });
  // Both sides changed this title, so nothing is sent and Feishu keeps its own until the conflict
  // is resolved.
  expect(minutes.summary).toBe("对方的纪要");

  const { activeConflictId, revision } = (await today()).backlog.find(({ syncState }) => syncState === "conflict")!;
  const resolution = { kind: "keep_local", expectedLocalRevision: revision } as const;
  await host.resolveAgendaConflict({ conflictId: activeConflictId!, resolution });
  await refresh();
  expect(minutes).toMatchObject({ summary: "我的纪要", description: "发给项目组" });
});

test("an overdue task that is planned anew here keeps its start when it is edited in Feishu", async () => {
  const { minutes, edit, item, refresh } = await openSynced({ due: at(due), start: at(start) });
  const scheduledStart = "2030-01-02T01:00:00.000Z";
  await edit(await item("纪要"), { scheduledStart });
  await refresh();
  // The start in 2030 is after the deadline of 2026-03-12, so timesOf gives null for it. That
  // differs from the start in Feishu, so the null is sent and clears the old one.
  expect(minutes.start).toBeUndefined();

  const change = (changes: object) =>
    Object.assign(minutes, changes, { updated_at: `${Number(minutes.updated_at) + 1}` });
  change({ description: "对方的说明" });
  await refresh();
  // Feishu now has no start, but that is the result of our own push and must not be taken for a
  // removal by the other side.
  expect(await item("纪要")).toMatchObject({ scheduledStart, body: "对方的说明\n", syncState: "synced" });
  await edit(await item("纪要"), { title: "我的纪要" });
  change({ description: "又改了" });
  await refresh();
  expect(await item("纪要")).toMatchObject({ scheduledStart, title: "我的纪要", syncState: "synced" });
  change({ start: at(start) });
  await refresh();
  // A start that is set in Feishu itself is real news and replaces the one kept here.
  expect((await item("纪要")).scheduledStart).toBe(start);
});

// If the client dies before sending, the edit has to go out again, which makes two calls. If it
// dies after sending, the next pull shows that the edit has arrived, and one call is enough.
test.each([
  ["dies", 2],
  ["dies after sending", 1],
] as const)("an edit whose client %s is neither lost nor sent once too often", async (fault, sends) => {
  const { feishu, minutes, edit, item, refresh, callsOf } = await openSynced();
  await edit(await item("纪要"), { title: "新纪要" });
  feishu.behaviour.faults.set("task tasks patch", fault);
  await refresh();
  // The failed push is not acknowledged, so the edit stays pending. The item is found by a part of
  // its title, which is already the new one.
  expect((await item("纪要")).syncState).toBe("pending_push");
  await refresh();
  expect([minutes.summary, (await item("新纪要")).syncState]).toEqual(["新纪要", "synced"]);
  expect(callsOf("task tasks patch")).toHaveLength(sends);
});

test("a creation whose answer is lost ends as one task and one item, with the edit made meanwhile", async () => {
  const { feishu, user, addToFeishu, edit, item, items, refresh } = await openSynced();
  await addToFeishu("订机票");
  // The first fault leaves a task in Feishu that no item is linked to. The next pull meets it
  // while the creation is pending, and the repeat of the creation fails as well. The task must
  // then be held back by its title, or it would come in as a fourth item.
  for (const fault of ["dies after sending", "dies"] as const) {
    feishu.behaviour.faults.set("task tasks create", fault);
    if (fault === "dies") await edit(await item("订机票"), { body: "靠窗" });
    await refresh();
    expect(await items()).toHaveLength(3);
  }
  await refresh();
  // The first two tasks were there from the start. The match also checks the length, so a second
  // copy of the new task would fail here.
  expect(user.tasks.slice(2)).toMatchObject([{ summary: "订机票", description: "靠窗" }]);
  expect((await items()).map(({ syncState }) => syncState)).toEqual(["synced", "synced", "synced"]);
});

test("an edit saved while another is being sent goes out with the same refresh", async () => {
  const { feishu, expenses, edit, item, refresh, callsOf } = await openSynced();
  const answer = Promise.withResolvers<void>();
  // Keeps the first push open until the promise is resolved, which gives the second edit time to
  // be saved.
  feishu.behaviour.holds.set("task tasks patch", answer.promise);
  await edit(await item("纪要"), { title: "一" });
  const first = refresh();
  // Once the patch is under way, the pending pushes have been listed, so the next edit is surely
  // too late for that round.
  await eventually(() => expect(callsOf("task tasks patch")).toHaveLength(1));
  await edit(await item("报销"), { title: "二" });
  // Joins the running sync and makes it go another round. It has to be called before the answer is
  // released, or the first sync could end without it.
  const second = refresh();
  answer.resolve();
  await Promise.all([first, second]);
  expect(expenses.summary).toBe("二");
});

test("archiving deletes the task in Feishu only when asked to, and a failed delete archives nothing", async () => {
  const { host, feishu, user, item } = await openSynced();
  const archive = async (title: string, remoteDisposition: "keep_remote" | "delete_remote") =>
    host.archiveAgendaItem({ mutation: mutationOf("archive", await item(title)), remoteDisposition });
  await archive("报销", "keep_remote");
  feishu.behaviour.faults.set("task tasks delete", "dies");
  // The same archiving succeeds on the next line, from the item as it still stands, so the failure
  // has left it open.
  await expect(archive("纪要", "delete_remote")).rejects.toThrow("AGENDA_SOURCE_OFFLINE");
  await archive("纪要", "delete_remote");
  expect(user.tasks).toMatchObject([{ summary: "提交季度报销（练习）" }]);
});

test("a task that was deleted in Feishu can be deleted here too, and an edit of it waits for the user's decision", async () => {
  const { host, user, today, edit, item, refresh } = await openSynced({ due: at(allDay, true) });
  // Empties the list in place, as if the tasks had been deleted in Feishu. Deleting one of them
  // from here must then count as done, not as a failure.
  user.tasks.splice(0);
  const archive = { mutation: mutationOf("archive", await item("报销")), remoteDisposition: "delete_remote" } as const;
  expect((await host.archiveAgendaItem(archive)).item.canonicalStatus).toBe("archived");

  await edit(await item("纪要"), { title: "新纪要" });
  // The push of the edit fails and the task is missing from the list, so the engine records a
  // remote deletion in place of trying for ever.
  await refresh();
  const { activeConflictId, revision } = (await today()).backlog.find(({ title }) => title === "新纪要")!;
  const resolution = { kind: "keep_local", expectedLocalRevision: revision } as const;
  await host.resolveAgendaConflict({ conflictId: activeConflictId!, resolution });
  await refresh();
  // The deadline was a day without a time, which a local item can't have.
  const dueAt = "2026-03-12T23:59:00+08:00";
  expect(await item("新纪要")).toMatchObject({ source: "local", syncState: "local_only", dueAt });
});

test("a task that was given up with its deleted original is a local one once it is reopened", async () => {
  const { host, user, today, edit, item, refresh } = await openSynced();
  user.tasks.splice(0);
  await edit(await item("纪要"), { title: "新纪要" });
  await refresh();
  const { id, activeConflictId, revision } = (await today()).backlog.find(({ title }) => title === "新纪要")!;
  const resolution = { kind: "accept_remote", expectedLocalRevision: revision } as const;
  await host.resolveAgendaConflict({ conflictId: activeConflictId!, resolution });
  const archive = { mutation: mutationOf("archive", await item("报销")), remoteDisposition: "delete_remote" } as const;
  await host.archiveAgendaItem(archive);

  await refresh();
  // The two items were given up in different ways, one by accepting the deletion and one by
  // archiving. Neither may keep its link to Feishu, or the refresh after reopening would try to
  // push to a task that is gone.
  for (const itemId of [id, archive.mutation.itemId!]) {
    const given = (await host.getAgendaItem({ itemId }))!;
    expect(given.canonicalStatus).toBe("archived");
    await host.restoreAgendaItem({ mutation: mutationOf("restore", given, { agendaStatus: "open" }) });
    await refresh();
    expect(await host.getAgendaItem({ itemId })).toMatchObject({ source: "local", syncState: "local_only" });
  }
});

test("a task that is reported as deleted waits for the user's decision", async () => {
  const { minutes, item, refresh } = await openSynced();
  // The engine looks an item up by account and task id, so the made-up change must carry the
  // item's own account.
  const { accountId } = (await item("纪要")).sourceRef!;
  const task = readTask({ ...sample, guid: minutes.guid }, accountId, "p") as RemoteTask;
  const pull = vi.spyOn(LarkTaskAdapter.prototype, "pull");
  onTestFinished(() => pull.mockRestore());
  // Replaces one pull only. The item has no edit of its own here, yet the deletion is not simply
  // carried out.
  pull.mockResolvedValueOnce({ tasks: [{ ...task, kind: "deleted" }], issues: [] });
  expect(await refresh()).toMatchObject({ changedCount: 1 });
  expect((await item("纪要")).syncState).toBe("remote_deleted");
});

test("a failure of this computer reaches the page with a code of its own, and other task lists are never read", async () => {
  const { host, folder } = await openFeishuAgenda();
  const profile = { profileId: "corvanta-agenda", configRoot: folder };
  // Finding the executable fails, so no command can start. The other list is still refused with a
  // code of its own, which shows that it is checked before anything is run. Reading and deleting
  // then report the same failure under different codes.
  const client = { profile, executable: () => Promise.reject(new Error("disk")) };
  const runner = new LarkCliCommandRunner(client, new AbortController().signal);
  const tasks = new LarkTaskAdapter(runner, PRACTICE_USER, nowIso);
  await expect(tasks.pull(["team-tasks"])).rejects.toThrow("agenda.taskListRequired");
  await expect(tasks.pull(["my-tasks"])).rejects.toThrow("agenda.sourceOffline");
  await expect(tasks.deleteRemote("t")).rejects.toThrow("agenda.remoteMutationFailed");

  const options = { agendaRoot: folder, repository: host.agendaSyncRepository, now: nowIso, log() {} };
  const sources = createAccountSources(PRACTICE_USER, runner, options);
  // The refresh passes on the raw error, while the health of the source gives the page a stable
  // code and message key.
  await expect(sources.refresh("feishu_calendar")).rejects.toThrow("disk");
  expect(sources.health("feishu_calendar", null)).toMatchObject({
    syncState: "stale",
    error: { code: "AGENDA_SOURCE_OFFLINE", messageKey: "agenda.offline" },
  });
});
