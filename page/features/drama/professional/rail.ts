/*
 * Draws the list of projects, with the episodes of the open one beneath its row. It keeps no
 * state: each drawing reads the projects, the draft and the open episode from the canvas again.
 * Clicks on rows run through `canvas.action`, which ignores them while another operation runs, and
 * end in `switchProject`, which saves before it shows anything else. Delete buttons appear only if
 * the host gave the function for them.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { dramaAction } from "../look/action.ts";
import { askToDeleteEpisode, askToDeleteProject } from "./deletion.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { beginProject, episodeLabel, switchProject } from "./projects.ts";

const t = defineTexts({
  empty: { "zh-CN": "从一个故事想法开始。", "en-US": "Begin with an idea for a story." },
  authoring: { "zh-CN": "{count} 个 AI 任务进行中", "en-US": "AI tasks running: {count}" },
  generating: { "zh-CN": "{count} 个镜头生成中", "en-US": "Shots being made: {count}" },
  episodes: { "zh-CN": "{count} 集", "en-US": "Episodes: {count}" },
  newProject: { "zh-CN": "新项目", "en-US": "New project" },
  newEpisode: { "zh-CN": "新建剧集", "en-US": "New episode" },
  deleteProject: { "zh-CN": "删除项目 {title}", "en-US": "Delete the project {title}" },
  deleteEpisode: { "zh-CN": "删除剧集 {title}", "en-US": "Delete the episode {title}" },
});

/** All projects, and the episodes of the open one. */
export function projectRail(canvas: InnerCanvas): TemplateResult {
  const projects = canvas.shownProjects();
  // Returns before the button for a new project, so an empty list shows this line alone.
  if (projects.length === 0) return html`<p>${t("empty")}</p>`;
  const { draft, options } = canvas;
  // Keyed by id, so a row keeps its own elements when projects change order or one above it goes.
  // The episodes are part of their project's item and move with it. The button for a new project
  // needs a draft: without one, the canvas is already the empty one that `beginProject` would
  // show.
  return html`${repeat(
    projects,
    ({ id }) => id,
    (project) => {
      const { id, title } = project;
      const isOpen = draft?.id === id;
      return html`<div class="drama-rail-row">
          <button
            type="button"
            class="open ${isOpen ? "active" : ""}"
            data-professional-project=${id}
            @click=${() => canvas.action(() => switchProject(canvas, id))}
          >
            ${icon("folder")}<span>${title}</span><small>${projectStatus(canvas, project)}</small>
          </button>
          ${
            options.onDeleteProject
              ? dramaAction({
                  label: t("deleteProject", { title }),
                  icon: "trash",
                  iconOnly: true,
                  marks: { "data-professional-delete-project": id },
                  run: () => askToDeleteProject(canvas, project),
                })
              : nothing
          }
        </div>
        ${isOpen ? episodeRows(canvas, project) : nothing}`;
    },
  )}
  ${
    draft
      ? html`<div class="drama-rail-row">
          <button
            type="button"
            class="open"
            data-professional-new-project
            data-once
            @click=${() => canvas.action(() => beginProject(canvas))}
          >
            ${icon("plus")}<span>${t("newProject")}</span>
          </button>
        </div>`
      : nothing
  }`;
}

/**
 * Called for the open project only, which is why comparing with `canvas.episodeId` is enough to
 * find the active row. A click passes that same project's id, so `switchProject` just shows the
 * episode and doesn't load the project again. `nothing` removes `aria-current` from the other
 * rows. The row for a new episode follows the list even when the list is empty.
 */
const episodeRows = (canvas: InnerCanvas, project: DramaProjectDocument) => html`${repeat(
  project.episodes,
  ({ id }) => id,
  (episode) => {
    const { id } = episode;
    const title = episodeLabel(project, episode);
    return html`<div class="drama-rail-row episode">
        <button
          type="button"
          class="open ${canvas.episodeId === id ? "active" : ""}"
          data-professional-episode=${id}
          aria-current=${canvas.episodeId === id ? "true" : nothing}
          @click=${() => canvas.action(() => switchProject(canvas, project.id, id))}
        >
          <span>${title}</span>
        </button>
        ${
          canvas.options.onDeleteEpisode
            ? dramaAction({
                label: t("deleteEpisode", { title }),
                icon: "trash",
                iconOnly: true,
                marks: { "data-professional-delete-episode": id },
                run: () => askToDeleteEpisode(canvas, episode),
              })
            : nothing
        }
      </div>`;
  },
)}
  <div class="drama-rail-row episode">
    <button
      type="button"
      class="open"
      data-professional-new-episode
      data-once
      @click=${() => canvas.action(() => canvas.newEpisode())}
    >
      <span>${icon("plus")} ${t("newEpisode")}</span>
    </button>
  </div>`;

/**
 * Gives one status at a time, in a fixed order: running AI tasks, then shots being made, then the
 * number of episodes. With 2 tasks and 3 shots under way, only the 2 tasks are shown.
 */
function projectStatus(canvas: InnerCanvas, project: DramaProjectDocument): string {
  const { authoringTasks = [], generationAttempts, episodes } = project;
  // For the open project the authoring room is asked, since it also counts this canvas's own
  // requests. For the others there is just the document, where the list of tasks may be absent and
  // then counts as 0.
  const writing =
    canvas.draft?.id === project.id
      ? canvas.rooms.authoring.runningTasks()
      : authoringTasks.filter(({ status }) => status === "running").length;
  if (writing > 0) return t("authoring", { count: writing });
  const making = generationAttempts.filter(({ status }) => isDramaGenerationUnderWay(status)).length;
  // With no task running, 1 shot under way and 4 episodes, this shows the 1 shot; once that has
  // ended, it shows the 4 episodes.
  return making > 0 ? t("generating", { count: making }) : t("episodes", { count: episodes.length });
}
