/*
 * Takes a draft out of the composer for sending and keeps what is needed to undo that. takeDraft
 * copies the state, clears it and then records the context; the restore function that it returns
 * holds on to those copies and compares the context when it is called. Whatever else a caller
 * needs of the composer has to be read before takeDraft.
 */
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import type { ExpertSelection, PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { getComposerText, isComposerEmpty, setComposerText } from "../../../composer/editing/composer-text.ts";
import { neighbours } from "../../../composer/neighbours.ts";
import { bindComposerSkill, findConversationSkill } from "../../../composer/skills/active-skill.ts";
import { generations } from "../../guards.ts";
import { draftWorkspacePath } from "../../selectors.ts";
import { state } from "../../state.ts";
import { isDraftShown, returnToLeftDraft } from "../../threads/drafts.ts";

export interface SubmittedDraft {
  attachments: PromptAttachmentSnapshot[];
  expert: ExpertSelection | null;
  workspacePath: string;
  /**
   * Puts the draft back, but only into an untouched composer that still means the same, or where the user has left the
   * thread without beginning another one. Returns whether they see it.
   */
  restoreSubmittedDraft(): boolean;
}

/** What must not change between sending a draft and getting it back. */
function draftContext(): string {
  const model = neighbours.currentAccountModelPreference();
  return JSON.stringify([state.session?.id, generations.composerDraftRevision, draftWorkspacePath(), model]);
}

/** Empties the composer, and returns what it held beside its text. */
export function takeDraft(session: Session): SubmittedDraft {
  const text = getComposerText();
  const { composerAttachments: attachments, activeComposerSkillId: skillId, activeComposerExpert: expert } = state;
  const { threadStarterSkillBinding: binding, videoReelmarkPendingContinuation: continuation } = state;
  const selection = neighbours.snapshotSelection();
  const workspacePath = draftWorkspacePath();

  state.composerAttachments = [];
  state.activeComposerExpert = null;
  bindComposerSkill(null);
  setComposerText("");
  // Recorded after the clearing, so whatever that changed belongs to the baseline and only later
  // changes count.
  const context = draftContext();

  function restoreSubmittedDraft(): boolean {
    if (!isDraftShown(session)) {
      const { modelPreference: model } = session;
      returnToLeftDraft(session, { text, attachments, skillId, expert, folder: workspacePath, model });
      return false;
    }
    const chosenExpert = state.activeComposerExpert;
    if (draftContext() !== context || !isComposerEmpty() || state.videoReelmarkPendingContinuation) return false;
    // An expert chosen since then blocks the return only if it differs from the one sent: with A
    // sent, B blocks, while A or none lets A come back.
    if (chosenExpert && canonicalJson(chosenExpert) !== canonicalJson(expert)) return false;
    // Looked up anew by id: if the skill is no longer found, the draft returns without it and
    // without its binding.
    const skill = findConversationSkill(skillId);
    state.composerAttachments = attachments;
    state.activeComposerSkillId = skill?.id ?? null;
    state.threadStarterSkillBinding = skill && binding && { ...binding, sessionId: session.id };
    state.activeComposerExpert = expert;
    state.videoReelmarkPendingContinuation = continuation;
    setComposerText(text);
    // The selection refers to the text, which therefore has to be back first.
    neighbours.restoreSelection(selection);
    return true;
  }
  return { attachments, expert, workspacePath, restoreSubmittedDraft };
}
