/*
 * Draws the strip of AI tasks for the open episode: a row for each listed task, and links to the
 * waiting plan and to all tasks. `listedTasks` has already narrowed the rows to unfinished or
 * failed work and the newest success. `taskRow` chooses words and buttons by status: a retry goes
 * through `ask` back into the request functions, and a success leads to its result through
 * `viewButton`. Nothing is stored here, so each drawing follows the state and the draft.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaAuthoringTask } from "../../../../../shared/drama/authoring-records.ts";
import { isDramaSettlementSection } from "../../../../../shared/drama/settlement-sections.ts";
import { icon } from "../../../../controls/icon.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { sectionTitle } from "../../overview/section-titles.ts";
import { shotNumber } from "../board/episode-shots.ts";
import { authoringControl } from "./controls.ts";
import { askForPlanAgain, refineEpisode, reviewEpisode, reviseShot } from "./requests.ts";
import { type AuthoringState, episodeTasks } from "./state.ts";
import { listedTasks } from "./tasks.ts";
import { t } from "./texts.ts";

/** What the AI does and did for the open episode. Undefined when there is nothing to tell. */
export function taskStrip(state: AuthoringState): TemplateResult | undefined {
  const tasks = listedTasks(episodeTasks(state));
  if (tasks.length === 0) return undefined;
  const links = linksOf(state);
  // Old news takes as little of the board as it can.
  const isOneLine = tasks.length === 1 && tasks[0]!.status === "succeeded";
  // Kind and target identify a row, since merging leaves one task for each pair within an episode.
  // The id wouldn't do: it changes when the host's record takes over from the canvas's request,
  // and the row would be built anew.
  return html`${repeat(
    tasks,
    ({ kind, targetId }) => `${kind} ${targetId}`,
    (task) =>
      html`<div class="drama-pro-ai-task" data-status=${task.status} role="status">
        ${taskRow(state, task)}${isOneLine ? links : nothing}
      </div>`,
  )}
  ${isOneLine ? nothing : html`<div class="drama-pro-ai-task">${links}</div>`}`;
}

function linksOf(state: AuthoringState): TemplateResult {
  const { canvas } = state;
  const { onTasks } = canvas.options;
  const plan = authoringControl(state, {
    kind: "plan",
    label: t("openPlan"),
    name: "data-professional-plan",
    look: "quiet",
    run: canvas.rooms.authoring.showPlan,
  });
  // A function, so that the button is built only after `onTasks` is known to exist, which the
  // assertion inside relies on.
  const all = () =>
    dramaAction({
      label: t("allTasks"),
      kind: "quiet",
      marks: { "data-professional-tasks": "" },
      run: () => canvas.handOff(onTasks!),
    });
  // A plan that was already settled gets no link, even though the episode still holds it.
  const hasPlan = canvas.episode()?.planningProposal?.status === "pending";
  return html`${hasPlan ? plan : nothing}${onTasks ? all() : nothing}`;
}

function taskRow(state: AuthoringState, task: DramaAuthoringTask): unknown {
  const { canvas } = state;
  const { onOpenAuthoringLog } = canvas.options;
  const name = taskName(state, task);
  if (task.status === "running") {
    return html`<span class="drama-pro-spinner"></span><span>${t("runs", { task: name })}</span
      ><small>${t("mayLeave")}</small>`;
  }
  if (task.status === "succeeded") {
    // `request` notes the id in `preserved` when the user's newer edits were kept, and the row
    // then says so.
    const text = t(state.preserved.has(task.id) ? "doneAndKept" : "done", { task: name });
    return html`${icon("check")}<span>${text}</span>${viewButton(state, task)}`;
  }
  // Reached by whatever is neither running nor succeeded, so such a task is told as a failure.
  const text = t("failed", { task: name, reason: dramaAuthoringErrorMessage(task.errorMessage) });
  return html`${icon("alert-circle")}<span data-tooltip=${text}>${text}</span>
    ${
      mayRetry(state, task)
        ? dramaAction({
            label: t("retry"),
            kind: "quiet",
            marks: { "data-professional-ai-retry": task.id },
            run: () => ask(state, task),
          })
        : nothing
    }
    ${
      onOpenAuthoringLog && canvas.draft
        ? dramaAction({
            label: t("log"),
            kind: "quiet",
            marks: { "data-professional-authoring-log": task.id },
            run: () => canvas.handOff((saved) => saved && onOpenAuthoringLog(saved.id, task.id)),
          })
        : nothing
    }`;
}

function taskName({ canvas }: AuthoringState, { kind, targetId = "" }: DramaAuthoringTask): string {
  // The target of a settlement is a section, not a shot. An unknown or absent section falls back
  // to the general title.
  if (kind === "settlement") return isDramaSettlementSection(targetId) ? sectionTitle(targetId) : t("overview");
  if (kind !== "shot") return t(kind);
  // The shot may have left the episode since the task began; the name then does without a number.
  const number = shotNumber(canvas.episode(), targetId);
  return number ? t("revision", { number }) : t("revisionOfGone");
}

/**
 * `ask` has no request for a settlement, and a shot can be revised again only if the host offers
 * it.
 */
const mayRetry = ({ canvas: { options } }: AuthoringState, { kind }: DramaAuthoringTask) =>
  kind !== "settlement" && (kind !== "shot" || options.onReviseShot !== undefined);

/**
 * Asks with what holds now, not with what the failed task was sent: `reviseShot` reads the present
 * wish and `refineEpisode` the present script. A plan goes through `askForPlanAgain`, so that a
 * continuation stays one.
 */
function ask(state: AuthoringState, { kind, targetId }: DramaAuthoringTask): unknown {
  const { showPlan, showContinuity, showRefinement } = state.canvas.rooms.authoring;
  if (kind === "plan") return askForPlanAgain(state, showPlan);
  if (kind === "continuity") return reviewEpisode(state, kind, showContinuity);
  if (kind === "shot" && targetId !== undefined) return reviseShot(state, targetId);
  return refineEpisode(state, showRefinement);
}

/** Leads to the result, which doesn't open by itself while the user types. */
function viewButton({ canvas }: AuthoringState, { kind, targetId }: DramaAuthoringTask): unknown {
  const { showContinuity, showRefinement } = canvas.rooms.authoring;
  const views = { continuity: showContinuity, script: showRefinement, shot: () => canvas.select(targetId) };
  // Plans and settlements get no button here. A waiting plan has its own link from `linksOf`.
  if (kind !== "continuity" && kind !== "script" && kind !== "shot") return nothing;
  return dramaAction({ label: t("view"), kind: "quiet", run: views[kind] });
}
