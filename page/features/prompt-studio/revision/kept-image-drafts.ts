// What the user has put into the image studio and not sent. The window's own storage takes every change, since the window
// may close at any moment; the host's copy, made as soon as the user pauses, also outlasts a window that is killed.
import { draftSessionId } from "../../../../shared/media/revision/identity.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { type ImageStudio, notifyPromptCorvanta } from "../studio/image-studio.ts";
import { hasPrompt, type ImageTask, isPromptCorvantaTaskEditable } from "../tasks/image-task.ts";
import { isBlankTask } from "../tasks/task-queue.ts";
import { AWAITED_STATES } from "./collaboration.ts";
import { ensurePromptCorvantaImageAiCollaboration } from "./image-context.ts";
import { persistPromptCorvantaImageRevisionDraft } from "./save-draft.ts";

const t = defineTexts({
  failed: {
    "zh-CN": "图片草稿暂时无法写入磁盘，请检查剩余空间。",
    "en-US": "Your picture drafts can't be written to the disk. Check how much space is left.",
  },
});

const QUIET_MS = 1000;

export interface KeptImageDraft {
  task: ImageTask;
  contextVersion: number;
  preservedConstraints: string[];
}

const keyOf = ({ options }: ImageStudio) => `corvanta.image-drafts ${options.accountIdentity?.() ?? ""}`;

export function readKeptImageDrafts(studio: ImageStudio): KeptImageDraft[] {
  const stored = readStoredJson(keyOf(studio));
  const isDraft = (value: unknown): value is KeptImageDraft => {
    const task = isRecord(value) && value.task;
    return isRecord(task) && isText(task.id) && isText(task.prompt) && Array.isArray(task.referenceImages);
  };
  return Array.isArray(stored) ? stored.filter(isDraft) : [];
}

/** Called at every drawing, so that no way to change a task can forget it. */
export function keepImageDrafts(studio: ImageStudio): void {
  const { tasks } = studio.panelState.creator;
  if (tasks === studio.keptImageTasks) return;
  studio.keptImageTasks = tasks;
  // An emptied draft is kept as well, or the host's copy would bring back what the user has deleted.
  const drafts = tasks.filter(
    (task) => isPromptCorvantaTaskEditable(task) && !(isBlankTask(task) && !hasHostCopy(task)),
  );
  const kept = drafts.map((task) => draftOf(studio, task));
  const earlier = studio.hasTakenUpImageDrafts ? [] : readKeptImageDrafts(studio);
  const others = earlier.filter(({ task }) => tasks.every(({ id }) => id !== task.id));
  writeStoredJson(keyOf(studio), [...kept, ...others]);

  clearTimeout(studio.imageDraftSaveTimer);
  if (drafts.some(hasPrompt)) studio.imageDraftSaveTimer = setTimeout(() => void saveImageDrafts(studio), QUIET_MS);
}

const hasHostCopy = ({ id, continuationSessionId }: ImageTask) => continuationSessionId === draftSessionId("image", id);

function draftOf(studio: ImageStudio, task: ImageTask): KeptImageDraft {
  const { contextVersion, constraints } = ensurePromptCorvantaImageAiCollaboration(studio, task).snapshot();
  const referenceImages = task.referenceImages.map((reference) => ({ ...reference, dataUrl: null }));
  const plain = { ...task, referenceImages, status: "draft" as const, result: null, batchId: null, errorMessage: null };
  return { task: plain, contextVersion, preservedConstraints: constraints };
}

async function saveImageDrafts(studio: ImageStudio): Promise<void> {
  const account = studio.imageAccountGeneration;
  for (const { id } of studio.panelState.creator.tasks) {
    const task = studio.panelState.creator.tasks.find((one) => one.id === id);
    if (!task || !isPromptCorvantaTaskEditable(task) || !hasPrompt(task)) continue;
    const collaboration = ensurePromptCorvantaImageAiCollaboration(studio, task);
    const context = collaboration.context();
    const content = JSON.stringify(context);
    // The request has saved what it was made for.
    if (studio.savedImageDrafts.get(id) === content || AWAITED_STATES.includes(collaboration.snapshot().state))
      continue;
    try {
      await persistPromptCorvantaImageRevisionDraft(studio, task, context);
      studio.savedImageDrafts.set(id, content);
      studio.hasToldOfFullDisk = false;
    } catch (error) {
      if (account !== studio.imageAccountGeneration) return;
      // Without an account only the window keeps the draft, which is no failure.
      if ((error as Error).cause !== "storage_failed" || studio.hasToldOfFullDisk) continue;
      studio.hasToldOfFullDisk = true;
      notifyPromptCorvanta(studio, t("failed"));
    }
  }
}
