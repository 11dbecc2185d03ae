/*
 * Opens a drawer that lists the episodes' tasks above the generation logs, and polls both until it
 * is closed. readAgain reads the projects, then the logs, redraws and sets the timer for its next
 * round. What is shown comes from workspace.projects, the logs map and the local variables of
 * showTasks, so code that changes one of them while the drawer is open calls draw afterwards.
 * Closing and opening an episode both go through dispose, which stops the timer and keeps a
 * reading still under way from drawing again.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { holdFocus, wrapTabKey } from "../../../controls/floating/modal.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { drawer } from "../look/overview.ts";
import { act } from "../studio/exclusive-action.ts";
import { saveBeforeLeaving } from "../studio/leave.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { selectProject } from "../studio/projects.ts";
import { current, type DramaWorkspace } from "../studio/workspace.ts";
import { type EpisodeRow, episodeRows, inKnownOrder } from "./episode-rows.ts";
import { type GenerationLogs, type LogFilter, logRows, readGenerationLogs } from "./generation-logs.ts";
import { openAuthoringLog, openGenerationLog } from "./open-log.ts";
import { episodeTasks, generationLog, type TaskRowActions } from "./task-rows.ts";
import { t } from "./texts.ts";

/**
 * The pause starts when a reading has ended, so slow answers can't make two readings overlap.
 */
const PAUSE_MS = 1_500;
/**
 * The chips appear in this order, and each value is also the key of its label in texts.ts. The
 * satisfies check rejects a value that is no LogFilter but doesn't notice one that is left out.
 */
const LOG_FILTERS = ["all", "authoring", "image", "video", "delivery"] as const satisfies LogFilter[];

/** What a row keeps while it is on screen. */
interface ShownRow {
  /** Whether its history was open at first. Afterwards it is as the user leaves it. */
  opened: boolean;
  /** The ids of its history. */
  order: string[];
}

