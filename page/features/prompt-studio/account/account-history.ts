// The tasks that the account shares between its keys, its computers and the media site.
import { html, nothing, render } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import { tabList } from "../../../controls/panels/tabs.ts";
import { studioPlace } from "../look/places.ts";
import type { PromptCorvantaAccountSync, SharedTaskSource } from "./account-sync.ts";
import { accountTaskRow, type CopyState, type SharedTask } from "./account-task-row.ts";
import { t } from "./texts.ts";
import "../media-tasks/task-centre.css";
import "./account-history.css";

/**
 * Tasks asked for per page; each further page needs a click on "load more".
 */
const PAGE_SIZE = 50;

export interface PromptCorvantaAccountHistory {
  /**
   * Without a source the website's tasks are shown. A list that is still open is closed first.
   */
  open(initialSource?: SharedTaskSource): void;
  /** Closes the list, whose tasks are another account's now. */
  reset(): void;
  /** Names the button in the current language. */
  translate(): void;
}

/**
 * Adds the button that opens the list. The task centre, which opens from a click in `host`, gets one too. `openOnline`
 * shows the media site and rejects if it can't.
 */
export function mountPromptCorvantaAccountHistory(
  host: HTMLElement,
  sync: Pick<PromptCorvantaAccountSync, "history">,
  openOnline?: () => Promise<void>,
): PromptCorvantaAccountHistory {
  // Closes the list opened last. It stays set after the user has closed that list, because closing
  // a closed dialog does nothing.
  let close: (() => void) | undefined;

  function open(initialSource: SharedTaskSource = "vidora"): void {
    close?.();
    close = openAccountHistory(sync, initialSource, openOnline);
  }

  function entry(): HTMLButtonElement {
    const button = Object.assign(document.createElement("button"), { type: "button", className: "icon-button small" });
    name(button);
    button.ariaHasPopup = "dialog";
    // Marks the button, so that the click listener below finds it and adds no second one to the
    // task centre.
    button.dataset.accountHistory = "";
    render(icon("history"), button);
    // The arrow function keeps the click event from being passed as `initialSource`.
    button.addEventListener("click", () => open());
    return button;
  }

  function name(button: HTMLButtonElement): void {
    button.ariaLabel = t("title");
    button.dataset.tooltip = t("title");
  }

  const button = entry();
  host.append(button);
  // A click reaches `host` after the handlers of the elements inside it, so a task centre that
  // such a handler has opened is already in the document. The search covers the whole document, as
  // the centre need not lie within `host`.
  host.addEventListener("click", () => {
    const actions = document.querySelector("[data-media-task-center] .media-task-actions");
    if (actions && !actions.querySelector("[data-account-history]")) actions.prepend(entry());
  });
  return { open, reset: () => close?.(), translate: () => name(button) };
}

/**
 * Builds one dialog, shows it and starts the first load. All state lives in this call, so each
 * opening starts with no tasks, no cursor and no copy marks. Returns the function that closes the
 * dialog.
 */
