/**
 * Decides from the draft and caret whether a deletion drops the active skill, resets an empty
 * draft or stays with the browser. With a skill and "text", a collapsed caret at 0 gives
 * "clear-skill", at 2 "none".
 */
export interface ComposerEdit {
  activeSkillId: string | null;
  text: string;
  selectionStart: number;
  selectionEnd: number;
  inputType: string;
  composing: boolean;
}

/** What a deletion means where the browser has no character to delete. */
export function resolveComposerSkillBeforeInputAction(edit: ComposerEdit): "none" | "clear-skill" | "normalize-empty" {
  const { activeSkillId, text, selectionStart, selectionEnd, inputType, composing } = edit;
  const deletes = inputType === "deleteContentBackward" || inputType === "deleteContentForward";
  if (composing || !deletes || selectionStart !== selectionEnd) return "none";
  if (activeSkillId === null) return text === "" ? "normalize-empty" : "none";
  // Blank text counts as the start wherever the caret stands.
  return selectionStart === 0 || text.trim() === "" ? "clear-skill" : "none";
}
