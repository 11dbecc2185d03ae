/*
 * Rebuilds the image creator's unsent tasks from two sources, the copies that the window kept and
 * the drafts stored in the loaded sessions. Both are merged by task id, and what was sent or is
 * blank drops out. The rest replaces the creator's tasks in one update, each with a collaboration
 * of its own, and the reference pictures are read afterwards. The account generation noted before
 * loading decides whether the outcome, good or bad, still concerns the user.
 */
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { promptCorvantaImageRecoveryEligible } from "../history/restore-batch.ts";
import { copiesOf, type ImageStudio, notifyPromptCorvanta, updateCreator } from "../studio/image-studio.ts";
import { createPromptCorvantaTask, type ImageTask, PROMPT_CORVANTA_PENDING_TASK_LIMIT } from "../tasks/image-task.ts";
import { isBlankTask } from "../tasks/task-queue.ts";
import { createPromptCorvantaAiCollaboration } from "./collaboration.ts";
import { promptCorvantaImageAiContext, promptCorvantaImageAiContextKey } from "./image-context.ts";
import { type KeptImageDraft, readKeptImageDrafts } from "./kept-image-drafts.ts";
import { promptCorvantaAiVariables } from "./prompt-variables.ts";
import { type RecoveredImageDraft, recoverPromptCorvantaImageRevisionDrafts } from "./recover-drafts.ts";
import { dismissPromptCorvantaImageRevisionDraft } from "./save-draft.ts";
import { hydratePromptCorvantaContinuationReferences } from "./show-in-creator.ts";
import { submittedPromptCorvantaTargets } from "./stored-targets.ts";

const t = defineTexts({
  restored: { "zh-CN": "已恢复上次保存的图片 Prompt 草稿", "en-US": "Your unsent picture drafts are back" },
  restoredPartly: {
    "zh-CN": "已恢复上次保存的图片 Prompt 草稿；{count} 个参考图已不可用",
    "en-US": "Your unsent picture drafts are back. {count} of their references can't be found",
  },
  failed: {
    "zh-CN": "上次保存的图片 Prompt 草稿暂时无法恢复",
    "en-US": "Your unsent picture drafts can't be read at the moment",
  },
});

interface UnsentDraft extends KeptImageDraft {
  missingReferences: number;
}

/** Brings back what an earlier visit left unsent, once for each account and only into a creator that holds nothing. */
export async function restorePromptCorvantaImageRevisionDrafts(studio: ImageStudio): Promise<void> {
  const { loadRevisionDraftSessions } = studio.options;
  const isBlank = () => promptCorvantaImageRecoveryEligible(studio.panelState.creator);
  // These early returns leave the flag unset, so a later call can still try once the creator is
  // blank.
  if (studio.promptCorvantaRevisionRecoveryAttempted || !loadRevisionDraftSessions || !isBlank()) return;
  // Set before the wait, so that a second call during the loading returns at once. A failed load
  // leaves it set.
  studio.promptCorvantaRevisionRecoveryAttempted = true;
  const account = studio.imageAccountGeneration;
  try {
    const sessions = await loadRevisionDraftSessions();
    // The account may have changed or the user may have begun a task during the wait. Going on
    // would put one account's drafts before another or overwrite the new work.
    if (account !== studio.imageAccountGeneration || !isBlank()) return;
    const drafts = unsentDrafts(studio, sessions);
    // Also set when no draft is left, but not when loading failed, since the kept copies have not
    // been taken over then.
    studio.hasTakenUpImageDrafts = true;
    if (drafts.length > 0) takeUp(studio, drafts);
  } catch (error) {
    if (account !== studio.imageAccountGeneration) return;
    console.warn("The image drafts could not be read:", error);
    notifyPromptCorvanta(studio, t("failed"));
  }
}

