// A draft belongs to the thread for which it was written, and comes back with it. The new chat has one, too: every thread
// that nobody has used yet shows that one, however the user got there.
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import type { ExpertSelection, PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { uniqueByPath } from "../../composer/attachments/attachment-paths.ts";
import { addToComposerText, getComposerText, showDraftText } from "../../composer/editing/composer-text.ts";
import { findConversationSkill } from "../../composer/skills/active-skill.ts";
import { readStoredJson, readStoredValue, removeStoredValue, writeStoredJson } from "../../controls/stored-value.ts";
import { activeWorkspacePath } from "../selectors.ts";
import { draftChanged } from "../signals.ts";
import { state } from "../state.ts";
import { rememberedThread } from "./viewed-thread-memory.ts";

interface Draft {
  text: string;
  attachments: PromptAttachmentSnapshot[];
  skillId: string | null;
  expert: ExpertSelection | null;
  /** In which the prompt would run; empty for the default one. */
  folder: string;
  /** That of the thread. Nobody but its draft keeps the new chat's. */
  model: ModelPreference | undefined;
}

const newChat = "new-chat";
const presentKey = "corvanta.present-draft";
const leftKey = "corvanta.left-drafts";
const formerTextKey = "corvanta.composer-draft";
const formerFolderKey = "corvanta.newThreadFolder";

/** The drafts that the composer doesn't show, by owner; the one left last is the last. */
const leftDrafts = new Map<string, Draft>();
/** The threads to which a prompt was sent, by each id that they had in the page: their records tell so only later. */
const usedThreads = new Map<string, string>();
let folderAtStart: string | null = null;

const ownerOf = (session: Session): string =>
  usedThreads.get(session.id) ?? (isReusableWorkspaceDraft(session) ? newChat : session.id);

export const isNewChatShown = (): boolean => state.session !== null && ownerOf(state.session) === newChat;

const isEmpty = ({ text, attachments, skillId, expert }: Draft): boolean =>
  !(text.trim() || attachments.length || skillId || expert);

/** Whatever ends the page, a reload, the user or a crash: the next one has the drafts again. */
export function keepDrafts(): void {
  leftDrafts.clear();
  const left = readStoredJson(leftKey);
  for (const [owner, draft] of Object.entries(isRecord(left) ? left : {})) leaveDraft(owner, readDraft(draft));
  const former = takeFormerDraft();
  const present = readStoredJson(presentKey) ?? former;
  const owner = isRecord(present) && isText(present.owner) ? present.owner : null;
  const draft = readDraft(present);
  if (owner) leaveDraft(owner, draft);
  folderAtStart = owner === newChat && (draft.folder || !isEmpty(draft)) ? draft.folder : null;
  // The signal comes before a text is set, and not at all for one that is pasted.
  draftChanged.on(() => queueMicrotask(storePresentDraft));
  addEventListener("pagehide", storePresentDraft);
}

/** The folder of the new chat in which the last page ended, if that had a folder or a draft; else null. */
export const newChatAtStart = (): string | null => folderAtStart;

/** What the user has put together for a new chat, if anything. */
export function newChatDraft(): Draft | undefined {
  const draft = isNewChatShown() ? presentDraft() : leftDrafts.get(newChat);
  return draft && !isEmpty(draft) ? draft : undefined;
}

/** For a thread that is about to be the viewed one. */
export function showDraftOf(session: Session): void {
  const owner = ownerOf(session);
  const leaving = state.session && ownerOf(state.session);
  if (owner === leaving) {
    // The starter's skill stays with the draft for which it was chosen.
    state.threadStarterSkillBinding &&= { ...state.threadStarterSkillBinding, sessionId: session.id };
    return;
  }
  if (leaving) {
    leaveDraft(leaving, presentDraft());
    // Its draft is found again whatever an older record of the thread says.
    if (leaving !== newChat) noteUsedThread(leaving);
  }
  const draft = leftDrafts.get(owner);
  leftDrafts.delete(owner);
  showDraft(draft);
  storeLeftDrafts();
  writeStoredJson(presentKey, { ...draft, owner });
}

/** Goes to another thread, whose draft gets what was written for this one. */
export function takeDraftAlong(go: () => void): void {
  const { text, attachments, skillId, expert } = presentDraft();
  showDraft(undefined);
  go();
  state.activeComposerSkillId ??= skillId;
  state.activeComposerExpert ??= expert;
  state.composerAttachments = [...state.composerAttachments, ...attachments];
  if (text) addToComposerText(text);
}

/** A prompt has gone to the thread. What is drafted from then on is for it, also while the page knows it by another id. */
export function noteUsedThread(threadId: string, knownAs = threadId): void {
  usedThreads.set(threadId, threadId).set(knownAs, threadId);
  // Else a page that ends without a word would leave the thread's draft to the new chat.
  storePresentDraft();
}

/** Whether the composer shows the draft to which belongs what was begun in this thread. */
export function isDraftShown(session: Session | null): boolean {
  const shown = state.session;
  if (!session || !shown) return session === shown;
  return session.id === shown.id || ownerOf(session) === ownerOf(shown);
}

/** For a thread that the user has left meanwhile. */
export function attachToLeftDraft(session: Session, added: PromptAttachmentSnapshot[]): void {
  const owner = ownerOf(session);
  const left = leftDrafts.get(owner) ?? readDraft({ folder: session.workspacePath });
  leaveDraft(owner, { ...left, attachments: uniqueByPath([...left.attachments, ...added]) });
  storeLeftDrafts();
}

/** Gives a thread that the user has left its unsent prompt back, unless they have begun another one there. */
export function returnToLeftDraft(session: Session, unsent: Draft): void {
  const owner = ownerOf(session);
  if (leftDrafts.has(owner)) return;
  leaveDraft(owner, unsent);
  storeLeftDrafts();
}

export function forgetDraft(sessionId: string): void {
  if (state.session && ownerOf(state.session) === sessionId) showDraft(undefined);
  if (leftDrafts.delete(sessionId)) storeLeftDrafts();
}

function leaveDraft(owner: string, draft: Draft): void {
  leftDrafts.delete(owner);
  if (!isEmpty(draft)) leftDrafts.set(owner, draft);
}

function presentDraft(): Draft {
  const { composerAttachments, activeComposerSkillId, activeComposerExpert } = state;
  const { session, activeSessionId, welcomeProjectSelectionPath } = state;
  return {
    text: getComposerText(),
    attachments: composerAttachments,
    skillId: activeComposerSkillId,
    expert: activeComposerExpert,
    folder: activeSessionId === null ? (welcomeProjectSelectionPath ?? "") : activeWorkspacePath(),
    model: session?.modelPreference,
  };
}

function showDraft(draft: Draft | undefined): void {
  state.composerAttachments = draft?.attachments ?? [];
  state.activeComposerSkillId = findConversationSkill(draft?.skillId ?? null)?.id ?? null;
  state.threadStarterSkillBinding = null;
  state.activeComposerExpert = draft?.expert ?? null;
  showDraftText(draft?.text ?? "");
}

function storePresentDraft(): void {
  // Before the first thread is in view, the composer holds none of the drafts.
  if (state.session) writeStoredJson(presentKey, { ...presentDraft(), owner: ownerOf(state.session) });
}

/** Where not all have room, those left last are kept. */
function storeLeftDrafts(): void {
  const drafts = [...leftDrafts];
  while (!writeStoredJson(leftKey, Object.fromEntries(drafts)) && drafts.length > 0) drafts.shift();
}

/** Earlier versions kept one text, and a folder with it if it was for a new chat. */
function takeFormerDraft(): (Partial<Draft> & { owner: string }) | null {
  const text = readStoredValue(formerTextKey);
  const folder = readStoredJson(formerFolderKey);
  for (const key of [formerTextKey, formerFolderKey]) removeStoredValue(key);
  if (!text) return null;
  return isText(folder) ? { owner: newChat, text, folder } : { owner: rememberedThread() ?? newChat, text };
}

function readDraft(stored: unknown): Draft {
  const { text, attachments, skillId, expert, folder, model } = isRecord(stored) ? stored : {};
  return {
    text: isText(text) ? text : "",
    attachments: Array.isArray(attachments) ? attachments.filter(isAttachment) : [],
    skillId: isText(skillId) ? skillId : null,
    expert: isExpert(expert) ? expert : null,
    folder: isText(folder) ? folder : "",
    model: isModel(model) ? model : undefined,
  };
}

const isModel = (value: unknown): value is ModelPreference =>
  isRecord(value) && isText(value.modelId) && (value.reasoningEffort === null || isText(value.reasoningEffort));

const isExpert = (value: unknown): value is ExpertSelection =>
  isRecord(value) && [value.expertId, value.expertVersion, value.profileDigest].every(isText);

const isAttachment = (value: unknown): value is PromptAttachmentSnapshot =>
  isRecord(value) && [value.id, value.name, value.path, value.kind].every(isText);
