/*
 * Runs the whole panel in a browser against a fake host. open() builds the panel on a snapshot,
 * with host calls that a test can replace, and returns once the first load has settled. A test
 * then presses controls by their accessible names, emits events as the host would, and checks what
 * is visible and what the host was asked. Many tests hold a promise open to look at the time
 * between a request and its answer, or change the snapshot object so that the next load finds
 * something new.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { AgendaEvent } from "../../../shared/agenda/events.ts";
import type { AgendaSnapshot } from "../../../shared/agenda/snapshot.ts";
import type { AgendaSourceConnection } from "../../../shared/agenda/source-connection.ts";
import type { AgendaSourceHealth } from "../../../shared/agenda/source-state.ts";
import { createSignal } from "../../../shared/signal.ts";
import { quoteOthers } from "../../../shared/text/quoted-text.ts";
import { createPresence, type Presence } from "../frame/presence.ts";
import type { PanelServices } from "../panel.ts";
import { connection, feishuTask, item, NOW, snapshotOf } from "./agenda.fixture.ts";
import { createAgendaPanel } from "./agenda-panel.ts";
import "../../styles/tokens.css";
import "../../styles/base.css";
import "../../controls/controls.css";

/**
 * Set by open() and hidden after each test, so a test has to call open() before it ends.
 */
let panel: Presence;
// Without fake timers this replaces only the date. Timeouts and intervals run on in real time,
// which the polling of the assertions needs.
beforeEach(() => vi.setSystemTime(NOW));
afterEach(() => {
  // Hidden first, while its elements are still in the document. Emptying localStorage keeps what
  // one test stored out of the next.
  panel.hide();
  document.body.replaceChildren();
  localStorage.clear();
  vi.useRealTimers();
});

/**
 * With exact, the name "a" doesn't also find "完成 a". A pattern is matched as it is.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * The text may occur more than once, and a locator with several matches would fail, hence first().
 */
const shown = (text: string | RegExp) => expect.element(page.getByText(text).first()).toBeVisible();
/**
 * Reads the rows at once without waiting. After something asynchronous, wait for a visible sign
 * first or put this into expect.poll.
 */
const titles = (selector: string) =>
  [...document.querySelectorAll(`${selector} .agenda-row-title`)].map((one) => one.textContent);
/**
 * Before the layout is drawn the value is undefined, which isn't "false" either, so this also
 * waits for the first drawing.
 */
const settled = () => expect.poll(() => document.querySelector(".agenda-layout")?.ariaBusy).toBe("false");

/**
 * By default one Feishu task source is connected. Pass an empty list for an agenda without
 * connections.
 */
async function open(
  snapshot: AgendaSnapshot,
  members: Partial<CorvantaApi> = {},
  connections: AgendaSourceConnection[] = [connection("feishu_task")],
) {
  await page.viewport(1260, 760);
  const root = document.body.appendChild(
    Object.assign(document.createElement("section"), { className: "plugin-panel" }),
  );
  root.style.height = "100vh";
  const events = createSignal<AgendaEvent>();
  const services = {
    api: {
      // Each load gets a new object, but its fields are copied from the test's snapshot at that
      // moment. Assigning snapshot.today or snapshot.backlog therefore shows at the next load.
      agendaGetSnapshot: async () => ({ ...snapshot }),
      // The editor's read comes from the backlog, so a test that changes what the host has stored
      // must replace the item there.
      agendaGetItem: async ({ itemId }: { itemId: string }) => snapshot.backlog.find(({ id }) => id === itemId) ?? null,
      agendaRefreshSource: async () => {},
      onAgendaEvent: events.on,
      // The members come after these defaults, so a test can override any of them.
      reportUnsavedEdits() {},
      ...members,
    },
    preflights: { reads: { agendaGetConnections: async () => connections, missing: new Set() } },
    requestFeishuAccount: async () => true,
    fillComposer: vi.fn(),
  };
  const agendaWindow = { isDebugLogOn: () => false, manageWecom() {} };
  // The presence adds its own members to the services. The cast is needed because this fake has
  // only part of what PanelServices declares.
  panel = createPresence((presence) =>
    createAgendaPanel(root, { ...services, ...presence } as unknown as PanelServices, agendaWindow),
  );
  panel.show();
  // show() starts a refresh that it doesn't await. Tests begin after it, so its calls are already
  // counted in their mocks.
  await settled();
  return { events, fillComposer: services.fillComposer };
}

