import { html, render } from "lit-html";
import { balanceChip } from "../../look/rows.ts";
import { stepBar, studioLayout } from "../../look/studio-layout.ts";
import type { PromptFieldEditor } from "../../prompt-fields/field-editor.ts";
import { mountPromptCorvantaVideoAiAssistant } from "../../revision/video-assistant.ts";
import { returnToLibrary } from "../controls/leave-draft.ts";
import { setPromptEditorExpanded } from "../prompt-expansion.ts";
import { currentVideoDraftKey } from "../saved-drafts/draft-snapshot.ts";
import { scheduleVideoDraftSave } from "../saved-drafts/save-draft.ts";
import type { VideoStep, VideoStudio } from "../studio.ts";
import { renderMaterialSlots } from "./material-slots.ts";
import { modeSection } from "./mode-section.ts";
import { orderFoot } from "./order-foot.ts";
import { promptCard, promptSection } from "./prompt-section.ts";
import { renderVideoSettings } from "./settings.ts";
import { renderPromptCorvantaVideoGallery, stage } from "./stage.ts";
import { t } from "./texts.ts";
import "./video.css";

export interface VideoPlaces {
  /** In the panel's head. */
  tools: HTMLElement;
  /** Marks what can be filled in within the prompt. */
  fieldEditor: PromptFieldEditor | undefined;
}

/** Brings the whole studio in line with its state. It changes nothing else, but for the draft that it has saved. */
export function renderPromptCorvantaVideoPanel(studio: VideoStudio, { tools, fieldEditor }: VideoPlaces): void {
  const { state, elements, options } = studio;
  const { prompt, minimizePrompt } = elements;
  // Writing the same text again would move the caret and end a text composition.
  if (prompt.value !== state.prompt) prompt.value = state.prompt;
  prompt.disabled = state.isGenerating;
  prompt.placeholder = t("placeholder");
  prompt.ariaLabel = t("prompt");
  minimizePrompt.ariaLabel = minimizePrompt.dataset.tooltip = t("minimize");
  setPromptEditorExpanded(studio, studio.promptEditorExpanded);

  renderVideoControls(studio);
  studio.renderDraftControls();
  renderMaterialSlots(studio);
  renderPromptCorvantaVideoGallery(studio);
  const { status } = state.credit;
  render(balanceChip({ label: options.videoBilling.balanceLabel(), state: status }), tools);

  fieldEditor?.update();
  mountPromptCorvantaVideoAiAssistant(studio);
  saveChangedDraft(studio);
}

/** All that follows each letter of the prompt. */
export function renderVideoControls(studio: VideoStudio): void {
  const { state, elements } = studio;
  elements.status.textContent = state.statusText;
  render(promptCard(studio), elements.promptColumn);
  render(
    html`${studioLayout({
      step: state.activeStep,
      stepBar: stepBar({
        label: t("steps"),
        value: state.activeStep,
        steps: (["setup", "prompt", "results"] as const).map((value) => ({ value, label: t(`step.${value}`) })),
        back: { label: t("library"), tooltip: t("toLibrary"), run: () => void returnToLibrary(studio) },
        choose: (step) => showStep(studio, step),
      }),
      prompt: promptSection(studio),
      setup: html`${modeSection(studio)}${renderVideoSettings(studio)}`,
      foot: orderFoot(studio),
      stage: stage(studio),
    })}${elements.referenceInput}`,
    elements.view,
  );
}

function showStep(studio: VideoStudio, activeStep: VideoStep): void {
  studio.state = { ...studio.state, activeStep };
  studio.render();
}

/** Not each letter is saved by itself: the save waits for a pause. */
function saveChangedDraft(studio: VideoStudio): void {
  const key = currentVideoDraftKey(studio);
  if (key === studio.videoDraftObservedKey) return;
  studio.videoDraftObservedKey = key;
  if (key !== "" && key !== studio.videoDraftFingerprint) scheduleVideoDraftSave(studio);
}
