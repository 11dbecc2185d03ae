/*
 * Draws the script editor and what the AI can do with the script: plan it, open the plan there is,
 * or polish the shots. The text comes from `writtenScript` and goes back through `write`, which
 * stores it where `writtenScript` will look for it at the next drawing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { dramaAction } from "../../look/action.ts";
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
    // Looked up at each input, because the first request creates the project while the user may go
    // on typing. From then on the text belongs to the episode, no longer to `blankBrief`.
    const written = canvas.episode();
    if (written) {
      written.brief = value;
      canvas.changed();
    } else {
      // There is no episode to edit yet, so the draft isn't reported as changed.
      canvas.blankBrief = value;
      canvas.update();
    }
  }
  return html`<textarea
      class="input"
      rows="9"
      data-professional-script-editor
      aria-label=${t("scriptTitle")}
      placeholder=${t("scriptHint")}
      .value=${live(writtenScript(state))}
      @input=${write}
    ></textarea>
    ${
      canvas.options.onPlan
        ? authoringControl(state, {
            kind: "plan",
            label: t("requestPlan"),
            icon: "sparkles",
            name: "data-professional-plan",
            look: "primary",
            run: () => reviewEpisode(state, "plan", showPlan),
          })
        : nothing
    }
    <div class="drama-buttons">
      ${canvas.options.onPlan && episode?.planningProposal ? dramaAction({ label: t("openPlan"), run: showPlan }) : nothing}
      ${
        episode?.shotIds.length
          ? dramaAction({ label: t("polish"), marks: { "data-professional-refine-open": "" }, run: showRefinement })
          : nothing
      }
    </div>
    ${errorLine(state, "plan")} ${errorLine(state, "script")}`;
}
