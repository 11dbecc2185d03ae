// Opening the editor, moving on from it, and leaving it.
import type { AgendaItem, AgendaRemoteCreateTarget } from "../../../../shared/agenda/item.ts";
import type { AgendaArchiveRequest } from "../../../../shared/agenda/mutations.ts";
import type { AgendaCard } from "../../../../shared/agenda/snapshot.ts";
import { isConnectedFeishuAccount, lacksPermission } from "../../../../shared/agenda/source-connection.ts";
import type { Agenda } from "../agenda.ts";
import { agendaEditableCards } from "../model/backlog-filter.ts";
import {
  type AgendaEditorFields,
  editorFieldsOf,
  emptyAgendaEditorFields,
  haveSameFields,
  TIME_FIELDS,
} from "../model/editor-fields.ts";
import { type AgendaDiscardConfirm, type AgendaEditorState, canChooseSaveTarget } from "../model/panel-state.ts";
import { t } from "../texts.ts";

function remoteCreateTarget({ controller }: Agenda): AgendaRemoteCreateTarget | undefined {
  // The first usable account in the order of the connections wins. Without one the result is
  // undefined, and a new item is then saved locally.
  const account = controller.connections.find((one) => isConnectedFeishuAccount(one) && !lacksPermission(one));
  return account && { source: "feishu_task", accountId: account.accountId, containerId: "my-tasks" };
}

function cardAfter({ controller, state }: Agenda, itemId: string | undefined): AgendaCard | undefined {
  const cards = agendaEditableCards(controller.snapshot, state.activeView, state.selectedWeekDate, state.backlogFilter);
  const at = cards.findIndex((card) => card.id === itemId);
  // Without the check, an id that isn't in the list (-1) would lead to the first card. The last
  // card has no next one either.
  return at < 0 ? undefined : cards[at + 1];
}

export function openNewAgendaEditor(agenda: Agenda, date = agenda.controller.snapshot?.today.date): void {
  const fields = emptyAgendaEditorFields(date ?? null, new Date().toISOString());
  const syncTarget = remoteCreateTarget(agenda);
  // `original` and `draft` start as one object, which is fine because `changeDraft` replaces the
  // draft and doesn't write into it.
  agenda.showOverlay({
    editor: {
      card: null,
      date: fields.scheduledStart?.slice(0, 10) ?? null,
      original: fields,
      draft: fields,
      nextAvailable: false,
      saveTarget: syncTarget ? "feishu_task" : "local",
      syncTarget,
      syncMessage: null,
      errors: {},
    },
  });
  // The field is looked up after `showOverlay`, which draws the sheet that holds it.
  agenda.root.querySelector<HTMLElement>("[data-first-focus]")?.focus();
}

export function editorOf(
  agenda: Agenda,
  item: AgendaItem,
  syncMessage: AgendaEditorState["syncMessage"],
): AgendaEditorState {
  const fields = editorFieldsOf(item);
  return {
    card: item,
    date: null,
    original: fields,
    draft: fields,
    nextAvailable: cardAfter(agenda, item.id) !== undefined,
    saveTarget: item.pendingRemoteCreate ? "feishu_task" : item.source,
    syncTarget: canChooseSaveTarget(item) ? (item.pendingRemoteCreate ?? remoteCreateTarget(agenda)) : undefined,
    syncMessage,
    errors: {},
  };
}

/** Shows the loading sheet while the item's latest version is read, and then its editor. */
export async function openAgendaEditor(
  agenda: Agenda,
  { id, title }: Pick<AgendaCard, "id" | "title">,
  whenGone = t("itemGone"),
): Promise<void> {
  const { state, controller } = agenda;
  const editorLoading = { title };
  // This has to come before `runForOverlay`: `showOverlay` invalidates the overlay requests, and
  // would cancel the read if it had begun already.
  agenda.showOverlay({ editorLoading });
  await agenda.runForOverlay(
    () => controller.loadEditorItem({ id }),
    ({ item, stale }) => {
      // The state is set without a draw here, since `runMutation` draws once the step has ended.
      state.editorLoading = null;
      if (item) state.editor = editorOf(agenda, item, stale ? "stale" : null);
      else state.error = whenGone;
    },
  );
  // After a failed read the loading sheet is still open and has to go, while the error line stays.
  // The comparison by identity leaves alone a loading sheet that a later call has opened.
  if (state.editorLoading === editorLoading) agenda.change({ editorLoading: null });
}

/**
 * The fields are compared, so a change that has been typed back no longer counts.
 */
export const hasUnsavedChanges = ({ state: { editor } }: Agenda): boolean =>
  editor !== null && !haveSameFields(editor.draft, editor.original);

export function changeDraft(agenda: Agenda, changes: Partial<AgendaEditorFields>): void {
  const { editor } = agenda.state;
  if (!editor) return;
  // Each change makes a new object. Saving and refreshing compare drafts by identity to tell
  // whether the user has typed while they waited.
  editor.draft = { ...editor.draft, ...changes };
  // `in` also catches a field that was set to null. Errors of fields that weren't touched stay.
  for (const field of TIME_FIELDS) if (field in changes) delete editor.errors[field];
  agenda.render();
}

/** Asks first if the action would lose changes. */
export function requestEditorAction(agenda: Agenda, action: AgendaDiscardConfirm): void {
  if (hasUnsavedChanges(agenda)) agenda.change({ editorDiscardConfirm: action, error: null });
  else performAgendaEditorAction(agenda, action);
}

export function performAgendaEditorAction(agenda: Agenda, action: AgendaDiscardConfirm): void {
  // This is read before the action runs, because opening or closing an overlay resets the editor's
  // state. For a new item it is null, so `next` finds no card and reports that.
  const card = agenda.state.editor?.card ?? null;
  const actions = {
    close: () => agenda.closeOverlays(),
    new: () => openNewAgendaEditor(agenda),
    next() {
      const next = cardAfter(agenda, card?.id);
      // Nothing waits for this call. A failed read ends in the error line, because `runMutation`
      // catches it.
      if (next) void openAgendaEditor(agenda, next, t("nextGone"));
      else agenda.change({ editorDiscardConfirm: null, error: t("nextGone") });
    },
    delete: () => agenda.change({ editorDiscardConfirm: null, editorDeleteConfirm: card, error: null }),
  };
  actions[action]();
}

export async function archiveAgendaEditorCard(
  agenda: Agenda,
  remoteDisposition: Required<AgendaArchiveRequest>["remoteDisposition"],
): Promise<void> {
  const { loading, editorDeleteConfirm: item } = agenda.state;
  // A second press while the first request runs is ignored. The item is the one that the question
  // was asked about.
  if (loading || !item) return;
  await agenda.runForOverlay(
    () => agenda.controller.archive(item, remoteDisposition),
    () => agenda.closeOverlays(),
    t(remoteDisposition === "delete_remote" ? "remoteDeleteFailed" : "deleteFailed"),
  );
}
