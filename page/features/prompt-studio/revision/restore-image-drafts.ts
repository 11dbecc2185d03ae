import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { promptCorvantaImageRecoveryEligible } from "../history/restore-batch.ts";
import { copiesOf, type ImageStudio, notifyPromptCorvanta, updateCreator } from "../studio/image-studio.ts";
import { createPromptCorvantaTask, type ImageTask } from "../tasks/image-task.ts";
import { createPromptCorvantaAiCollaboration } from "./collaboration.ts";
import { promptCorvantaImageAiContext, promptCorvantaImageAiContextKey } from "./image-context.ts";
import { promptCorvantaAiVariables } from "./prompt-variables.ts";
import { type RecoveredImageDraft, recoverPromptCorvantaImageRevisionDrafts } from "./recover-drafts.ts";
import { hydratePromptCorvantaContinuationReferences } from "./show-in-creator.ts";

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

/** Brings back what an earlier visit left unsent, once for each account and only into a creator that holds nothing. */
export async function restorePromptCorvantaImageRevisionDrafts(studio: ImageStudio): Promise<void> {
  const { loadRevisionDraftSessions } = studio.options;
  const isBlank = () => promptCorvantaImageRecoveryEligible(studio.panelState.creator);
  if (studio.promptCorvantaRevisionRecoveryAttempted || !loadRevisionDraftSessions || !isBlank()) return;
  studio.promptCorvantaRevisionRecoveryAttempted = true;
  const account = studio.imageAccountGeneration;
  try {
    const drafts = recoverPromptCorvantaImageRevisionDrafts(await loadRevisionDraftSessions());
    if (account !== studio.imageAccountGeneration || drafts.length === 0 || !isBlank()) return;
    takeUp(studio, drafts);
  } catch (error) {
    if (account !== studio.imageAccountGeneration) return;
    console.warn("The image drafts could not be read:", error);
    notifyPromptCorvanta(studio, t("failed"));
  }
}

function takeUp(studio: ImageStudio, drafts: readonly RecoveredImageDraft[]): void {
  const tasks = drafts.map(taskOf);
  const [first] = tasks as [ImageTask];
  updateCreator(studio, {
    activeStep: "prompt",
    ...copiesOf(first),
    count: tasks.length,
    tasks,
    selectedTaskId: first.id,
    dirty: false,
  });
  studio.promptCorvantaImageRevisionOrigins.clear();
  studio.promptCorvantaTaskAiCollaborations.clear();
  for (const [index, { contextVersion, preservedConstraints, prompt }] of drafts.entries()) {
    const task = tasks[index]!;
    const context = promptCorvantaImageAiContext(task, contextVersion, preservedConstraints);
    studio.promptCorvantaTaskAiCollaborations.set(task.id, {
      collaboration: createPromptCorvantaAiCollaboration({ context, variables: promptCorvantaAiVariables(prompt) }),
      contextKey: promptCorvantaImageAiContextKey(task),
    });
  }
  studio.render(false);
  const count = drafts.reduce((sum, { unavailableReferenceIds }) => sum + unavailableReferenceIds.length, 0);
  notifyPromptCorvanta(studio, t(count > 0 ? "restoredPartly" : "restored", { count }));
  const references = tasks.flatMap(({ referenceImages }) => referenceImages);
  void hydratePromptCorvantaContinuationReferences(studio, references);
}

function taskOf(draft: RecoveredImageDraft): ImageTask {
  const { taskId, sessionId, prompt, aspectRatio, model, resolution, billingMode, referenceImages } = draft;
  return createPromptCorvantaTask({
    id: taskId,
    prompt,
    aspectRatio,
    model,
    ...(billingMode === "velmora" && { ...gatewayBilling, ...(resolution && { resolution }) }),
    referenceImages,
    continuationSessionId: sessionId,
  });
}
