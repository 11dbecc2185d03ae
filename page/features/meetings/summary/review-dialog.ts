/*
 * Shows the two dialogs around a meeting summary: one while it is being written, one to correct it
 * and decide what happens next. The review resolves its promise once, with the chosen action and
 * the text as it stood on leaving. All buttons and the dismissal go through `leave`, which saves a
 * changed text before closing, while `show` redraws the dialog with a note on how that went.
 */
import { html, render, type TemplateResult } from "lit-html";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { MeetingSummary } from "../../../../shared/meetings/records.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { keepEdit, withKeptEdit } from "../../../controls/kept-edits.ts";
import type { Note } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { noteLine } from "../note-line.ts";
import { t } from "./texts.ts";

export type ReviewAction = "later" | "resummarize" | "promote";

function showDialog(title: string, className: string, dismiss: (cause: Event) => void) {
  const dialog = createModal(`dialog ${className}`, dismiss);
  dialog.ariaLabel = title;
  // Both come when the work has got there.
  showModalOnce(dialog, { isUnasked: true });
  return { dialog, draw: (content: TemplateResult) => render(html`<h2>${title}</h2>${content}`, dialog) };
}

/** The user may close it: the summary goes on either way. */
export function showSummaryProgress(title: string, text: string): HTMLDialogElement {
  const { dialog, draw } = showDialog(title, "meeting-summary-progress", () => dialog.close());
  draw(html`${noteLine({ text, tone: "busy" })}
    <div class="actions"><button type="button" class="button" data-dismiss>${t("background")}</button></div>`);
  // The caller looks at `open` later to learn whether the user is still waiting for the result.
  return dialog;
}

/**
 * Every way out saves the text first. If that fails, the dialog stays open to say why, and can then be left: the text
 * comes back with the next opening.
 */
export function reviewMeetingSummary(
  api: CorvantaApi,
  { sourceId, content, lack }: MeetingSummary,
  name: string,
  failure?: string,
): Promise<{ action: ReviewAction; content: string }> {
  const outcome = Promise.withResolvers<{ action: ReviewAction; content: string }>();
  // Dismissing the dialog counts as "later", so it saves like the buttons do.
  const { dialog, draw } = showDialog(t("title", { name }), "meeting-review", () => leave("later"));
  // Created once, outside the template, so that redrawing for a note leaves the text and the caret
  // as they are.
  const field = Object.assign(document.createElement("textarea"), {
    className: "input",
    value: withKeptEdit(sourceId, content),
    ariaLabel: t("label"),
  });
  field.dataset.kept = "";
  // `stored` is the text the host has. While typing that is the original `content`; after a save
  // it is the edited text itself, so no difference is left to keep.
  const keep = (stored: string) => keepEdit({ id: sourceId, stored, edited: field.value });
  field.addEventListener("input", () => keep(content));
  let isSaving = false;
  let hasFailed = false;

  function show(note: Note | null): void {
    // The tone of the note is also the lock: a busy one makes the field read-only, disables the
    // buttons and lets `leave` return at once.
    isSaving = note?.tone === "busy";
    field.readOnly = isSaving;
    const button = (action: ReviewAction, look = "") =>
      html`<button type="button" class="button ${look}" ?disabled=${isSaving} @click=${() => leave(action)}>${t(action)}</button>`;
    draw(html`<p>${t("help")}</p>
      ${field} ${noteLine(note)}
      <div class="actions">${button("resummarize", "quiet")} ${button("later")} ${button("promote", "primary")}</div>`);
    field.focus();
  }

  async function leave(action: ReviewAction): Promise<void> {
    if (isSaving) return;
    expectDialog();
    const edited = field.value;
    // Only adding to the knowledge base needs a text. An emptied summary can still be saved with
    // the other actions.
    if (action === "promote" && !edited.trim()) return show({ text: t("emptySummary"), tone: "error" });
    // A text brought back from an earlier opening also differs from `content`, so it is saved even
    // if nothing was typed this time.
    if (edited !== content) {
      show({ text: t("saving"), tone: "busy" });
      const saved = await answerOf(api.meetingSummarySave({ sourceId, content: edited }));
      // The first failure stops any action. After it, "later" gets through unsaved, while
      // "resummarize" and "promote" go on being refused until a save succeeds.
      if (saved.ok) keep(edited);
      else if (action !== "later" || !hasFailed) {
        hasFailed = true;
        return show({ text: t("saveFailed", { reason: saved.error }), tone: "error" });
      }
    }
    dialog.close();
    outcome.resolve({ action, content: edited });
  }

  // Setting a textarea's value leaves the caret at its end, and a long summary would open there.
  field.setSelectionRange(0, 0);
  // The reason for a failed new attempt goes before a remark on what the summary lacks.
  const warning = failure ?? (lack && t(lack));
  show(warning ? { text: warning, tone: "error" } : null);
  return outcome.promise;
}
