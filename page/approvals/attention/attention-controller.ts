import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { needsAttention } from "../../../shared/attention/attention-rules.ts";
import type {
  MediaTarget,
  TaskAttentionNavigation,
  TaskAttentionRecord,
  TaskAttentionSnapshot,
  TaskAttentionTarget,
} from "../../../shared/attention/records.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { createAttentionPopover } from "./attention-popover.ts";
import { createAttentionToast, type ToastContent } from "./attention-toast.ts";
import { createMediaAcknowledgements } from "./studios/media-acknowledgement.ts";
import { renderStudioDots } from "./studios/studio-dots.ts";
import { t } from "./texts.ts";

/** Thrown by a route whose result no longer exists. */
export class TaskAttentionTargetMissingError extends Error {}

export interface TaskAttentionOptions {
  api: Pick<
    CorvantaApi,
    | "getTaskAttentionSnapshot"
    | "markTaskAttentionViewed"
    | "requestTaskAttentionNavigation"
    | `onTaskAttention${"Snapshot" | "Delivery" | "Navigation"}`
  >;
  elements: { bell: HTMLElement; toast: HTMLElement; liveRegion: HTMLElement };
  isExactTargetOpen(target: TaskAttentionTarget): boolean;
  /** Resolves to true when the target is shown. */
  navigate(navigation: TaskAttentionNavigation, record: TaskAttentionRecord | undefined): Promise<boolean>;
  /** Tells entries apart that read alike, such as by the title of their thread. */
  placeOf(target: TaskAttentionTarget): string;
  onSnapshot(snapshot: TaskAttentionSnapshot): void;
  /** The user has looked at a studio's result. */
  onMediaViewed?(target: MediaTarget): void;
}

export type TaskAttentionController = ReturnType<typeof createTaskAttentionController>;

