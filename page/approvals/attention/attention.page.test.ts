import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { attentionRequest, imageRequest } from "../../../shared/attention/records.fixture.ts";
import type {
  MediaTarget,
  TaskAttentionNavigation,
  TaskAttentionRecord,
  TaskAttentionRequest,
  TaskAttentionSnapshot,
} from "../../../shared/attention/records.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { createSignal } from "../../../shared/signal.ts";
import { createTaskAttentionController, TaskAttentionTargetMissingError } from "./attention-controller.ts";
import { TOAST_TIMEOUT_MS } from "./attention-toast.ts";
import { createDramaAttentionRoute } from "./studios/drama-result-view.ts";

// Puts the real clock back even if a test that faked it has failed.
afterEach(() => vi.useRealTimers());

async function startAttention() {
  // The toast starts hidden, as its element's `hidden` attribute is what tells whether a toast is
  // shown.
  document.body.innerHTML = "<div></div><div hidden></div><div></div>";
  const [bell, toast, liveRegion] = document.body.children as unknown as [HTMLElement, HTMLElement, HTMLElement];
  let records: TaskAttentionRecord[] = [];
  // Reads `records` when called, so it must stay a function. The cast covers the snapshot's other
  // fields, which are left out.
  const snapshot = () => ({ records }) as TaskAttentionSnapshot;
  const [deliveries, navigations] = [createSignal<TaskAttentionRecord>(), createSignal<TaskAttentionNavigation>()];
  const markViewed = vi.fn(async (id: string) => {
    records = records.map((record) => (record.id === id ? { ...record, unread: false } : record));
    return snapshot();
  });
  // By default no target is on screen, so deliveries get a toast, and every navigation succeeds.
  // Tests override these two mocks.
  const routes = { isExactTargetOpen: vi.fn(() => false), navigate: vi.fn(async () => true) };
  const controller = createTaskAttentionController({
    api: {
      getTaskAttentionSnapshot: async () => snapshot(),
      markTaskAttentionViewed: markViewed,
      requestTaskAttentionNavigation: async () => true,
      onTaskAttentionSnapshot: () => () => {},
      onTaskAttentionDelivery: deliveries.on,
      onTaskAttentionNavigation: navigations.on,
    },
    elements: { bell, toast, liveRegion },
    ...routes,
    placeOf: () => "",
    onSnapshot() {},
  });
  onTestFinished(controller.dispose);
  await controller.start();
  function deliver(request: TaskAttentionRequest): void {
    // `updatedAtMs` grows by one with each delivery (0, 1, 2), so a later record counts as newer.
    // The record joins the array before it is emitted, so a snapshot taken during the delivery
    // already holds it.
    const record = { ...request, createdAtMs: 0, updatedAtMs: records.length, unread: true, resolvedAtMs: null };
    records = [...records, record];
    deliveries.emit(record);
  }
  // `navigate` sends a navigation to the controller, while `routes.navigate` is the mock that the
  // controller calls to open a target.
  return { controller, bell, toast, liveRegion, markViewed, deliver, navigate: navigations.emit, routes };
}

test("the toast's countdown rests under the pointer, and a title with an address is not shown", async () => {
  const { toast, deliver } = await startAttention();
  // Only now, after the controller has started on real timers. `Date.now` is faked too, which the
  // toast needs to work out its remaining time.
  vi.useFakeTimers();
  deliver({ ...imageRequest(), title: "see https://example.test" });
  expect(toast.querySelector("strong")?.textContent).toBe("图片创作已完成");
  // Leaves 100 ms. The 60 seconds under the pointer take nothing off, so after `pointerleave` the
  // toast still stands at 99 ms and goes at 100.
  vi.advanceTimersByTime(TOAST_TIMEOUT_MS - 100);
  toast.dispatchEvent(new PointerEvent("pointerenter"));
  vi.advanceTimersByTime(60_000);
  toast.dispatchEvent(new PointerEvent("pointerleave"));
  vi.advanceTimersByTime(99);
  expect(toast.hidden).toBe(false);
  vi.advanceTimersByTime(1);
  expect(toast.hidden).toBe(true);
});

