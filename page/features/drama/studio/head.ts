// What the window's head and the studio's first line show of it: the mode, the work under way, the help.
import { html, nothing, render, type TemplateResult } from "lit-html";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { segmentedChoice } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { act } from "./exclusive-action.ts";
import { type DramaMode, modeOf } from "./remembered-place.ts";
import { t } from "./texts.ts";
import type { DramaWorkspace } from "./workspace.ts";

export function drawHead(workspace: DramaWorkspace, switchMode: (mode: DramaMode) => Promise<void>): void {
  const { tools, activeLine, entryRequired, screens } = workspace;
  const { videos, authors } = runningWork(workspace.projects);
  const total = videos + authors;
  const tasksLabel = total > 0 ? t("tasksRunning", { count: total }) : t("tasks");
  const showTasks = () => screens.showTasks(workspace);
  const head = html`${segmentedChoice<DramaMode>({
    label: t("mode"),
    value: modeOf(workspace),
    options: [
      { value: "quick", label: t("quick") },
      { value: "professional", label: t("professional") },
    ],
    choose: (mode) => void act(workspace, () => switchMode(mode)),
  })}
    <button
      type="button"
      class="icon-button small ${total > 0 ? "has-active-tasks" : ""}"
      data-drama-tasks
      aria-label=${tasksLabel}
      data-tooltip=${tasksLabel}
      @click=${showTasks}
    >
      ${icon("list-check")}<i class="task-attention-count" aria-hidden="true" ?hidden=${total === 0}></i>
    </button>
    <button
      type="button"
      class="icon-button small"
      aria-label=${t("tutorial")}
      data-tooltip=${t("tutorial")}
      @click=${() => screens.showTutorial(workspace)}
    >
      ${icon("school")}
    </button>`;
  render(entryRequired ? nothing : head, tools);

  activeLine.hidden = total === 0;
  render(total === 0 ? nothing : activeWork(videos, authors, showTasks), activeLine);
}

function activeWork(videos: number, authors: number, showTasks: () => void): TemplateResult {
  const parts = [
    videos > 0 && t("shotsRunning", { count: videos }),
    authors > 0 && t("authorsRunning", { count: authors }),
  ];
  return html`<span class="working drama-task-spinner" aria-hidden="true"></span>
    <span role="status" data-drama-active-label>${parts.filter(Boolean).join(" · ")}</span>
    <button type="button" class="button quiet small" @click=${showTasks}>${t("showProgress")}</button>`;
}

/** How many shots are generated and how many texts the AI writes, in all projects. */
function runningWork(projects: readonly DramaProjectDocument[]): { videos: number; authors: number } {
  const attempts = projects.flatMap(({ generationAttempts }) => generationAttempts);
  const tasks = projects.flatMap(({ authoringTasks }) => authoringTasks ?? []);
  return {
    videos: attempts.filter(({ status }) => status === "queued" || status === "running").length,
    authors: tasks.filter(({ status }) => status === "running").length,
  };
}
