// The composer's content read as plain text, and the way between offsets in that text and positions in the page.

export interface Caret {
  start: number;
  end: number;
}

export function normalizeComposerPlainText(text: string): string {
  // Most texts are as they should be, which is quickly seen.
  if (!text.includes("\r") && !text.includes("\u00a0")) return text;
  return text.replace(/\r\n?/g, "\n").replaceAll("\u00a0", " ");
}

export const isSkillChip = (node: Node | null): node is HTMLElement =>
  node instanceof HTMLElement && node.dataset.skillChip === "true";

/**
 * A break at the very end is no line of its own: it only gives the last line its height. The browser may leave empty
 * text nodes behind it, and of deleted blocks one that holds nothing else.
 */
export function closingBreak(composer: Node): Node | undefined {
  const last = [...composer.childNodes].findLast((node) => !(node instanceof Text) || node.length > 0);
  const [only, ...others] = last?.childNodes ?? [];
  return last?.nodeName === "BR" || (only?.nodeName === "BR" && others.length === 0) ? last : undefined;
}

export function plainTextOf(composer: Node): string {
  const closing = closingBreak(composer);
  return textOfNodes([...composer.childNodes].filter((node) => node !== closing));
}

function textOfNodes(nodes: Iterable<Node>): string {
  return normalizeComposerPlainText([...nodes].map(textFromComposerNode).join(""));
}

export function textFromComposerNode(node: Node): string {
  if (node instanceof Text) return node.data;
  if (isSkillChip(node)) return "";
  if (node.nodeName === "BR") return "\n";
  const text = textOfNodes(node.childNodes);
  const isBlock = node.nodeName === "DIV" || node.nodeName === "P";
  return isBlock && text !== "" && !text.endsWith("\n") ? `${text}\n` : text;
}

/** The page's selection, when it lies inside the composer. */
export function selectedRange(composer: Node): Range | null {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  return range && composer.contains(range.commonAncestorContainer) ? range : null;
}

/** `length` is that of the plain text. */
export function caretOf(composer: Node, length: number): Caret {
  const range = selectedRange(composer);
  if (!range) return { start: length, end: length };
  const start = Math.min(length, lengthBefore(composer, range.startContainer, range.startOffset));
  const end = range.collapsed ? start : Math.min(length, lengthBefore(composer, range.endContainer, range.endOffset));
  return { start, end };
}

/** Copies nothing, since a draft may be a whole pasted log. */
function lengthBefore(composer: Node, container: Node, offset: number): number {
  let length =
    container instanceof Text
      ? normalizeComposerPlainText(container.data.slice(0, offset)).length
      : textOfNodes([...container.childNodes].slice(0, offset)).length;
  for (let node = container; node !== composer; node = node.parentNode!) {
    if (isSkillChip(node)) length = 0;
    for (let before = node.previousSibling; before; before = before.previousSibling) {
      length += textFromComposerNode(before).length;
    }
  }
  return length;
}

type DomPosition = [node: Node, offset: number];

export function findComposerDomPosition(composer: Node, offset: number): DomPosition {
  let remaining = Math.max(0, offset);
  const closing = closingBreak(composer);
  for (const node of leavesOf(composer)) {
    if (node === closing) break;
    const length = node instanceof Text ? node.length : 1;
    if (node && remaining <= length) return node instanceof Text ? [node, remaining] : positionAfter(node);
    remaining -= length;
  }
  const chip = composer.firstChild;
  return isSkillChip(chip) ? positionAfter(chip) : [composer, composer.childNodes.length];
}

/** With null for the newline that a block adds to the plain text. */
function* leavesOf(parent: Node): Generator<Node | null> {
  for (const node of parent.childNodes) {
    if (node instanceof Text || node.nodeName === "BR") yield node;
    else if (!isSkillChip(node)) {
      yield* leavesOf(node);
      if (textFromComposerNode(node).length > textOfNodes(node.childNodes).length) yield null;
    }
  }
}

function positionAfter(node: Node): DomPosition {
  const parent = node.parentNode!;
  return [parent, [...parent.childNodes].indexOf(node as ChildNode) + 1];
}
