import { html, type TemplateResult } from "lit-html";
import type { DramaContinuityIssue, DramaContinuityReport } from "../../../../../shared/drama/authoring-records.ts";
import { shotNumber } from "../board/episode-shots.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { reviewEpisode } from "./requests.ts";
import type { AuthoringState } from "./state.ts";
import { t } from "./texts.ts";

export function continuityView(state: AuthoringState): TemplateResult {
  const { canvas } = state;
  const report = canvas.episode()?.continuityReport;
  if (!report) return html``;
  return html`<section class="drama-pro-report" data-professional-continuity-report>
    <p data-continuity-freshness>${freshness(state, report)}</p>
    <p class="drama-pro-hint">${t("reportScope")}</p>
    ${report.issues.length === 0 ? html`<p>${t("noIssues")}</p>` : report.issues.map((issue) => issueView(state, issue))}
    <div class="drama-pro-actions">
      ${authoringControl(state, {
        kind: "continuity",
        label: t("checkAgain"),
        icon: "refresh",
        name: "data-professional-recheck",
        run: () => reviewEpisode(state, "continuity", canvas.rooms.authoring.showContinuity),
      })}
    </div>
    ${errorLine(state, "continuity")}
  </section>`;
}

function freshness({ canvas, reportVersions }: AuthoringState, { id }: DramaContinuityReport): string {
  const version = reportVersions.get(id);
  if (canvas.isDirty || (version !== undefined && version !== canvas.editVersion)) return t("reportOutdated");
  return t(version === undefined ? "reportOld" : "reportCurrent");
}

function issueView(state: AuthoringState, issue: DramaContinuityIssue): TemplateResult {
  const episode = state.canvas.episode();
  const shotIds = issue.shotIds.filter((id) => episode?.shotIds.includes(id));
  return html`<article class="drama-pro-issue" data-continuity-issue=${issue.id} data-severity=${issue.severity}>
    <strong>${issue.message}</strong>
    <p class="drama-pro-hint">${issue.evidence}</p>
    <p>${issue.suggestion}</p>
    ${shotIds.map(
      (shotId) =>
        html`<button
          type="button"
          class="button small"
          data-continuity-locate=${issue.id}
          @click=${() => locate(state, shotId, issue)}
        >
          ${t("locateShot", { number: shotNumber(episode, shotId) })}
        </button>`,
    )}
  </article>`;
}

/** Shows the shot with the advice filled in as what its revision should change. */
function locate({ canvas, instructions }: AuthoringState, shotId: string, { suggestion }: DramaContinuityIssue): void {
  canvas.sceneFilter = "";
  instructions.set(shotId, suggestion);
  canvas.select(shotId);
  canvas.rooms.board.reveal(shotId);
}
