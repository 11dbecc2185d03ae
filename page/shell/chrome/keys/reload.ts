const draftKey = "corvanta.reload-draft";

export interface ComposerText {
  getComposerText(): string;
  setComposerText(text: string): void;
}

let composer: ComposerText | undefined;

/** The composer joins once it stands, and gets back what was in it when the page was reloaded. */
export function keepDraftOverReload(text: ComposerText): void {
  composer = text;
  const draft = sessionStorage.getItem(draftKey);
  sessionStorage.removeItem(draftKey);
  if (draft) text.setComposerText(draft);
}

export function reloadWorkbenchPreservingComposerDraft(reload = () => location.reload()): void {
  const draft = composer?.getComposerText();
  if (draft) sessionStorage.setItem(draftKey, draft);
  reload();
}
