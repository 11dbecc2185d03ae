import type { QuickDraft } from "../draft.ts";
import type { QuickScreen } from "../quick-screen.ts";

/** Every change is kept at once, so that a reload loses nothing. */
export function changeDraft(screen: QuickScreen, change: Partial<QuickDraft>): void {
  const { draft, onDraftChange } = screen.options;
  Object.assign(draft, change);
  onDraftChange?.(draft);
  screen.draw();
}
