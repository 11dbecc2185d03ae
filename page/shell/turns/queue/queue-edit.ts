// The text that the user is giving a waiting prompt. It outlasts the row in which it is typed.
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

let current: QueueEdit | null = null;

export function beginQueueEdit(item: SessionSubmissionSnapshot): void {
  current = { item, text: shownPrompt(item), isSaving: false };
}

export function endQueueEdit(): void {
  current = null;
}

/** The text that the user has reached; undefined for a prompt that isn't being edited. */
export const queueEditText = ({ submissionId }: SessionSubmissionSnapshot): string | undefined =>
  current?.item.submissionId === submissionId ? current.text : undefined;

export function typeQueueEdit(text: string): void {
  if (current) current.text = text;
}

/** Returns true if the prompt has the new text. */
export async function saveQueueEdit(item: SessionSubmissionSnapshot): Promise<boolean> {
  const edit = current;
  const changed = composePrompt(edit?.text.trim() ?? "");
  if (!edit || edit.isSaving || !hasPromptContent({ ...item, ...changed })) return false;
  edit.isSaving = true;
  const isSaved = await editQueuedPrompt(item, changed);
  edit.isSaving = false;
  if (isSaved && current === edit) endQueueEdit();
  return isSaved;
}

/** The prompt may start, as it was, while the user still writes: then the text goes on in the composer. */
export function keepEditOfStartedPrompt(): void {
  const queue = state.submissionQueue;
  if (!current || current.isSaving || queue?.sessionId !== current.item.sessionId) return;
  const { item, text } = current;
  if (queue.items.some((waiting) => waiting.submissionId === item.submissionId && isSubmissionMutable(waiting))) return;
  endQueueEdit();
  if (text.trim() === "" || text.trim() === shownPrompt(item).trim()) return;
  addToComposerText(text);
  showToast(t("editKept"));
}
