import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { askToDeleteEpisode, askToDeleteProject } from "./deletion.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { switchProject } from "./projects.ts";

const t = defineTexts({
  empty: { "zh-CN": "从一个故事想法开始。", "en-US": "Begin with an idea for a story." },
  authoring: { "zh-CN": "{count} 个 AI 任务进行中", "en-US": "AI tasks running: {count}" },
  generating: { "zh-CN": "{count} 个镜头生成中", "en-US": "Shots being made: {count}" },
  episodes: { "zh-CN": "{count} 集", "en-US": "Episodes: {count}" },
  newEpisode: { "zh-CN": "新建剧集", "en-US": "New episode" },
  deleteProject: { "zh-CN": "删除项目 {title}", "en-US": "Delete the project {title}" },
  deleteEpisode: { "zh-CN": "删除剧集 {title}", "en-US": "Delete the episode {title}" },
});

/** All projects, and the episodes of the open one. */
export function projectRail(canvas: InnerCanvas): TemplateResult {
  const projects = canvas.shownProjects();
  if (projects.length === 0) return html`<p class="drama-pro-note">${t("empty")}</p>`;
  return html`${repeat(
    projects,
    ({ id }) => id,
    (project) => projectEntry(canvas, project),
  )}`;
}

function projectEntry(canvas: InnerCanvas, project: DramaProjectDocument): TemplateResult {
  const { id, title, episodes } = project;
  const isOpen = canvas.draft?.id === id;
  return html`<div class=${isOpen ? "drama-pro-project open" : "drama-pro-project"}>
    <div class="drama-pro-row">
      <button
        type="button"
        class="drama-pro-entry"
        data-professional-project=${id}
        aria-current=${isOpen ? "true" : nothing}
        @click=${() => canvas.action(() => switchProject(canvas, id))}
      >
        ${icon("folder")}<span>${title}</span><small>${projectStatus(canvas, project)}</small>
      </button>
      ${
        canvas.options.onDeleteProject
          ? html`<button
              type="button"
              class="icon-button small"
              data-professional-delete-project
              aria-label=${t("deleteProject", { title })}
              data-tooltip=${t("deleteProject", { title })}
              @click=${() => askToDeleteProject(canvas, project)}
            >
              ${icon("trash")}
            </button>`
          : nothing
      }
    </div>
    ${
      isOpen
        ? html`${repeat(
            episodes,
            (episode) => episode.id,
            (episode) => episodeEntry(canvas, id, episode),
          )}
            <button
              type="button"
              class="drama-pro-entry episode new"
              data-professional-new-episode
              @click=${() => canvas.action(() => canvas.newEpisode())}
            >
              ${icon("plus")}<span>${t("newEpisode")}</span>
            </button>`
        : nothing
    }
  </div>`;
}

function episodeEntry(canvas: InnerCanvas, projectId: string, episode: DramaEpisode): TemplateResult {
  const { id, title } = episode;
  return html`<div class="drama-pro-row">
    <button
      type="button"
      class="drama-pro-entry episode"
      data-professional-episode=${id}
      aria-current=${canvas.episodeId === id ? "true" : nothing}
      @click=${() => canvas.action(() => switchProject(canvas, projectId, id))}
    >
      <span>${title}</span>
    </button>
    ${
      canvas.options.onDeleteEpisode
        ? html`<button
            type="button"
            class="icon-button small"
            data-professional-delete-episode
            aria-label=${t("deleteEpisode", { title })}
            data-tooltip=${t("deleteEpisode", { title })}
            @click=${() => askToDeleteEpisode(canvas, episode)}
          >
            ${icon("trash")}
          </button>`
        : nothing
    }
  </div>`;
}

function projectStatus(canvas: InnerCanvas, project: DramaProjectDocument): string {
  const { authoringTasks = [], generationAttempts, episodes } = project;
  const writing =
    canvas.draft?.id === project.id
      ? canvas.rooms.authoring.runningTasks()
      : authoringTasks.filter(({ status }) => status === "running").length;
  if (writing > 0) return t("authoring", { count: writing });
  const making = generationAttempts.filter(({ status }) => isDramaGenerationUnderWay(status)).length;
  return making > 0 ? t("generating", { count: making }) : t("episodes", { count: episodes.length });
}
