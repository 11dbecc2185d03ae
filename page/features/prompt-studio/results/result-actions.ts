/*
 * Builds the buttons that lead on from a result: the row of icons for a finished picture and the
 * single button for a failed one. Both ask regenerationOf whether ordering again may be offered,
 * and both hand the press to regenerate, which only opens a refilled task and orders nothing
 * itself. Saving, use as a reference and adding to a library are left to their own modules.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { isSubmissionUncertain, wasChargedWithoutImage } from "../generation/failure-text.ts";
import { iconAction } from "../look/task-card.ts";
import { buildPromptCorvantaContinuationDraft } from "../references/reference-image.ts";
import { openPromptCorvantaContinuation } from "../revision/continue-image.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { promptFieldOf } from "../tasks/prompt-field.ts";
import { ingestAction } from "./ingest-menu.ts";
import { savePromptCorvantaResult } from "./save-copy.ts";
import { t } from "./texts.ts";
import { usePromptCorvantaResultAsReference } from "./use-result.ts";

/** What can be done with a finished picture, in the gallery and in the history. */
export function imageResultActions(studio: ImageStudio, item: ImageResultItem): TemplateResult[] {
  const canRegenerate = regenerationOf(studio, item) !== undefined;
  return [
    iconAction({
      label: t("save"),
      icon: "download",
      busy: studio.saveAttempts.get(item.path)?.isRunning,
      run: () => savePromptCorvantaResult(studio, item),
    }),
    iconAction({
      label: t("useAsReference"),
      icon: "photo-plus",
      run: () => usePromptCorvantaResultAsReference(studio, item),
    }),
    ...(canRegenerate
      ? [
          iconAction({
            label: t("regenerate"),
            icon: "refresh",
            run: () => regenerate(studio, item),
          }),
        ]
      : []),
    ingestAction(studio, item),
  ];
}

/** The way on from a failure. None for an order that may have arrived: it could be charged twice. */
export function createPromptCorvantaRegenerateButton(
  studio: ImageStudio,
  item: ImageResultItem,
): TemplateResult | undefined {
  const regeneration = regenerationOf(studio, item);
  if (!regeneration) return undefined;
  const isNewTask = regeneration === "newTask";
  return html`<button
    type="button"
    class="button small"
    data-tooltip=${isNewTask ? t("newTaskHint") : nothing}
    data-prompt-regenerate=${item.id}
    @click=${() => regenerate(studio, item)}
  >
    ${icon("refresh")}${t(regeneration)}
  </button>`;
}

/** Leads to the refilled task, which the user can change and order. */
function regenerate(studio: ImageStudio, item: ImageResultItem): void {
  // If the continuation doesn't open, the focus stays where it is. The selected task is read only
  // afterwards, since opening can change it.
  if (!openPromptCorvantaContinuation(studio, item)) return;
  const { selectedTaskId } = studio.panelState.creator;
  if (selectedTaskId) promptFieldOf(studio, selectedTaskId).textarea.focus();
}

/**
 * The answer is also the key of the button's text. With image billing on, an uncertain submission
 * gives undefined, unless the failure is known to have been charged: then it gives "newTask",
 * whose hint warns of a second charge. A result from which no draft can be built gives undefined
 * in either case.
 */
function regenerationOf({ options }: ImageStudio, item: ImageResultItem): "newTask" | "regenerate" | undefined {
  const wasCharged = wasChargedWithoutImage(item);
  const mayBeCharged = options.imageBilling && isSubmissionUncertain(item.error) && !wasCharged;
  if (mayBeCharged || !buildPromptCorvantaContinuationDraft(item)) return undefined;
  return wasCharged ? "newTask" : "regenerate";
}
