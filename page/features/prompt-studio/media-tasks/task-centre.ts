// The list of what was generated on this desktop. It reads again while it is open.
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { toggleMenu } from "../../../controls/floating/menu.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import { studioPlace } from "../look/places.ts";
import type { MediaTask, MediaTaskNotice } from "./media-task.ts";
import { type MediaTaskState, mediaTaskState } from "./task-labels.ts";
import { newTaskRowState, renderTaskRow, type TaskRowState } from "./task-row.ts";
import { stateTexts, t } from "./texts.ts";
import "./task-centre.css";

/**
 * What the list needs from outside. Its members are spread into the rows' actions, so they are
 * called without the port as `this`.
 */
export interface MediaTaskCenterPort {
  /** Those of the current account, newest first. */
  jobs(): Promise<MediaTask[]>;
  notifications(): Promise<{ notifications: MediaTaskNotice[] }>;
  markRead(noticeId: string): Promise<unknown>;
  /** Resolves to false if the result can't be shown now. */
  openTask(task: MediaTask): Promise<boolean>;
  /** The address of a small copy of a picture. */
  readThumbnail(path: string): Promise<string>;
  /** Closes the list: the studio's `whileShown()`, for one. */
  whileShown?(): AbortSignal;
}

/**
 * Counted from the end of one read to the start of the next, so a slow read is never overtaken by
 * another.
 */
export const TASK_CENTER_REFRESH_DELAY_MS = 5_000;
const SHOWN_AT_FIRST = 5;

/** "failed" stands for every way to fail. */
const TASK_FILTERS = ["all", "succeeded", "failed", "running", "queued", "uncertain"] as const;
type TaskFilter = (typeof TASK_FILTERS)[number];
/**
 * The "failed" filter takes whatever isn't named here: `refused`, `invalid`, `busy` and `failed`.
 * A new state counts as a failure until it is added.
 */
const notFailed: readonly MediaTaskState[] = ["succeeded", "running", "queued", "uncertain"];

/** The tasks that the user has cleared from the list, by the element that the bell lies in. */
const cleared = new WeakMap<HTMLElement, Set<string>>();
/**
 * The close functions of the lists that are open now, by host. Each list adds its own and takes it
 * out on closing.
 */
const openCentres = new WeakMap<HTMLElement, Set<() => void>>();

/** Closes every open list of a host: when the account changes, for one. */
export function closeMediaTaskCenters(host: HTMLElement): void {
  // Each `close` deletes itself from this very set during the loop, which a Set allows. A host
  // that never opened a list has no entry.
  for (const close of openCentres.get(host) ?? []) close();
}

