// Makes a live element equal to a freshly built one and changes only what differs, so that selections, focus and
// running animations live on.
import { forgetGrowingCode } from "./growing-code.ts";
import { adoptShownMarkdown } from "./shown-markdown.ts";
import { clearConversationTextReveals, retainStreamReveals, revealConversationRevision } from "./text-reveal.ts";

/** Makes the live element's content equal to the incoming one's, which is used up. */
export function reconcileContent(live: Element, incoming: Element): void {
  const previous = incoming.hasAttribute("data-text-revision") && live.isConnected ? live.textContent : undefined;
  const isRevision = previous !== undefined && previous !== incoming.textContent;
  if (isRevision) clearConversationTextReveals(live);
  retainStreamReveals(live, incoming);
  reconcileChildren(live, incoming);
  adoptShownMarkdown(live, incoming);
  forgetGrowingCode(live);
  if (isRevision) revealConversationRevision(live, previous);
}

/** Does so for the children after the first `kept` ones, which stay as they are. */
export function reconcileChildren(live: Element, incoming: Element, kept = 0): void {
  let cursor: ChildNode | null = live.childNodes[kept] ?? null;
  for (const next of [...incoming.childNodes]) {
    const current: ChildNode | null = cursor;
    if (!current) {
      live.append(next);
      continue;
    }
    cursor = current.nextSibling;
    if (!current.isEqualNode(next)) reconcileNode(current, next);
  }
  while (cursor) {
    const surplus: ChildNode = cursor;
    cursor = cursor.nextSibling;
    surplus.remove();
  }
}

function reconcileNode(live: ChildNode, incoming: ChildNode): void {
  if (live instanceof Text && incoming instanceof Text) {
    replaceText(live, incoming.data);
  } else if (
    live instanceof Element &&
    incoming instanceof Element &&
    live.tagName === incoming.tagName &&
    // An image without a source is about to get one, which no copy of it would.
    !incoming.matches(".message-actions, img:not([src])")
  ) {
    copyAttributes(live, incoming);
    reconcileContent(live, incoming);
  } else {
    live.replaceWith(incoming);
  }
}

/** Writes only from the first difference on: a selection in what stays keeps its place. */
function replaceText(node: Text, text: string): void {
  let same = 0;
  while (same < node.length && node.data[same] === text[same]) same++;
  node.replaceData(same, node.length - same, text.slice(same));
}

export function copyAttributes(live: Element, incoming: Element): void {
  for (const name of live.getAttributeNames()) if (!incoming.hasAttribute(name)) live.removeAttribute(name);
  for (const { name, value } of incoming.attributes)
    if (live.getAttribute(name) !== value) live.setAttribute(name, value);
}