async function edit(title: string): Promise<void> {
  // A prefix is enough, as the row's button may say more than the title. The title becomes part of
  // a pattern, so it mustn't contain special characters.
  await button(new RegExp(`^${title}`)).click();
  // The tests type with the bare keyboard afterwards, which reaches the title only if it has the
  // focus.
  await expect.element(page.getByLabelText("标题")).toHaveFocus();
  await settled();
}

test("an agenda that stays open reads its sources again, but not at every return to the window", async () => {
  const agendaRefreshSource = vi.fn(async () => ({}) as never);
  await open(snapshotOf(), { agendaRefreshSource });
  await expect.poll(() => agendaRefreshSource.mock.calls.length).toBe(1);
  // Six minutes are more than the five after which sources are due. Only the date moves, so it's
  // the focus events that start the next reading.
  vi.setSystemTime(new Date(NOW).getTime() + 6 * 60_000);
  // The first event finds the sources due and notes the time before it awaits anything. The second
  // finds no time passed, and at most loads the snapshot.
  for (const _ of ["once", "again"]) window.dispatchEvent(new Event("focus"));
  await expect.poll(() => agendaRefreshSource.mock.calls.length).toBe(2);
  await settled();
  // The poll above ends as soon as there are two calls. A third that came a little later would be
  // caught only here, after settling.
  expect(agendaRefreshSource).toHaveBeenCalledTimes(2);
});

test("today names the next start that is still ahead, and an overdue card is in the rail once", async () => {
  const at = (time: string) => item(time, { scheduledStart: `2026-03-11T${time}:00+08:00` });
  // The same item is in needsAttention and in unscheduled, which would make two rows if the lists
  // were simply joined.
  const late = item("late");
  await open(
    snapshotOf({ scheduled: [at("09:00"), at("16:30")], needsAttention: [late], unscheduled: [late, item("b")] }),
  );
  await shown("下一项安排在 16:30");
  // The clock stands at 15:00, so 09:00 is past and 16:30 is next. The middle entry is the line of
  // the present and belongs to no item.
  expect([...document.querySelectorAll(".agenda-time")].map((one) => one.textContent)).toEqual([
    "09:00",
    "15:00",
    "16:30",
  ]);
  expect(titles(".agenda-rail")).toEqual(["late", "b"]);
});

test("a group shows five rows until it is expanded or searched, and stays expanded through a reload", async () => {
  // Spreading the string gives one item for each of its seven characters, two more than a closed
  // group shows.
  const { events } = await open(snapshotOf({ unscheduled: [..."1234567"].map((id) => item(`Task ${id}`)) }));
  await page.getByRole("tab", { name: "待办" }).click();
  expect(titles(".agenda-view")).toHaveLength(5);
  // The leading space and the small letter are deliberate input: " task" has to find "Task 1" to
  // "Task 7".
  await userEvent.type(page.getByRole("searchbox"), " task");
  expect(titles(".agenda-view")).toHaveLength(7);
  await userEvent.keyboard("x");
  await shown("没有符合条件的事项");
  // Without a search the group is back to its short form, which is what brings the button to
  // expand it.
  await page.getByRole("searchbox").clear();
  await button("查看全部").click();
  // The event also makes the controller load again. The reminder's text is the sign to wait for
  // before the rows are counted.
  events.emit({ type: "reminder-fired", itemId: "Task 2", occurrenceId: "o" });
  await shown("提醒已到 Task 2");
  expect(titles(".agenda-view")).toHaveLength(7);
});

test("a tick shows at once, and is taken back if the host refuses", async () => {
  // Stays open until the test rejects it, so the checks in between see the tick before the host
  // has answered.
  const stored = Promise.withResolvers<never>();
  await open(snapshotOf({ unscheduled: [item("a"), item("b")] }), { agendaCompleteItem: () => stored.promise });
  await button("完成 a").click();
  // The click only opens the confirmation. Enter works because the focus is on its confirming
  // button.
  await userEvent.keyboard("{Enter}");
  expect(titles("[data-done]")).toEqual(["a"]);
  // The ticked row no longer takes the focus, so it moves on to the next tick and the keyboard
  // user keeps the place.
  await expect.element(button("完成 b")).toHaveFocus();
  // The message holds a key and a code. The user must see the text for them and not the raw
  // message.
  stored.reject(new Error("agenda.writeFailed AGENDA_WRITE_FAILED"));
  await shown("操作未完成，请稍后重试。");
  expect(titles("[data-done]")).toEqual([]);
});

