/*
 * Turns changes of attention records into what the user sees: the snapshot and badge are published
 * anew, and a new or reopened record is also delivered as a toast, as a system notification or,
 * failing both, kept for later. The center owns the records, while the maps here remember by id
 * how each was shown. Window and page events drive the retries: focus and readiness flush what was
 * kept, and going to the background turns toasts into notifications. Clicks and navigation
 * requests share one queue.
 */
import { isApprovalRecord, needsAttention } from "../../shared/attention/attention-rules.ts";
import type {
  TaskAttentionRecord,
  TaskAttentionRequest,
  TaskAttentionSnapshot,
  TaskAttentionTarget,
} from "../../shared/attention/records.ts";
import { countLabel } from "../../shared/attention/wording.ts";
import type { TaskAttentionCenter } from "./attention-center.ts";
import { NavigationQueue } from "./navigation-queue.ts";
import { type NotificationListeners, succeeds, type TaskAttentionPort } from "./notification-port.ts";

/** Brings each new record to the user: as a toast while they look at the window, else as a notification. */
export class TaskAttentionRuntime {
  readonly #center: TaskAttentionCenter;
  readonly #port: TaskAttentionPort;
  readonly #navigations: NavigationQueue;
  /** Closes the notifications that are on screen, by record id. */
  readonly #nativeCleanup = new Map<string, () => void>();
  /** How each record that needs attention was last shown. */
  readonly #shown = new Map<string, "in-app" | "native">();
  /** Records that could be shown in neither way yet. */
  readonly #fallbackDeliveries = new Map<string, TaskAttentionRecord>();
  #disposed = false;

  constructor(center: TaskAttentionCenter, port: TaskAttentionPort) {
    this.#center = center;
    this.#port = port;
    this.#navigations = new NavigationQueue((navigation) => port.sendNavigation(navigation));
  }

  snapshot(): TaskAttentionSnapshot {
    return this.#center.snapshot();
  }