/** Shows a copy of the host's attention records. It changes none itself: every change comes back as a snapshot. */
export function createTaskAttentionController(options: TaskAttentionOptions) {
  const { api, elements, isExactTargetOpen, placeOf } = options;
  const life = new AbortController();
  const { signal } = life;
  let records = new Map<string, TaskAttentionRecord>();
  let lastSnapshot: TaskAttentionSnapshot | null = null;
  /** Those that need attention; renders come at every frame and must not walk the rest. */
  let waiting: TaskAttentionRecord[] = [];
  let appliedVersion = 0;
  let navigationVersion = 0;
  const acknowledgeInTurn = createSerialQueue();

  // Without the host nothing can be opened, and the entry stays for another try.
  const requestNavigation = (id: string) => void api.requestTaskAttentionNavigation(id).catch(() => {});
  const popover = createAttentionPopover(elements.bell, { waiting: () => waiting, placeOf, open: requestNavigation });
  const toast = createAttentionToast(elements.toast, requestNavigation, signal);
  const media = createMediaAcknowledgements(() => [...records.values()], acknowledgeRecord);

  const stillWaits = (id: string) => waiting.some((record) => record.id === id);
  const isSettled = (id: string) => records.has(id) && !stillWaits(id);

  function render(): void {
    popover.render();
    if (lastSnapshot) renderStudioDots(lastSnapshot);
    // The user may have found the way alone.
    const shown = toast.navigation();
    if (shown && isExactTargetOpen(shown.target)) toast.hide();
  }

  function takeRecords(next: TaskAttentionRecord[]): void {
    appliedVersion++;
    records = new Map(next.map((record) => [record.id, record]));
    waiting = [...records.values()].filter(needsAttention);
    render();
    media.retry();
  }

  function applySnapshot(snapshot: TaskAttentionSnapshot): void {
    if (signal.aborted) return;
    lastSnapshot = snapshot;
    takeRecords(snapshot.records);
    const shown = toast.navigation();
    if (shown && !stillWaits(shown.id)) toast.hide();
    options.onSnapshot(snapshot);
  }

  /** Applies the answer, unless a push has brought newer records meanwhile. */
  async function askForSnapshot(ask: () => Promise<TaskAttentionSnapshot>): Promise<TaskAttentionSnapshot> {
    const version = appliedVersion;
    const snapshot = await ask();
    if (version === appliedVersion) applySnapshot(snapshot);
    return snapshot;
  }

  /** Resolves to true if the record is no longer unread. Requests go one after another. */
  function acknowledgeRecord(id: string): Promise<boolean> {
    return acknowledgeInTurn(async () => {
      if (signal.aborted) return false;
      const snapshot = await askForSnapshot(() => api.markTaskAttentionViewed(id));
      return !snapshot.records.some((record) => record.id === id && record.unread);
    }).catch(() => false);
  }

  function showToast(navigation: TaskAttentionNavigation, more?: Partial<ToastContent>): void {
    toast.show({ navigation, record: records.get(navigation.id), place: placeOf(navigation.target), ...more });
  }

  function markOpened({ id, target }: TaskAttentionNavigation): void {
    toast.hideFor(id);
    elements.liveRegion.textContent = t(target.kind === "thread-approval" ? "approvalOpened" : "resultOpened");
    if (target.kind !== "thread-approval") void media.acknowledge(target, id);
  }

  function onDelivery(record: TaskAttentionRecord): void {
    if (!needsAttention(record) || isSettled(record.id)) return;
    takeRecords([...records.values(), record]);
    const { id, target } = record;
    if (!isExactTargetOpen(target)) showToast({ id, target });
    else if (target.kind !== "thread-approval") markOpened({ id, target });
  }

  async function handleNavigation(navigation: TaskAttentionNavigation): Promise<void> {
    const { id, target } = navigation;
    const before = { navigation: ++navigationVersion, toast: toast.version(), applied: appliedVersion };
    const wasKnown = records.has(id);
    if (isSettled(id)) return;

    const outcome = await options.navigate(navigation, records.get(id)).then(
      (opened) => (opened ? "opened" : "closed"),
      (error) => (error instanceof TaskAttentionTargetMissingError ? "gone" : "closed"),
    );
    const isOvertaken = () => signal.aborted || before.navigation !== navigationVersion;
    if (isOvertaken()) return;
    if (outcome === "opened") return markOpened(navigation);
    if (before.toast !== toast.version()) return;
    if ((wasKnown || before.applied !== appliedVersion) && !stillWaits(id)) return;

    if (target.kind === "thread-approval") return showToast(navigation, { message: t("approvalUnavailable") });
    if (outcome === "closed") return showToast(navigation, { message: t("resultUnavailable") });

    toast.hideFor(id);
    const toastVersion = toast.version();
    const isCleared = await acknowledgeRecord(id);
    if (isOvertaken() || toastVersion !== toast.version()) return;
    showToast(navigation, { message: t(isCleared ? "goneAndCleared" : "goneNotCleared"), isFinal: isCleared });
  }

  function hideToastAtEscape({ key, isComposing }: KeyboardEvent): void {
    if (key === "Escape" && !isComposing && !popover.isOpen() && !elements.toast.hidden) toast.hide();
  }

  return {
    render,

    /** Call it once. Subscribes before it asks, since the question tells the host that the page hears. */
    async start(): Promise<void> {
      const removers = [
        api.onTaskAttentionSnapshot(applySnapshot),
        api.onTaskAttentionDelivery(onDelivery),
        api.onTaskAttentionNavigation(handleNavigation),
      ];
      for (const remove of removers) signal.addEventListener("abort", () => remove());
      document.addEventListener("keydown", hideToastAtEscape, { signal });
      render();
      // The first push fills the list instead.
      await askForSnapshot(() => api.getTaskAttentionSnapshot()).catch(() => {});
    },

    /** For a studio that shows a result; settles once that result's record is marked read. */
    markMediaResultViewed(target: MediaTarget): Promise<void> {
      options.onMediaViewed?.(target);
      return signal.aborted ? Promise.resolve() : media.acknowledge(target);
    },

    dispose(): void {
      life.abort();
      media.settleAll();
      toast.hide();
      popover.close();
    },
  };
}
