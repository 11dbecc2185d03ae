// The studio's own controls in the head of the window's panel: mode, work under way, tasks, tutorial.
import { nothing, render } from "lit-html";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaTools } from "../look/tools.ts";
import { act } from "./exclusive-action.ts";
import { isStudioCovered } from "./layers.ts";
import { type DramaMode, modeOf } from "./remembered-place.ts";
import { t } from "./texts.ts";
import type { DramaWorkspace } from "./workspace.ts";

export function drawHead(workspace: DramaWorkspace, switchMode: (mode: DramaMode) => Promise<void>): void {
  const { tools, panel, entryRequired, screens, projects } = workspace;
  // The asset library may be shown in the studio's place.
  if (entryRequired || panel.hidden || isStudioCovered(workspace)) return void render(nothing, tools);
  const { videos, authors } = runningWork(projects);
  const total = videos + authors;
  const showTasks = () => screens.showTasks(workspace);
  const parts = [
    videos > 0 && t("shotsRunning", { count: videos }),
    authors > 0 && t("authorsRunning", { count: authors }),
  ];
  render(
    dramaTools<DramaMode>({
      label: t("mode"),
      value: modeOf(workspace),
      modes: [
        { value: "quick", label: t("quick") },
        { value: "professional", label: t("professional") },
      ],
      choose: (mode) => void act(workspace, () => switchMode(mode)),
      active:
        total > 0
          ? {
              text: parts.filter(Boolean).join(" · "),
              label: t("showProgress"),
              marks: { "data-drama-active-tasks": "" },
              open: showTasks,
            }
          : undefined,
      tasks: {
        label: total > 0 ? t("tasksRunning", { count: total }) : t("tasks"),
        // Beside it is the bell of all pictures and videos, which has the same name.
        tooltip: t("dramaTasks"),
        marks: { "data-drama-tasks": "" },
        run: showTasks,
      },
      guide: { label: t("tutorial"), run: () => screens.showTutorial(workspace) },
    }),
    tools,
  );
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
