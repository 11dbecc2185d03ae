/*
 * Builds the diagnostics section of the settings as a template: the log switches, a button that
 * reveals the log folder, and the recovery actions. It keeps no state of its own. Each drawing
 * asks `logSwitch` and `recoveryStatus` afresh, while the handlers behind the controls change the
 * state and have it drawn again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { switchControl } from "../../../controls/choice.ts";
import { t } from "../texts.ts";
import {
  handleEvaluationLogRecordingToggle,
  handleTaskLogRecordingToggle,
  logSwitch,
  type SwitchedLog,
} from "./log-recording.ts";
import { handleRecoveryAction, recoveryActions, recoveryStatus } from "./recovery.ts";

/** The settings' section on diagnostics: which logs the next start records, and what to do when something is stuck. */
export function diagnosticsSettings(): TemplateResult {
  return html`<section class="diagnostics-settings">
    <header>
      <h3>${t("diagnostics")}</h3>
      <button type="button" class="button quiet small" @click=${() => corvantaApi.revealLogDirectory("shell")}>
        <i class="ti ti-folder-open" aria-hidden="true"></i>${t("log.openFolder")}
      </button>
    </header>
    ${recordingSwitch("backend", handleTaskLogRecordingToggle)}
    <details>
      <summary>${t("log.evaluation.advanced")}</summary>
      <p class="hint">${t("log.evaluation.warning")}</p>
      ${recordingSwitch("evaluation", handleEvaluationLogRecordingToggle)}
    </details>
    <details>
      <summary>${t("recovery")}</summary>
      <div class="recovery-actions">
        ${recoveryActions.map(
          (action) =>
            html`<button type="button" class="button small" @click=${() => handleRecoveryAction(action)}>
              ${t(`recovery.${action}`)}
            </button>`,
        )}
      </div>
      <p class="hint" role="status">${recoveryStatus()}</p>
    </details>
  </section>`;
}

/**
 * The switch is drawn from `logSwitch` and not from the user's choice, so a change that is refused
 * shows the stored value again.
 */
function recordingSwitch(log: SwitchedLog, change: (on: boolean) => Promise<void>): TemplateResult {
  const { on, disabled, hint } = logSwitch(log);
  return html`<label class="setting">
    <span>
      ${t(`log.${log}`)} ${hint ? html`<span class="hint" role="status">${hint}</span>` : nothing}
    </span>
    ${switchControl(t(`log.${log}`), on, (chosen) => void changeAndStay(() => change(chosen)), disabled)}
  </label>`;
}

/** The switch is disabled while its choice is being saved, which would cost it the focus. */
async function changeAndStay(change: () => Promise<void>): Promise<void> {
  // Has to be read before the change starts, because saving disables the switch and a confirmation
  // takes the focus into its dialog.
  const control = document.activeElement as HTMLElement;
  await change();
  // Only a focus that fell back to the body is restored; if the user has moved on to another
  // control, it stays there.
  if (document.activeElement === document.body) control.focus();
}
