/*
 * Builds the settings section on logs: switches for the backend and evaluation logs, a card for
 * each known location, the recent log text and the recovery actions. It holds no state of its own;
 * each call reads the page's state, logSwitch and recoveryStatus afresh, so a change shows only
 * with the next render. Clicks are passed on to the diagnostics handlers or to the desktop API.
 * The cards are computed once per render and serve both the list and the hints beside the
 * switches.
 */
import { html, type TemplateResult } from "lit-html";
import { switchControl } from "../../controls/choice.ts";
import { icon } from "../../controls/icon.ts";
import {
  handleEvaluationLogRecordingToggle,
  handleTaskLogRecordingToggle,
  logSwitch,
  type SwitchedLog,
} from "../../shell/chrome/diagnostics/log-recording.ts";
import { handleRecoveryAction, recoveryActions, recoveryStatus } from "../../shell/chrome/diagnostics/recovery.ts";
import { t as chromeText } from "../../shell/chrome/texts.ts";
import type { PageState } from "../../shell/state.ts";
import { copyButton } from "../surface/copy-button.ts";
import { button, sectionHead, settingRow } from "../surface/layout.ts";
import { type DiagnosticsLogCard, describeDiagnosticsLogCards, diagnosticsLogLocationsShareRoot } from "./log-cards.ts";
import { t } from "./texts.ts";

/** Which logs there are, which of them the next start records, and what to do when something is stuck. */
export function logSettings({ diagnostics, recentLogs, shellInfo }: PageState): TemplateResult {
  // Empty while there are no diagnostics; the section's lead then says so, but the switches are
  // still drawn.
  const cards = describeDiagnosticsLogCards(diagnostics);
  const intro = diagnosticsLogLocationsShareRoot(diagnostics) ? `${t("intro")} ${t("sameRoot")}` : t("intro");
  // That one switches every model off, and only a developer's settings can switch one on again.
  const actions = recoveryActions.filter(
    (action) => action !== "reset-provider-route" || shellInfo?.developmentProfile,
  );

  // The log's name picks both its label and its card, so the hint beside a switch belongs to the
  // log that it controls.
  function recordingSwitch(log: SwitchedLog, change: (on: boolean) => Promise<void>): TemplateResult {
    const { on, disabled, hint } = logSwitch(log);
    const label = chromeText(`log.${log}`);
    // The switch's own hint comes first, and the card's hint fills in when that one is empty.
    // Without a card or a hint the span stays empty, but as a status region it is still there to
    // announce a later text.
    const status = html`<span role="status">${hint || cards.find(({ id }) => id === log)?.hint}</span>`;
    return settingRow(label, status, switchControl(label, on, change, disabled));
  }

  // The backend switch is in plain view, while the evaluation switch sits with its warning in a
  // disclosure that is closed at first.
  return html`${sectionHead(t("locations"), cards.length > 0 ? intro : t("noDiagnostics"))}
    ${recordingSwitch("backend", handleTaskLogRecordingToggle)}
    <div id="diagnostics-log-cards">${cards.map(logCard)}</div>
    <details id="evaluation-log-details" class="disclosure">
      <summary>${icon("chevron-right")} ${chromeText("log.evaluation.advanced")}</summary>
      <p class="hint">${t("evaluation.warning")}</p>
      ${recordingSwitch("evaluation", handleEvaluationLogRecordingToggle)}
    </details>
    <details class="disclosure">
      <summary>${icon("chevron-right")} ${t("recent")}</summary>
      ${recentLog(recentLogs)}
    </details>
    ${sectionHead(chromeText("recovery"), t("recovery.lead"))}
    <div class="controls wraps">
      ${actions.map((action) => button(chromeText(`recovery.${action}`), () => handleRecoveryAction(action)))}
    </div>
    <p class="hint" role="status">${recoveryStatus()}</p>`;
}

/**
 * The log is inserted as text, so markup inside it is shown and not interpreted. The tabindex lets
 * keyboard users focus the block to scroll it, and an empty log gets a placeholder.
 */
export const recentLog = (text: string): TemplateResult =>
  html`<pre class="plain-block" tabindex="0">${text || t("recent.none")}</pre>`;

/**
 * Copying takes the path shown on the card, while opening hands over only the log's id, so the
 * folder or file that opens isn't decided by the displayed text.
 */
function logCard({
  id,
  title,
  statusLabel,
  tone,
  purpose,
  submitWhen,
  path,
  openLabel,
}: DiagnosticsLogCard): TemplateResult {
  return html`<article data-log-location=${id}>
    <h4>${title} <span class="status-badge" data-tone=${tone}>${statusLabel}</span></h4>
    <div class="controls">
      ${copyButton(t("copyPath"), path, "quiet")}
      ${button(openLabel, () => corvantaApi.revealLogDirectory(id), { look: "quiet", icon: "ti ti-folder-open" })}
    </div>
    <p class="hint">${purpose} ${submitWhen}</p>
    <code>${path}</code>
  </article>`;
}