function openAccountHistory(
  sync: Pick<PromptCorvantaAccountSync, "history">,
  initialSource: SharedTaskSource,
  openOnline?: () => Promise<void>,
): () => void {
  const dialog = createModal("dialog media-task-center account-history", () => dialog.close());
  // Tells a load whether a newer one has begun or the dialog has closed since.
  const loads = createLatestOnlyGuard();
  // By task id, since pages can overlap: a task that appears on two of them is listed once.
  const tasks = new Map<string, SharedTask>();
  // Kept apart from the tasks, so a row's copy mark outlives a reload, which clears `tasks` only.
  const copies = new Map<string, CopyState>();
  let source = initialSource;
  let cursor: string | null = null;
  let isLoading = false;
  let status = "";

  // Reads the first page anew, or with `isNextPage` the one after `cursor`. A failure is turned
  // into a status text and never rejects, which is why callers can drop the promise with `void`.
  async function load(isNextPage: boolean): Promise<void> {
    const isLatest = loads.begin();
    if (!isNextPage) {
      // Rows of the previous source must not mix with the new ones, and a cursor is valid only for
      // the listing it came from.
      tasks.clear();
      cursor = null;
    }
    isLoading = true;
    status = t("reading");
    draw();
    try {
      const page = await sync.history({ limit: PAGE_SIZE, cursor }, source);
      // An outdated load leaves everything alone, `isLoading` too: the newer load has set it and
      // will clear it.
      if (!isLatest()) return;
      for (const task of page.source === "vidora" ? page.jobs : page.summaries) keepNewer(task);
      cursor = page.nextCursor;
      // Counts the distinct tasks held, not the rows received: two pages of two rows that share
      // one task give 3.
      status = t(tasks.size > 0 ? "loaded" : "none", { count: tasks.size, source: t(source) });
    } catch (error) {
      if (!isLatest()) return;
      // Rows and cursor stay as they are, so after a failed next page the same page can be asked
      // for again.
      status = t(reasonOf(error));
    }
    isLoading = false;
    draw();
  }

  // With equal times the copy that arrived last wins. An older copy, say time 4 against a kept 5,
  // is dropped.
  function keepNewer(task: SharedTask): void {
    const kept = tasks.get(task.taskId);
    if (!kept || kept.updatedAt <= task.updatedAt) tasks.set(task.taskId, task);
  }

  // The new load makes a pending one outdated, so its answer can't land under the newly chosen
  // tab.
  function chooseSource(chosen: SharedTaskSource): void {
    source = chosen;
    void load(false);
  }

  // Without `openOnline` the whole chain is skipped, `catch` included. A rejection ends here as a
  // status text.
  async function showOnline(): Promise<void> {
    await openOnline?.().catch(() => {
      status = t("online.failed");
      draw();
    });
  }

  // Only "refresh" is blocked during a load; closing has to work at any time.
  function iconButton(name: "refresh" | "close", run: () => void) {
    return html`<button
      type="button"
      class="icon-button small"
      aria-label=${t(name)}
      data-tooltip=${t(name)}
      ?disabled=${name === "refresh" && isLoading}
      @click=${run}
    >
      ${name === "refresh" ? icon("refresh") : icon("x")}
    </button>`;
  }

  // Renders the whole dialog from the state above. Whatever changes that state calls this
  // afterwards, since nothing is observed.
  function draw(): void {
    // While loading, the status line says so; an empty result is told by the placeholder instead,
    // and the line is left blank so that the text doesn't appear twice.
    const isEmpty = tasks.size === 0 && !isLoading;
    // Sorts a copy of the values, the largest `updatedAt` first: times 5, 7 and 6 are shown as 7,
    // 6, 5.
    const newestFirst = [...tasks.values()].sort((one, other) => other.updatedAt - one.updatedAt);
    dialog.ariaBusy = String(isLoading);
    render(
      html`<header>
          ${icon("history")}
          <h2>${t("title")}</h2>
          <div class="media-task-actions">
            ${
              source === "vidora" && openOnline
                ? html`<button type="button" class="button small" @click=${showOnline}>
                    ${icon("external-link")}${t("online")}
                  </button>`
                : nothing
            }
            ${iconButton("refresh", () => void load(false))} ${iconButton("close", () => dialog.close())}
          </div>
        </header>
        ${tabList<SharedTaskSource>({
          name: "account-history",
          label: t("sources"),
          value: source,
          options: [
            { value: "vidora", label: html`${icon("world")}${t("vidora")}` },
            { value: "desktop", label: html`${icon("device-desktop")}${t("desktop")}` },
          ],
          choose: chooseSource,
        })}
        <p class="account-history-scope">${t(`${source}.scope`)}</p>
        <div class="media-task-summary"><span role="status" class=${isLoading ? "reading" : ""}>${isEmpty ? nothing : status}</span></div>
        <div class="media-task-list">
          ${isEmpty ? studioPlace({ icon: "history", title: status }) : nothing}
          <ul>
            ${repeat(
              newestFirst,
              ({ taskId }) => taskId,
              (task) =>
                accountTaskRow(task, source, copies.get(task.taskId) ?? "copy", (state) => {
                  copies.set(task.taskId, state);
                  draw();
                }),
            )}
          </ul>
          <button
            type="button"
            class="button quiet media-task-more"
            ?hidden=${cursor === null}
            ?disabled=${isLoading}
            @click=${() => void load(true)}
          >
            ${t("more")}
          </button>
        </div>`,
      dialog,
    );
  }

  dialog.ariaLabel = t("title");
  // An answer that arrives after closing is then ignored instead of drawn.
  dialog.addEventListener("close", () => loads.invalidate());
  // Drawn before it is shown, as the focus below needs the close button to exist.
  draw();
  showModalOnce(dialog);
  dialog.querySelector<HTMLElement>(`[aria-label="${t("close")}"]`)?.focus();
  void load(false);
  return () => dialog.close();
}

/**
 * Maps the code in an error's message to a text key. Codes not named here, and thrown values that
 * aren't errors, count as "unavailable".
 */
function reasonOf(error: unknown): "disconnected" | "changed" | "unavailable" {
  const code = error instanceof Error ? error.message : "";
  if (["disconnected", "unauthorized", "forbidden"].includes(code)) return "disconnected";
  return code === "account_changed" || code === "identity_mismatch" ? "changed" : "unavailable";
}
