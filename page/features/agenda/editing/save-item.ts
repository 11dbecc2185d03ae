/*
 * Writes the editor's draft to the host, and replaces it with Feishu's version on request. A save
 * checks the draft, then the account if it goes to Feishu, and only then writes. Two things can
 * happen during the waits: the user leaves the sheet, which the request guard tells, or types on,
 * which shows as a different `draft` object. `syncMessage` marks a running save and blocks a
 * second one.
 */
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import { isReadOnly } from "../../../../shared/agenda/source-connection.ts";
import { focusTimeSlotField } from "../../../controls/time-slot/time-slot-field.ts";
import type { Agenda } from "../agenda.ts";
import { type AgendaEditorFields, dueDayOf, patchFromFields, TIME_FIELDS } from "../model/editor-fields.ts";
import { formatAgendaErrorMessage } from "../model/failure-text.ts";
import { type AgendaEditorState, isRemoteSave } from "../model/panel-state.ts";
import { validateAgendaEditorTimes } from "../model/validate-times.ts";
import { editorText } from "../sheets/editor.ts";
import { t } from "../texts.ts";
import { editorOf } from "./open-editor.ts";

/**
 * A local save and a new item close the editor, unless the user has typed on. A save to Feishu keeps it open, with the item
 * as it was synced.
 */
export async function saveEditor(agenda: Agenda): Promise<void> {
  const { editor } = agenda.state;
  const isUnderWay = editor?.syncMessage === "saving" || editor?.syncMessage === "syncing";
  // `checkDraft` comes last because it moves the focus and replaces the errors, which must not
  // happen during a running save.
  if (!editor || isUnderWay || !checkDraft(agenda, editor)) return;
  const isRemote = isRemoteSave(editor);
  if (isRemote && !(await requestAgendaFeishuAccount(agenda, editor))) return;
  // A card that is in Feishu already is updated there. A new or local one needs a target to be
  // created in.
  if (isRemote && editor.card?.source !== "feishu_task" && !editor.syncTarget) {
    return agenda.change({ error: t("noSyncTarget") });
  }

  // The guard is taken here and not through `runForOverlay`, because `store` still has to report
  // an item that didn't reach Feishu after the user has left the sheet.
  const isCurrent = agenda.overlayRequests.begin();
  editor.syncMessage = isRemote ? "syncing" : "saving";
  await agenda.runMutation(() =>
    store(agenda, editor, isCurrent).finally(() => {
      // This is the editor that was saved. If `store` has put a new one in its place, that one
      // keeps its own message.
      editor.syncMessage = null;
    }),
  );
}

/** Shows what is wrong with the draft, if anything, and puts the focus there. */
function checkDraft(agenda: Agenda, editor: AgendaEditorState): boolean {
  const { draft, card } = editor;
  if (draft.title.trim() === "") {
    agenda.root.querySelector<HTMLElement>("[name=title]")?.focus();
    return false;
  }
  const now = new Date().toISOString();
  const dueDay = dueDayOf(card, draft);
  // A new day must not have ended.
  const dueAt = draft.dueAt === editor.original.dueAt ? null : `${dueDay}T23:59`;
  // Only the copy for the check has the changed `dueAt`. At 15:00 on 2026-03-11, a due day newly
  // set to that date is checked as 2026-03-11T23:59 and is still ahead. One that wasn't changed is
  // passed as null, so an old overdue day doesn't block the save.
  editor.errors = validateAgendaEditorTimes(dueDay ? { ...draft, dueAt } : draft, {
    now,
    originalScheduledStart: card?.scheduledStart,
    originalDueAt: card?.dueAt,
  });
  const failing = TIME_FIELDS.find((field) => editor.errors[field]);
  if (!failing) return true;
  agenda.render();
  focusTimeSlotField(agenda.root, failing);
  return false;
}

