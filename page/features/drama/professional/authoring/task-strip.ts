import { html, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaAuthoringTask } from "../../../../../shared/drama/authoring-records.ts";
import { isDramaSettlementSection } from "../../../../../shared/drama/settlement-sections.ts";
import { icon } from "../../../../controls/icon.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { sectionTitle } from "../../overview/section-titles.ts";
import { shotNumber } from "../board/episode-shots.ts";
import { authoringControl } from "./controls.ts";
import { refineEpisode, reviewEpisode, reviseShot } from "./requests.ts";
import { type AuthoringState, episodeTasks, isPending } from "./state.ts";
import { listedTasks } from "./tasks.ts";
import { t } from "./texts.ts";

/** What the AI does and did for the open episode. Undefined when there is nothing to tell. */
export function taskStrip(state: AuthoringState): TemplateResult | undefined {
  const { canvas } = state;
  const tasks = listedTasks(episodeTasks(state));
  const hasPlan = canvas.episode()?.planningProposal?.status === "pending";
  if (tasks.length === 0) return undefined;
  return html`${repeat(
    tasks,
    ({ kind, targetId }) => `${kind} ${targetId}`,
    (task) => taskRow(state, task),
  )}
  ${
    hasPlan
      ? authoringControl(state, {
          kind: "plan",
          label: t("openPlan"),
          name: "data-professional-plan",
          run: canvas.rooms.authoring.showPlan,
        })
      : ""
  }
  ${
    canvas.options.onTasks
      ? html`<button
          type="button"
          class="drama-pro-ai-task-link"
          @click=${() => canvas.handOff((saved, episodeId) => canvas.options.onTasks?.(saved, episodeId))}
        >
          ${t("allTasks")}
        </button>`
      : ""
  }`;
}

function taskRow(state: AuthoringState, task: DramaAuthoringTask): TemplateResult {
  const { canvas } = state;
  const name = taskName(state, task);
  const { onOpenAuthoringLog } = canvas.options;
  return html`<div class="drama-pro-ai-task" data-status=${task.status} role="status">
    ${statement(state, task, name)}
    ${
      task.status === "failed" && mayRetry(state, task)
        ? html`<button
            type="button"
            class="button small"
            data-professional-ai-retry=${task.id}
            ?disabled=${canvas.isBusy || isPending(state, task.kind, task.targetId)}
            @click=${() => ask(state, task)}
          >
            ${t("retry")}
          </button>`
        : ""
    }
    ${
      task.status === "failed" && onOpenAuthoringLog && canvas.draft
        ? html`<button
            type="button"
            class="button small quiet"
            data-professional-authoring-log=${task.id}
            @click=${() => canvas.handOff((saved) => saved && onOpenAuthoringLog(saved.id, task.id))}
          >
            ${t("log")}
          </button>`
        : ""
    }
    ${viewButton(state, task)}
  </div>`;
}

function statement({ preserved }: AuthoringState, task: DramaAuthoringTask, name: string): TemplateResult {
  if (task.status === "running") {
    return html`<span class="drama-pro-spinner"></span><span>${t("runs", { task: name })}</span
      ><small>${t("mayLeave")}</small>`;
  }
  if (task.status === "failed") {
    const reason = dramaAuthoringErrorMessage(task.errorMessage);
    return html`${icon("alert-circle")}<span>${t("failed", { task: name, reason })}</span>`;
  }
  return html`${icon("check")}<span>${t(preserved.has(task.id) ? "doneAndKept" : "done", { task: name })}</span>`;
}

function taskName({ canvas }: AuthoringState, { kind, targetId = "" }: DramaAuthoringTask): string {
  if (kind === "settlement") return isDramaSettlementSection(targetId) ? sectionTitle(targetId) : t("overview");
  if (kind !== "shot") return t(kind);
  const number = shotNumber(canvas.episode(), targetId);
  return number ? t("revision", { number }) : t("revisionOfGone");
}

const mayRetry = ({ canvas: { options } }: AuthoringState, { kind }: DramaAuthoringTask) =>
  kind !== "settlement" && (kind !== "shot" || options.onReviseShot !== undefined);

function ask(state: AuthoringState, { kind, targetId }: DramaAuthoringTask): unknown {
  const { showPlan, showContinuity, showRefinement } = state.canvas.rooms.authoring;
  if (kind === "plan") return reviewEpisode(state, kind, showPlan);
  if (kind === "continuity") return reviewEpisode(state, kind, showContinuity);
  if (kind === "shot" && targetId !== undefined) return reviseShot(state, targetId);
  return refineEpisode(state, showRefinement);
}

/** Leads to the result, which doesn't open by itself while the user types. */
function viewButton({ canvas }: AuthoringState, { kind, status, targetId }: DramaAuthoringTask): TemplateResult | "" {
  const { showContinuity, showRefinement } = canvas.rooms.authoring;
  const views = { continuity: showContinuity, script: showRefinement, shot: () => canvas.select(targetId) };
  if (status !== "succeeded" || !(kind in views)) return "";
  const show = views[kind as keyof typeof views];
  return html`<button type="button" class="button small" @click=${show}>${t("view")}</button>`;
}
