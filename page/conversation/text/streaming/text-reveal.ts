// Fades in the characters that have just appeared. Each gets a wrapper that leaves when its animation ends.
import { graphemesOf } from "./graphemes.ts";
import { motionReduced } from "./reduced-motion.ts";
import { STREAM_TEXT_MOTION } from "./smooth-text.ts";
import { textNodesOf } from "./text-nodes.ts";

/** New text within a text node, from an offset on, in the pieces that fade in one by one. */
export interface TextAddition {
  node: Text;
  start: number;
  pieces: readonly string[];
}

// A tag of its own keeps reconciling from turning a running wrapper into some other element.
const wrapperTag = "stream-reveal";
const wrappers = "[data-stream-reveal]";
const isWrapper = (node: Node | null): node is Element =>
  node instanceof Element && node.hasAttribute("data-stream-reveal");
const time = STREAM_TEXT_MOTION.duration / STREAM_TEXT_MOTION.speed;
/** Each piece has an animation of its own, so a long text at once would hold up the page; it shows without. */
const mostPieces = 2 * STREAM_TEXT_MOTION.batch;
const fadeIn = [
  { opacity: 0, filter: "blur(2px)" },
  { opacity: 1, filter: "blur(0)" },
];

/** Fades in the additions, one piece after the other or all at once. */
export function revealConversationText(additions: readonly TextAddition[], sequential = true): void {
  const total = additions.reduce((sum, { pieces }) => sum + pieces.length, 0);
  if (total > mostPieces) return;
  let index = 0;
  for (const { node, start, pieces } of additions) {
    const added = start > 0 ? node.splitText(start) : node;
    const length = pieces.join("").length;
    if (length < added.length) added.splitText(length);
    const replacement = document.createDocumentFragment();
    for (const piece of pieces) {
      const delay = sequential ? (index / total) * time * 0.72 : 0;
      replacement.append(piece === "\n" ? piece : createWrapper(piece, delay));
      index++;
    }
    added.replaceWith(replacement);
  }
}

function createWrapper(text: string, delay: number): HTMLElement {
  const wrapper = document.createElement(wrapperTag);
  wrapper.dataset.streamReveal = "";
  wrapper.textContent = text;
  const timing = { duration: time * 0.64, delay, easing: "cubic-bezier(0.2, 0.6, 0.3, 1)", fill: "both" } as const;
  wrapper.animate(fadeIn, timing).onfinish = () => unwrap(wrapper);
  return wrapper;
}

/** Joins the text to what stands before it, so that a selection that ends in it keeps its end. */
function unwrap(wrapper: Element): void {
  const { parentNode: parent, previousSibling: before, nextSibling: after } = wrapper;
  if (!parent) return;
  const text = wrapper.textContent;
  if (before instanceof Text) before.appendData(text);
  else wrapper.before(text);
  wrapper.remove();
  if (after instanceof Text) parent.normalize();
}

/** Ends all running fade-ins inside the element. */
export function clearConversationTextReveals(element: Element): void {
  for (const wrapper of element.querySelectorAll(wrappers)) unwrap(wrapper);
}

/** Fades in what differs from the text that the container showed before. */
export function revealConversationRevision(container: Element, previous: string): void {
  if (motionReduced()) return;
  const before = [...graphemesOf(previous)];
  const now = [...graphemesOf(container.textContent)];
  const shorter = Math.min(before.length, now.length);
  let prefix = 0;
  while (prefix < shorter && before[prefix] === now[prefix]) prefix++;
  let suffix = 0;
  while (suffix < shorter - prefix && before.at(-1 - suffix) === now.at(-1 - suffix)) suffix++;

  const start = now.slice(0, prefix).join("").length;
  const end = now.slice(0, now.length - suffix).join("").length;
  const additions: TextAddition[] = [];
  let offset = 0;
  for (const node of textNodesOf(container)) {
    const from = Math.max(start - offset, 0);
    const to = Math.min(end - offset, node.length);
    if (from < to && !isProtected(node)) {
      // What fades in at the same time needs no wrapper for each character.
      additions.push({ node, start: from, pieces: node.data.slice(from, to).split(/(\n)/).filter(Boolean) });
    }
    offset += node.length;
  }
  revealConversationText(additions, false);
}

const protectedElements = `.message-skill-token, ${wrappers}, button, .md-local-file-tooltip`;

/** Whether the text belongs to something that fades in as a whole or not at all. */
export const isProtected = (node: Text) => node.parentElement?.closest(protectedElements) != null;

/** Puts copies of the running fade-ins into an incoming element, where reconciling finds them equal and keeps them. */
export function retainStreamReveals(live: Element, incoming: Element): void {
  if (![...live.children].some(isWrapper)) return;
  live.normalize();
  let cursor = live.firstChild;
  for (const child of [...incoming.childNodes]) {
    if (!(child instanceof Text)) {
      cursor = cursor?.nextSibling ?? null;
      continue;
    }
    const text = child.data;
    const pieces: (Node | string)[] = [];
    let compared = 0;
    let copied = 0;
    while (cursor instanceof Text || isWrapper(cursor)) {
      const current: Text | Element = cursor;
      const shown = current.textContent ?? "";
      cursor = current.nextSibling;
      if (!text.startsWith(shown, compared)) break;
      if (current instanceof Element) {
        if (compared > copied) pieces.push(text.slice(copied, compared));
        pieces.push(current.cloneNode(true));
        copied = compared + shown.length;
      }
      compared += shown.length;
    }
    if (pieces.length === 0) continue;
    if (copied < text.length) pieces.push(text.slice(copied));
    child.replaceWith(...pieces);
  }
}
