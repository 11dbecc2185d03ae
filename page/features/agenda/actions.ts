// What each control of the workbench does.
import type { ReminderAction } from "../../../shared/agenda/events.ts";
import type { AgendaCard } from "../../../shared/agenda/snapshot.ts";
import type { Agenda } from "./agenda.ts";
import { changeChoice, openCloseout, retryCloseout } from "./editing/closeout-form.ts";
import { confirmCompletion, openConflict, resolveConflict } from "./editing/item-actions.ts";
import {
  archiveAgendaEditorCard,
  changeDraft,
  hasUnsavedChanges,
  openAgendaEditor,
  openNewAgendaEditor,
  performAgendaEditorAction,
  requestEditorAction,
} from "./editing/open-editor.ts";
import { refreshEditorFromFeishu, saveEditor } from "./editing/save-item.ts";
import type { AgendaAction } from "./frame/action-names.ts";
import { createWecomAgendaDraft } from "./frame/wecom-draft.ts";
import type { WorkbenchHandlers } from "./frame/workbench.ts";
import type { BacklogGroup } from "./model/backlog-filter.ts";
import { findCard } from "./model/entries.ts";
import { topOverlay } from "./model/panel-state.ts";
import { cancelConnecting, connectFeishu, dismissConnectionPrompt, refreshAgendaPanel } from "./refresh.ts";
import { reminderText, SNOOZE_MINUTES } from "./reminder-texts.ts";
import { t } from "./texts.ts";

/**
 * The data is the dataset of the pressed control, so values arrive as strings that may be missing.
 * The click listener drops what a handler returns.
 */
type Handler = (agenda: Agenda, data: DOMStringMap) => unknown;

/** The items that a row's button is writing. A double click would send the same revision twice, and fail. */
const beingWritten = new Set<string>();

/**
 * Finds the card by its id at the moment of the press, so the act gets the card of the current
 * snapshot and not the one that was drawn.
 */
const withCard =
  (act: (agenda: Agenda, card: AgendaCard) => unknown): Handler =>
  (agenda, { agendaId }) => {
    const card = findCard(agenda.controller.snapshot, agendaId);
    // An unknown id or a card that is being written ends the press here, and the act doesn't run.
    return card && !beingWritten.has(card.id) && act(agenda, card);
  };

const writeCard = (write: (agenda: Agenda, card: AgendaCard) => Promise<unknown>) =>
  withCard((agenda, card) => {
    // The id has to be in the set before the mutation starts, because the second press of a double
    // click can come before anything is awaited.
    beingWritten.add(card.id);
    // The id is released whether the write succeeds or fails, and the outcome still reaches
    // runMutation, since finally passes it on.
    return agenda.runMutation(() => write(agenda, card).finally(() => beingWritten.delete(card.id)));
  });

const closeOverlays: Handler = (agenda) => agenda.closeOverlays();

/**
 * Takes back whichever question was asked over the editor, together with the error. The editor's
 * own state isn't part of the change, so a draft stays.
 */
const closeConfirmation = (agenda: Agenda) =>
  agenda.change({ editorDiscardConfirm: null, editorRefreshConfirm: false, editorDeleteConfirm: null, error: null });

/**
 * An item that the snapshot doesn't hold, such as one named by a reminder, is opened through a
 * stub that carries its id.
 */
export function openItem(agenda: Agenda, id: string): Promise<void> {
  return openAgendaEditor(agenda, findCard(agenda.controller.snapshot, id) ?? { id, title: "" });
}

function actOnReminder(agenda: Agenda, action: ReminderAction): unknown {
  const { reminder } = agenda.state;
  if (!reminder) return;
  // Cleared before the request, so a second press finds no reminder and sends nothing. The
  // reminder isn't put back here if the request fails.
  agenda.state.reminder = null;
  const request = { occurrenceId: reminder.occurrenceId, action };
  return agenda.runMutation(() => agenda.page.api.agendaActOnReminder(request), reminderText("failed"));
}

/**
 * The Record type requires a handler for each action name. The click listener picks one by the
 * control's data-agenda-action.
 */