  /** Brings the page and the badge up to date. */
  initialize(): void {
    if (!this.#disposed) this.#publish(this.snapshot());
  }

  /**
   * An update of a known record refreshes only the snapshot and the badge. Delivery follows
   * creation alone, so repeated reports of the same record don't notify again.
   */
  record(request: TaskAttentionRequest): TaskAttentionSnapshot {
    if (this.#disposed) return this.snapshot();
    const { created, record, snapshot } = this.#center.upsert(request);
    this.#publish(snapshot);
    if (created) this.#deliver(record);
    return snapshot;
  }

  markViewed(id: string): TaskAttentionSnapshot {
    // The center's change runs as an argument, thus before the body of #settle, which then reads
    // the record in its new state.
    return this.#disposed ? this.snapshot() : this.#settle(id, this.#center.markViewed(id));
  }

  resolve(id: string): TaskAttentionSnapshot {
    return this.#disposed ? this.snapshot() : this.#settle(id, this.#center.resolve(id));
  }

  /** Tells the user anew of an approval that waits once more. */
  reopen(id: string): void {
    const record = this.#disposed ? null : this.#center.reopen(id);
    if (!record) return;
    this.#publish(this.snapshot());
    this.#deliver(record);
  }

  /** Returns false for an unknown id. */
  requestNavigation(id: string): boolean {
    const record = this.#center.get(id);
    return record !== undefined && this.requestNavigationForTarget(id, record.target);
  }

  requestNavigationForTarget(id: string, target: TaskAttentionTarget): boolean {
    // A notification's listeners pass the target it was shown with, while requestNavigation passes
    // the stored one. True is also returned for a request that the queue absorbs as a repeat.
    if (this.#disposed || !this.#center.get(id)) return false;
    this.#navigations.request({ id, target });
    return true;
  }

  setRendererReady(ready: boolean): void {
    // The queue must learn of readiness first, because the flush below asks it. A navigation that
    // fails to send here turns readiness off again, and the kept records then go on waiting.
    this.#navigations.setRendererReady(ready);
    this.#flushFallbackDeliveries();
  }

  onWindowFocused(): void {
    this.#flushFallbackDeliveries();
  }

  /** Toasts that the user ignored and approvals that still wait follow them out of the window, each once. */
  onWindowBackgrounded(): void {
    if (this.#disposed || this.#isInForeground()) return;
    for (const record of this.snapshot().records.filter(needsAttention)) {
      // Once shown natively, a record is marked so and is skipped next time. An approval without a
      // mark, such as one that went to the fallback map, gets another try.
      const shown = this.#shown.get(record.id);
      if (shown === "in-app" || (!shown && isApprovalRecord(record))) this.#deliver(record);
    }
  }

  dispose(): void {
    // Set before the closing starts, so a click or an action that arrives meanwhile does nothing.
    this.#disposed = true;
    for (const id of this.#nativeCleanup.keys()) this.#clearPending(id);
    this.#shown.clear();
    this.#fallbackDeliveries.clear();
    this.#navigations.clear();
  }

  #publish(snapshot: TaskAttentionSnapshot): void {
    this.#port.sendSnapshot(structuredClone(snapshot));
    this.#port.setBadge(snapshot.unreadCount === 0 ? null : countLabel(snapshot.unreadCount));
  }

  #settle(id: string, snapshot: TaskAttentionSnapshot): TaskAttentionSnapshot {
    const record = this.#center.get(id);
    // A record that still needs attention after the change keeps its notification and its waiting
    // navigation.
    if (!record || !needsAttention(record)) this.#clearPending(id);
    this.#publish(snapshot);
    return snapshot;
  }

  #clearPending(id: string): void {
    // The closer is fetched before the maps forget it and runs last, so an onClose that fires
    // within it finds nothing left to delete.
    const close = this.#nativeCleanup.get(id);
    for (const map of [this.#nativeCleanup, this.#shown, this.#fallbackDeliveries]) map.delete(id);
    this.#navigations.forget(id);
    if (close) succeeds(close);
  }

  #isInForeground(): boolean {
    const { focused, visible, minimized } = this.#port.windowState();
    return focused && visible && !minimized;
  }

  #deliver(record: TaskAttentionRecord): void {
    const { id } = record;
    // While a record's notification is on screen, reopening the record adds no second one.
    if (this.#nativeCleanup.has(id)) return;
    const port = this.#port;
    const report = (channel: "in-app" | "native" | "fallback") =>
      port.reportDelivery?.({ id, channel, ...port.windowState() });

    if (this.#isInForeground()) {
      // The mark stays even if the send fails, so the record can still go out as a notification
      // once the window is in the background.
      this.#shown.set(id, "in-app");
      report("in-app");
      if (!succeeds(() => port.sendDelivery(record))) this.#fallbackDeliveries.set(id, record);
    } else if (port.nativeNotificationSupported() && succeeds(() => this.#showNative(record))) {
      this.#shown.set(id, "native");
      report("native");
    } else {
      this.#fallbackDeliveries.set(id, record);
      report("fallback");
    }
  }

  #showNative(record: TaskAttentionRecord): void {
    const { id, target } = record;
    // onClose may fire before showNative has returned. Storing the closer after that would leave a
    // stale entry, and #deliver would hold back later notifications for this id.
    let isClosed = false;
    const leadToTarget = () => {
      succeeds(() => this.#port.restoreAndFocus());
      this.requestNavigationForTarget(id, target);
    };
    const listeners: NotificationListeners = {
      onClick: () => {
        if (!this.#disposed && !this.#navigations.isPending(id)) leadToTarget();
      },
      onClose: () => {
        isClosed = true;
        this.#nativeCleanup.delete(id);
      },
      onAction: (decision) => {
        if (this.#disposed || target.kind !== "thread-approval") return;
        leadToTarget();
        succeeds(() => this.#port.sendApprovalAction?.({ id, target: { ...target }, decision }));
      },
    };
    const close = this.#port.showNative(structuredClone(record), listeners);
    if (!isClosed) this.#nativeCleanup.set(id, close);
  }

  #flushFallbackDeliveries(): void {
    // Kept records need both a page that listens and a window in the foreground. One whose send
    // throws stays in the map for the next flush.
    if (!this.#navigations.rendererReady || !this.#isInForeground()) return;
    for (const [id, record] of this.#fallbackDeliveries) {
      if (succeeds(() => this.#port.sendDelivery(record))) this.#fallbackDeliveries.delete(id);
    }
  }
}
