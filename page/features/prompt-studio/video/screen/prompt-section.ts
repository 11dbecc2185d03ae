/*
 * Draws the prompt's part of the studio: the section with the column and the saved drafts, and the
 * strip for the library case behind the prompt. The content of the card is a separate export, so
 * `promptSection` places the column without filling it. The text field itself is a lasting element
 * that is only put in its place here. `showPrompt` leads the user back to that field.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { safeCasePreview } from "../../library/case-addresses.ts";
import { inspirationStrip } from "../../look/pictures.ts";
import { studioSection } from "../../look/studio-layout.ts";
import { iconAction, taskCard } from "../../look/task-card.ts";
import { canStartNewVideoTask, startNewVideoTask } from "../controls/leave-draft.ts";
import { promptCorvantaVideoPromptCountLabel, promptCorvantaVideoPromptLimitError } from "../prompt-length.ts";
import type { VideoStudio } from "../studio.ts";
import { t } from "./texts.ts";

export const promptSection = (studio: VideoStudio): TemplateResult =>
  html`${studioSection(
    t("prompt"),
    html`${studio.elements.promptColumn}${studio.elements.draftControls}`,
    iconAction({
      label: t("newTask"),
      icon: "plus",
      disabled: !canStartNewVideoTask(studio),
      run: () => void startNewVideoTask(studio),
    }),
  )}
  ${renderInspiration(studio)}`;

/** The content of the prompt's card. */
export function promptCard({ state, elements, options }: VideoStudio): TemplateResult {
  const { prompt, providerId } = state;
  // The limit belongs to the provider, so changing the provider can mark an untouched prompt as
  // failed.
  const isTooLong = promptCorvantaVideoPromptLimitError(prompt, providerId) !== null;
  // The text is copied as typed, with its outer spaces; trimming only decides whether there is
  // anything to copy. Success and refusal by the clipboard each give a notice.
  return taskCard({
    number: "",
    state: isTooLong ? "failed" : "draft",
    stateLabel: promptCorvantaVideoPromptCountLabel(prompt, providerId),
    actions: html`${iconAction({
      label: t("copy"),
      icon: "copy",
      disabled: prompt.trim() === "",
      run: () =>
        void navigator.clipboard.writeText(prompt).then(
          () => options.notify(t("copied")),
          () => options.notify(t("notCopied")),
        ),
    })}${elements.minimizePrompt}`,
    field: elements.promptField,
  });
}

/** The case of the library that the prompt came from. */
function renderInspiration(studio: VideoStudio): TemplateResult | typeof nothing {
  const { inspiration } = studio.state;
  if (!inspiration) return nothing;
  const { slug, title, sourceUrl, previewUrl, recommendedModels } = inspiration;
  const { api, onReturnToCase, onBackToLibrary } = studio.options;
  // Only the checked address reaches the image. When the check yields none, the strip is drawn
  // without a picture.
  const preview = safeCasePreview(previewUrl);
  // The way back leads to the case itself when it has a slug and the host can open it, otherwise
  // to the library. The source button appears only when the case has an address for it.
  return html`<div class="studio-section">${inspirationStrip({
    title,
    detail: recommendedModels.join(", "),
    media: preview ? html`<img src=${preview} alt="" />` : undefined,
    actions: html`${iconAction({ label: t("editPrompt"), icon: "pencil", run: () => showPrompt(studio) })}
    ${
      sourceUrl
        ? iconAction({ label: t("source"), icon: "external-link", run: () => void api.openExternalUrl(sourceUrl) })
        : nothing
    }
    ${iconAction({
      label: t("toCase"),
      icon: "arrow-back-up",
      run: () => (slug && onReturnToCase ? onReturnToCase(slug) : onBackToLibrary?.()),
    })}`,
  })}</div>`;
}

/**
 * Without a text of its own, a call keeps the status that is already shown.
 */
export function showPrompt(studio: VideoStudio, statusText = studio.state.statusText): void {
  studio.state = { ...studio.state, activeStep: "prompt", statusText };
  studio.render();
  // Comes after the drawing, because an element that isn't displayed can't take the focus.
  studio.elements.prompt.focus();
}
