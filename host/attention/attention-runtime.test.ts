import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { approvalRequest, imageRequest } from "../../shared/attention/records.fixture.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import { TaskAttentionCenter } from "./attention-center.ts";
import { TaskAttentionRuntime } from "./attention-runtime.ts";
import { NAVIGATION_PENDING_MS } from "./navigation-queue.ts";
import type { NotificationListeners } from "./notification-port.ts";

afterEach(() => vi.useRealTimers());

function startRuntime(focused = true) {
  const window = { focused, visible: true, minimized: false };
  const notifications = new Map<string, NotificationListeners>();
  const port = {
    windowState: () => window,
    nativeNotificationSupported: vi.fn(() => true),
    showNative: vi.fn(({ id }, listeners) => {
      notifications.set(id, listeners);
      return () => notifications.delete(id);
    }),
    sendSnapshot: vi.fn(),
    sendDelivery: vi.fn(),
    sendNavigation: vi.fn(),
    sendApprovalAction: vi.fn(),
    setBadge: vi.fn(),
    restoreAndFocus: vi.fn(),
  };
  const center = new TaskAttentionCenter({ filePath: join(createTestFolder(), "attention.json") });
  const runtime = new TaskAttentionRuntime(center, port);
  runtime.setRendererReady(true);
  return { runtime, port, window, notifications };
}

test("a toast that was ignored becomes a notification when the user leaves, once", () => {
  const { runtime, port, window, notifications } = startRuntime();
  const [ignored, read] = [imageRequest("ignored"), imageRequest("read")];
  for (const request of [ignored, ignored, read]) runtime.record(request);
  runtime.markViewed(read.id);
  expect([port.sendDelivery.mock.calls.length, notifications.size]).toEqual([2, 0]);

  window.focused = false;
  runtime.onWindowBackgrounded();
  notifications.get(ignored.id)?.onClose();
  runtime.onWindowBackgrounded();
  expect(port.showNative.mock.calls.map(([{ id }]) => id)).toEqual([ignored.id]);
  expect(port.setBadge).toHaveBeenLastCalledWith("1");
});

test("without notifications a record waits for the user's return", () => {
  const { runtime, port, window } = startRuntime(false);
  port.nativeNotificationSupported.mockReturnValue(false);
  runtime.record(imageRequest());
  expect(port.sendDelivery).not.toHaveBeenCalled();
  window.focused = true;
  runtime.onWindowFocused();
  runtime.onWindowFocused();
  expect(port.sendDelivery).toHaveBeenCalledOnce();
});

test("a notification leads to its approval once, and goes when that is answered", () => {
  vi.useFakeTimers();
  const { runtime, port, notifications } = startRuntime(false);
  const { id, target } = approvalRequest();
  runtime.record(approvalRequest());
  notifications.get(id)?.onClick();
  notifications.get(id)?.onClick();
  expect([port.restoreAndFocus.mock.calls.length, port.sendNavigation.mock.calls]).toEqual([1, [[{ id, target }]]]);

  vi.advanceTimersByTime(NAVIGATION_PENDING_MS);
  notifications.get(id)?.onAction("reject");
  expect(port.sendNavigation).toHaveBeenCalledTimes(2);
  expect(port.sendApprovalAction).toHaveBeenCalledWith({ id, target, decision: "reject" });
  runtime.resolve(id);
  expect(notifications.size).toBe(0);
  expect(port.setBadge).toHaveBeenLastCalledWith(null);
});

test("navigations keep their order through a push that fails", () => {
  const { runtime, port } = startRuntime();
  const requests = ["first", "read meanwhile", "last"].map(imageRequest);
  const [first, read, last] = requests.map(({ id }) => id);
  port.sendNavigation.mockImplementationOnce(() => {
    throw new Error("The page is gone.");
  });
  for (const request of requests) {
    runtime.record(request);
    runtime.requestNavigation(request.id);
  }
  runtime.markViewed(read!);
  runtime.setRendererReady(true);
  expect(port.sendNavigation.mock.calls.map(([{ id }]) => id)).toEqual([first, first, last]);
  expect(runtime.requestNavigation("unknown")).toBe(false);
});

test("an approval that waits again after its record was resolved is told anew", () => {
  const { runtime, port, notifications } = startRuntime(false);
  const { id } = approvalRequest();
  runtime.record(approvalRequest());
  runtime.reopen(id);
  runtime.resolve(id);
  expect([runtime.snapshot().unreadCount, notifications.size]).toEqual([0, 0]);
  runtime.reopen(id);
  expect([runtime.snapshot().approvalUnreadCount, notifications.size]).toEqual([1, 1]);
  expect(port.showNative).toHaveBeenCalledTimes(2);
});
