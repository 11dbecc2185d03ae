import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaAuthoringKind } from "../../../../../shared/drama/authoring-records.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { marked } from "../../look/marks.ts";
import type { AuthoringControl } from "../rooms.ts";
import { type AuthoringState, episodeTask, isPending } from "./state.ts";
import { t } from "./texts.ts";

const busyLabels = { plan: "planning", continuity: "checking", script: "polishing", shot: "revising" } as const;

/** A button that asks the AI. While the AI is at it, the button says so and waits. */
export function authoringControl(state: AuthoringState, control: AuthoringControl): TemplateResult {
  const { kind, target, icon, name, look = "plain", run } = control;
  const isWorking = isPending(state, kind, target);
  const label = isWorking ? t(busyLabels[kind]) : control.label;
  // It keeps the focus, so it isn't disabled.
  return dramaAction({
    label,
    icon,
    kind: look,
    // In a narrow head only the icon is left.
    tooltip: look === "quiet" ? label : undefined,
    busy: isWorking,
    marks: { [name]: target ?? "" },
    run: () => isWorking || run(),
  });
}

/** What went wrong with the last task of this kind. */
export function errorLine(state: AuthoringState, kind: DramaAuthoringKind, target?: string): TemplateResult {
  const task = episodeTask(state, kind, target);
  const failure = task?.status === "failed" ? dramaAuthoringErrorMessage(task.errorMessage) : undefined;
  return html`<p
    class="drama-note"
    data-tone="danger"
    data-tooltip=${failure ?? nothing}
    ${marked({ "data-professional-ai-feedback": kind, "data-ai-target": target, role: failure && "alert" })}
    ?hidden=${!failure}
  >${failure}</p>`;
}
