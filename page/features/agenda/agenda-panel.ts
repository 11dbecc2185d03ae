import { render } from "lit-html";
import type { AgendaEvent } from "../../../shared/agenda/events.ts";
import { clickCount } from "../../controls/floating/double-click.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { createUnsavedReport } from "../unsaved-report.ts";
import { actions, dismissTopOverlay, openItem, workbenchHandlers } from "./actions.ts";
import { Agenda, type AgendaWindow } from "./agenda.ts";
import { submitCloseout } from "./editing/closeout-form.ts";
import { quickAdd } from "./editing/item-actions.ts";
import { hasUnsavedChanges } from "./editing/open-editor.ts";
import { saveEditor } from "./editing/save-item.ts";
import type { AgendaAction } from "./frame/action-names.ts";
import { logAgendaRendererDebug, logPointerDown } from "./frame/diagnostics.ts";
import { renderAgendaWorkbench } from "./frame/workbench.ts";
import { formatAgendaErrorMessage } from "./model/failure-text.ts";
import { noOverlays, type Reminder, topOverlay } from "./model/panel-state.ts";
import { refreshAgendaPanel } from "./refresh.ts";
import { t } from "./texts.ts";
import "./frame/frame.css";
import "./views/views.css";
import "./sheets/sheets.css";

/** How often the line of the present moves on, and items that have become overdue are picked up. */
const CLOCK_MS = 60_000;
/** How often Feishu and WeCom are read again while the agenda is in sight. */
const SOURCES_MS = 5 * 60_000;

export interface AgendaPanel extends Panel {
  showReminder(reminder: Reminder): void;
  /** Opens the reminded item, unless a sheet is open: then the reminder waits in its strip. */
  openReminded(reminder: Reminder): void;
  /** Puts the focus onto the choice between agenda and field sales. */
  focusMode(): void;
}

export function createAgendaPanel(root: HTMLElement, page: PanelServices, agendaWindow: AgendaWindow): AgendaPanel {
  const agenda = new Agenda(root, page, agendaWindow, draw);
  const { state, controller } = agenda;
  const handlers = workbenchHandlers(agenda);
  const reportUnsaved = createUnsavedReport(page.api, "agenda");
  root.classList.add("agenda");
  listen(agenda);
  page.api.onAgendaEvent(followEvent);
  page.vetoLeaving(() => {
    if (hasUnsavedChanges(agenda)) agenda.change({ editorDiscardConfirm: "close" });
    return !hasUnsavedChanges(agenda);
  });

  function draw(): void {
    reportUnsaved(hasUnsavedChanges(agenda));
    if (!agenda.isShown) return;
    const { snapshot, connections, isRefreshing } = controller;
    const options = {
      ...state,
      connections,
      isRefreshing,
      isFeishuMissing: agenda.isFeishuMissing,
      now: new Date().toISOString(),
    };
    agenda.focus.across(() => render(renderAgendaWorkbench(snapshot, options, handlers), root), state.loading);
  }

  /** For a load that the user didn't ask for: it disables nothing, and leaves a draft alone. */
  async function quietly(load: Promise<unknown>): Promise<void> {
    try {
      await load;
    } catch (error) {
      state.error ??= formatAgendaErrorMessage(t("loadFailed"), error);
    }
    draw();
  }

  let sourcesReadAt = 0;
  /** Reads Feishu and WeCom too, if the last time was a while ago. */
  async function follow(): Promise<void> {
    if (state.loading) return;
    const isDue = Date.now() - sourcesReadAt >= SOURCES_MS;
    if (isDue) sourcesReadAt = Date.now();
    await quietly(isDue ? controller.refreshConnections() : controller.load());
  }

  function followEvent(event: AgendaEvent): void {
    if (!agenda.isShown) return;
    if (event.type === "reminder-fired") state.reminder = event;
    if (event.type === "closeout-progress") {
      if (state.closeout) state.closeout.progress = event;
      draw();
      return;
    }
    // The window's toast takes over a reminder that the system didn't show.
    const leavesStrip = event.type === "reminder-in-app" || event.type === "reminder-ended";
    if (leavesStrip && event.occurrenceId === state.reminder?.occurrenceId) state.reminder = null;
    void quietly(controller.onEvent(event));
  }

  return {
    render: draw,
    show() {
      logAgendaRendererDebug(agenda, "open_requested");
      agenda.focus.forget();
      agenda.change({ ...noOverlays, activeView: "today", selectedWeekDate: null, error: null, reminder: null });
      logAgendaRendererDebug(agenda, "panel_opened");
      void refreshAgendaPanel(agenda);
      sourcesReadAt = Date.now();
      page.poll(follow, CLOCK_MS);
      // An item's file may have been edited in another program.
      window.addEventListener("focus", follow, { signal: page.whileShown() });
    },
    hide: () => agenda.closeOverlays(),
    showReminder: (reminder) => agenda.change({ reminder }),
    openReminded(reminder) {
      if (topOverlay(state)) agenda.change({ reminder });
      else void openItem(agenda, reminder.itemId);
    },
    focusMode: () => root.querySelector<HTMLElement>(".panel-head .segments :checked")?.focus(),
  };
}

function listen(agenda: Agenda): void {
  const { root, state } = agenda;
  root.addEventListener("click", ({ target }) => {
    const control = (target as Element).closest<HTMLElement>("[data-agenda-action]");
    if (!control) return;
    if (!topOverlay(state)) agenda.focus.rememberOpener(control);
    actions[control.dataset.agendaAction as AgendaAction](agenda, control.dataset);
  });
  root.addEventListener("submit", (event) => {
    event.preventDefault();
    const form = event.target as HTMLFormElement;
    if (form.matches("[data-agenda-quick-add]")) void quickAdd(agenda, form.querySelector("input")!);
    if (form.matches("[data-agenda-editor]")) void saveEditor(agenda);
    if (form.matches("[data-agenda-closeout]")) void submitCloseout(agenda);
  });
  root.addEventListener("input", () => agenda.accountChecks.invalidate());
  root.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    if (dismissTopOverlay(agenda)) event.preventDefault();
  });
  root.addEventListener("pointerdown", (event) => logPointerDown(agenda, event));
  root.addEventListener("mousedown", (event) => {
    if (!(event.target as Element).matches("[data-agenda-modal-layer]")) return;
    // The focus stays in the modal. The second press of a double click must not close what the first one opened.
    event.preventDefault();
    if (clickCount(event) === 1) dismissTopOverlay(agenda);
  });
}