test("a draft outlives a reload, and Escape closes one layer at a time", async () => {
  const snapshot = snapshotOf({ unscheduled: [item("a")] });
  const { events } = await open(snapshot);
  await edit("a");
  // End puts the caret behind the "a", so the title becomes "a b".
  await userEvent.keyboard("{End} b");
  await page.getByLabelText("截止时间日期").fill("2026-03-20");
  snapshot.today = { ...snapshot.today, unscheduled: [item("a"), item("new")] };
  events.emit({ type: "snapshot-invalidated" });
  // The new row proves that the reload has happened. Without this wait the draft might be checked
  // before anything could overwrite it.
  await expect.poll(() => titles(".agenda-rail")).toEqual(["a", "new"]);
  await page.getByRole("combobox").first().click();
  // This Escape belongs to the open list. The press on the editor's close button in the next step
  // shows that the editor stayed.
  await userEvent.keyboard("{Escape}");
  await button("关闭编辑").click();
  await shown("继续关闭编辑会丢失当前修改。");
  // Now the question is the top layer, so it goes and the draft below it stays.
  await userEvent.keyboard("{Escape}");
  await expect.element(button("关闭编辑")).toHaveFocus();
  await expect.element(page.getByLabelText("标题")).toHaveValue("a b");
  await expect.element(page.getByLabelText("截止时间日期")).toHaveValue("2026-03-20");
  // Asking this has an effect: the panel's veto opens the question about unsaved changes, and its
  // button is pressed in the next step.
  expect(panel.mayLeave()).toBe(false);
  await button("放弃修改").click();
  // With the editor closed, the focus returns to the row that opened it.
  await expect.element(button("a")).toHaveFocus();
});

test("an item that arrives after Escape doesn't open its editor", async () => {
  // Held open so that Escape comes while the item is still being read.
  const read = Promise.withResolvers<ReturnType<typeof item>>();
  await open(snapshotOf({ unscheduled: [item("a")] }), { agendaGetItem: () => read.promise });
  await button("a").click();
  await userEvent.keyboard("{Escape}");
  read.resolve(item("a"));
  await settled();
  // Only after the late answer has been handled does a missing modal prove something.
  expect(document.querySelector("[aria-modal]")).toBeNull();
});

test("a failed Feishu save can be repeated, and one that Feishu didn't take says so", async () => {
  const snapshot = snapshotOf({ unscheduled: [feishuTask("a")] });
  // Only the first save is rejected, as if the network were down. The later ones get the answer
  // set below.
  const agendaUpdateItem = vi.fn().mockRejectedValueOnce(new Error("fetch failed"));
  await open(snapshot, { agendaUpdateItem });
  await edit("a");
  await userEvent.keyboard("{End}b{Enter}");
  await expect
    .element(page.getByRole("dialog").getByRole("alert"))
    .toHaveTextContent("飞书暂时无法连接，请检查网络后重试。");
  // Here the save itself succeeds, but the stored item says that Feishu didn't take it. The alert
  // has to come from the syncState.
  snapshot.backlog = [feishuTask("a", { title: "ab", syncState: "error" })];
  agendaUpdateItem.mockResolvedValue({ item: snapshot.backlog[0] });
  await button("同步").click();
  await expect
    .element(page.getByRole("dialog").getByRole("alert"))
    .toHaveTextContent("飞书暂时未完成同步，已保留本机修改");
  // The patch holds only the field that differs, and the title is still in it after the failed
  // first attempt.
  expect(agendaUpdateItem.mock.lastCall?.[0].mutation.patch).toEqual({ title: "ab" });
  // The mock's answer still carries the item with the error. From here on only the backlog
  // changes, so the next messages depend on what is read again.
  snapshot.backlog = [feishuTask("a", { title: "ab", syncState: "conflict" })];
  await button("同步").click();
  await shown(/这项任务在飞书里也被修改了/);
  snapshot.backlog = [feishuTask("a", { title: "ab" })];
  await button("同步").click();
  await shown("已同步到飞书");
  // Typing makes the item differ from what was synced, so the message of success has to give way.
  await userEvent.type(page.getByLabelText("标题"), "c");
  await shown("修改后同步到飞书");
});

