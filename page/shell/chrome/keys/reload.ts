import type { EditedPlace } from "../../../../bridge/channels/desktop.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { isTypingInDialog } from "../../../controls/floating/modal.ts";
import { t } from "../texts.ts";

/** The panels that hold edits which would go with the page. */
const editedPlaces = new Set<EditedPlace>();

export function noteUnsavedEdits(place: EditedPlace, isUnsaved: boolean): void {
  if (isUnsaved) editedPlaces.add(place);
  else editedPlaces.delete(place);
}

export const holdsUnsavedEdits = (): boolean => editedPlaces.size > 0 || isTypingInDialog();

let isAsking = false;

/** Asks first while a panel or a dialog holds unsaved edits, once however often the key is pressed. */
export async function reloadWorkbenchPreservingComposerDraft(reload = () => location.reload()): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  const reloads = !holdsUnsavedEdits() || (await mayLoseEdits());
  isAsking = false;
  if (reloads) reload();
}

async function mayLoseEdits(): Promise<boolean> {
  const answer = await askInDialog({
    title: t("reload.unsaved"),
    text: t("reload.loses"),
    actions: [
      { answer: "reload", label: t("reload.anyway"), danger: true },
      { answer: "stay", label: t("reload.stay") },
    ],
  });
  return answer === "reload";
}
