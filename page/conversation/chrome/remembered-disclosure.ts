// A disclosure that stays open although its turn is built again.
import { state } from "../../shell/state.ts";
import { type Child, element } from "../element.ts";
import { chevron } from "./process-disclosure.ts";

/**
 * The open state is read once, while building. The id must be the same at each build, and
 * disclosures that share an id share their state.
 */
export function rememberedDisclosure(id: string, className: string, summary: Child[], body: Node): HTMLDetailsElement {
  const attributes = {
    class: `thread-disclosure ${className}`,
    "data-disclosure": id,
    open: state.expandedThreadEvidenceIds.has(id),
  };
  return element("details", attributes, element("summary", {}, chevron(false), ...summary), body);
}

/** Listens for `toggle`. */
export function rememberDisclosure({ target }: Event): void {
  // Toggle events don't bubble, so a listener on an ancestor has to use the capture phase.
  if (!(target instanceof HTMLDetailsElement) || !target.dataset.disclosure) return;
  if (target.open) state.expandedThreadEvidenceIds.add(target.dataset.disclosure);
  else state.expandedThreadEvidenceIds.delete(target.dataset.disclosure);
}
