/*
 * Checks the desktop attention port against a fake desktop. The fake's `show` records the options
 * it receives and hands back real signals, so a test can read what the port would display and then
 * play the user's or the system's part by emitting. The cases cover shortened texts, macOS
 * buttons, Windows toast XML, the English wording and the pixels of the badge.
 */
import sharp from "sharp";
import { expect, test, vi } from "vitest";
import type { DesktopWindow } from "../../../desktop/desktop-runtime.ts";
import { approvalRequest, imageRequest } from "../../../shared/attention/records.fixture.ts";
import type { TaskAttentionRequest } from "../../../shared/attention/records.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { createSignal } from "../../../shared/signal.ts";
import type { NotificationOptions } from "../../../shared/system/notifications.ts";
import type { Platform } from "../../core/platform.ts";
import { createDesktopAttentionPort, type DesktopPortOptions } from "./desktop-port.ts";

/**
 * The fakes hold just the members that these cases touch, hence the casts. The resources folder
 * contains an ampersand so that the icon's URL shows whether the toast XML is escaped.
 */
function startPort(platform: Platform, language: Language = "zh-CN") {
  const [closed, actionPressed] = [createSignal(), createSignal<number>()];
  const signals = { shown: createSignal(), failed: createSignal(), clicked: createSignal(), closed, actionPressed };
  // Closing emits `closed`, so a close asked for by the port also comes back to it as an event.
  const show = vi.fn((_: NotificationOptions) => ({ ...signals, close: closed.emit }));
  const setOverlayIcon = vi.fn();
  const desktop = { application: { folders: { resources: "/R&D" } }, appearance: {}, notifications: { show } };
  const port = createDesktopAttentionPort({
    desktop: desktop as unknown as DesktopPortOptions["desktop"],
    platform,
    mainWindow: { window: { setOverlayIcon } as Partial<DesktopWindow> as DesktopWindow },
    language: () => language,
    writeDebugLog() {},
  });
  const listeners = { onClick: vi.fn(), onClose: vi.fn(), onAction: vi.fn() };
  function notify(request: TaskAttentionRequest) {
    const close = port.showNative(
      { ...request, createdAtMs: 0, updatedAtMs: 0, unread: true, resolvedAtMs: null },
      listeners,
    );
    // The options last given to `show`, together with the function that closes the notification.
    return { ...show.mock.lastCall![0], close };
  }
  return { port, notify, listeners, actionPressed, setOverlayIcon };
}

// A line break with its spaces shrinks to one space, while an operation of 81 characters or one
// with a link gives way to a general phrase.
test.each([
  ["运行\n 命令", "运行 命令"],
  ["x".repeat(81), "此操作"],
  ["打开 https://example.test", "此操作"],
])("the operation %j is notified as %s", (operation, shown) => {
  const ending = "需要你的确认后才能继续。";
  expect(startPort("darwin").notify({ ...approvalRequest(), message: operation + ending }).body).toBe(shown + ending);
});

test("on macOS an approval has two buttons, and its closing is told once", () => {
  const { notify, listeners, actionPressed } = startPort("darwin");
  const { actions, close } = notify(approvalRequest());
  // Button 1 is the second one, which must arrive as "reject".
  actionPressed.emit(1);
  // The port reports the closing itself and then hears the fake's `closed` event; the expected
  // [[]] stands for a single call without arguments.
  close();
  expect([actions, listeners.onAction.mock.calls, listeners.onClose.mock.calls]).toEqual([
    ["确认", "拒绝"],
    [["reject"]],
    [[]],
  ]);
});

test("on Windows only a finished task has a button, and every value is escaped", () => {
  const { notify } = startPort("win32");
  expect(notify(approvalRequest()).toastXml).not.toContain("<action");
  expect(notify(imageRequest()).toastXml).toMatch(/R&amp;D.*<text>图片已成功生成1张<\/text>.*content="查看结果"/);
});

test("an English window's notifications hold no Chinese", () => {
  const { notify } = startPort("win32", "en-US");
  expect(notify(approvalRequest()).toastXml).toContain("<text>An action is waiting for your approval</text>");
  expect(notify(imageRequest()).toastXml).toMatch(/<text>Images generated: 1<.*content="View result"/);
  expect(startPort("darwin", "en-US").notify(approvalRequest()).actions).toEqual(["Allow", "Deny"]);
  // Searching the whole toast for Han characters also catches texts that the lines above don't
  // name.
  for (const request of [approvalRequest(), imageRequest()])
    expect(notify(request).toastXml).not.toMatch(/\p{Script=Han}/u);
});

test("the badge is a picture that another decoder reads", async () => {
  const { port, setOverlayIcon } = startPort("win32");
  port.setBadge("7");
  const pixels = await sharp(Buffer.from(setOverlayIcon.mock.lastCall![0].split(",")[1], "base64"))
    .raw()
    .toBuffer();
  // Reads red, green, blue and alpha as one number, so c42b1cff is 196, 43, 28, 255. A transparent
  // pixel reads "0", since leading zeros aren't printed.
  const at = (x: number, y: number) => pixels.readUInt32BE((y * 32 + x) * 4).toString(16);
  // In turn: the corner outside the disc, the disc beside the digit, both ends of the 7's top bar,
  // and the disc just below the bar's left end.
  expect([at(0, 0), at(6, 16), at(11, 9), at(20, 10), at(11, 11)]).toEqual([
    "0",
    "c42b1cff",
    "ffffffff",
    "ffffffff",
    "c42b1cff",
  ]);
  port.setBadge(null);
  expect(setOverlayIcon).toHaveBeenLastCalledWith(null, "");
});
