// The creator: prompts, references and settings in a column, the results beside it.
import { html, render, type TemplateResult } from "lit-html";
import { IMAGE_RESOLUTIONS } from "../../../../shared/media/image-sizes.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { tabList } from "../../../controls/panels/tabs.ts";
import { refreshPromptCorvantaCredits } from "../billing/balance.ts";
import { generateAction, supportsRatio } from "../generation/generate-button.ts";
import { runPromptCorvantaGeneration } from "../generation/run-batch.ts";
import { t as generationTexts } from "../generation/texts.ts";
import { reportShownResult } from "../history/name-results.ts";
import { refreshPromptCorvantaImageHistory } from "../history/refresh-history.ts";
import { generateFoot } from "../look/generate-foot.ts";
import { ratioChoice } from "../look/ratio-choice.ts";
import { settingField, settingGrid, stageHead, stepBar, studioLayout, studioSection } from "../look/studio-layout.ts";
import { iconAction } from "../look/task-card.ts";
import { unreadDot } from "../look/unread-dot.ts";
import { renderPromptCorvantaReferencePreview } from "../references/reference-row.ts";
import { renderPromptCorvantaGallery } from "../results/result-gallery.ts";
import { t as resultTexts } from "../results/texts.ts";
import { collapsePromptCorvantaExpandedTask, isPromptCorvantaCreatorBlankClick } from "../tasks/card-expansion.ts";
import { addPromptCorvantaTask } from "../tasks/edit-tasks.ts";
import {
  isPromptCorvantaTaskEditable,
  PROMPT_CORVANTA_PENDING_TASK_LIMIT,
  promptCorvantaPendingTaskCount,
} from "../tasks/image-task.ts";
import { promptCorvantaInspirationStrip } from "../tasks/inspiration-strip.ts";
import {
  applyPreferredModel,
  COMMON_RATIOS,
  chooseModel,
  chooseRatio,
  chooseResolution,
  FURTHER_RATIOS,
  modelOptions,
  outputSettings,
} from "../tasks/output-settings.ts";
import { focusPromptCorvantaTaskEditor } from "../tasks/prompt-field.ts";
import { openPromptCorvantaTaskRemoveDialog } from "../tasks/remove-dialog.ts";
import { renderPromptCorvantaTaskList } from "../tasks/task-list.ts";
import { hasPromptCorvantaDraftContent } from "../tasks/task-queue.ts";
import { t as taskTexts } from "../tasks/texts.ts";
import { renderPromptCorvantaDramaMaterialContext } from "./drama-material.ts";
import { getSelectedPromptCorvantaTask, type ImageStudio, updateCreator } from "./image-studio.ts";
import type { CreatorSlice } from "./panel-state.ts";
import { setPromptCorvantaCreatorStep, showLibrary } from "./studio-views.ts";
import { t } from "./texts.ts";
import "./creator.css";

/**
 * Draws the whole creator from the state. The task list, references and gallery are drawn into
 * elements of their own, and the layout then only puts those elements in their places.
 */
export function renderPromptCorvantaCreator(studio: ImageStudio): void {
  applyPreferredModel(studio);
  // Read after applyPreferredModel: updates replace panelState and its creator slice instead of
  // changing them, so a reference taken earlier could be out of date.
  const { creator } = studio.panelState;
  const { creatorView, taskList, references, gallery } = studio.elements;
  renderPromptCorvantaTaskList(studio);
  renderPromptCorvantaReferencePreview(studio);
  renderPromptCorvantaGallery(studio);
  render(
    studioLayout({
      step: creator.activeStep,
      stepBar: creatorSteps(studio),
      prompt: html`${renderPromptCorvantaDramaMaterialContext(studio)}
      ${studioSection(taskTexts("queue"), taskList, queueTools(studio))} ${promptCorvantaInspirationStrip(studio)}
      ${references}`,
      setup: studioSection(t("output"), outputControls(studio)),
      foot: renderPromptCorvantaGenerateAction(studio),
      stage: html`${stageHead(renderPromptCorvantaImageResultTabs(studio), provenance(creator))} ${gallery}`,
    }),
    creatorView,
  );
}

