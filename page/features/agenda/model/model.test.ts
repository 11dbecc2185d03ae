/*
 * Covers the editor's times, the failure texts and the controller's loading and refreshing. The
 * tables run pure functions against fixed clock texts, while the controller tests use
 * `controllerOver` with a fake host whose promises are held open or rejected to force a certain
 * order of events. The expected times are in the agenda's zone, eight hours ahead of UTC, so the
 * results don't depend on the machine's zone.
 */
import { expect, test, vi } from "vitest";
import type { AgendaMutationResult } from "../../../../shared/agenda/mutations.ts";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { connection, feishuTask, item, NOW, snapshotOf } from "../agenda.fixture.ts";
import { type AgendaApi, createAgendaWorkbenchController } from "./controller.ts";
import { editorFieldsOf, emptyAgendaEditorFields, patchFromFields } from "./editor-fields.ts";
import { formatAgendaErrorMessage } from "./failure-text.ts";
import { validateAgendaEditorTimes } from "./validate-times.ts";

// 15:45Z is 23:45 on the agenda's clock, so the next half hour falls on the following day. 16:30Z
// on the 10th is 00:30 on the 11th, and a time exactly on a half hour still moves on, to 01:00.
test.each([
  ["2026-03-11", "2026-03-11T09:30:00+08:00", "2026-03-11T10:00"],
  ["2026-03-11", "2026-03-11T15:45:00Z", "2026-03-12T00:00"],
  ["2026-03-11", "2026-03-10T16:30:00Z", "2026-03-11T01:00"],
  ["2026-03-12", NOW, "2026-03-12T09:00"],
  [null, NOW, null],
])("a new item for %s made at %s starts at %s", (date, now, start) => {
  expect(emptyAgendaEditorFields(date, now).scheduledStart).toBe(start);
});

// The rows for a deadline need `NOW` to lie after 14:30 and no later than 15:00 on 2026-03-11, on
// the agenda's clock.
test.each([
  ["an unchanged past start", "2026-03-11T09:00", null, {}],
  ["another past start", "2026-03-11T10:00", null, { scheduledStart: "开始时间不能早于当前时间" }],
  ["a past start of something still due", "2026-03-11T10:00", "2026-03-11T18:00", {}],
  ["a deadline of this minute", null, "2026-03-11T15:00", {}],
  ["a past deadline", null, "2026-03-11T14:30", { dueAt: "截止时间不能早于当前时间" }],
  ["a past deadline before the start", "2026-03-12T09:00", "2026-03-10T09:00", { dueAt: "截止时间不能早于开始时间" }],
  ["half a time", "T09:00", "2026-03-12T", { scheduledStart: "请选择有效的开始时间", dueAt: "请选择有效的截止时间" }],
  ["a day that doesn't exist", "2027-02-30T09:00", null, { scheduledStart: "请选择有效的开始时间" }],
])("validating %s", (_, scheduledStart, dueAt, errors) => {
  // The original start has 30 seconds that the field can't show: it reads 09:00 there, so the
  // first row counts as unchanged.
  const context = { now: NOW, originalScheduledStart: "2026-03-11T01:00:30Z" };
  expect(validateAgendaEditorTimes({ scheduledStart, dueAt }, context)).toEqual(errors);
});

test.each([
  ["2026-03-11T09:00", {}],
  ["2026-03-12T14:00", { scheduledStart: "2026-03-12T14:00:00+08:00", scheduledEnd: "2026-03-12T15:30:00+08:00" }],
  [null, { scheduledStart: null, scheduledEnd: null }],
])("the end follows a start of %s", (scheduledStart, patch) => {
  // The meeting lasts 90 minutes from 09:00 local time. A start of 14:00 therefore takes the end
  // to 15:30, a cleared start clears the end too, and the unchanged 09:00 sends neither.
  const meeting = item("a", { scheduledStart: "2026-03-11T01:00:00Z", scheduledEnd: "2026-03-11T02:30:00Z" });
  expect(patchFromFields({ ...editorFieldsOf(meeting), scheduledStart }, meeting)).toEqual({ title: "a", ...patch });
});

// The two disk rows with the remote-call prefix differ on purpose: the full English sentence is
// recognised as a disk failure before the prefix is looked at, the short Chinese one isn't.
test.each([
  ["network timeout", "飞书连接超时，请稍后重试。"],
  ["Error: agenda.sourcePolicyDenied", "当前飞书账号与已有授权不一致，请重新连接。"],
  ["x AGENDA_RUNTIME_INSTALL_FAILED", "飞书连接组件下载失败，请检查网络后重试。"],
  ["磁盘已满", "删除失败：磁盘已满"],
  ["Error invoking remote method 'x': 磁盘已满", "删除失败，请稍后重试。"],
  [
    "Error invoking remote method 'x': Error: The disk is full. Free some space and try again.",
    "删除失败：磁盘已满，请清理出空间后重试。",
  ],
  ["agenda.notFound AGENDA_NOT_FOUND", "删除失败，请稍后重试。"],
])("the failure %s reads %s", (message, text) => {
  expect(formatAgendaErrorMessage("删除失败", new Error(message))).toBe(text);
});

