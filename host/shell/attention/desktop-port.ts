/*
 * Carries task attention out to the desktop: native notifications, the taskbar badge, and messages
 * to the main window's page. The factory returns one port whose methods share the options and a
 * lookup of the live window, which is repeated at each use because the window may be missing or
 * destroyed by then. A notification is described for the platform, shown, and its signals are
 * passed to the caller's listeners, with closing reported once whichever side begins it.
 */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { taskAttentionMembers as members } from "../../../bridge/channels/task-attention.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import { isApprovalRecord } from "../../../shared/attention/attention-rules.ts";
import type { TaskAttentionRecord } from "../../../shared/attention/records.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { NotificationOptions } from "../../../shared/system/notifications.ts";
import { type TextCatalogue, textReader } from "../../../shared/text/texts.ts";
import type { NotificationListeners, TaskAttentionPort } from "../../attention/notification-port.ts";
import type { Platform } from "../../core/platform.ts";
import type { MainWindow } from "../window/main-window.ts";
import { taskAttentionBadgeOverlay } from "./badge-overlay.ts";
import { taskAttentionNotificationCopy } from "./notification-copy.ts";
import { taskAttentionApprovalToastXml, taskAttentionCompletionToastXml } from "./toast-xml.ts";

const TASK_ATTENTION_ICON_FILE = "mark.png";
const texts: TextCatalogue<"waiting" | "approve" | "reject"> = {
  waiting: { "zh-CN": "有待处理的任务提醒", "en-US": "Tasks are waiting for you" },
  approve: { "zh-CN": "确认", "en-US": "Allow" },
  reject: { "zh-CN": "拒绝", "en-US": "Deny" },
};

export interface DesktopPortOptions {
  desktop: Pick<DesktopRuntime, "application" | "appearance" | "notifications">;
  platform: Platform;
  mainWindow: Pick<MainWindow, "window">;
  /**
   * A function rather than a value, so texts follow the language in force when they are made.
   */
  language(): Language;
  writeDebugLog(message: string): void;
}

export function createDesktopAttentionPort(options: DesktopPortOptions): TaskAttentionPort {
  const { desktop, platform, mainWindow, language, writeDebugLog } = options;
  const t = textReader(texts, language);
  const { application, appearance, notifications } = desktop;
  // Treats a destroyed window like a missing one, so callers have a single case to check.
  const liveWindow = () => (mainWindow.window?.isDestroyed ? undefined : mainWindow.window);
  // Shared by all calls on this port, so the capability line is logged once per port.
  let hasLoggedCapability = false;

  // Throws without a window, so the caller learns that the message went nowhere. Snapshots take
  // the milder way below and are dropped.
  const sendOn = (channel: string) => (payload: unknown) => {
    const window = liveWindow();
    if (!window) throw new Error("There is no main window.");
    window.send(channel, payload);
  };

  // Approvals stay until dismissed, other records don't. Off Windows the approval's buttons are
  // plain labels; on Windows the toast XML is added instead, in a form for approvals or one for
  // completions.
  function describeNotification(record: TaskAttentionRecord): NotificationOptions {
    const copy = taskAttentionNotificationCopy(record, language());
    const isApproval = isApprovalRecord(record);
    const plain = { title: copy.title, body: copy.body, staysUntilDismissed: isApproval };
    // The order of these labels is a contract with the listener in `showNative`, which reads
    // position 0 as approval and anything else as rejection.
    if (platform !== "win32") return isApproval ? { ...plain, actions: [t("approve"), t("reject")] } : plain;
    // A path becomes a file URL here, which also encodes characters such as spaces.
    const iconUrl = pathToFileURL(join(application.folders.resources, "brand", TASK_ATTENTION_ICON_FILE)).href;
    const toastXml = isApproval ? taskAttentionApprovalToastXml : taskAttentionCompletionToastXml;
    return { ...plain, toastXml: toastXml(copy, iconUrl, `corvanta-task-attention:${record.id}:open`) };
  }

  // Returns a function that closes the notification; calling it again, or after the system has
  // closed the notification, does nothing.
  function showNative(record: TaskAttentionRecord, { onClick, onClose, onAction }: NotificationListeners): () => void {
    const requestedAt = Date.now();
    const notification = notifications.show(describeNotification(record));
    let isClosed = false;
    // Reached from the `closed` signal and from the returned function, in either order. The flag
    // lets only the first one log and call `onClose`.
    function handleClose(): void {
      if (isClosed) return;
      isClosed = true;
      writeDebugLog(`Task attention native closed: ${record.id} elapsedMs=${Date.now() - requestedAt}`);
      onClose();
    }
    notification.shown.on(() => writeDebugLog(`Task attention native accepted: ${record.id}`));
    notification.failed.on((reason) => writeDebugLog(`Task attention Windows notification failed: ${reason}`));
    notification.clicked.on(onClick);
    notification.closed.on(handleClose);
    if (platform === "darwin") notification.actionPressed.on((index) => onAction(index === 0 ? "approve" : "reject"));
    return () => {
      if (isClosed) return;
      // Reporting comes before closing, so `onClose` doesn't depend on the system confirming, and
      // a `closed` signal caused by the next line finds the flag already set.
      handleClose();
      notification.close();
    };
  }

  // A null label removes the overlay. The label's drawing is left to the badge module, and the
  // waiting text goes along as the description.
  function setTaskAttentionBadge(label: string | null): void {
    if (platform !== "win32") return;
    // High contrast wins over dark, so a desktop with both gets the high-contrast colours.
    const palette = appearance.highContrast ? "high-contrast" : appearance.dark ? "dark" : "light";
    // The badge is only an addition, so a failure to draw or set it is logged and doesn't reach
    // the caller.
    try {
      if (label === null) liveWindow()?.setOverlayIcon(null, "");
      else liveWindow()?.setOverlayIcon(taskAttentionBadgeOverlay(label, palette), t("waiting"));
    } catch {
      writeDebugLog("Task attention badge could not be applied.");
    }
  }

  return {
    windowState() {
      const window = liveWindow();
      // Without a live window all three flags are false.
      return {
        focused: window?.isFocused ?? false,
        visible: window !== undefined,
        minimized: window?.isMinimized ?? false,
      };
    },
    nativeNotificationSupported() {
      const { supported, senderId } = notifications;
      const facts = `supported=${supported} platform=${platform} packaged=${application.packaged} appId=${senderId}`;
      if (!hasLoggedCapability) writeDebugLog(`Task attention native capability: ${facts}`);
      hasLoggedCapability = true;
      // Read anew at each call; only the logging happens once.
      return supported;
    },
    showNative,
    sendSnapshot: (snapshot) => liveWindow()?.send(members.onTaskAttentionSnapshot.channel, snapshot),
    sendDelivery: sendOn(members.onTaskAttentionDelivery.channel),
    sendNavigation: sendOn(members.onTaskAttentionNavigation.channel),
    sendApprovalAction: sendOn(members.onTaskAttentionApprovalAction.channel),
    setBadge: setTaskAttentionBadge,
    restoreAndFocus: () => liveWindow()?.focus(),
    reportDelivery: (event) => writeDebugLog(`Task attention delivery: ${JSON.stringify(event)}`),
  };
}
