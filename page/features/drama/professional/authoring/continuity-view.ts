/*
 * Draws the report of a continuity check and leads from each issue to the shots it concerns. The
 * report comes from the open episode, and its issues pass through reportIssues before they are
 * shown. Whether it still holds is judged by the edit version noted for it in the shared state.
 * Choosing a shot hands the advice over to that shot's revision.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaContinuityReport } from "../../../../../shared/drama/authoring-records.ts";
import { dramaAction } from "../../look/action.ts";
import { shotNumber } from "../board/episode-shots.ts";
import { episodeScenes } from "../board/scenes.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { type ReportIssue, reportIssues } from "./report-issues.ts";
import { reviewEpisode } from "./requests.ts";
import type { AuthoringState } from "./state.ts";
import { t } from "./texts.ts";

export function continuityView(state: AuthoringState): TemplateResult {
  const { canvas } = state;
  const report = canvas.episode()?.continuityReport;
  // An open view can be drawn again after the report has gone; it is then empty.
  if (!report) return html``;
  const issues = reportIssues(report.issues, episodeScenes(canvas).length > 0);
  return html`<section class="drama-group" data-professional-continuity-report>
    <p data-continuity-freshness>${freshness(state, report)}</p>
    <p class="muted">${t("reportScope")}</p>
    <div class="drama-buttons">
      ${authoringControl(state, {
        kind: "continuity",
        label: t("checkAgain"),
        icon: "refresh",
        name: "data-professional-recheck",
        run: () => reviewEpisode(state, "continuity", canvas.rooms.authoring.showContinuity),
      })}
    </div>
    ${errorLine(state, "continuity")}
    ${
      issues.length === 0
        ? html`<p>${t("noIssues")}</p>`
        : html`<div class="drama-entries">${issues.map((issue) => issueView(state, issue))}</div>`
    }
  </section>`;
}

/**
 * An example: a report noted at version 7 is current while the draft is at 7 with nothing unsaved.
 * One edit outdates it, and saving doesn't bring it back. A report without a noted version can't
 * be compared, so it is called old unless there are unsaved changes.
 */
function freshness({ canvas, reportVersions }: AuthoringState, { id }: DramaContinuityReport): string {
  const version = reportVersions.get(id);
  if (canvas.isDirty || (version !== undefined && version !== canvas.editVersion)) return t("reportOutdated");
  return t(version === undefined ? "reportOld" : "reportCurrent");
}

function issueView(state: AuthoringState, issue: ReportIssue): TemplateResult {
  const episode = state.canvas.episode();
  // A report may name shots that have since left the episode. They get no button, as there would
  // be nothing to go to.
  const shotIds = issue.shotIds.filter((id) => episode?.shotIds.includes(id));
  return html`<section data-continuity-issue=${issue.id}>
    <h4>${issue.message}</h4>
    ${issue.evidence ? html`<p class="muted">${issue.evidence}</p>` : nothing}
    <p>${issue.suggestion}</p>
    <div class="drama-buttons">
      ${shotIds.map((shotId) =>
        dramaAction({
          label: t("locateShot", { number: shotNumber(episode, shotId) }),
          marks: { "data-continuity-locate": issue.id },
          run: () => locate(state, shotId, issue),
        }),
      )}
    </div>
  </section>`;
}

/** Shows the shot with the advice filled in as what its revision should change. */
function locate({ canvas, instructions }: AuthoringState, shotId: string, { suggestion, isWish }: ReportIssue): void {
  // Cleared first, since a filter for another scene could keep the shot off the board.
  canvas.sceneFilter = "";
  // Set before the shot is selected, so its revision field opens with the advice. This replaces a
  // wish typed earlier; other suggestions leave that wish untouched.
  if (isWish) instructions.set(shotId, suggestion);
  canvas.select(shotId);
  canvas.rooms.board.reveal(shotId);
}
