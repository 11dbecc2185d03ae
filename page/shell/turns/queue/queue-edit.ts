// The texts that the user is giving to waiting prompts. They outlast the rows in which they are typed.
import type { SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import { hasPromptContent, isSubmissionMutable } from "../../../../shared/session/queue/submission-rules.ts";
import { addToComposerText } from "../../../composer/editing/composer-text.ts";
import { showToast } from "../../notices.ts";
import { state } from "../../state.ts";
import { composePrompt } from "../send/compose-prompt.ts";
import { editQueuedPrompt, shownPrompt } from "./queue-actions.ts";
import { t } from "./texts.ts";

interface QueueEdit {
  item: SessionSubmissionSnapshot;
  text: string;
  isSaving: boolean;
}

/** By submission. */
const edits = new Map<string, QueueEdit>();

export function beginQueueEdit(item: SessionSubmissionSnapshot): void {
  edits.set(item.submissionId, { item, text: shownPrompt(item), isSaving: false });
}

export function endQueueEdit({ submissionId }: SessionSubmissionSnapshot): void {
  edits.delete(submissionId);
}

/** The text that the user has reached; undefined for a prompt that isn't being edited. */
export const queueEditText = ({ submissionId }: SessionSubmissionSnapshot): string | undefined =>
  edits.get(submissionId)?.text;

export function typeQueueEdit({ submissionId }: SessionSubmissionSnapshot, text: string): void {
  const edit = edits.get(submissionId);
  if (edit) edit.text = text;
}

/** Saves the text so far. What is typed meanwhile goes on being edited. */
export async function saveQueueEdit(item: SessionSubmissionSnapshot): Promise<void> {
  const edit = edits.get(item.submissionId);
  if (!edit || edit.isSaving) return;
  const { text } = edit;
  const changed = composePrompt(text.trim());
  if (!hasPromptContent({ ...item, ...changed })) return;
  edit.isSaving = true;
  const isSaved = await editQueuedPrompt(item, changed);
  edit.isSaving = false;
  if (isSaved && edit.text === text) endQueueEdit(item);
}

/** A prompt may start, as it was, while the user still writes: then the text goes on in the composer. */
export function keepEditsOfStartedPrompts(): void {
  const queue = state.submissionQueue;
  for (const { item, text, isSaving } of edits.values()) {
    if (isSaving || queue?.sessionId !== item.sessionId) continue;
    const isWaiting = queue.items.some((one) => one.submissionId === item.submissionId && isSubmissionMutable(one));
    if (isWaiting) continue;
    endQueueEdit(item);
    if (text.trim() === "" || text.trim() === shownPrompt(item).trim()) continue;
    addToComposerText(text);
    showToast(t("editKept"));
  }
}