/** Opens the list. `trigger` shows whether it is open. Another feature finds its place for actions in `.media-task-actions`. */
export function mountPromptCorvantaMediaTaskCenter(
  host: HTMLElement,
  port: MediaTaskCenterPort,
  trigger?: HTMLElement,
): HTMLDialogElement {
  // Both sets belong to the host and not to this dialog, so what was cleared stays hidden when the
  // list is closed and opened again.
  const hidden = entryOf(cleared, host);
  const closers = entryOf(openCentres, host);
  const dialog = createModal("dialog media-task-center", close);
  // What the user did with each row, by `keyOf`. The tasks themselves are replaced at every
  // refresh and can't hold it.
  const rows = new Map<string, TaskRowState>();
  let tasks: MediaTask[] = [];
  let notices: MediaTaskNotice[] = [];
  // Only the first read changes this. A later read that fails leaves it at "done" and keeps the
  // tasks already shown.
  let reading: "first" | "done" | "failed" = "first";
  // Set when the user clears before the first read is back: there are no tasks to hide yet, so
  // they are hidden on arrival.
  let clearsFirstRead = false;
  let isExpanded = false;
  let filter: TaskFilter = "all";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isClosed = false;
  const whileShown = port.whileShown?.();

  function close(): void {
    // `dialog.close()` fires the "close" event, whose listener is this same function. The guard
    // ends that second call, and makes closing from several sides harmless.
    if (isClosed) return;
    isClosed = true;
    clearTimeout(timer);
    closers.delete(close);
    // The signal can outlive the dialog and would otherwise keep hold of it.
    whileShown?.removeEventListener("abort", close);
    trigger?.setAttribute("aria-expanded", "false");
    dialog.close();
  }

  // Reads the tasks, draws them, then adds the notices and starts the refreshing. A failure of the
  // tasks ends it with the "unavailable" message, and no timer is started.
  async function readFirst(): Promise<void> {
    try {
      const first = await port.jobs();
      // The list may have been closed during any wait, so this is asked after each one before
      // state is changed.
      if (isClosed) return;
      if (clearsFirstRead) hide(first);
      tasks = first;
    } catch (error) {
      console.warn("The media tasks could not be read:", error);
      reading = "failed";
      return render();
    }
    // The list must not wait for the notices.
    reading = "done";
    render();
    // Missing notices cost only the unread dots, so a failure counts as none. They are read once
    // for each opening; the timer reads tasks alone.
    notices = (await port.notifications().catch(() => ({ notifications: [] }))).notifications;
    if (isClosed) return;
    if (clearsFirstRead) markAllRead();
    render();
    refreshLater();
  }

  function refreshLater(): void {
    // Each round sets the next timer only when its own read has ended. Closing clears a waiting
    // timer, and the check after the read stops a round already under way.
    timer = setTimeout(async () => {
      // A failed refresh keeps the tasks on screen and tries again next time.
      const latest = await port.jobs().catch(() => tasks);
      if (isClosed) return;
      tasks = latest;
      render();
      refreshLater();
    }, TASK_CENTER_REFRESH_DELAY_MS);
  }

  function hide(those: readonly MediaTask[]): void {
    // Hides by the task's id alone, although rows are told apart by session and id.
    for (const { id } of those) hidden.add(id);
  }

  // Deletes no task. It hides those known now, also the ones that the filter leaves out; a task
  // made later appears as usual.
  function clear(): void {
    hide(tasks);
    clearsFirstRead ||= reading === "first";
    isExpanded = false;
    render();
    markAllRead();
  }

  function markAllRead(): void {
    // A notice that stays unread is still in the window's own list.
    for (const { id } of notices) void port.markRead(id).catch(() => {});
    // Marked here too, so that the dots go at the next drawing without another read. A notice that
    // was already read keeps its time.
    notices = notices.map((notice) => ({ ...notice, readAt: notice.readAt ?? Date.now() }));
  }

  function chooseFilter(chosen: TaskFilter): void {
    filter = chosen;
    // Another filter starts again with the short list.
    isExpanded = false;
    render();
  }

  function openFilters({ currentTarget }: Event): void {
    const entries = TASK_FILTERS.map((each) => ({
      label: filterLabel(each),
      checked: each === filter,
      choose: () => chooseFilter(each),
    }));
    toggleMenu(currentTarget as Element, entries, t("filter"));
  }

  // `close` and `render` come after the port, so the list's own functions win over members of the
  // same name.
  const actions = { ...port, close, render };

  function row(task: MediaTask): TemplateResult {
    const key = keyOf(task);
    // The state is made at the first drawing and found again afterwards, so "Copied" or "busy"
    // survives a refresh.
    const state = rows.get(key) ?? newTaskRowState();
    rows.set(key, state);
    return renderTaskRow(task, noticeOf(task, notices), state, actions);
  }

  function list(visible: readonly MediaTask[]): unknown {
    // The summary line already says that the tasks are being read.
    if (reading === "first") return nothing;
    if (reading === "failed") return studioPlace({ icon: "cloud-off", title: t("unavailable") });
    const matching = visible.filter((task) => matches(task, filter));
    // Tells a filter without matches from a list that is empty altogether.
    if (matching.length === 0)
      return studioPlace({ icon: "bell", title: t(visible.length > 0 ? "noneOfFilter" : "none") });
    // With 8 matches this is 3, and the button offers 3 more. With 5 or fewer there is no button.
    // It doesn't depend on `isExpanded`, so the button stays for folding the list again.
    const more = matching.length - SHOWN_AT_FIRST;
    return html`<ul>
        ${repeat(isExpanded ? matching : matching.slice(0, SHOWN_AT_FIRST), keyOf, row)}
      </ul>
      ${more > 0 ? expandButton(more) : nothing}`;
  }

  function expandButton(more: number): TemplateResult {
    const toggle = () => {
      isExpanded = !isExpanded;
      render();
    };
    return html`<button type="button" class="button quiet media-task-more" aria-expanded=${isExpanded} @click=${toggle}>
      ${icon(isExpanded ? "chevron-up" : "chevron-down")}${isExpanded ? t("collapse") : t("expand", { count: more })}
    </button>`;
  }

  function render(): void {
    // A row's timer or an answer may still ask for a drawing after the list has closed.
    if (isClosed) return;
    const visible = tasks.filter(({ id }) => !hidden.has(id));
    // With 12 visible tasks the summary says 12 and 5, with 3 it says 3 and 3. Both numbers ignore
    // the filter.
    const recent = Math.min(SHOWN_AT_FIRST, visible.length);
    dialog.ariaBusy = String(reading === "first");
    draw(
      html`<header>
          ${icon("bell")}
          <h2>${t("centre")}</h2>
          <p>${t("subtitle")}</p>
          <div class="media-task-actions">
            <button
              type="button"
              class="icon-button small"
              data-tooltip=${t("filter")}
              aria-label=${filter === "all" ? t("filter") : `${t("filter")}: ${filterLabel(filter)}`}
              aria-haspopup="menu"
              aria-pressed=${filter !== "all"}
              @click=${openFilters}
            >
              ${icon("filter")}
            </button>
            <button type="button" class="button small" @click=${clear}>${t("clear")}</button>
            <button
              type="button"
              class="icon-button small"
              data-tooltip=${t("close")}
              aria-label=${t("close")}
              data-dismiss
              autofocus
            >
              ${icon("x")}
            </button>
          </div>
        </header>
        <div class="media-task-summary">
          <span role="status" class=${reading === "first" ? "reading" : ""}>
            ${reading === "first" ? t("reading") : t("count", { count: visible.length, recent })}
          </span>
          <span>${t("note")}</span>
        </div>
        <div class="media-task-list">${list(visible)}</div>`,
      dialog,
    );
  }

  dialog.dataset.mediaTaskCenter = "";
  dialog.ariaLabel = t("centre");
  dialog.addEventListener("close", close);
  closers.add(close);
  whileShown?.addEventListener("abort", close);
  trigger?.setAttribute("aria-expanded", "true");
  // Drawn before it is shown, so that the button with `autofocus` is there when the dialog opens.
  render();
  showModalOnce(dialog);
  void readFirst();
  return dialog;
}

