import type { EditedPlace } from "../../../../bridge/channels/desktop.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { draftChanged } from "../../signals.ts";
import { rememberNewThread } from "../../threads/viewed-thread-memory.ts";
import { t } from "../texts.ts";

const draftKey = "corvanta.composer-draft";

export interface ComposerText {
  getComposerText(): string;
  setComposerText(text: string): void;
}

/** Whatever ends the page, a reload, the user or a crash: the next one's composer gets back what was in it. */
export function keepComposerDraft(composer: ComposerText): void {
  const kept = readStoredValue(draftKey);
  if (kept) composer.setComposerText(kept);
  const store = () => {
    const draft = composer.getComposerText();
    writeStoredValue(draftKey, draft);
    rememberNewThread(draft);
  };
  // The signal comes before a text is set, and not at all for one that is pasted.
  draftChanged.on(() => queueMicrotask(store));
  addEventListener("pagehide", store);
}

/** The panels that hold edits which would go with the page. */
const editedPlaces = new Set<EditedPlace>();

export function noteUnsavedEdits(place: EditedPlace, isUnsaved: boolean): void {
  if (isUnsaved) editedPlaces.add(place);
  else editedPlaces.delete(place);
}

export const holdsUnsavedEdits = (): boolean => editedPlaces.size > 0;

let isAsking = false;

/** Asks first while a panel holds unsaved edits, once however often the key is pressed. */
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