/** Lists what is and was made for each episode, with the logs, and reads both again while it is open. */
export function showTasks(workspace: DramaWorkspace): void {
  // A drawer that is still open is disposed of first. Done later, its dispose would clear the
  // taskDispose set for the new one.
  workspace.taskDispose?.();
  const { page, panel, api, screens } = workspace;
  const layer = Object.assign(document.createElement("div"), { className: "drama-drawer-layer" });
  const opener = document.activeElement;
  const shownRows = new Map<string, ShownRow>();
  const logs: GenerationLogs = new Map();
  let filter: LogFilter = "all";
  let logStatus = "";
  /** Why a log couldn't be opened. It outlasts the next reading. */
  let openFailure = "";
  let openingLog: string | undefined;
  // Undefined until a list has been accepted, so the first round fetches the projects.
  let listVersion: number | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isClosed = false;

  function dispose(): void {
    isClosed = true;
    clearTimeout(timer);
    layer.remove();
    workspace.taskDispose = undefined;
  }

  function close(): void {
    dispose();
    if (opener instanceof HTMLElement) opener.focus();
    // The screen below wasn't drawn meanwhile.
    scheduleRefresh(workspace);
  }

  async function readAgain(): Promise<void> {
    if (!page.whileShown().aborted) {
      try {
        await readProjects();
        await readLogs();
      } catch {
        // A failure in readProjects lands here too and skips readLogs for this round; the loop
        // goes on.
        logStatus = t("logs.unreadable");
      }
    }
    // The drawer may have closed during the reading. Setting a timer now would start the loop
    // again after dispose had cleared it.
    if (isClosed) return;
    draw();
    workspace.updateTaskNotice();
    timer = setTimeout(readAgain, PAUSE_MS);
  }

  async function readProjects(): Promise<void> {
    const { acceptedProjects, deletedProjectIds } = workspace;
    const version = await api.getPromptCorvantaDramaVersion();
    if (isClosed || version === listVersion) return;
    const { projects } = await api.listPromptCorvantaDramaProjects();
    // A project that was saved meanwhile is newer than its copy in this list.
    if (isClosed || acceptedProjects !== workspace.acceptedProjects) return;
    // Noted once the list is accepted: a list dropped above leaves the old version in place, so
    // the next round fetches again.
    listVersion = version;
    workspace.projects = projects.filter(({ id }) => !deletedProjectIds.has(id));
    workspace.isOutdated = true;
    if (workspace.currentProjectId && !current(workspace)) selectProject(workspace, workspace.projects.at(-1));
    workspace.professionalController?.updateProjects(workspace.projects);
  }

  async function readLogs(): Promise<void> {
    const areAllRead = await readGenerationLogs(logs, workspace.projects, api.listPromptCorvantaDramaGenerationLogs);
    logStatus = areAllRead ? "" : t("logs.partly");
  }

  async function openEpisode({ projectId, episodeId, leadsTo }: EpisodeRow): Promise<void> {
    // Comes before dispose: if saving rejects, the drawer stays and the workspace keeps its place.
    await saveBeforeLeaving(workspace);
    dispose();
    workspace.currentProjectId = projectId;
    workspace.episodeId = episodeId;
    // Results and shots share one screen. Plan and canvas both switch to the professional view,
    // where plan also opens the plan.
    if (leadsTo === "results" || leadsTo === "shots") {
      screens.showEpisodeResults(workspace);
    } else {
      workspace.professional = true;
      workspace.render();
      if (leadsTo === "plan") workspace.professionalController?.openPlan();
    }
    scheduleRefresh(workspace);
  }

  async function openLog(id: string, open: () => Promise<void>): Promise<void> {
    if (openingLog !== undefined) return;
    openingLog = id;
    openFailure = "";
    draw();
    // The failure is caught here so that openingLog is reset in either case; otherwise no further
    // log could be opened.
    await open().catch((error: unknown) => {
      openFailure = dramaAuthoringErrorMessage(error);
    });
    openingLog = undefined;
    draw();
  }

  // Made anew for each drawing, because openingLog is copied as it is at that moment.
  const actions = (): TaskRowActions => ({
    openingLog,
    openEpisode: (row) => void act(workspace, () => openEpisode(row)),
    playFilm: (path, title) => screens.previewFilm(workspace, path, title),
    openTaskLog: (projectId, id) => void openLog(id, () => openAuthoringLog(workspace, projectId, id)),
    openLog: (projectId, id) => void openLog(id, () => openGenerationLog(workspace, projectId, id)),
  });

  function episode(row: EpisodeRow): TemplateResult {
    // The first drawing decides: a row that is working then keeps opened at true even when its
    // work ends. As the value doesn't change, lit-html leaves the open attribute alone, and the
    // user's own toggling lasts.
    const shown = shownRows.get(row.key) ?? { opened: row.isWorking || row.isWriting, order: [] };
    shownRows.set(row.key, shown);
    const history = inKnownOrder(shown.order, row.history);
    shown.order = history.map(({ id }) => id);
    return episodeTasks(row, history, shown.opened, actions());
  }

  const filterChip = (value: LogFilter): TemplateResult =>
    html`<button
      type="button"
      class="filter-chip"
      aria-pressed=${value === filter}
      @click=${() => {
        filter = value;
        draw();
      }}
    >
      ${t(value)}
    </button>`;

  function body(): TemplateResult {
    const rows = episodeRows(workspace.projects);
    const entries = logRows(logs, workspace.projects, filter);
    // Looks past the filter: with two image logs and the filter on video, the note says there are
    // none of this type rather than none at all.
    const hasOthers = [...logs.values()].some(({ length }) => length > 0);
    return html`<div>
        ${rows.length === 0 ? html`<p class="drama-note">${t("none")}</p>` : nothing}
        ${repeat(rows, ({ key }) => key, episode)}
      </div>
      <section class="drama-group" data-drama-generation-logs>
        <header><h3>${t("logs")}</h3></header>
        <div class="filter-chips" role="group" aria-label=${t("logs.filter")} data-drama-generation-log-filter>
          ${LOG_FILTERS.map(filterChip)}
        </div>
        <p class="drama-note" role="status" data-tone="danger" data-drama-task-log-status>${openFailure || logStatus}</p>
        <div>
          ${entries.length === 0 ? html`<p class="drama-note">${t(hasOthers ? "logs.noneOfType" : "logs.none")}</p>` : nothing}
          ${repeat(
            entries,
            ({ projectId, entry }) => `${projectId}/${entry.id}`,
            (row) => generationLog(row, actions()),
          )}
        </div>
      </section>`;
  }

  function draw(): void {
    if (isClosed) return;
    render(
      html`<button type="button" class="scrim" tabindex="-1" aria-label=${t("close")} @click=${close}></button>
        <section class="drama-drawer" role="dialog" aria-modal="true" aria-label=${t("title")}>
          ${drawer({
            title: t("title"),
            close: { label: t("close"), marks: { "data-drama-tasks-close": "" }, run: close },
            body: body(),
          })}
        </section>`,
      layer,
    );
  }

  layer.dataset.dramaTaskCenter = "";
  layer.tabIndex = -1;
  holdFocus(layer, () => !isClosed);
  layer.addEventListener("keydown", wrapTabKey);
  layer.addEventListener("keydown", (event) => {
    // Escape during text composition belongs to the input method, and a key already handled inside
    // the drawer must not close it as well.
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    event.stopPropagation();
    close();
  });
  workspace.taskDispose = dispose;
  draw();
  panel.append(layer);
  layer.querySelector<HTMLElement>("[data-drama-tasks-close]")!.focus();
  void readAgain();
}