const filterLabel = (filter: TaskFilter): string => (filter === "all" ? t("all") : stateTexts(filter));

/**
 * A failed task with the code `rate_limit` has the state `busy`, so it is found under "failed" and
 * not under a filter of its own.
 */
function matches(task: MediaTask, filter: TaskFilter): boolean {
  if (filter === "all") return true;
  const state = mediaTaskState(task);
  return filter === "failed" ? !notFailed.includes(state) : state === filter;
}

/** The notice of an image names its whole batch. */
function noticeOf({ id, kind, input }: MediaTask, notices: readonly MediaTaskNotice[]): MediaTaskNotice | undefined {
  // All pictures of one batch therefore share a notice and its unread dot, while a video has one
  // of its own.
  const jobId = kind === "video" ? id : input.batchId;
  // Without the first test, an image without a batch would match any notice without a job.
  return notices.find((notice) => notice.jobId !== undefined && notice.jobId === jobId);
}

/**
 * Names a row both for `repeat` and for its kept state, so the two stay together when the order
 * changes.
 */
const keyOf = ({ id, input }: MediaTask): string => `${String(input.sessionId)}:${id}`;

/**
 * Gives the host's set and makes it on first use. Callers change the set itself, so they all must
 * get the same one. The weak map lets it go together with the host.
 */
function entryOf<Value>(sets: WeakMap<HTMLElement, Set<Value>>, host: HTMLElement): Set<Value> {
  const set = sets.get(host) ?? new Set<Value>();
  sets.set(host, set);
  return set;
}
