/*
 * Renders one episode with its history, and one generation log, as lit-html templates. The
 * functions keep no state: what they show comes from the row and entry passed in, and clicks go
 * out through the TaskRowActions callbacks. episodeTasks hands the same actions on to its history
 * items. openingLog is a plain value, so the caller has to render again when it changes.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { icon } from "../../../controls/icon.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { dramaAction } from "../look/action.ts";
import { dramaStatusLabel } from "../status-labels.ts";
import { countLabel, type EpisodeRow, type HistoryEntry } from "./episode-rows.ts";
import type { LogRow } from "./generation-logs.ts";
import { logLabel } from "./log-labels.ts";
import { t } from "./texts.ts";

export interface TaskRowActions {
  openEpisode(row: EpisodeRow): void;
  playFilm(path: string, title: string): void;
  openTaskLog(projectId: string, taskId: string): void;
  openLog(projectId: string, logId: string): void;
  /** The id of the entry whose log is being opened. */
  openingLog: string | undefined;
}

/**
 * Maps where an episode leads to the text key of its button; "results" gives "openResults", for
 * instance. A new leadsTo value needs an entry here and a text.
 */
const leadLabels = { plan: "openPlan", results: "openResults", shots: "openShots", canvas: "openCanvas" } as const;

/** `isOpen` tells how the history is at first; afterwards it is as the user leaves it. */
export function episodeTasks(
  row: EpisodeRow,
  history: readonly HistoryEntry[],
  isOpen: boolean,
  actions: TaskRowActions,
): TemplateResult {
  // The bar shows ready out of shots, say 3 of 8. Without shots it is left out, as a progress
  // element needs a max above 0.
  const { title, shots, ready, leadsTo } = row;
  return html`<section class="drama-task">
    <div class="name"><b data-tooltip=${title}>${title}</b><small>${countLabel(row)}</small></div>
    ${dramaAction({ label: t(leadLabels[leadsTo]), run: () => actions.openEpisode(row) })}
    ${
      shots > 0
        ? html`<progress class="progress" aria-label=${t("progress")} max=${shots} .value=${ready}></progress>`
        : nothing
    }
    <details class="disclosure" ?open=${isOpen}>
      <summary>${icon("chevron-right")}${t("history")}</summary>
      ${repeat(
        history,
        ({ id }) => id,
        (entry) => historyItem(row, entry, actions),
      )}
    </details>
  </section>`;
}

function historyItem(
  { projectId, title }: EpisodeRow,
  { id, text, film, taskId }: HistoryEntry,
  { playFilm, openTaskLog, openingLog }: TaskRowActions,
): TemplateResult {
  // Without a film this stays falsy and no preview button is drawn. The log below works the same
  // way with taskId.
  const preview = film && {
    label: t("preview"),
    marks: { "data-drama-task-preview": id },
    run: () => playFilm(film, title),
  };
  const log = taskId && {
    label: t("authoringLog"),
    busy: openingLog === id,
    marks: { "data-drama-authoring-log": taskId },
    run: () => openTaskLog(projectId, taskId),
  };
  return html`<div class="drama-task-history-item">
    <span>${text}</span>
    ${preview ? dramaAction({ ...preview, kind: "quiet" }) : nothing}
    ${log ? dramaAction({ ...log, kind: "quiet" }) : nothing}
  </div>`;
}

export function generationLog(
  { projectId, entry, context }: LogRow,
  { openLog, openingLog }: TaskRowActions,
): TemplateResult {
  const { id, label, status, updatedAt, errorMessage, logAvailable } = entry;
  // An error message takes precedence over the note about a missing file. With neither to report,
  // the reason is empty.
  const reason = errorMessage ? dramaAuthoringErrorMessage(errorMessage) : logAvailable ? "" : t("logs.noFile");
  // Built for every entry but placed in the row only if logAvailable is true, so a failed entry
  // can show its error and still offer its log.
  const button = dramaAction({
    label: t("logs.open"),
    kind: "quiet",
    busy: openingLog === id,
    marks: { "data-drama-generation-log-open": id },
    run: () => openLog(projectId, id),
  });
  return html`<div class="drama-generation-log-row" data-drama-generation-log=${id}>
    <span>
      <b>${logLabel(label)}</b>
      <span>${context} · ${dramaStatusLabel(status)} · ${formatSessionTime(updatedAt)}</span>
      <span class=${errorMessage ? "error" : ""}>${reason}</span>
    </span>
    ${logAvailable ? button : nothing}
  </div>`;
}
