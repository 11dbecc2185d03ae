import { nothing, html as plainHtml, type TemplateResult } from "lit-html";
import { html, unsafeStatic } from "lit-html/static.js";
import { icon } from "../../../../controls/icon.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import type { AuthoringControl } from "../rooms.ts";
import { type AuthoringState, episodeTask, isPending } from "./state.ts";
import { t } from "./texts.ts";

const busyLabels = { plan: "planning", continuity: "checking", script: "polishing", shot: "revising" } as const;

/** A button that asks the AI. While the AI is at it, the button says so and waits. */
export function authoringControl(state: AuthoringState, control: AuthoringControl): TemplateResult {
  const { kind, target, label, name, isPrimary, run } = control;
  const isWorking = isPending(state, kind, target);
  const text = isWorking ? t(busyLabels[kind]) : label;
  return html`<button
    type="button"
    class="button small ${isPrimary ? "primary" : ""}"
    ${unsafeStatic(name)}=${target ?? ""}
    aria-label=${text}
    data-tooltip=${text}
    aria-busy=${isWorking}
    ?disabled=${isWorking || state.canvas.isBusy}
    @click=${run}
  >
    ${control.icon && !isWorking ? icon(control.icon) : nothing}${text}
  </button>`;
}

/** What went wrong with the last task of this kind. */
export function errorLine(
  state: AuthoringState,
  kind: Parameters<typeof isPending>[1],
  target?: string,
): TemplateResult {
  const task = episodeTask(state, kind, target);
  const failure = task?.status === "failed" ? dramaAuthoringErrorMessage(task.errorMessage) : undefined;
  return plainHtml`<p
    class="drama-pro-error"
    data-professional-ai-feedback=${kind}
    data-ai-target=${target ?? nothing}
    role=${failure ? "alert" : nothing}
    ?hidden=${!failure}
  >
    ${failure}
  </p>`;
}
