// What typing, deleting and the keys do in the composer.
import { el } from "../../shell/elements.ts";
import { generations } from "../../shell/guards.ts";
import { draftChanged } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { isComposerBusy } from "../../shell/turns/composer-mode.ts";
import { handleSubmit } from "../../shell/turns/send/submit.ts";
import { handleMentionKey, refreshMentions } from "../mentions/mentions.ts";
import { neighbours } from "../neighbours.ts";
import { syncComposerSendButtonState } from "../send-button.ts";
import { resolveComposerSkillBeforeInputAction } from "./before-input.ts";
import {
  clearActiveComposerSkillFromComposer,
  draftHistory,
  getComposerCaret,
  getComposerText,
  insertComposerTextAtCaret,
  keepCaretWhileAway,
  keepLastLineOpen,
  keepTextInBlocks,
  renderComposerSkillChip,
  setComposerText,
  syncComposerEmptyState,
} from "./composer-text.ts";

export function listenToComposerInput(): void {
  const { composer } = el;
  composer.addEventListener("beforeinput", handleBeforeInput);
  composer.addEventListener("input", (event) => handleInput((event as InputEvent).inputType));
  composer.addEventListener("keydown", handleKey);
  let before = { text: "", start: 0, end: 0 };
  composer.addEventListener("compositionstart", () => {
    before = { text: getComposerText(), ...getComposerCaret() };
    state.isComposerComposing = true;
  });
  composer.addEventListener("compositionend", ({ data }) => {
    state.isComposerComposing = false;
    // Here nothing could be prevented, so the composed lines are written anew.
    if (data.includes("\n")) {
      const { text, start, end } = before;
      setComposerText(text.slice(0, start) + data + text.slice(end), start + data.length);
    }
    handleInput();
  });
  keepCaretWhileAway();
}

/** Writes at the caret as if the user had typed it. */
export function typeIntoComposer(text: string): void {
  insertComposerTextAtCaret(text);
  followEdit();
}

function handleBeforeInput(event: InputEvent): void {
  if (isTextOfItsOwn(event)) {
    event.preventDefault();
    const [place] = event.getTargetRanges();
    if (place) selectRange(place);
    typeIntoComposer(event.data!);
    return;
  }
  const { start, end } = getComposerCaret();
  const action = resolveComposerSkillBeforeInputAction({
    activeSkillId: state.activeComposerSkillId,
    text: getComposerText(),
    selectionStart: start,
    selectionEnd: end,
    inputType: event.inputType,
    composing: event.isComposing || state.isComposerComposing,
  });
  if (action === "none") return;
  event.preventDefault();
  if (action === "clear-skill") clearActiveComposerSkillFromComposer();
  else setComposerText("", 0);
  followEdit();
}

/**
 * Of dictated lines the browser makes blocks that run into the text around them, and it takes seconds for a long text,
 * which is then to be split after all.
 */
function isTextOfItsOwn({ inputType, data }: InputEvent): boolean {
  const isSetIn = inputType === "insertText" || inputType === "insertFromDrop";
  return isSetIn && data !== null && (data.includes("\n") || data.length > 1_000);
}

const selectRange = ({ startContainer, startOffset, endContainer, endOffset }: StaticRange) =>
  getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);

function handleInput(inputType?: string): void {
  // The Edit menu works on the browser's history, which has just changed the text in its own way.
  if (inputType === "historyUndo" || inputType === "historyRedo") {
    travel(inputType === "historyUndo" ? "undo" : "redo");
    return;
  }
  generations.composerDraftRevision++;
  draftChanged.emit();
  if (!state.isComposerComposing) {
    // A deleted selection may have taken the chip along, or left the last line without its break.
    renderComposerSkillChip();
    keepLastLineOpen();
    draftHistory.record({ text: getComposerText(), caret: getComposerCaret().end }, inputType);
    keepTextInBlocks();
  }
  followEdit();
}

function followEdit(): void {
  neighbours.syncDraft(isComposerBusy());
  syncComposerEmptyState();
  syncComposerSendButtonState();
  if (state.isComposerComposing) return;
  state.composerMentionDismissed = false;
  void refreshMentions();
}

function travel(direction: "undo" | "redo"): void {
  const version = draftHistory[direction]();
  if (!version) return;
  setComposerText(version.text, version.caret);
  followEdit();
}

function handleKey(event: KeyboardEvent): void {
  if (event.isComposing || state.isComposerComposing) return;
  if (handleMentionKey(event)) {
    event.preventDefault();
    return;
  }
  const act = actionFor(event);
  if (!act) return;
  event.preventDefault();
  act();
}

function actionFor({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): (() => unknown) | undefined {
  if (key === "Enter" && (ctrlKey || shiftKey)) return () => typeIntoComposer("\n");
  if (key === "Enter" && !altKey && !metaKey) return handleSubmit;
  if (altKey || !(ctrlKey || metaKey)) return undefined;
  // With Caps Lock on, the letters are capitals.
  if (key.toLowerCase() === "z") return () => travel(shiftKey ? "redo" : "undo");
  if (key.toLowerCase() === "y" && ctrlKey) return () => travel("redo");
  return undefined;
}
