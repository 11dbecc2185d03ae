/*
 * Drives the task centre in a real browser, from a click on its bell to the closing of its dialog.
 * `openCentre` mounts the bell with a port of mocks that a test can override in part, and the
 * small helpers read rows and dialogs from the document. The timeouts are faked, so a test decides
 * itself when the next refresh is due.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { MediaTask } from "./media-task.ts";
import { mountPromptCorvantaMediaTaskBell } from "./task-bell.ts";
import { closeMediaTaskCenters, type MediaTaskCenterPort, TASK_CENTER_REFRESH_DELAY_MS } from "./task-centre.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

let host: HTMLElement;
beforeEach(() => {
  // Only these two are faked. Other clocks, such as `Date` and animation frames, go on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  host = document.body.appendChild(document.createElement("div"));
});
afterEach(() => {
  vi.useRealTimers();
  closeMediaTaskCenters(host);
  document.body.replaceChildren();
});

/**
 * The `batchId` is what the notice "n0" refers to with "batch-0". "n1" names the task "1" by its
 * id instead.
 */
const task = (id: string, changes: Partial<MediaTask> = {}): MediaTask => ({
  ...{ id, kind: "image", status: "succeeded", updatedAt: 0, error: null, result: null },
  input: { prompt: `Prompt ${id}`, sessionId: "a", batchId: `batch-${id}` },
  ...changes,
});
const tasks = (count: number) => Array.from({ length: count }, (_, index) => task(String(index)));

/**
 * Returns its own `markRead` mock after the port's members, so a test that passes another
 * `markRead` gets back the one that isn't in use.
 */
function openCentre(port: Partial<MediaTaskCenterPort>) {
  const markRead = vi.fn(async () => {});
  const all = {
    jobs: vi.fn(async () => tasks(12)),
    notifications: vi.fn(async () => ({
      notifications: [
        { id: "n0", title: "", readAt: null, jobId: "batch-0" },
        { id: "n1", title: "", readAt: null, jobId: "1" },
      ],
    })),
    markRead,
    openTask: vi.fn(async () => true),
    readThumbnail: async () => "",
    ...port,
  };
  const bell = mountPromptCorvantaMediaTaskBell(host, all);
  bell.click();
  return { ...all, markRead, bell };
}

const rows = () => document.querySelectorAll(".media-task").length;
const shown = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible();
const press = (name: string | RegExp) => page.getByRole("button", { name }).click();
const dialogs = () => document.querySelectorAll("dialog").length;

test("five rows at first, all on demand; a filter begins anew", async () => {
  const failed = task("f", { status: "failed", error: { code: "content_policy" } });
  // Eleven finished tasks and one failed make 12: five are shown and seven wait behind the button.
  const { bell } = openCentre({ jobs: async () => [...tasks(11), failed] });
  await shown("12 条生成记录 · 最近 5 条");
  expect([rows(), bell.ariaExpanded]).toEqual([5, "true"]);
  await press("展开其余 7 条任务");
  expect(rows()).toBe(12);

  await press("筛选任务");
  await page.getByRole("menuitemradio", { name: "失败" }).click();
  await expect.poll(rows).toBe(1);
  await press("筛选任务: 失败");
  // No task is queued, so this filter leads to the text for an empty result, not to the one for an
  // empty list.
  await page.getByRole("menuitemradio", { name: "排队中" }).click();
  await shown("该筛选下暂无任务");
  await userEvent.keyboard("{Escape}");
  await expect.poll(dialogs).toBe(0);
  expect(bell.ariaExpanded).toBe("false");
});

test("a list that was cleared before it came stays empty; new tasks appear", async () => {
  // The first answer is held back until the list has been cleared. The second call fails, and each
  // later one brings the new task together with the two old ones.
  const first = Promise.withResolvers<MediaTask[]>();
  const jobs = vi.fn().mockReturnValueOnce(first.promise).mockRejectedValueOnce(new Error("offline"));
  jobs.mockResolvedValue([task("new"), ...tasks(2)]);
  const { markRead } = openCentre({ jobs });
  await press("一键清空");
  first.resolve(tasks(2));
  await shown("暂无生成任务");
  // Clearing also marks both notices as read, although the list itself hadn't arrived.
  await expect.poll(() => markRead.mock.calls).toEqual([["n0"], ["n1"]]);
  // The first refresh fails and changes nothing.
  await vi.advanceTimersByTimeAsync(TASK_CENTER_REFRESH_DELAY_MS);
  // The second refresh succeeds, which also shows that a failed one doesn't end the refreshing.
  // Tasks "0" and "1" stay cleared, so one row is left.
  await vi.advanceTimersByTimeAsync(TASK_CENTER_REFRESH_DELAY_MS);
  await shown("Prompt new");
  expect(rows()).toBe(1);
});

test("an opened result closes the list and clears its notice, also that of a whole batch", async () => {
  // The first opening fails and must leave both the dialog and the notice as they are. The second
  // one closes the list and marks only "n0", whose batch belongs to the opened task.
  const openTask = vi.fn().mockRejectedValueOnce(new Error("gone")).mockResolvedValue(true);
  const { markRead } = openCentre({ openTask });
  await expect.element(page.getByRole("img", { name: "未读" })).toBeVisible();
  await press(/Prompt 0/);
  await shown("暂时无法打开，请重试");
  expect(markRead).not.toHaveBeenCalled();
  await press(/Prompt 0/);
  await expect.poll(dialogs).toBe(0);
  expect(markRead.mock.calls).toEqual([["n0"]]);
});

test("a result that was opened isn't called unavailable for a notice that can't be cleared", async () => {
  // The result opens but its notice can't be marked. The dialog must close all the same.
  openCentre({ markRead: async () => Promise.reject(new Error("offline")) });
  await expect.element(page.getByRole("img", { name: "未读" })).toBeVisible();
  await press(/Prompt 0/);
  await expect.poll(dialogs, { timeout: 3_000 }).toBe(0);
});

test("a list that can't be read says so and is not asked for again", async () => {
  const { jobs } = openCentre({ jobs: vi.fn().mockRejectedValue(new Error("offline")) });
  await shown("任务暂不可用，请稍后重试。");
  // Two delays pass without a second call: after a failed first read no refresh is planned, unlike
  // after a failed refresh.
  await vi.advanceTimersByTimeAsync(TASK_CENTER_REFRESH_DELAY_MS * 2);
  expect(jobs).toHaveBeenCalledOnce();
});
