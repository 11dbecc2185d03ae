/*
 * Draws a foldable checklist of the current turn's plan from `state.planPhases`. Phases whose
 * names are known placeholders are filtered out first, and the rest are shown only while an
 * operation is active and at least two of them remain. Folding is a flag in the shared state, so a
 * click changes that flag and asks for a full render instead of touching the elements.
 */
import { render as draw, html, nothing } from "lit-html";
import type { PlanPhase } from "../../../../shared/agent/execution-outline.ts";
import { el } from "../../elements.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { isCurrentSessionOperationActive } from "../../threads/turn-state.ts";
import { t } from "../texts.ts";

export const hasActiveTaskDockRuntime = (): boolean => isCurrentSessionOperationActive();

/** The plans that the host starts with, picks by a word of the prompt or sets after any command say nothing of the task. */
const placeholderPlanTitles = new Set([
  "Shell foundation",
  "Backend integration",
  "Task loop persistence",
  "Developer workflow",
  "Inspect local request shape",
  "Wire backend orchestration",
  "Persist thread state",
  "Verify Windows packaging",
  "Refine workbench layout",
  "Connect shell interactions",
  "Polish session sidebar",
  "Review packaged app",
  "Capture repo context",
  "Stage review workflow",
  "Prepare commit helper",
  "Validate output trail",
  "Capture task intent",
  "Draft plan and scope",
  "Prepare execution path",
  "Review and iterate",
  "Select command from runbook",
  "Execute inside workspace",
  "Run verification loop",
  "Choose next task step",
  "Inspect failure and recover",
  "Retry the loop safely",
  "Choose follow-up action",
  "Interpret grounded fetch/read request",
  "Execute grounded read route",
  "Print grounded result into thread",
]);

/** The steps of the running turn above the composer, as soon as there are two. */
export function renderTaskTodoDock(): void {
  // Without an active operation the list is empty, which hides the dock even if the state still
  // holds a plan.
  const phases = hasActiveTaskDockRuntime() ? state.planPhases.filter(isRealStep) : [];
  const isShown = phases.length > 1;
  el.taskTodoDock.classList.toggle("hidden", !isShown);
  el.taskTodoDock.classList.toggle("collapsed", state.taskDockCollapsed);
  // Drawing `nothing` clears the old rows, so that a hidden dock holds no steps of an earlier
  // turn.
  draw(isShown ? checklist(phases) : nothing, el.taskTodoDock);
}

/**
 * Compares the whole trimmed name, with case. A placeholder that is reworded elsewhere would show
 * up as a step until the set above is changed too.
 */
const isRealStep = ({ name }: PlanPhase): boolean => !placeholderPlanTitles.has(name.trim());

/**
 * Counts and numbers the filtered phases only: with one placeholder and two real steps, the total
 * is 2 and the rows are numbered 1 and 2.
 */
function checklist(phases: readonly PlanPhase[]) {
  const isOpen = !state.taskDockCollapsed;
  const done = phases.filter(({ status }) => status === "done").length;
  return html`<button type="button" class="list-row" data-task-dock-toggle="true" aria-expanded=${isOpen} @click=${toggle}>
      <span>${t("taskDockSummary", { total: phases.length, done })}</span>
      <i class="ti ti-${isOpen ? "minus" : "plus"}" aria-hidden="true"></i>
    </button>
    <ol ?hidden=${!isOpen}>
      ${phases.map(
        ({ name, status }, index) =>
          html`<li class="task-dock-item status-${status === "next" ? "planned" : status}">
            <i class="ti ti-${icons[status]}" aria-hidden="true"></i><span>${index + 1}.</span>${name || t("taskDockEmpty")}
          </li>`,
      )}
    </ol>`;
}

/**
 * `satisfies` demands an icon for each status. "next" and "planned" look the same, as they also
 * share one status class.
 */
const icons = {
  done: "circle-check",
  active: "circle-dot",
  next: "circle",
  planned: "circle",
} as const satisfies Record<PlanPhase["status"], string>;

function toggle(): void {
  state.taskDockCollapsed = !state.taskDockCollapsed;
  render();
}
