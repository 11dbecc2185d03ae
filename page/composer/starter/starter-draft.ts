// How the guide reads and writes the page's draft.
import { generations } from "../../shell/guards.ts";
import { render } from "../../shell/render.ts";
import { draftWorkspacePath } from "../../shell/selectors.ts";
import { state } from "../../shell/state.ts";
import { isComposerBusy } from "../../shell/turns/composer-mode.ts";
import { getComposerText, renderComposerSkillChip, setComposerText } from "../editing/composer-text.ts";
import { closeComposerMentions } from "../mentions/mention-state.ts";
import { refreshMentions } from "../mentions/mentions.ts";
import { neighbours } from "../neighbours.ts";
import { activeComposerSkillEntry, findConversationSkill } from "../skills/active-skill.ts";
import { sameDraft, type ThreadStarterDraftSnapshot } from "./preset-state.ts";

/** A skill that a card bound never follows the user into another thread. */
export function syncThreadStarterSkillBinding(): void {
  const binding = state.threadStarterSkillBinding;
  // The skill is compared before the thread. With a binding for doc-process and planner now
  // active, only the record goes and planner stays; testing the thread first could clear a skill
  // that the user picked.
  if (!binding) return;
  if (binding.skillId !== state.activeComposerSkillId) state.threadStarterSkillBinding = null;
  else if (binding.sessionId !== state.session?.id) bindStarterSkill(null);
}

export function bindStarterSkill(skillId: string | null): void {
  state.activeComposerSkillId = skillId;
  // Without a session the skill becomes active but no binding is recorded, so a later snapshot
  // reports it as chosenSkillId.
  state.threadStarterSkillBinding = skillId && state.session ? { sessionId: state.session.id, skillId } : null;
}

export function creativeStarterDraftSnapshot(): ThreadStarterDraftSnapshot {
  // Must run before the state is read, or the snapshot could carry a binding from another thread.
  syncThreadStarterSkillBinding();
  const { activeComposerSkillId: skillId, threadStarterSkillBinding: binding } = state;
  const skill = activeComposerSkillEntry();
  return {
    sessionId: state.session?.id ?? null,
    revision: generations.composerDraftRevision,
    text: getComposerText(),
    ...(binding ? { automaticSkill: { ...binding } } : skillId && { chosenSkillId: skillId }),
    contextKey: JSON.stringify([
      skillId,
      binding,
      skill && [skill.status, skill.useInConversation],
      state.activeComposerExpert,
      draftWorkspacePath(),
      neighbours.currentAccountModelPreference(),
      state.composerAttachments.map(({ id }) => id),
      state.threadStarterPosterSessionId,
      state.videoReelmarkPendingContinuation,
    ]),
  };
}

export const canWriteDraft = (): boolean => state.session !== null && !isComposerBusy() && !state.isComposerComposing;

/** Starts the draft anew: it no longer goes to the image creator, nor on with a video. */
export function writeStarterDraft(text: string): void {
  state.threadStarterPosterSessionId = null;
  state.videoReelmarkPendingContinuation = null;
  setComposerText(text);
  closeComposerMentions();
  // The refresh is not awaited, so callers can read the draft back at once; the render follows
  // when the mentions are ready.
  void refreshMentions().then(render);
}

export function replaceCreativeStarterDraft(text: string, expected: ThreadStarterDraftSnapshot): boolean {
  // The revision is part of the comparison, so typing a letter and deleting it again is enough to
  // refuse the write.
  if (!canWriteDraft() || !sameDraft(creativeStarterDraftSnapshot(), expected)) return false;
  // Removes only a skill that a card bound. One that the user chose has no binding and stays
  // active.
  if (state.threadStarterSkillBinding) bindStarterSkill(null);
  writeStarterDraft(text);
  return true;
}

export function restoreCreativeStarterDraft(
  saved: ThreadStarterDraftSnapshot,
  expected: ThreadStarterDraftSnapshot,
): boolean {
  const { automaticSkill, chosenSkillId = null } = saved;
  // Tested before anything is written, so an undo whose bound skill is gone leaves the present
  // draft as it was. A missing chosen skill does not refuse: the text returns without it.
  if (
    automaticSkill &&
    !(automaticSkill.sessionId === state.session?.id && findConversationSkill(automaticSkill.skillId))
  )
    return false;
  if (!replaceCreativeStarterDraft(saved.text, expected)) return false;
  // Binding has to follow the replacement, which clears any card's binding. The other branch fills
  // only an empty slot, so a skill that is still active is not overwritten.
  if (automaticSkill) bindStarterSkill(automaticSkill.skillId);
  else state.activeComposerSkillId ??= findConversationSkill(chosenSkillId)?.id ?? null;
  renderComposerSkillChip();
  return true;
}