test("a result that is on screen gets no toast and is marked read", async () => {
  const { toast, liveRegion, deliver, routes, markViewed } = await startAttention();
  routes.isExactTargetOpen.mockReturnValue(true);
  deliver(imageRequest());
  expect([toast.hidden, liveRegion.textContent]).toEqual([true, "已打开任务结果"]);
  await eventually(() => expect(markViewed).toHaveBeenCalledWith(imageRequest().id));
});

test("a result that was seen before its record came is marked read once it does", async () => {
  const { controller, deliver, markViewed, toast } = await startAttention();
  // The order of the session ids differs between the request and the record on purpose: the key
  // sorts them, so `a, b` and `b, a` name the same result.
  const batch = (...sessionIds: string[]): MediaTarget => ({
    kind: "prompt-image-result",
    sessionId: null,
    sessionIds,
    batchId: "b",
  });
  const viewed = controller.markMediaResultViewed(batch("a", "b"));
  // A second report of the same result gets the same promise, and below there is still just one
  // call of `markViewed`.
  expect(controller.markMediaResultViewed(batch("a", "b"))).toBe(viewed);
  deliver(attentionRequest("prompt-image-terminal", "succeeded", batch("b", "a")));
  await viewed;
  expect([markViewed.mock.calls.length, toast.hidden]).toEqual([1, true]);
});

test.each([
  ["提醒已清除", true],
  ["提醒暂未清除", false],
])("a result that is gone says %s", async (words, isCleared) => {
  const { toast, deliver, navigate, routes, markViewed } = await startAttention();
  routes.navigate.mockRejectedValue(new TaskAttentionTargetMissingError());
  // The target is gone in both cases; here marking the record as read fails as well, so the
  // reminder stays.
  if (!isCleared) markViewed.mockRejectedValue(new Error("No host"));
  deliver(imageRequest());
  navigate(imageRequest());
  await eventually(() => expect(toast.textContent).toContain(words));
  // The toast stays up either way. Its first button, the one that opens the target, is hidden only
  // once the reminder is cleared.
  expect([toast.hidden, toast.querySelector("button")?.hidden]).toEqual([false, isCleared]);
});

test("the list shows five of many, and the rest when asked", async () => {
  const { bell, deliver } = await startAttention();
  // Ten is the smallest count that the bell's label shortens to `9+`, and it leaves 10 - 5 = 5
  // entries for the expand button.
  for (let index = 0; index < 10; index++) deliver(imageRequest(`batch-${index}`));
  const expand = bell.querySelector<HTMLElement>("#task-attention-popover-expand")!;
  const look = () => [bell.querySelectorAll(".attention-entry").length, expand.textContent.trim()];
  expect(bell.querySelector("button")?.ariaLabel).toBe("任务提醒，9+ 个待处理事项");
  expect(look()).toEqual([5, "展开查看剩余5条"]);
  expand.click();
  expect(look()).toEqual([10, "收起"]);
});

test("Escape closes a shot's view, and no other handler sees it", async () => {
  const route = createDramaAttentionRoute(async () => ({ title: "镜头 1", videoUrl: null }));
  const target = { kind: "prompt-drama-result", projectId: "p", episodeId: "e", shotId: "s", attemptId: "a" } as const;
  // The array is filled from left to right, so `isExactOpen` is asked after `open` has resolved.
  expect([await route.open(target), route.isExactOpen(target)]).toEqual([true, true]);
  const other = vi.fn();
  document.addEventListener("keydown", other, { once: true });
  // Sent from the focused element and bubbling, so it would reach `other` on the document if the
  // dialog didn't stop it on the way.
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect([route.isExactOpen(target), other.mock.calls]).toEqual([false, []]);
});