/** For the whole creator, once. */
export function bindCreator(studio: ImageStudio): void {
  // The listener sits on the container, which outlasts each drawing of its content. Binding it
  // again with every render would pile up listeners.
  studio.elements.creatorView.addEventListener("click", ({ target }) => {
    if (isPromptCorvantaCreatorBlankClick(studio, target)) collapsePromptCorvantaExpandedTask(studio);
  });
}

/**
 * The order matters: the back button finds its goal by position in this list.
 */
const STEPS = ["setup", "prompt", "results"] as const;

function creatorSteps(studio: ImageStudio): TemplateResult {
  const { activeStep } = studio.panelState.creator;
  // From "prompt", at index 1, this gives "setup". From "setup" the index is -1, which yields
  // undefined, and the back button then leads out of the creator to the library.
  const previous = STEPS[STEPS.indexOf(activeStep) - 1];
  return stepBar({
    label: t("steps"),
    value: activeStep,
    steps: STEPS.map((value) => ({ value, label: t(value) })),
    back: {
      label: t("previousStep"),
      run: () => (previous ? setPromptCorvantaCreatorStep(studio, previous) : showLibrary(studio)),
    },
    choose: (step) => setPromptCorvantaCreatorStep(studio, step),
  });
}

function queueTools(studio: ImageStudio): TemplateResult[] {
  const { tasks } = studio.panelState.creator;
  // Only pending tasks count towards the limit, so the list itself may be longer than the limit
  // while the button still adds.
  const isFull = promptCorvantaPendingTaskCount(tasks) >= PROMPT_CORVANTA_PENDING_TASK_LIMIT;
  return [
    iconAction({
      label: taskTexts("clearDrafts"),
      icon: "eraser",
      disabled: !hasPromptCorvantaDraftContent(tasks),
      // Null stands where a task's id would go: this button is about the drafts as a whole, not
      // about one task.
      run: () => openPromptCorvantaTaskRemoveDialog(studio, null),
    }),
    // A full list says so when it is pressed.
    iconAction({
      label: taskTexts(isFull ? "taskLimit" : "addTask"),
      icon: "plus",
      adds: true,
      // The selected id is read from the studio after the task has been added. The `tasks` taken
      // above, and any id noted at drawing time, would describe the state before the press.
      run() {
        addPromptCorvantaTask(studio);
        focusPromptCorvantaTaskEditor(studio, studio.panelState.creator.selectedTaskId);
      },
    }),
  ];
}

/**
 * Shows the output settings of the selected task. Ratio and model come from the creator's copies
 * of that task, which updateTask keeps in step with it.
 */
function outputControls(studio: ImageStudio): TemplateResult {
  const { aspectRatio, imageModel } = studio.panelState.creator;
  const task = getSelectedPromptCorvantaTask(studio);
  // With no task selected the controls stay usable; they are locked only when there is a task and
  // it can no longer be edited.
  const disabled = task !== undefined && !isPromptCorvantaTaskEditable(task);
  // When `size` is set, it is shown as it stands in place of the resolution menu; the menu appears
  // only if size is null or undefined.
  const { model, resolution, size } = outputSettings(studio);
  // Serves both the common and the further ratios. A ratio that the current model doesn't support
  // stays in the list and carries the reason, so switching models changes no list.
  const ratios = (values: readonly string[], label: string) =>
    ratioChoice({
      label,
      value: aspectRatio,
      ratios: values.map((ratio) => ({
        value: ratio,
        label: ratio,
        ...(!supportsRatio(imageModel, ratio) && { unsupported: taskTexts("ratioUnsupported") }),
      })),
      disabled,
      choose: (ratio) => chooseRatio(studio, ratio),
    });
  // The further ratios unfold by themselves when the current one is among them; otherwise the
  // chosen value would be hidden behind a closed heading.
  return html`<div data-prompt-setting="ratio">
      ${ratios(COMMON_RATIOS, taskTexts("ratio"))}
      <details class="disclosure" ?open=${FURTHER_RATIOS.includes(aspectRatio as never)}>
        <summary>${icon("chevron-right")}${taskTexts("moreRatios")}</summary>
        ${ratios(FURTHER_RATIOS, taskTexts("moreRatios"))}
      </details>
    </div>
    ${settingGrid(html`
      <div data-prompt-setting="model">
        ${settingField(
          taskTexts("model"),
          selectControl({
            label: taskTexts("model"),
            value: model,
            options: modelOptions(studio, model),
            disabled,
            choose: (chosen) => chooseModel(studio, chosen),
          }),
        )}
      </div>
      <div data-prompt-setting="resolution">
        ${settingField(
          taskTexts("resolution"),
          size ??
            selectControl({
              label: taskTexts("resolution"),
              value: resolution,
              options: IMAGE_RESOLUTIONS.map((tier) => ({ value: tier, label: tier })),
              disabled,
              choose: (chosen) => chooseResolution(studio, chosen),
            }),
        )}
      </div>
    `)}`;
}

