/*
 * Draws a card for each task that isn't completed and keeps what the studio holds for each task in
 * step with the cards. A pass has a fixed order: state of vanished cards is dropped, the
 * enlargement is corrected, the cards are rendered, and then their prompt fields follow the tasks.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { failureInLanguage } from "../../../texts/media-failures.ts";
import { promptCorvantaFailureText } from "../generation/failure-text.ts";
import { iconAction, taskCard } from "../look/task-card.ts";
import { copyPromptCorvantaText } from "../studio/copy-text.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { minimizeTask } from "./card-expansion.ts";
import { selectPromptCorvantaTask } from "./edit-tasks.ts";
import { hasPrompt, type ImageTask, isActiveTask, isPromptCorvantaTaskEditable } from "./image-task.ts";
import { followTask, promptFieldOf, removePromptFields } from "./prompt-field.ts";
import { openPromptCorvantaTaskRemoveDialog } from "./remove-dialog.ts";
import { t } from "./texts.ts";

export function renderPromptCorvantaTaskList(studio: ImageStudio): void {
  const { elements, panelState, promptCorvantaExpandedTaskId: expanded } = studio;
  const shown = panelState.creator.tasks.filter(({ status }) => status !== "completed");
  forgetAllBut(studio, shown);
  const { selectedTaskId } = panelState.creator;
  // The generate button acts on the enlarged card, which must be the one that the user sees selected.
  if (
    expanded !== selectedTaskId ||
    !shown.some((task) => task.id === expanded && isPromptCorvantaTaskEditable(task))
  ) {
    // For example, an enlarged task that has just been sent turns "queued" and can't be edited, so
    // its card shrinks in this same pass.
    studio.promptCorvantaExpandedTaskId = null;
  }
  // Keyed by id, a card keeps its nodes when an earlier task leaves: after the first of three
  // completes, the other two keep their text fields and only their numbers change, from 02 and 03
  // to 01 and 02.
  render(
    repeat(
      shown,
      ({ id }) => id,
      (task, index) => card(studio, task, index + 1),
    ),
    elements.taskList,
  );
  // This has to follow the rendering, since followTask expects the card in the page. It counts as
  // the cards do, so the field's label and the card's number agree.
  for (const [index, task] of shown.entries()) followTask(studio, task, index + 1);
}

function card(studio: ImageStudio, task: ImageTask, position: number): TemplateResult {
  const { id, status, errorMessage } = task;
  // Read from the studio anew, because the list may have cleared it just before drawing.
  const isExpanded = studio.promptCorvantaExpandedTaskId === id;
  const isSelected = studio.panelState.creator.selectedTaskId === id;
  return html`<article
    class="task-card status-${status} ${isSelected ? "selected" : ""} ${isExpanded ? "expanded" : ""}"
    tabindex="-1"
    data-prompt-task-card
    data-prompt-task-id=${id}
    @click=${(event: MouseEvent) => clickCard(studio, id, event)}
  >
    ${taskCard({
      number: String(position).padStart(2, "0"),
      state: status,
      stateLabel: t(status),
      // Each keeps its own place, so that no focus moves on to its neighbour.
      actions: [
        iconAction({
          label: t("copyPrompt"),
          icon: "copy",
          disabled: !hasPrompt(task),
          run: () => copyPromptCorvantaText(studio, task.prompt),
        }),
        isExpanded
          ? iconAction({ label: t("minimize"), icon: "arrows-minimize", run: () => minimizeTask(studio, id) })
          : nothing,
        isActiveTask(task)
          ? nothing
          : iconAction({
              label: t("removeTask"),
              icon: "x",
              run: () => openPromptCorvantaTaskRemoveDialog(studio, id),
            }),
      ],
      field: promptFieldOf(studio, id).place,
      error: status === "failed" && errorMessage ? failureToTell(studio, errorMessage) : undefined,
    })}
  </article>`;
}

/** Nothing while the result of the order says the same beside the way on. */
function failureToTell({ panelState }: ImageStudio, errorMessage: string): string | undefined {
  const { history, results } = panelState.creator;
  const failure = promptCorvantaFailureText(errorMessage);
  // The comparison is between the texts made from the errors, so two different raw messages with
  // the same text count as one failure.
  const isTold = results.some(
    ({ status, error }) => status === "failed" && promptCorvantaFailureText(error ?? "") === failure,
  );
  // In the history view the card tells the failure even if a result has the same one.
  return isTold && history.view !== "history" ? undefined : failureInLanguage(failure);
}

/** A prompt field selects its task by taking the focus, and the buttons do their own. */
function clickCard(studio: ImageStudio, taskId: string, { target }: MouseEvent): void {
  // A click on a button bubbles up to the card, also from the icon inside it, and would otherwise
  // select the task as well.
  if (target instanceof Element && target.closest("button, .task-prompt")) return;
  selectPromptCorvantaTask(studio, taskId);
}

function forgetAllBut(studio: ImageStudio, shown: readonly ImageTask[]): void {
  // Completed tasks count as gone too, since they aren't among the shown ones.
  const isGone = (taskId: string) => !shown.some(({ id }) => id === taskId);
  removePromptFields(studio, isGone);
  for (const kept of [studio.promptCorvantaTaskAiCollaborations, studio.promptCorvantaImageRevisionOrigins]) {
    for (const taskId of kept.keys()) if (isGone(taskId)) kept.delete(taskId);
  }
}
