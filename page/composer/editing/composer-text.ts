// Reading and writing the draft. Its text lives in the composer's element alone, behind the chip of its skill.

import { isInBlocks, textBlocks } from "../../controls/content/text-blocks.ts";
import { el } from "../../shell/elements.ts";
import { generations } from "../../shell/guards.ts";
import { render } from "../../shell/render.ts";
import { draftChanged } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { shownSkill } from "../../texts/catalog-texts.ts";
import { activeComposerSkillEntry, bindComposerSkill } from "../skills/active-skill.ts";
import { placeSkillChip } from "../skills/skill-chip.ts";
import { createDraftHistory } from "./draft-history.ts";
import {
  type Caret,
  caretOf,
  closingBreak,
  findComposerDomPosition,
  isSkillChip,
  normalizeComposerPlainText,
  plainTextOf,
} from "./plain-text.ts";

export const draftHistory = createDraftHistory();

/** A keystroke asks for the text many times, so a long one is read only after a change. */
let lastRead: { composer: HTMLElement; text: string } | null = null;
const changes = new MutationObserver(() => {
  lastRead = null;
});

export function getComposerText(): string {
  const { composer } = el;
  if (lastRead?.composer !== composer) {
    changes.disconnect();
    changes.observe(composer, { characterData: true, childList: true, subtree: true });
  } else if (changes.takeRecords().length === 0) {
    return lastRead.text;
  }
  lastRead = { composer, text: plainTextOf(composer) };
  return lastRead.text;
}

export const getComposerCaret = (): Caret => caretOf(el.composer, getComposerText().length);

export function setComposerCaret(start: number, end = start): void {
  el.composer.focus();
  selectInComposer({ start, end });
}

let caretWhileAway: Caret = { start: 0, end: 0 };

/** A closing dialog gives the focus back without the caret that its text field took, and no key would write. */
export function keepCaretWhileAway(): void {
  const { composer } = el;
  composer.addEventListener("blur", () => {
    caretWhileAway = getComposerCaret();
  });
  composer.addEventListener("focus", () => {
    if (!composer.contains(getSelection()?.anchorNode ?? null)) selectInComposer(caretWhileAway);
  });
}

/** Goes on in the draft where the user left it. */
export const returnToComposer = (): void => setComposerCaret(caretWhileAway.start, caretWhileAway.end);

function selectInComposer({ start, end }: Caret): void {
  const { composer } = el;
  getSelection()?.setBaseAndExtent(
    ...findComposerDomPosition(composer, start),
    ...findComposerDomPosition(composer, end),
  );
}

export function setComposerText(text: string, caret = Number.POSITIVE_INFINITY): void {
  draftChanged.emit();
  writeText(normalizeComposerPlainText(text), caret);
}

/** Shows another draft, whose edits can't be undone into this one's. The keyboard stays where it is. */
export function showDraftText(text: string): void {
  const { composer } = el;
  const caret = text.length;
  if (text !== getComposerText()) composer.replaceChildren(...textBlocks(text));
  generations.composerDraftRevision++;
  renderComposerSkillChip();
  keepLastLineOpen();
  draftHistory.record({ text, caret });
  draftHistory.clear();
  caretWhileAway = { start: caret, end: caret };
  if (document.activeElement === composer) setComposerCaret(caret);
  else if (composer.contains(getSelection()?.anchorNode ?? null)) getSelection()?.removeAllRanges();
}

/** Puts a text on a line of its own below what the user has written. */
export function addToComposerText(added: string): void {
  const text = getComposerText();
  setComposerText(text.trim() ? `${text}\n${added}` : added);
}

/** No input event follows: the caller refreshes the mentions. */
export function insertComposerTextAtCaret(text: string): void {
  const inserted = normalizeComposerPlainText(text);
  const { start, end } = getComposerCaret();
  const draft = getComposerText();
  const [node, offset] = findComposerDomPosition(el.composer, start);
  const caret = start + inserted.length;
  // A newline at the end of a block would begin no line.
  const beginsLine = !inserted.endsWith("\n") || node.parentNode === el.composer;
  const isInserted = start === end && node instanceof Text && beginsLine;
  if (isInserted) node.insertData(offset, inserted);
  if (isInserted && isInBlocks(el.composer)) settleText(getComposerText(), caret);
  else writeText(draft.slice(0, start) + inserted + draft.slice(end), caret);
}

/** After a change by the browser: what is dictated, dropped or comes from an input method may be long, too. */
export function keepTextInBlocks(): void {
  if (!isInBlocks(el.composer)) writeText(getComposerText(), getComposerCaret().end);
}

function writeText(text: string, caret: number): void {
  el.composer.replaceChildren(...textBlocks(text));
  settleText(text, Math.min(caret, text.length));
}

function settleText(text: string, caret: number): void {
  generations.composerDraftRevision++;
  renderComposerSkillChip();
  keepLastLineOpen();
  setComposerCaret(caret);
  revealCaret();
  draftHistory.record({ text, caret });
}

/** Without a break after it, a closing newline starts no line on which the caret could stand. */
export function keepLastLineOpen(): void {
  const { composer } = el;
  const needsBreak = getComposerText().includes("\n") || isSkillChip(composer.firstChild);
  if (needsBreak && !closingBreak(composer)) composer.append(document.createElement("br"));
}

/** The browser follows the caret only when a key moved it. */
function revealCaret(): void {
  const { composer } = el;
  if (composer.scrollHeight <= composer.clientHeight) return;
  const caret = getSelection()?.getRangeAt(0).getClientRects()[0];
  const { top, bottom } = composer.getBoundingClientRect();
  if (caret && caret.top < top) composer.scrollTop -= top - caret.top;
  else if (caret && caret.bottom > bottom) composer.scrollTop += caret.bottom - bottom + caret.height;
  else if (getComposerCaret().end === getComposerText().length) composer.scrollTop = composer.scrollHeight;
}

export function ensureEmptyComposerTextNode(): void {
  const { composer } = el;
  const isBare = composer.childNodes.length === 1 && composer.firstChild instanceof Text;
  if (!isBare && getComposerText() === "") composer.replaceChildren("");
}

export function syncComposerEmptyState(): void {
  el.composer.classList.toggle("is-empty", getComposerText() === "");
}

/** Leaves the content alone while it is right, which keeps the selection's direction and a running composition. */
export function renderComposerSkillChip(): void {
  if (state.isComposerComposing) return;
  const { composer } = el;
  const skill = activeComposerSkillEntry();
  const before = composer.firstChild;
  const caret = document.activeElement === composer ? getComposerCaret() : null;
  composer.classList.toggle("has-skill", skill !== null);
  composer.closest(".composer-body")?.classList.toggle("has-skill", skill !== null);

  const chip = placeSkillChip(composer, skill && shownSkill(skill), clearActiveComposerSkillFromComposer);
  if (!chip) ensureEmptyComposerTextNode();
  else if (!(chip.nextSibling instanceof Text)) chip.after("");
  keepLastLineOpen();
  syncComposerEmptyState();
  if (caret && composer.firstChild !== before) setComposerCaret(caret.start, caret.end);
}

export function clearActiveComposerSkillFromComposer(): void {
  const text = getComposerText();
  const { start } = getComposerCaret();
  bindComposerSkill(null);
  setComposerText(text, start);
  render();
}

export function isComposerEmpty(): boolean {
  return (
    getComposerText().trim() === "" && state.composerAttachments.length === 0 && state.activeComposerSkillId === null
  );
}