test("what is typed while a task is read from Feishu again stays", async () => {
  const read = Promise.withResolvers<void>();
  // The first two readings answer at once, so that the panel and the editor can open. Later ones
  // hang until the test resolves them.
  const agendaRefreshSource = vi
    .fn()
    .mockResolvedValueOnce({})
    .mockResolvedValueOnce({})
    .mockReturnValue(read.promise) as unknown as CorvantaApi["agendaRefreshSource"];
  await open(snapshotOf({ unscheduled: [feishuTask("a")] }), { agendaRefreshSource });
  await edit("a");
  await button("从飞书刷新").click();
  // The refresh button took the focus, so the field has to be clicked before typing.
  await userEvent.click(page.getByLabelText("标题"));
  await userEvent.keyboard("{End}b");
  read.resolve();
  await settled();
  // The reading brings the title "a" again. Taking it over would lose the "b".
  await expect.element(page.getByLabelText("标题")).toHaveValue("ab");
});

test("an item can be saved while an outside source doesn't answer", async () => {
  // Opening the panel gets its answer, and every later reading hangs for good.
  const agendaRefreshSource = vi
    .fn()
    .mockResolvedValueOnce({})
    .mockReturnValue(new Promise(() => {}));
  const agendaUpdateItem = vi.fn().mockResolvedValue({ item: item("ab") });
  await open(snapshotOf({ unscheduled: [item("a")] }), { agendaRefreshSource, agendaUpdateItem });
  await button("刷新日程").click();
  // edit() waits until the layout isn't busy, so it would time out here if the hanging refresh
  // counted as loading.
  await edit("a");
  await userEvent.keyboard("{End}b{Enter}");
  await expect.poll(() => agendaUpdateItem.mock.calls.length).toBe(1);
});

test("a new item goes to Feishu when that is connected, and is kept locally if the push fails", async () => {
  // The host has stored the item, but its push is still pending: a success that has to be told
  // apart from a synced one.
  const agendaCreateItem = vi.fn().mockResolvedValue({ item: item("a", { syncState: "pending_push" }) });
  await open(snapshotOf(), { agendaCreateItem });
  await button("添加安排").click();
  // Typed without a click, so this also needs the title of the new editor to have the focus.
  await userEvent.keyboard("a{Enter}");
  await shown("飞书暂时未完成同步，事项已保存在本机");
  // With the clock at 15:00 the proposed start is 15:30. Other fields of the request are ignored
  // by toMatchObject.
  expect(agendaCreateItem.mock.lastCall?.[0]).toMatchObject({
    mutation: { patch: { title: "a", scheduledStart: "2026-03-11T15:30:00+08:00" } },
    syncTarget: { accountId: "me", containerId: "my-tasks" },
  });
});

test("what is typed while a new item is on its way to Feishu stays, as a change of that item", async () => {
  const snapshot = snapshotOf();
  const created = Promise.withResolvers<unknown>();
  const agendaCreateItem = vi.fn(() => created.promise) as unknown as CorvantaApi["agendaCreateItem"];
  await open(snapshot, { agendaCreateItem });
  await button("添加安排").click();
  await userEvent.keyboard("a{Enter}");
  // The request must have left with the title "a" before more is typed, or the "b" would be part
  // of it.
  await expect.poll(() => vi.mocked(agendaCreateItem).mock.calls.length).toBe(1);
  await userEvent.keyboard("b");
  // The host knows the item as "a" while the field says "ab". The answer must make this the edited
  // item without replacing the field.
  snapshot.backlog = [feishuTask("a", { syncState: "synced" })];
  created.resolve({ item: snapshot.backlog[0] });
  await settled();
  await expect.element(page.getByLabelText("标题")).toHaveValue("ab");
  // The dialog's name shows that the editor has gone from a new item to the stored one, so the
  // next save is an update.
  await expect.element(page.getByRole("dialog", { name: "编辑事项" })).toBeVisible();
});

