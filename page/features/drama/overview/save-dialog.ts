/*
 * Asks in a dialog whether the notes shall be saved, and acts on the answer. Saving runs inside
 * the dialog as the action of its last button, and an error there becomes a text instead of a
 * rejection. What follows from an answer, dropping the notes or leaving the overview, waits until
 * the dialog's `answer` has resolved.
 */
import { openDialog } from "../../../controls/floating/dialog.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import type { Overview } from "./overview.ts";
import { t } from "./texts.ts";

/** Asks before the notes are saved. */
export function openSaveDialog(overview: Overview, isLeaving: boolean, signal: AbortSignal): void {
  const { project } = overview.options;
  const discard = { answer: "discard", label: t("discard") } as const;
  const { form, answer } = openDialog<"discard" | "back" | "save">({
    title: t(isLeaving ? "saveBeforeLeaving" : "saveTitle"),
    text: t("saveText", { project: project.title }),
    signal,
    actions: [
      ...(isLeaving ? [discard] : []),
      { answer: "back", label: t("review") },
      {
        answer: "save",
        label: t(isLeaving ? "saveAndLeave" : "saveConfirm"),
        busyLabel: t("savingProject"),
        run: () => save(overview),
      },
    ],
  });
  const dialog = form.closest("dialog")!;
  dialog.role = "alertdialog";
  const buttons = [...dialog.querySelectorAll<HTMLElement>(".actions .button")];
  // Only a leaving dialog has the discard button, and there it comes first; otherwise the first
  // button is "back" and must not get this mark.
  if (isLeaving) buttons[0]!.dataset.dramaSettlementDiscard = "";
  buttons.at(-1)!.dataset.dramaSettlementConfirm = "";
  buttons.at(-1)!.focus();
  void answer.then((given) => {
    // Settling comes before `leave()`, so the notes are dealt with by the time the overview is
    // left. "back" matches neither condition and changes nothing.
    if (given === "discard") overview.notes.settle();
    if (given === "discard" || (given === "save" && isLeaving)) overview.leave();
  });
}

/** Resolves to the reason if it failed. */
async function save(overview: Overview): Promise<string | undefined> {
  try {
    await overview.save();
    overview.notice = t("saved");
    // The sheet reads `notice` while it is drawn, so the text has to be set before this call.
    overview.draw();
    return undefined;
  } catch (error) {
    return dramaAuthoringErrorMessage(error);
  }
}