/**
 * Joins three sources into the foot: generateAction for the button and its quote, studio.status
 * for the line beside it, and outputSettings for the note on cost.
 */
function renderPromptCorvantaGenerateAction(studio: ImageStudio): TemplateResult {
  const action = generateAction(studio);
  const { content, tone } = studio.status;
  const { hint } = outputSettings(studio);
  const { quote } = action;
  // No price is named if there is no quote, if the quote isn't allowed, or if the cost is billed
  // elsewhere. Even with a price, the button shows it only while the action has at least one task.
  const price = quote?.allowed && !quote.isBilledElsewhere ? quote.amountLabel : undefined;
  // The retry link needs both a billing port and an action that isn't ready. Without the port,
  // pictures cost credits and there are no billing data to read again.
  return generateFoot({
    status: content,
    tone,
    costNote: hint,
    ...(studio.options.imageBilling &&
      !action.isReady && {
        noteAction: {
          label: generationTexts("retryBilling"),
          disabled: studio.isReadingBilling,
          // The link is disabled through isReadingBilling for as long as this runs, so a second
          // press starts no parallel read.
          run: () => void readBillingAgain(studio),
        },
      }),
    button: {
      label: action.label,
      icon: "sparkles",
      // It keeps the focus while the prices are read: the dialog gives it back.
      disabled: action.isDisabled && !studio.isReadingPrices,
      busy: action.isBusy,
      ...(price !== undefined && action.tasks.length > 0 && { price }),
      run: () => void runPromptCorvantaGeneration(studio),
    },
  });
}

/**
 * Reads the billing data and then the credits, one after the other. The flag is raised and drawn
 * before the first wait, so the retry link is locked at once, and it is lowered and drawn again
 * when both are done.
 */
async function readBillingAgain(studio: ImageStudio): Promise<void> {
  studio.isReadingBilling = true;
  studio.render(false);
  // The line beside the button then says what is missing.
  await studio.options.imageBilling?.refresh().catch(() => {});
  // Runs even if the refresh above failed, because its rejection is swallowed there.
  await refreshPromptCorvantaCredits(studio);
  studio.isReadingBilling = false;
  studio.render(false);
}

/** Beside the tabs, where its arrival moves no picture. */
const provenance = ({ history, resultSource }: CreatorSlice): string =>
  (history.view === "current" && resultSource?.provenance()) || "";

/**
 * The unread dot belongs to the current results alone; the history tab carries none.
 */
function renderPromptCorvantaImageResultTabs(studio: ImageStudio): TemplateResult {
  const { history } = studio.panelState.creator;
  return tabList<CreatorSlice["history"]["view"]>({
    name: "image-results",
    label: resultTexts("results"),
    value: history.view,
    options: [
      { value: "current", label: html`${resultTexts("current")}${unreadDot("image-result")}` },
      { value: "history", label: resultTexts("history") },
    ],
    choose(view) {
      // The history slice is read anew here, not taken from the `history` above: it may have been
      // replaced since the tabs were drawn, and spreading the old one would undo that change. The
      // new view is stored and drawn before reportShownResult is called, so that it finds the
      // state the user now sees.
      updateCreator(studio, { history: { ...studio.panelState.creator.history, view } });
      studio.render(false);
      reportShownResult(studio);
      // A picture that was ordered before the window was loaded again has arrived unnoticed.
      if (view === "history") void refreshPromptCorvantaImageHistory(studio, { recover: false });
    },
  });
}