test("a closeout waits for a complete time, and retries only what can be retried, at its new revision", async () => {
  // The same three candidates at a chosen revision, which tells the first preview from the later
  // ones.
  const previewAt = (revision: string) => ({
    candidates: [..."abc"].map((id) => ({ item: item(id, { revision }), recommendedAction: "roll_forward" })),
  });
  // Without the second argument the row is applied. With it the row has failed, and the flag says
  // whether a retry makes sense: row("a", true) can be retried, row("b", false) can't.
  const row = (itemId: string, retryable?: boolean) =>
    retryable === undefined
      ? { itemId, status: "applied", error: null }
      : { itemId, status: "failed", error: { retryable } };
  // The first preview has revision r1 and each later one r2, as if the items had changed since.
  const agendaCloseoutPreview = vi.fn().mockResolvedValueOnce(previewAt("r1")).mockResolvedValue(previewAt("r2"));
  const retried = Promise.withResolvers<object>();
  // The first run gives one row of each sort: "a" can be retried, "b" can't, and "c" is applied to
  // a Feishu task. The second run hangs until it is stopped.
  const agendaApplyCloseout = vi
    .fn()
    .mockResolvedValueOnce({
      applied: 1,
      failed: 2,
      results: [row("a", true), row("b", false), { ...row("c"), mutation: { item: feishuTask("c") } }],
    })
    .mockReturnValue(retried.promise);
  // Stopping ends the hanging run with a result and not an error, so the panel has to show what
  // was done up to then.
  const agendaStopCloseout = async () => retried.resolve({ applied: 1, failed: 0, results: [row("a")] });
  const agendaRefreshSource = vi.fn(async () => ({}) as never);
  const members = { agendaCloseoutPreview, agendaApplyCloseout, agendaStopCloseout, agendaRefreshSource };
  await open(snapshotOf(), members);
  // Drops the reading from the opening, so that only those caused by the closeout are compared
  // below.
  agendaRefreshSource.mockClear();
  await button("今日收尾").click();
  await page.getByLabelText("a的收尾方式").selectOptions("重新安排");
  await page.getByLabelText("a重新安排时间日期").fill("2026-03-13");
  // There is a date but no time yet, so nothing may be sent, and the focus goes to the incomplete
  // field.
  await button("应用收尾").click();
  await expect.element(page.getByLabelText("a重新安排时间日期")).toHaveFocus();
  await page.getByRole("combobox", { name: "a重新安排时间时间" }).click();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await button("应用收尾").click();
  await expect.element(button("重试失败项")).toBeEnabled();
  // One reading, for the account of "c", the applied row that came with a Feishu task.
  expect(agendaRefreshSource.mock.calls).toEqual([[{ source: "feishu_task", accountId: "me" }]]);
  await button("重试失败项").click();
  // The total is one, because "b" can't be retried and "c" is done.
  await shown("0 / 1");
  await button("停止").click();
  await shown("a：重新安排");
  await shown("b：失败");
  // The second call has only "a", with the time chosen before the first run but the revision r2.
  // Sending r1 again would name an outdated revision.
  expect(agendaApplyCloseout.mock.calls[1]?.[0].actions).toEqual([
    { itemId: "a", expectedRevision: "r2", kind: "reschedule", scheduledStart: "2026-03-13T02:00:00+08:00" },
  ]);
});