test("a deadline that is a day has no time in the editor, and stays a day when it is left alone", () => {
  // Midnight UTC is 08:00 on the same date in the agenda's zone, which is why the field shows the
  // 12th.
  const dueAt = "2026-03-12T00:00:00.000Z";
  const task = feishuTask("a", { dueAt });
  task.sourceRef!.allDayDueAt = dueAt;
  const fields = editorFieldsOf(task);
  expect(fields.dueAt).toBe("2026-03-12T");
  expect(patchFromFields({ ...fields, title: "b" }, task)).toEqual({ title: "b" });
  // An emptied field removes the deadline; only a text that still holds a day moves it.
  expect(patchFromFields({ ...fields, dueAt: null }, task)).toEqual({ title: "a", dueAt: null });
  // From the 12th to the 14th is two days, which are added to the old instant. It so keeps its
  // 08:00.
  const postponed = { title: "a", dueAt: "2026-03-14T08:00:00+08:00", isDueAllDay: true };
  expect(patchFromFields({ ...fields, dueAt: "2026-03-14T" }, task)).toEqual(postponed);
});

/**
 * The defaults are what a plain load needs, and a test's own functions replace them. The cast
 * hides the rest of the API: a test that reaches another method must supply it.
 */
function controllerOver(api: Partial<AgendaApi>) {
  const defaults = { agendaGetSnapshot: async () => snapshotOf(), agendaGetConnections: async () => [] };
  return createAgendaWorkbenchController({ ...defaults, ...api } as AgendaApi, () => NOW);
}

test("a write shows its own result, although an older load is in flight and Feishu fails", async () => {
  // The first read hangs until it is resolved by hand below; later reads return `newer`.
  const older = Promise.withResolvers<AgendaSnapshot>();
  const newer = snapshotOf({ unscheduled: [feishuTask("a")] });
  const agendaGetSnapshot = vi.fn().mockReturnValueOnce(older.promise).mockResolvedValue(newer);
  const agendaRefreshSource = vi.fn().mockRejectedValue(new Error("offline"));
  const agendaUpdateItem = async () => ({ item: feishuTask("a") }) as unknown as AgendaMutationResult;
  const controller = controllerOver({ agendaGetSnapshot, agendaRefreshSource, agendaUpdateItem });
  // A second load during the first shares its promise instead of starting another read.
  expect(controller.load()).toBe(controller.load());
  const written = controller.update(item("a"), {});
  await vi.waitFor(() => expect(agendaRefreshSource).toHaveBeenCalledWith({ source: "feishu_task", accountId: "me" }));
  // The older snapshot arrives only after the write has got as far as the refresh, so it would
  // overwrite the newer one if the controller took results in order of arrival.
  older.resolve(snapshotOf());
  await written;
  expect(controller.snapshot).toEqual(newer);
});

test("each reachable source is refreshed once, from the last list if a new one can't be had", async () => {
  const listed = [
    connection("feishu_task"),
    connection("feishu_task"),
    connection("wecom_todo", { state: "offline" }),
    connection("wecom_calendar", { state: "error" }),
  ];
  // Only the first request for the list succeeds, so later refreshes have to use the list that was
  // kept.
  const agendaGetConnections = vi.fn().mockResolvedValueOnce(listed).mockRejectedValue(new Error("busy"));
  const agendaRefreshSource = vi.fn().mockRejectedValue(new Error("offline"));
  const controller = controllerOver({ agendaGetConnections, agendaRefreshSource });
  await controller.load();
  await Promise.all([controller.refreshConnections(), controller.refreshWecom()]);
  await controller.refreshWecom();
  // The doubled Feishu connection is asked once, and so is WeCom to-do by the two simultaneous
  // refreshes. The last call asks it again, as the earlier attempt has ended. An offline source is
  // tried; one in the state "error" isn't.
  expect(agendaRefreshSource.mock.calls.map(([{ source }]) => source)).toEqual([
    "feishu_task",
    "wecom_todo",
    "wecom_todo",
  ]);
});

test("a source that hangs doesn't keep the others from being refreshed again", async () => {
  const agendaGetConnections = async () => [connection("feishu_task"), connection("wecom_todo")];
  const agendaRefreshSource = vi.fn(({ source }: { source: string }) =>
    source === "wecom_todo" ? new Promise<never>(() => {}) : Promise.reject(new Error("offline")),
  );
  const controller = controllerOver({ agendaGetConnections, agendaRefreshSource });
  // The first round asks both sources, which makes two calls. The second adds only Feishu, as the
  // other is still pending, which makes three.
  for (const count of [2, 3]) {
    // Not awaited, because one source never answers; the number of calls shows the progress
    // instead.
    void controller.refreshConnections();
    await vi.waitFor(() => expect(agendaRefreshSource).toHaveBeenCalledTimes(count));
  }
  expect(agendaRefreshSource).toHaveBeenLastCalledWith(expect.objectContaining({ source: "feishu_task" }));
});