export const actions: Record<AgendaAction, Handler> = {
  // Wrapped and not passed by name: a handler's second argument is the dataset, while
  // refreshAgendaPanel takes a load function there, as "wecom-refresh" shows.
  refresh: (agenda) => refreshAgendaPanel(agenda),
  close: (agenda) => agenda.page.back(),
  "week-day": (agenda, { agendaDate }) => agenda.change({ selectedWeekDate: agendaDate ?? null }),
  "week-add-schedule": (agenda, { agendaDate }) => openNewAgendaEditor(agenda, agendaDate),
  "backlog-group-toggle"(agenda, { agendaId }) {
    const expanded = new Set(agenda.state.expandedGroups);
    // Set.delete returns false if the group wasn't in the set, and only then is it added. Two
    // presses therefore lead back to the same list.
    if (!expanded.delete(agendaId as BacklogGroup)) expanded.add(agendaId as BacklogGroup);
    agenda.change({ expandedGroups: [...expanded] });
  },

  edit: withCard((agenda, card) => openAgendaEditor(agenda, card)),
  archive: writeCard((agenda, card) => agenda.controller.archive(card, "keep_remote")),
  reopen: writeCard((agenda, card) => agenda.controller.reopen(card)),
  complete: withCard((agenda, card) => agenda.showOverlay({ completionConfirm: card })),
  "complete-confirm": confirmCompletion,
  "complete-cancel": closeOverlays,

  "editor-loading-close": closeOverlays,
  "editor-close": (agenda) => requestEditorAction(agenda, "close"),
  "editor-new": (agenda) => requestEditorAction(agenda, "new"),
  "editor-next": (agenda) => requestEditorAction(agenda, "next"),
  "editor-delete": (agenda) => requestEditorAction(agenda, "delete"),
  "editor-discard-confirm": (agenda) => performAgendaEditorAction(agenda, agenda.state.editorDiscardConfirm ?? "close"),
  "editor-discard-cancel": closeConfirmation,
  "editor-refresh": (agenda) =>
    hasUnsavedChanges(agenda) ? agenda.change({ editorRefreshConfirm: true }) : refreshEditorFromFeishu(agenda),
  "editor-refresh-cancel": closeConfirmation,
  "editor-refresh-discard": refreshEditorFromFeishu,
  "editor-refresh-sync"(agenda) {
    // Comes first, so the question and an old error are gone when the save starts and can set an
    // error of its own.
    closeConfirmation(agenda);
    return saveEditor(agenda);
  },
  "editor-delete-cancel": closeConfirmation,
  "editor-delete-local": (agenda) => archiveAgendaEditorCard(agenda, "keep_remote"),
  "editor-delete-remote": (agenda) => archiveAgendaEditorCard(agenda, "delete_remote"),

  closeout: openCloseout,
  "closeout-retry": retryCloseout,
  "closeout-close": closeOverlays,
  conflict: (agenda, { agendaActiveConflictId = "" }) => openConflict(agenda, agendaActiveConflictId),
  "conflict-resolve": (agenda, { agendaResolution }) =>
    resolveConflict(agenda, agendaResolution === "keep_local" ? "keep_local" : "accept_remote"),
  "conflict-close": closeOverlays,

  "source-status": (agenda) => agenda.showOverlay({ connectionPrompt: true }),
  "source-connect": connectFeishu,
  "source-cancel": cancelConnecting,
  "source-refresh": (agenda) => refreshAgendaPanel(agenda),
  "source-local-only": (agenda) => dismissConnectionPrompt(agenda, "local-only"),
  "source-sheet-close": (agenda) => dismissConnectionPrompt(agenda, "close"),
  "wecom-manage": (agenda) => agenda.window.manageWecom(),
  "wecom-refresh": (agenda) => refreshAgendaPanel(agenda, agenda.controller.refreshWecom),
  "wecom-draft"(agenda, { wecomKind, wecomProjectionId = "" }) {
    // Both are read at the press, so a to-do that has gone since the last drawing gives no draft,
    // and the user gets the error below.
    const { snapshot, connections } = agenda.controller;
    const draft = createWecomAgendaDraft(
      snapshot,
      connections,
      wecomKind === "todo" ? "todo" : "calendar",
      wecomProjectionId,
    );
    if (draft) agenda.page.fillComposer(draft);
    else agenda.change({ error: t("wecomGone") });
  },

  "reminder-view": (agenda) => agenda.state.reminder && openItem(agenda, agenda.state.reminder.itemId),
  "reminder-snooze": (agenda) => actOnReminder(agenda, { type: "snooze", delayMinutes: SNOOZE_MINUTES }),
  "reminder-dismiss": (agenda) => actOnReminder(agenda, { type: "dismiss" }),
};

/** What Escape and a press beside a modal do: one layer closes. Returns false if none is open. */
export function dismissTopOverlay(agenda: Agenda): boolean {
  const overlay = topOverlay(agenda.state);
  if (!overlay) return false;
  agenda.accountChecks.invalidate();
  // The three questions of the editor match by prefix and suffix. "editor" lacks the suffix and
  // "completionConfirm" lacks the prefix, so each goes to a later branch. Closing the editor is
  // only requested, because unsaved changes raise a question first.
  if (overlay.startsWith("editor") && overlay.endsWith("Confirm")) closeConfirmation(agenda);
  else if (overlay === "editor") requestEditorAction(agenda, "close");
  else if (overlay === "connectionPrompt") dismissConnectionPrompt(agenda, "escape");
  else agenda.closeOverlays();
  // Also true if the editor stayed open to ask about its changes: the key press was used, and the
  // panel's listener then prevents its default.
  return true;
}

export const workbenchHandlers = (agenda: Agenda): WorkbenchHandlers => ({
  chooseView(activeView) {
    // A day that was already picked survives a change of view. Otherwise today is taken from the
    // snapshot, or null while none is loaded.
    const selectedWeekDate = agenda.state.selectedWeekDate ?? agenda.controller.snapshot?.today.date ?? null;
    agenda.change({ activeView, selectedWeekDate });
  },
  setBacklogFilter(changes) {
    // The filter is merged and drawn before the history is searched, so the rows at hand don't
    // wait for the host.
    agenda.change({ backlogFilter: { ...agenda.state.backlogFilter, ...changes } });
    const { search } = changes;
    // Compared with undefined, so that clearing the field is a search too, while a change of
    // another filter sends no request.
    if (search !== undefined) void agenda.runMutation(() => agenda.controller.searchHistory(search), t("loadFailed"));
  },
  changeDraft: (changes) => changeDraft(agenda, changes),
  chooseSaveTarget(target) {
    // The editor is changed in place, which draws nothing, hence the render below.
    if (agenda.state.editor) agenda.state.editor.saveTarget = target;
    agenda.render();
  },
  // Goes straight to the host and not through runMutation, because it is pressed while a closeout
  // is still being applied.
  stopCloseout: () => agenda.page.api.agendaStopCloseout(),
  changeChoice: (choice, changes) => changeChoice(agenda, choice, changes),
  async openFieldMode() {
    // The choice stays with the agenda if unsaved changes keep the user here.
    const panel = await agenda.page.open("plugin-visit-plans");
    if (panel) panel.focusMode();
    else agenda.render();
  },
  close: () => agenda.page.close(),
});
