/*
 * Saves the user's choice of which logs to record and tells the settings how to draw each switch.
 * Both handlers go through `save`, which marks the log as pending, sends the change and takes over
 * the diagnostics that the host returns. `logSwitch` derives a switch from those diagnostics, the
 * pending flag and the set of failed logs.
 */
import { html } from "lit-html";
import type { DiagnosticsSnapshot } from "../../../../shared/session/bootstrap-data.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { renderPlace } from "../../render.ts";
import { state } from "../../state.ts";
import { t } from "../texts.ts";

/** The logs that the user switches on for the next start. */
export type SwitchedLog = "backend" | "evaluation";

const pendingFlags = {
  backend: "taskLogRecordingPending",
  evaluation: "evaluationLogRecordingPending",
} as const satisfies Record<SwitchedLog, keyof typeof state>;

/** Logs whose last change the host didn't take. */
const failed = new Set<SwitchedLog>();

export function handleTaskLogRecordingToggle(enabled: boolean): Promise<void> {
  return save("backend", () => corvantaApi.setTaskLogRecording(enabled));
}

export async function handleEvaluationLogRecordingToggle(enabled: boolean): Promise<void> {
  // Only switching on asks first; switching off is saved directly. Declining changes no state, so
  // the settings are drawn again just to show the stored value.
  if (enabled && !(await isConfirmed())) renderPlace("settings");
  else await save("evaluation", () => corvantaApi.setEvaluationLogRecording(enabled));
}

async function isConfirmed(): Promise<boolean> {
  const answer = await askInDialog({
    title: t("log.evaluation.advanced"),
    content: html`<p>${t("log.evaluation.warning")}</p>
      <p>${t("log.evaluation.question")}</p>`,
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "turn-on", label: t("log.evaluation.turnOn"), danger: true },
    ],
  });
  // Any other outcome, such as a dismissed dialog, counts as a no.
  return answer === "turn-on";
}

async function save(log: SwitchedLog, send: () => Promise<DiagnosticsSnapshot>): Promise<void> {
  // A new attempt clears the old failure, so its hint is gone while this one is pending.
  failed.delete(log);
  state[pendingFlags[log]] = true;
  renderPlace("settings");
  try {
    // If the host refuses, the assignment doesn't happen and the diagnostics keep the last stored
    // choice.
    state.diagnostics = await send();
  } catch (error) {
    console.error("A log's switch could not be saved:", error);
    // The error ends here, so the promise resolves after a failure too and callers learn of it
    // through the hint.
    failed.add(log);
  }
  state[pendingFlags[log]] = false;
  renderPlace("settings");
}

export interface LogSwitch {
  on: boolean;
  disabled: boolean;
  /** Says that the last change wasn't saved; else empty. */
  hint: string;
}

/** Shows what is stored, never what was asked for. */
export function logSwitch(log: SwitchedLog): LogSwitch {
  const location = state.diagnostics?.logLocations.find(({ id }) => id === log);
  const on = location?.requested === true;
  const hint = failed.has(log) ? t(`log.${log}.failed`) : "";
  // Without diagnostics, or if they don't list this log, the switch is off and disabled.
  return { on, disabled: !location || state[pendingFlags[log]], hint };
}
