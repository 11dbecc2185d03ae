// The texts that the user is giving to waiting prompts. They outlast the rows in which they are typed, and the page.
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import { hasPromptContent, isSubmissionMutable } from "../../../../shared/session/queue/submission-rules.ts";
import { addToComposerText } from "../../../composer/editing/composer-text.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { showToast } from "../../notices.ts";
import { state } from "../../state.ts";
import { composePrompt } from "../send/compose-prompt.ts";
import { editQueuedPrompt, shownPrompt } from "./queue-actions.ts";
import { t } from "./texts.ts";

interface QueueEdit {
  sessionId: string;
  submissionId: string;
  /** The prompt as it waits. */
  prompt: string;
  text: string;
}

const KEY = "corvanta.queue-edits";

/** By submission. */
const edits = new Map(keptEdits().map((edit) => [edit.submissionId, edit]));
const saving = new Set<QueueEdit>();

function keptEdits(): QueueEdit[] {
  const kept = readStoredJson(KEY);
  const isEdit = (value: unknown): value is QueueEdit =>
    isRecord(value) && [value.sessionId, value.submissionId, value.prompt, value.text].every(isText);
  return Array.isArray(kept) ? kept.filter(isEdit) : [];
}

const keepEdits = () => writeStoredJson(KEY, [...edits.values()]);

export function beginQueueEdit(item: SessionSubmissionSnapshot): void {
  const { sessionId, submissionId } = item;
  const prompt = shownPrompt(item);
  edits.set(submissionId, { sessionId, submissionId, prompt, text: prompt });
  keepEdits();
}

export function endQueueEdit({ submissionId }: Pick<QueueEdit, "submissionId">): void {
  edits.delete(submissionId);
  keepEdits();
}

export function forgetQueueEdits(sessionId: string): void {
  for (const edit of edits.values()) if (edit.sessionId === sessionId) endQueueEdit(edit);
}

/** The text that the user has reached; undefined for a prompt that isn't being edited. */
export const queueEditText = ({ submissionId }: SessionSubmissionSnapshot): string | undefined =>
  edits.get(submissionId)?.text;

export function typeQueueEdit({ submissionId }: SessionSubmissionSnapshot, text: string): void {
  const edit = edits.get(submissionId);
  if (!edit) return;
  edit.text = text;
  keepEdits();
}

/** Saves the text so far. What is typed meanwhile goes on being edited. */
export async function saveQueueEdit(item: SessionSubmissionSnapshot): Promise<void> {
  const edit = edits.get(item.submissionId);
  if (!edit || saving.has(edit)) return;
  const { text } = edit;
  const changed = composePrompt(text.trim());
  if (!hasPromptContent({ ...item, ...changed })) return;
  saving.add(edit);
  const isSaved = await editQueuedPrompt(item, changed);
  saving.delete(edit);
  if (isSaved && edit.text === text) endQueueEdit(item);
}

/** A prompt may start, as it was, while the user still writes: then the text goes on in the composer. */
export function keepEditsOfStartedPrompts(): void {
  const queue = state.submissionQueue;
  for (const edit of edits.values()) {
    const { sessionId, submissionId, prompt, text } = edit;
    if (saving.has(edit) || queue?.sessionId !== sessionId) continue;
    const isWaiting = queue.items.some((one) => one.submissionId === submissionId && isSubmissionMutable(one));
    if (isWaiting) continue;
    endQueueEdit(edit);
    if (text.trim() === "" || text.trim() === prompt.trim()) continue;
    addToComposerText(text);
    showToast(t("editKept"));
  }
}
