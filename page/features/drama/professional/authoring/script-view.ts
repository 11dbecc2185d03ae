import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { authoringControl, errorLine } from "./controls.ts";
import { reviewEpisode, writtenScript } from "./requests.ts";
import type { AuthoringState } from "./state.ts";
import { t } from "./texts.ts";

export function scriptView(state: AuthoringState): TemplateResult {
  const { canvas } = state;
  const { showPlan, showRefinement } = canvas.rooms.authoring;
  const episode = canvas.episode();
  function write(event: Event): void {
    const { value } = event.target as HTMLTextAreaElement;
    const written = canvas.episode();
    if (written) {
      written.brief = value;
      canvas.changed();
    } else {
      canvas.blankBrief = value;
      canvas.update();
    }
  }
  const planning = () => html`${authoringControl(state, {
    kind: "plan",
    label: t("requestPlan"),
    icon: "sparkles",
    name: "data-professional-plan",
    isPrimary: true,
    run: () => reviewEpisode(state, "plan", showPlan),
  })}
  ${
    episode?.planningProposal
      ? html`<button type="button" class="button small" @click=${showPlan}>${t("openPlan")}</button>`
      : ""
  }`;
  return html`<textarea
      class="input"
      rows="9"
      data-professional-script-editor
      aria-label=${t("scriptTitle")}
      placeholder=${t("scriptHint")}
      .value=${live(writtenScript(state))}
      @input=${write}
    ></textarea>
    <div class="drama-pro-actions">
      ${
        episode?.shotIds.length
          ? html`<button type="button" class="button small" data-professional-refine-open @click=${showRefinement}>
              ${t("polish")}
            </button>`
          : ""
      }
      ${canvas.options.onPlan ? planning() : ""}
    </div>
    ${errorLine(state, "plan")} ${errorLine(state, "script")}`;
}
