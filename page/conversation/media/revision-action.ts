/*
 * Adds a button that opens a proposed revision in its studio and stays disabled during the
 * attempt.
 */
import { button, icon } from "../element.ts";
import { openPromptCorvantaComposerRevision } from "./studio-actions.ts";
import type { RevisionProposal } from "./studios.ts";
import { t } from "./texts.ts";

export function renderPromptCorvantaRevisionAction(container: Element, proposal: RevisionProposal): void {
  const attributes = {
    class: "prompt-corvanta-revision-open button small",
    "data-prompt-corvanta-revision-open": "true",
  };
  const open = button(attributes, icon("ti ti-sparkles"), t("openRevision"));
  open.addEventListener("click", async () => {
    // Keeps a second press from starting the same hand-off twice;
    // `openPromptCorvantaComposerRevision` turns its failures into toasts.
    open.disabled = true;
    await openPromptCorvantaComposerRevision(proposal);
    open.disabled = false;
  });
  container.append(open);
}
