import type { EditedPlace } from "../../../../bridge/channels/desktop.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { t } from "../texts.ts";

const draftKey = "corvanta.reload-draft";
const restartDraftKey = "corvanta.restart-draft";

export interface ComposerText {
  getComposerText(): string;
  setComposerText(text: string): void;
}

const isReloaded = (): boolean =>
  performance.getEntriesByType("navigation").some((entry) => "type" in entry && entry.type === "reload");

/** Whatever reloads the page, a key, a menu or the browser: the composer gets back what was in it. */
export function keepDraftOverReload(composer: ComposerText, restores = isReloaded()): void {
  const kept = (restores && sessionStorage.getItem(draftKey)) || readStoredValue(restartDraftKey);
  sessionStorage.removeItem(draftKey);
  writeStoredValue(restartDraftKey, "");
  if (kept) composer.setComposerText(kept);
  readDraft = composer.getComposerText;
  addEventListener("pagehide", () => {
    const draft = composer.getComposerText();
    if (draft) sessionStorage.setItem(draftKey, draft);
  });
}

let readDraft = () => "";

/** The restart into an update ends the session's storage. One that has failed leaves the draft where it is. */
export function keepDraftOverRestart(isRestarting: boolean): void {
  writeStoredValue(restartDraftKey, isRestarting ? readDraft() : "");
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