async function requestAgendaFeishuAccount(agenda: Agenda, editor: AgendaEditorState): Promise<boolean> {
  const isLatest = agenda.accountChecks.begin();
  // The answer counts only while no later check or change of overlay has intervened, the panel is
  // shown, and the same editor is open.
  const isActive = () => isLatest() && agenda.isShown && agenda.state.editor === editor;
  try {
    return await agenda.page.requestFeishuAccount("agenda.feishu-sync", agenda.render, isActive);
  } catch (error) {
    agenda.change({ error: formatAgendaErrorMessage(t("checkFailed"), error) });
    return false;
  }
}

async function store(agenda: Agenda, editor: AgendaEditorState, isCurrent: () => boolean): Promise<void> {
  const { controller, state } = agenda;
  const { card, draft, saveTarget } = editor;
  const patch = patchFromFields(draft, card);
  const syncTarget = saveTarget === "feishu_task" ? editor.syncTarget : undefined;
  const isRemote = isRemoteSave(editor);
  const written = card
    ? await controller.update(card, patch, syncTarget)
    : await controller.create(draft.title.trim(), patch, syncTarget);
  // Only an untouched draft may close the sheet. If the user typed on while a new item was
  // created, the code below reopens the editor on the stored item, so the next save updates it and
  // doesn't create a second one.
  if (editor.draft === draft && !(card && isRemote)) {
    if (isCurrent()) agenda.closeOverlays();
    // This has to follow `closeOverlays`, which clears the error.
    if (!card && syncTarget && written.syncState !== "synced") state.error = t("notCreated");
    return;
  }

  const item = await readAfterSync(agenda, written);
  const isKeptLocally = isRemote && !(item.source === "feishu_task" && item.syncState === "synced");
  // The error is set before the check of the guard, so that it shows even if the sheet has been
  // left.
  if (isKeptLocally) state.error = whyNotSynced(agenda, item);
  if (!isCurrent()) return;
  const outcome = isRemote ? "synced" : null;
  // The stored item becomes the new `original`, so later typing counts as unsaved against what was
  // written.
  state.editor = withTyped(editorOf(agenda, item, isKeptLocally ? "keptLocally" : outcome), editor.draft, draft);
}

/** What the user has typed since `draft` stays a draft. */
const withTyped = (renewed: AgendaEditorState, typed: AgendaEditorFields, draft: AgendaEditorFields) =>
  typed === draft ? renewed : { ...renewed, draft: typed };

function whyNotSynced({ controller }: Agenda, { source, syncState }: AgendaItem): string {
  // The item's own state comes first, as it says more than a read-only connection does.
  if (syncState === "conflict") return t("inConflict");
  if (syncState === "remote_deleted") return t("deletedInFeishu");
  if (controller.connections.some(isReadOnly)) return t("readOnlyTasks");
  return source === "local" ? t("notPromoted") : editorText("keptLocally");
}

/** The write has pushed already. A task that is still waiting gets one more try. */
async function readAfterSync({ controller }: Agenda, { id }: Pick<AgendaItem, "id">): Promise<AgendaItem> {
  const stored = await controller.getItem(id);
  const item = stored?.syncState === "pending_push" ? (await controller.loadEditorItem(stored)).item : stored;
  // Either read may find nothing. The throw ends in the error line through `runMutation`.
  if (!item) throw new Error("The saved item is gone.");
  return item;
}

/** Replaces the draft with what Feishu has now. If Feishu can't be reached, the draft stays. */
export async function refreshEditorFromFeishu(agenda: Agenda): Promise<void> {
  const { controller, state } = agenda;
  const { editor } = state;
  const card = editor?.card;
  if (!card) return;
  const { draft } = editor;
  state.editorRefreshConfirm = false;
  editor.syncMessage = "syncing";
  await agenda.runForOverlay(
    async () => {
      // The message is cleared after a failure too. The item is then not read, and the draft stays
      // as it is.
      await controller.syncFeishuTask(card).finally(() => {
        editor.syncMessage = null;
      });
      return controller.getItem(card.id);
    },
    (item) =>
      agenda.change(
        item ? { editor: withTyped(editorOf(agenda, item, null), editor.draft, draft) } : { error: t("itemGone") },
      ),
  );
}
