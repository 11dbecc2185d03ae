// Which preset the draft came from, and the one step back to the draft that it replaced.
import { findCreativePreset, findOfficeScene, officeSceneAction } from "./catalog/lookups.ts";
import type { ThreadStarterAction } from "./catalog/records.ts";

export interface ThreadStarterDraftSnapshot {
  sessionId: string | null;
  /** Raised by every edit. */
  revision: number;
  text: string;
  /** The skill that a starter action bound. */
  automaticSkill?: { sessionId: string; skillId: string };
  /** The skill that the user chose. A card may take it away, and undo brings it back. */
  chosenSkillId?: string;
  /** Everything beside the text that makes the draft what it is. */
  contextKey: string;
}

export interface ThreadStarterSelection {
  sessionId: string | null;
  selectedId: string | null;
  /** Both only for an office scene, which stays selected as long as the draft keeps that context. */
  domain?: "office";
  contextKey?: string;
}

/** How the state reaches the composer. A write is refused when the live draft is no longer the expected one. */
export interface DraftAccess {
  getSnapshot(): ThreadStarterDraftSnapshot;
  replaceText(text: string, expected: ThreadStarterDraftSnapshot): boolean;
  restoreText?(before: ThreadStarterDraftSnapshot, expected: ThreadStarterDraftSnapshot): boolean;
  /** Only false is a refusal. */
  onOfficeAction?(action: ThreadStarterAction): unknown;
}

interface Choice {
  id: string;
  officeContext?: string;
}

export function sameDraft(left: ThreadStarterDraftSnapshot, right: ThreadStarterDraftSnapshot): boolean {
  return (
    left.sessionId === right.sessionId &&
    left.revision === right.revision &&
    left.contextKey === right.contextKey &&
    left.text === right.text &&
    left.automaticSkill?.sessionId === right.automaticSkill?.sessionId &&
    left.automaticSkill?.skillId === right.automaticSkill?.skillId
  );
}

export function createThreadStarterPresetState(draft: DraftAccess) {
  let sessionId: string | null | undefined;
  let choice: Choice | null = null;
  let replaced: {
    before: ThreadStarterDraftSnapshot;
    choice: Choice | null;
    after: ThreadStarterDraftSnapshot;
  } | null = null;

  function sync(): ThreadStarterDraftSnapshot {
    const current = draft.getSnapshot();
    if (current.sessionId !== sessionId || !holdsIn(choice, current)) forget();
    else if (replaced && !sameDraft(current, replaced.after)) replaced = null;
    sessionId = current.sessionId;
    return current;
  }

  function forget(): void {
    choice = null;
    replaced = null;
  }

  /** Runs a write. Returns the step it made, or null unless the same thread's draft now is exactly `text`. */
  function write(text: string, perform: (before: ThreadStarterDraftSnapshot) => unknown): typeof replaced {
    const before = sync();
    const earlier = choice;
    const isRefused = perform(before) === false;
    const after = sync();
    if (isRefused || after.sessionId !== before.sessionId || after.text !== text) return null;
    return { before, choice: earlier, after };
  }

  function select(id: string): boolean {
    sync();
    const preset = findCreativePreset(id);
    if (!preset) return false;
    if (choice?.id === id) return true;
    const step = write(preset.prompt, (before) => draft.replaceText(preset.prompt, before));
    if (!step) return false;
    choice = { id };
    replaced = step;
    return true;
  }

  function selectOffice(id: string): boolean {
    sync();
    const action = officeSceneAction(id);
    if (action?.kind !== "prompt" || !draft.onOfficeAction) return false;
    if (choice?.id === id) return true;
    const after = applyCard(action.prompt, () => draft.onOfficeAction?.(action));
    if (after) choice = { id, officeContext: after.contextKey };
    return after !== null;
  }

  /** Lets a card write its prompt. Nothing is selected afterwards; text that it replaced can be brought back. */
  function applyCard(prompt: string, apply: () => unknown): ThreadStarterDraftSnapshot | null {
    const step = write(prompt, apply);
    if (!step) return null;
    choice = null;
    replaced = step.before.text.trim() === "" ? null : step;
    return step.after;
  }

  function undo(): boolean {
    sync();
    if (!replaced) return false;
    const { before, choice: earlier } = replaced;
    replaced = null;
    const step = write(
      before.text,
      (current) => draft.restoreText?.(before, current) ?? draft.replaceText(before.text, current),
    );
    if (step) choice = holdsIn(earlier, step.after) ? earlier : null;
    return step !== null;
  }

  function snapshot(): ThreadStarterSelection {
    const selection = { sessionId: sync().sessionId, selectedId: choice?.id ?? null };
    const contextKey = choice?.officeContext;
    return contextKey === undefined ? selection : { ...selection, domain: "office", contextKey };
  }

  function restore({ sessionId: owner, selectedId: id, domain, contextKey }: ThreadStarterSelection): void {
    const current = sync();
    replaced = null;
    if (owner !== current.sessionId) return;
    if (domain !== "office") choice = id && findCreativePreset(id) ? { id } : null;
    else if (id && findOfficeScene(id) && contextKey === current.contextKey) choice = { id, officeContext: contextKey };
  }

  function clear(): void {
    sync();
    forget();
  }

  function canUndo(): boolean {
    sync();
    return replaced !== null;
  }

  const selectedId = (): string | null => snapshot().selectedId;
  return { sync, select, selectOffice, applyCard, undo, canUndo, snapshot, restore, clear, cancel: clear, selectedId };
}

function holdsIn(choice: Choice | null, { contextKey }: ThreadStarterDraftSnapshot): boolean {
  return choice?.officeContext === undefined || choice.officeContext === contextKey;
}
