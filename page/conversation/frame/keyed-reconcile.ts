// Makes the live conversation equal to a freshly built one, and keeps every element that is still the same thing.
import { setAttribute } from "../element.ts";
import { copyAttributes, reconcileContent } from "../text/streaming/reconcile-content.ts";

/** Each placeholder of a frame, with the element that it stands for. */
export type Retained = ReadonlyMap<Node, Element>;

/** Brings a live element up to date and returns the element that is shown from now on. */
type Update = (live: Element, incoming: Element, retained: Retained) => Element;

const byKey: Update = (live, incoming, retained) => {
  copyAttributes(live, incoming);
  reconcileKeyed(live, incoming, retained);
  return live;
};

const byContent: Update = (live, incoming) => {
  copyAttributes(live, incoming);
  reconcileContent(live, incoming);
  return live;
};

/** An open menu and the feedback of a copy last until the actions themselves change. */
const bySignature: Update = (live, incoming) => {
  const hasChanged = live.getAttribute("data-action-signature") !== incoming.getAttribute("data-action-signature");
  copyAttributes(live, incoming);
  if (hasChanged) live.replaceChildren(...incoming.childNodes);
  return live;
};

const byMarkup: Update = (live, incoming) =>
  permissionCardMarkup(live) === permissionCardMarkup(incoming) ? live : incoming;

/** An element takes its key from the first of these attributes that has a value. */
const keyAttributes: readonly (readonly [attribute: string, update: Update])[] = [
  ["data-conversation-turn", byKey],
  ["data-turn-feed", byKey],
  // A file card keeps its focus and its open menu while the next answer streams.
  ["data-turn-result", byContent],
  ["data-turn-actions", bySignature],
  ["data-task-timeline-entry", byContent],
  ["data-streaming-answer", byContent],
  ["data-turn-work-status", byContent],
  ["data-tool-timeline-run", byKey],
  ["data-tool-timeline-group", byKey],
  ["data-tool-timeline-group-head", byContent],
  ["data-tool-timeline-group-items", byKey],
  ["data-thinking-turn", byContent],
  ["data-expert-waterfall-id", byContent],
  ["data-timeline-approval-controls", byContent],
  ["data-permission-approval-identity", byMarkup],
];

/** Moves the children of `incoming` into `live`, except where `live` holds the same thing already. */
export function reconcileKeyed(live: Element, incoming: Element, retained: Retained): void {
  const keyed = new Map<string, Element>();
  for (const child of live.children) {
    const wrapper = wrapperOf(child);
    if (wrapper) keyed.set(wrapper.key, child);
  }

  const desired = [...incoming.childNodes].map((child): Node => {
    const kept = retained.get(child);
    if (kept) return withMarksOf(child as Element, kept);
    if (!(child instanceof Element)) return child;
    const wrapper = wrapperOf(child);
    const match = wrapper && keyed.get(wrapper.key);
    if (match) {
      keyed.delete(wrapper.key);
      return wrapper.update(match, child, retained);
    }
    fillPlaceholders(child, retained);
    return wrapper ? child : (equalChild(live, child, incoming) ?? child);
  });
  placeChildren(live, desired);
}

/** An element without a key, such as a button, stays as long as it looks the same and is the only one that does. */
function equalChild(live: Element, child: Element, incoming: Element): Element | undefined {
  const equalIn = (parent: Element) => [...parent.children].filter((other) => other.isEqualNode(child));
  return equalIn(incoming).length === 1 && !child.querySelector("[data-message-id]") ? equalIn(live)[0] : undefined;
}

/** What leaves goes first, so that nothing that stays has to move: a move ends selections and animations. */
function placeChildren(parent: Element, desired: readonly Node[]): void {
  const staying = new Set(desired);
  for (const child of [...parent.childNodes]) if (!staying.has(child)) child.remove();
  let cursor = parent.firstChild;
  for (const child of desired) {
    if (child === cursor) cursor = cursor.nextSibling;
    else parent.insertBefore(child, cursor);
  }
}

function fillPlaceholders(subtree: Element, retained: Retained): void {
  for (const placeholder of subtree.querySelectorAll("[data-message-id]")) {
    const article = retained.get(placeholder);
    if (article) placeholder.replaceWith(withMarksOf(placeholder, article));
  }
}

/** These three are all that the builder of a frame may change on a placeholder. */
function withMarksOf(placeholder: Element, kept: Element): Element {
  for (const name of ["class", "hidden", "data-turn-process-hidden"]) {
    setAttribute(kept, name, placeholder.getAttribute(name));
  }
  return kept;
}

function wrapperOf(child: Element): { key: string; update: Update } | undefined {
  for (const [attribute, update] of keyAttributes) {
    const value = child.getAttribute(attribute);
    if (value?.trim()) return { key: `${attribute}=${value}`, update };
  }
  return undefined;
}

/** Without what the user has opened in the card. */
function permissionCardMarkup(card: Element): string {
  return card.outerHTML.replace(/ (?:open|aria-expanded)="[^"]*"/g, "");
}
