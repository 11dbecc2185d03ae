/*
 * Keeps a single assistant binding below the video prompt in line with the studio. Each call
 * either removes the binding, lets the existing one follow the current collaboration, or mounts a
 * new one. The callbacks read `studio.state` when they run, not when they are mounted, so the
 * binding goes on working after the state object is replaced. An edit in the assistant writes the
 * prompt into the state and renders, which leads back here.
 */
import { clearPromptEditorExpandTimer, setPromptEditorExpanded } from "../video/prompt-expansion.ts";
import { preparePromptCorvantaVideoSemanticPicker } from "../video/references/frames-to-references.ts";
import { openPromptCorvantaVideoPicker } from "../video/references/picker.ts";
import type { VideoStudio } from "../video/studio.ts";
import { mountPromptCorvantaAiBinding } from "./binding.ts";
import { PROMPT_CORVANTA_VIDEO_AI_CONSTRAINTS } from "./offered-constraints.ts";
import { persistPromptCorvantaVideoRevisionDraft } from "./save-draft.ts";
import { showUnavailableReason } from "./unavailable-hint.ts";
import { ensurePromptCorvantaVideoAiCollaboration } from "./video-context.ts";

/** Brings the assistant below the video prompt in line with the draft. Call it at the end of every render. */
export function mountPromptCorvantaVideoAiAssistant(studio: VideoStudio): void {
  const { options, elements } = studio;
  const reason = options.revisionUnavailableReason?.();
  // Called before the early return and also without a reason, because that is what removes an old
  // hint.
  showUnavailableReason(elements.prompt, reason);
  if (reason || studio.state.isGenerating) {
    unmountPromptCorvantaVideoAiAssistant(studio);
    return;
  }

  // Has to come before the check for a binding: changed settings or references give a new
  // collaboration, which the existing binding must then follow.
  const collaboration = ensurePromptCorvantaVideoAiCollaboration(studio);
  if (studio.promptCorvantaVideoAiBinding) {
    studio.promptCorvantaVideoAiBinding.follow(collaboration);
    return;
  }

  // No local draft is passed, so the references and source are those in the studio at the moment
  // of saving.
  const save = (context: Parameters<typeof persistPromptCorvantaVideoRevisionDraft>[1]) =>
    persistPromptCorvantaVideoRevisionDraft(studio, context);
  const { openHistorySession, rememberDirection } = options;
  studio.promptCorvantaVideoAiBinding = mountPromptCorvantaAiBinding({
    mediaType: "video",
    textarea: elements.prompt,
    collaboration,
    availableConstraints: PROMPT_CORVANTA_VIDEO_AI_CONSTRAINTS,
    prepare: save,
    onPersist: save,
    propose: (_context, request) => options.api.proposePromptCorvantaRevision(request),
    ...(openHistorySession && {
      // The thread that the draft already continues in goes before the one the binding names.
      onOpenThread: (sessionId) => openHistorySession(studio.state.continuationSessionId ?? sessionId),
    }),
    ...(rememberDirection && { onRememberDirection: rememberDirection }),
    onPromptChange(prompt) {
      studio.state = { ...studio.state, prompt, statusText: "" };
      setPromptEditorExpanded(studio, false);
      studio.render();
    },
    onReference: () => void openPromptCorvantaVideoSemanticPicker(studio),
    isExpanded: () => studio.promptEditorExpanded,
    onFocusChange(isExpanded) {
      clearPromptEditorExpandTimer(studio);
      studio.promptEditorExpandSuppressed = !isExpanded;
      setPromptEditorExpanded(studio, isExpanded);
    },
    notify: (text) => options.notify(text),
  });
}

/** Lets the user choose files that the film refers to as a whole. */
async function openPromptCorvantaVideoSemanticPicker(studio: VideoStudio): Promise<void> {
  if (studio.state.isGenerating) return;
  const target = await preparePromptCorvantaVideoSemanticPicker(studio);
  // Without a target from the preparation no picker opens.
  if (target) openPromptCorvantaVideoPicker(studio, "reference", target);
}

/** A request in flight goes on. */
export function unmountPromptCorvantaVideoAiAssistant(studio: VideoStudio): void {
  // The collaboration stays on the studio, so the next mount can take it up again. Calling this
  // without a binding does nothing.
  studio.promptCorvantaVideoAiBinding?.destroy();
  studio.promptCorvantaVideoAiBinding = null;
}