/** Of each draft the newer copy, the window's or the host's. */
function unsentDrafts(studio: ImageStudio, sessions: readonly Session[]): UnsentDraft[] {
  const stored = recoverPromptCorvantaImageRevisionDrafts(sessions, sessions.length).map(draftOfHost);
  const { imageTaskIds: sent } = submittedPromptCorvantaTargets(sessions);
  const isThere = (id: string | null) => sessions.some((session) => session.id === id);
  const kept = readKeptImageDrafts(studio).map(({ task, ...revision }): UnsentDraft => {
    const host = stored.find((one) => one.task.id === task.id);
    // Only a higher version on the host wins: host 4 beats kept 3, while at 3 and 3 the kept copy
    // stays.
    if (host && host.contextVersion > revision.contextVersion) return host;
    // A thread that is not among the loaded sessions can't be continued, so the task starts
    // without one.
    const continuationSessionId = isThere(task.continuationSessionId) ? task.continuationSessionId : null;
    return { ...revision, task: createPromptCorvantaTask({ ...task, continuationSessionId }), missingReferences: 0 };
  });
  const others = stored.filter(({ task }) => kept.every((one) => one.task.id !== task.id));
  const unsent = [...kept, ...others].filter(({ task }) => !sent.has(task.id));
  for (const { task } of unsent) {
    // Blank drafts are also given up on the host, or they would be found again on the next visit.
    if (isBlankTask(task)) dismissPromptCorvantaImageRevisionDraft(studio, task.id);
  }
  // The limit comes after the blank ones are gone, so they take no places. Kept drafts stand
  // first, so those that only the host has are cut off first.
  return unsent.filter(({ task }) => !isBlankTask(task)).slice(0, PROMPT_CORVANTA_PENDING_TASK_LIMIT);
}

function takeUp(studio: ImageStudio, drafts: readonly UnsentDraft[]): void {
  const tasks = drafts.map(({ task }) => task);
  // The caller has to pass at least one draft, as the creator's own fields are copied from the
  // first task.
  const [first] = tasks as [ImageTask];
  updateCreator(studio, {
    activeStep: "prompt",
    ...copiesOf(first),
    count: tasks.length,
    tasks,
    selectedTaskId: first.id,
    dirty: false,
  });
  // Both maps go by task, and the tasks they were filled for have just been replaced.
  studio.promptCorvantaImageRevisionOrigins.clear();
  studio.promptCorvantaTaskAiCollaborations.clear();
  for (const { task, contextVersion, preservedConstraints } of drafts) {
    const context = promptCorvantaImageAiContext(task, contextVersion, preservedConstraints);
    studio.promptCorvantaTaskAiCollaborations.set(task.id, {
      collaboration: createPromptCorvantaAiCollaboration({
        context,
        variables: promptCorvantaAiVariables(task.prompt),
      }),
      contextKey: promptCorvantaImageAiContextKey(task),
    });
  }
  studio.render(false);
  // Drafts missing 2, 0 and 1 references give 3, which chooses the text with the count. Kept
  // copies always count as 0.
  const count = drafts.reduce((sum, { missingReferences }) => sum + missingReferences, 0);
  notifyPromptCorvanta(studio, t(count > 0 ? "restoredPartly" : "restored", { count }));
  const references = tasks.flatMap(({ referenceImages }) => referenceImages);
  // Not awaited: the tasks are already on screen, and each picture is filled in when it has been
  // read.
  void hydratePromptCorvantaContinuationReferences(studio, references);
}

function draftOfHost(draft: RecoveredImageDraft): UnsentDraft {
  const { taskId, sessionId, prompt, aspectRatio, model, resolution, billingMode, referenceImages } = draft;
  const task = createPromptCorvantaTask({
    id: taskId,
    prompt,
    aspectRatio,
    model,
    ...(billingMode === "velmora" && { ...gatewayBilling, ...(resolution && { resolution }) }),
    referenceImages,
    continuationSessionId: sessionId,
  });
  const { contextVersion, preservedConstraints, unavailableReferenceIds } = draft;
  return { task, contextVersion, preservedConstraints, missingReferences: unavailableReferenceIds.length };
}
