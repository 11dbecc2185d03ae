import { isImageReferenceRole } from "../../../../shared/media/reference-limits.ts";
import { isLockedTask } from "../generation/generate-button.ts";
import { choosePromptCorvantaReferenceFiles } from "../references/reference-row.ts";
import { type ImageStudio, notifyPromptCorvanta } from "../studio/image-studio.ts";
import { applyPromptCorvantaTaskExpansion, minimizeTask } from "../tasks/card-expansion.ts";
import { updatePromptCorvantaTaskPrompt } from "../tasks/edit-tasks.ts";
import { type ImageTask, isPromptCorvantaTaskEditable } from "../tasks/image-task.ts";
import { mountPromptCorvantaAiBinding } from "./binding.ts";
import { ensurePromptCorvantaImageAiCollaboration } from "./image-context.ts";
import { PROMPT_CORVANTA_IMAGE_AI_CONSTRAINTS } from "./offered-constraints.ts";
import { persistPromptCorvantaImageRevisionDraft } from "./save-draft.ts";
import { showUnavailableReason } from "./unavailable-hint.ts";

/**
 * Brings the assistant of a task's card in line with the task. Call it for every card at every render, after the field
 * editor is mounted: the assistant stays, with whatever is being typed in it, for as long as the task is selected and can
 * be edited.
 */
export function mountPromptCorvantaImageAiAssistant(
  studio: ImageStudio,
  task: ImageTask,
  textarea: HTMLTextAreaElement,
): void {
  const { options, promptCorvantaTaskAiBindings: bindings } = studio;
  const isEditable = isPromptCorvantaTaskEditable(task) && !isLockedTask(studio, task);
  const isOffered = isEditable && task.id === studio.panelState.creator.selectedTaskId;
  const reason = isOffered ? options.revisionUnavailableReason() : undefined;
  showUnavailableReason(textarea, reason);
  if (!isOffered || reason) {
    unmountPromptCorvantaImageAiAssistant(studio, task.id);
    return;
  }

  const collaboration = ensurePromptCorvantaImageAiCollaboration(studio, task);
  const mounted = bindings.get(task.id);
  if (mounted?.textarea === textarea) {
    mounted.follow(collaboration);
    return;
  }
  mounted?.destroy();

  // The card outlives the record that it was drawn from.
  const currentTask = () => studio.panelState.creator.tasks.find(({ id }) => id === task.id) ?? task;
  const save = (context: Parameters<typeof persistPromptCorvantaImageRevisionDraft>[2]) =>
    persistPromptCorvantaImageRevisionDraft(studio, currentTask(), context);
  const binding = mountPromptCorvantaAiBinding({
    mediaType: "image",
    textarea,
    collaboration,
    availableConstraints: PROMPT_CORVANTA_IMAGE_AI_CONSTRAINTS,
    prepare: save,
    // The host takes no image draft without a prompt.
    onPersist: async (context) => context.prompt.trim() && save(context),
    propose: (_context, request) => studio.page.api.proposePromptCorvantaRevision(request),
    onOpenThread: (sessionId) => options.openHistorySession(currentTask().continuationSessionId ?? sessionId),
    onRememberDirection: (request) => options.rememberDirection(request),
    onPromptChange: (prompt) => updatePromptCorvantaTaskPrompt(studio, task.id, prompt),
    onReference(role) {
      if (isImageReferenceRole(role)) choosePromptCorvantaReferenceFiles(studio, { taskId: task.id, role });
    },
    isExpanded: () => studio.promptCorvantaExpandedTaskId === task.id,
    onFocusChange: (isExpanded) => (isExpanded ? applyPromptCorvantaTaskExpansion : minimizeTask)(studio, task.id),
    notify: (text) => notifyPromptCorvanta(studio, text),
  });
  bindings.set(task.id, binding);
}

/** For a card that is taken away. A request in flight goes on. */
export function unmountPromptCorvantaImageAiAssistant(
  { promptCorvantaTaskAiBindings: bindings }: ImageStudio,
  taskId: string,
): void {
  bindings.get(taskId)?.destroy();
  bindings.delete(taskId);
}
