/*
 * Puts together the selection step: the objective's form, the notes on its context, the
 * recommendations and the gallery below them. Submitting the form first sees to the objective and
 * then requests a batch, whose progress and errors come back through the shared state. Typing
 * writes the objective to that state at once and draws as little as it can. The styles on show are
 * the default ones until a batch has been accepted, which also changes the heading and the
 * button's label.
 */
import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { LIMITS } from "../../../../../shared/video/context/envelope.ts";
import { icon } from "../../../../controls/icon.ts";
import { contextStrip, formatNote } from "../context-strip.ts";
import { ensureDirectObjective } from "../envelope-edits.ts";
import { formatAnswer } from "../format-answer.ts";
import { enteredText, type Workbench } from "../panel-state.ts";
import { worded } from "../panel-styles.ts";
import { t } from "../texts.ts";
import { gallery } from "./gallery.ts";
import { loadRecommendations } from "./recommendations.ts";
import { styleCard } from "./style-card.ts";

export function selectionView(workbench: Workbench): unknown {
  const { state } = workbench;
  function recommend(event: Event): void {
    // Without this the browser would submit the form itself and leave the page.
    event.preventDefault();
    ensureDirectObjective(workbench);
    // Not awaited, since the function draws its own progress and errors. It also ignores a second
    // submit while a request is running, so the button needn't be disabled for that.
    void loadRecommendations(workbench);
  }
  function type(event: Event): void {
    // Must be read before the objective changes, as it is compared with the answer afterwards.
    const answer = formatAnswer(state);
    state.intent = enteredText(event);
    // The gallery needn't be drawn for every key.
    if (formatAnswer(state) === answer) workbench.drawBar();
    else workbench.draw();
  }
  const heading = state.recommendationsAreDefault ? "popular" : "recommended";
  // While a request runs, its progress hides the error of the one before.
  const status = state.loading ? t("recommending") : state.recommendationError;
  return html`<form class="reelmark-objective" @submit=${recommend}>
      <input
        class="input"
        name="objective"
        autocomplete="off"
        maxlength=${LIMITS.objective}
        aria-label=${t("objectiveQuestion")}
        placeholder=${t("objectiveHint")}
        .value=${live(state.intent)}
        @input=${type}
      />
      <button class="button" aria-busy=${state.loading} ?disabled=${state.contextLoading}>
        ${icon("sparkles")}${t(state.recommendationsAreDefault ? "recommend" : "anotherBatch")}
      </button>
    </form>
    ${formatNote(state)}
    ${contextStrip(workbench)}
    <section class="reelmark-recommendations" aria-label=${t(heading)} aria-busy=${state.loading}>
      <header>
        <h3>${t(heading)}</h3>
        ${status ? html`<p class="reelmark-note" role="status">${status}</p>` : nothing}
      </header>
      <div class="reelmark-grid">
        ${state.recommendations.map((style) =>
          styleCard(workbench, style, { place: "recommendations", text: worded(style, "fit") }),
        )}
      </div>
    </section>
    ${gallery(workbench)}`;
}