test("a conflict is compared by field and resolved at the item's current revision", async () => {
  const version = (title: string) => ({ title, dueAt: null });
  const conflict = {
    conflictId: "c",
    itemId: "a",
    changedFields: ["title", "dueAt"],
    base: version("x"),
    local: version("y"),
    remote: version(""),
  };
  // The revision is on the task and not in the conflict, so the r7 expected below can only come
  // from the item.
  const task = feishuTask("a", { activeConflictId: "c", revision: "r7" });
  const agendaResolveConflict = vi.fn().mockResolvedValue({ item: task });
  await open(snapshotOf({ unscheduled: [task] }), {
    agendaGetConflict: vi.fn().mockResolvedValue(conflict),
    agendaResolveConflict,
  });
  await button("处理冲突 a").click();
  await shown("未填写");
  const values = [...document.querySelectorAll("dd")].map((value) => value.textContent);
  // The order is field by field, each as base, local and remote: three values for the title, then
  // three for a dueAt that is null in each version.
  expect(values).toEqual(["x", "y", "未填写", "未设置", "未设置", "未设置"]);
  await button("保留 Corvanta").click();
  expect(agendaResolveConflict).toHaveBeenCalledWith({
    conflictId: "c",
    resolution: { kind: "keep_local", expectedLocalRevision: "r7" },
  });
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("an end on another day shows its date", async () => {
  // Both start on March 11. The end on the same day needs only its time, the one on March 13 its
  // date too.
  const until = (id: string, scheduledEnd: string) => item(id, { scheduledStart: NOW, scheduledEnd });
  await open(
    snapshotOf({ scheduled: [until("a", "2026-03-11T16:00:00+08:00"), until("b", "2026-03-13T16:00:00+08:00")] }),
  );
  await shown("至 16:00");
  await shown("至 3月13日 16:00");
});

// Each row has the state, the text in the summary and the badge in the sheet. With remote_deleted
// they differ: the summary names the deletion, while the sheet gives the time of the last sync,
// 15:00.
test.for([
  ["pending_push", "待推送", "有内容待同步"],
  ["conflict", "存在冲突", "有冲突待处理"],
  ["remote_deleted", "远端已删除", "已同步 · 15:00"],
] as const)("tasks that are %s show in the summary and the Feishu sheet", async ([syncState, summary, badge]) => {
  const health = { source: "feishu_task", syncState, lastSuccessfulSyncAt: NOW } as AgendaSourceHealth;
  await open(snapshotOf({}, { sourceHealth: [health] }));
  await shown(summary);
  await button("飞书已连接").click();
  await shown(badge);
});

test("WeCom's data is called old only once it has been read", async () => {
  const old = {
    source: "wecom_todo",
    syncState: "stale",
    stale: true,
    lastSuccessfulSyncAt: NOW,
  } as AgendaSourceHealth;
  // Also marked as stale, but with no successful sync, so there is no older data to warn about.
  const unread = { ...old, source: "wecom_calendar", lastSuccessfulSyncAt: null } as AgendaSourceHealth;
  await open(snapshotOf({}, { sourceHealth: [old, unread] }));
  await shown("企业微信待办数据可能不是最新");
  // The count matters: the visible text alone wouldn't rule out a second notice for the calendar.
  expect(document.querySelectorAll(".agenda-notice")).toHaveLength(1);
});

test("a reminder's strip snoozes it, and goes when that reminder has ended", async () => {
  const agendaActOnReminder = vi.fn();
  const { events } = await open(snapshotOf({ unscheduled: [item("a")] }), { agendaActOnReminder });
  // A function, because the strip comes and goes and has to be looked up anew each time.
  const strip = () => document.querySelector(".agenda-floating [role=status]");
  events.emit({ type: "reminder-fired", itemId: "a", occurrenceId: "first" });
  // Ends a different occurrence, so the strip has to stay for the press that follows.
  events.emit({ type: "reminder-ended", occurrenceId: "another" });
  await button(/10 分钟/).click();
  expect(agendaActOnReminder.mock.calls).toEqual([
    [{ occurrenceId: "first", action: { type: "snooze", delayMinutes: 10 } }],
  ]);
  events.emit({ type: "reminder-fired", itemId: "a", occurrenceId: "second" });
  // The strip has to be seen first, or its absence at the end would prove nothing.
  await expect.poll(strip).not.toBeNull();
  events.emit({ type: "reminder-ended", occurrenceId: "second" });
  await expect.poll(strip).toBeNull();
});

test("Feishu is offered once", async () => {
  // Without any connection the prompt opens by itself.
  await open(snapshotOf(), {}, []);
  await shown("连接后统一查看飞书日历与任务");
  await userEvent.keyboard("{Escape}");
  await expect.element(button("飞书未连接")).toHaveFocus();
  // A refresh finds Feishu still unconnected, which would be a reason to ask again. The dismissal
  // has to hold.
  await button("刷新日程").click();
  await settled();
  expect(document.querySelector("[aria-modal]")).toBeNull();
});

test("connecting Feishu can be cancelled, which is no failure; a withheld permission can be asked for again", async () => {
  const connected = Promise.withResolvers<AgendaSourceConnection>();
  const agendaConnectSource = vi.fn().mockReturnValueOnce(connected.promise).mockResolvedValue({});
  // Cancelling makes the pending connection fail, so the panel has to tell this rejection from a
  // real failure and show no alert.
  const cancelFeishuAuthorization = async () => connected.reject(new Error("agenda.authorizationFailed"));
  // The fake hands out this very array, so what is pushed into it later is found by the next
  // refresh.
  const connections: AgendaSourceConnection[] = [];
  await open(snapshotOf(), { agendaConnectSource, cancelFeishuAuthorization }, connections);
  await button("连接飞书").click();
  await button("取消连接").click();
  await expect.element(button("连接飞书")).toBeEnabled();
  expect(document.querySelector("[role=alert]")).toBeNull();

  const messageKey = "agenda.permissionMissing";
  const error = { code: "AGENDA_SOURCE_DISCONNECTED", messageKey, retryable: false, diagnosticsId: "a" } as const;
  // Tasks are connected and the calendar lacks a permission. The button still says connected, and
  // only the calendar may be asked for again.
  connections.push(connection("feishu_calendar", { error }), connection("feishu_task"));
  await userEvent.keyboard("{Escape}");
  await button("刷新日程").click();
  await settled();
  await button("飞书已连接").click();
  await button("补充授权").click();
  expect(agendaConnectSource.mock.lastCall).toEqual([{ source: "feishu_calendar" }]);
});

test("where tasks may only be read, the notice comes with the first change that can't be sent", async () => {
  const messageKey = "agenda.writePermissionMissing";
  const error = { code: "AGENDA_SOURCE_DISCONNECTED", messageKey, retryable: false, diagnosticsId: "a" } as const;
  const health: AgendaSourceHealth = {
    source: "feishu_task",
    accountId: "me",
    connectionState: "connected",
    syncState: "synced",
    lastSuccessfulSyncAt: NOW,
    nextRetryAt: null,
    stale: false,
    error,
  };
  // The missing permission is known from the start, on the source and on its connection, but as
  // everything is synced there is nothing to tell the user yet.
  const snapshot = snapshotOf({}, { sourceHealth: [health] });
  const { events } = await open(snapshot, {}, [connection("feishu_task", { error })]);
  const notice = page.getByText(/^没有修改飞书任务的权限/);
  await expect.element(notice).not.toBeInTheDocument();
  // Only the syncState changes. The error is the same as before, so it's the waiting change that
  // brings the notice.
  snapshot.sourceHealth = [{ ...health, syncState: "pending_push" }];
  events.emit({ type: "snapshot-invalidated" });
  await expect.element(notice).toBeVisible();
});

test("on its later days an event is under way", async () => {
  // It began on March 10 and ends on March 12, so on March 11 neither its start nor its end falls
  // on the day shown.
  const fair = item("展会", { scheduledStart: "2026-03-10T09:00:00+08:00", scheduledEnd: "2026-03-12T17:00:00+08:00" });
  await open(snapshotOf({ scheduled: [fair] }));
  await shown("持续中");
});

test("a WeCom to-do is handed to the composer only while its account is connected", async () => {
  const todo = (title: string, accountId: string, dueAt: string) =>
    ({
      projectionId: title,
      source: "wecom_todo",
      accountId,
      todoId: title,
      title,
      dueAt,
      completed: false,
      cacheState: "fresh",
      updatedAt: NOW,
    }) as const;
  // The first is due at 16:30 UTC on March 10, which is 00:30 on March 11 in Shanghai and so
  // belongs to today. The third is a week later and isn't listed.
  const readonlyTasks = [
    todo('"报价"', "me", "2026-03-10T16:30:00Z"),
    todo("旧账号", "other", NOW),
    todo("下周", "me", "2026-03-18T01:00:00Z"),
  ];
  const { fillComposer } = await open(snapshotOf({}, { readonlyTasks }), {}, [connection("wecom_todo")]);
  expect(titles(".agenda-view")).toEqual(['"报价"', "旧账号"]);
  // Pressed first, for an account that isn't connected. The single call expected below shows that
  // it left the composer alone.
  await button("在会话中处理 旧账号").click();
  await button('在会话中处理 "报价"').click();
  // The quotation marks in the title have to be escaped inside the quoted text, and the due time
  // is given in Shanghai's time and not in UTC.
  expect(fillComposer.mock.calls).toEqual([
    [expect.stringContaining(`待办：${quoteOthers('"\\"报价\\""')}。截止时间：2026-03-11 00:30（Asia/Shanghai）。`)],
  ]);
});
