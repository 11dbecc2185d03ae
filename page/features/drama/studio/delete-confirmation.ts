import { openDialog } from "../../../controls/floating/dialog.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { factRows } from "../../prompt-studio/look/rows.ts";
import { dramaFailureOf } from "../error-text.ts";

const t = defineTexts({
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  delete: { "zh-CN": "删除", "en-US": "Delete" },
});

export interface DramaDeleteConfirmation {
  title: string;
  description: string;
  /** What goes with it: a count of episodes, for one. */
  details?: readonly (readonly [label: string, value: string])[];
  confirmLabel?: string;
  /** The dialog stays open with the reason if it rejects. */
  onConfirm(): Promise<unknown>;
}

/** Asks before something is deleted. Returns the function that closes the dialog. */
export function openDramaDeleteConfirmation(options: DramaDeleteConfirmation): () => void {
  const { title, description, details = [], confirmLabel = t("delete"), onConfirm } = options;
  const { form, close } = openDialog({
    title,
    text: description,
    ...(details.length > 0 && { content: factRows(details) }),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "confirm", label: confirmLabel, danger: true, run: () => dramaFailureOf(onConfirm()) },
    ],
  });
  const dialog = form.closest("dialog")!;
  dialog.role = "alertdialog";
  dialog.dataset.dramaDeleteDialog = "true";
  // Enter must not delete.
  dialog.querySelector<HTMLElement>(".actions .button")?.focus();
  return () => close();
}

/** While one is open, nothing is redrawn behind it. */
export const isDramaDeleteOpen = (): boolean => document.querySelector("[data-drama-delete-dialog]") !== null;
