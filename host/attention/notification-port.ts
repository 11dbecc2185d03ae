import type {
  TaskAttentionApprovalAction,
  TaskAttentionNavigation,
  TaskAttentionRecord,
  TaskAttentionSnapshot,
} from "../../shared/attention/records.ts";

export interface WindowState {
  focused: boolean;
  visible: boolean;
  minimized: boolean;
}

export interface NotificationListeners {
  onClick(): void;
  /** Called once, however the notification goes. */
  onClose(): void;
  onAction(decision: TaskAttentionApprovalAction["decision"]): void;
}

/** The ways by which attention reaches the user: the page, the system's notifications and the taskbar. */
export interface TaskAttentionPort {
  /** All false without a window. */
  windowState(): WindowState;
  nativeNotificationSupported(): boolean;
  /** Returns the function that closes the notification. */
  showNative(record: TaskAttentionRecord, listeners: NotificationListeners): () => void;
  /** Never throws. */
  sendSnapshot(snapshot: TaskAttentionSnapshot): void;
  /** Throws when no page hears it, as do the next two. */
  sendDelivery(record: TaskAttentionRecord): void;
  sendNavigation(navigation: TaskAttentionNavigation): void;
  sendApprovalAction?(action: TaskAttentionApprovalAction): void;
  /** Null clears the badge. Never throws. */
  setBadge(label: string | null): void;
  restoreAndFocus(): void;
  reportDelivery?(event: { id: string; channel: "in-app" | "native" | "fallback" } & WindowState): void;
}

/** Returns false instead of throwing: a window or a notification may go at any moment, which is no fault. */
export function succeeds(useOfPort: () => void): boolean {
  try {
    useOfPort();
    return true;
  } catch {
    return false;
  }
}
