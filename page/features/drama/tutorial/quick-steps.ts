/*
 * Draws the quick tutorial's three screens: the idea, the shots to confirm and the finished film.
 * Each function turns a TutorialView into a template, and they share view.sample: the brief typed
 * in the first is the paragraph under the heading in the second. Moving on is left to control,
 * whose next action leads through the steps and whose complete action ends the tutorial.
 */
import { html, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { shotCard } from "../look/shot-frame.ts";
import { t } from "./texts.ts";
import { control, film, picture, promptField, type TutorialView, textField, twoDigits } from "./view.ts";

function composer(view: TutorialView): TemplateResult {
  // The role chip is built by hand, so it passes "role" to isAllowed and act itself; its
  // data-tutorial-action carries the same name.
  const { sample, isRoleChosen, isAllowed, act } = view;
  // Typing writes straight into the sample, so the text is still there when the user comes back to
  // this step. Nothing here asks for a redraw.
  const brief = textField(view, {
    label: t("idea"),
    value: sample.brief,
    className: "",
    rows: 4,
    change(text) {
      sample.brief = text;
    },
  });
  return html`<div class="drama-quick-start">
    <h1>${t("question")}</h1>
    <div class="drama-composer" data-tutorial-brief>
      ${brief}
      <div class="references">
        <button
          type="button"
          class="drama-chip ${isRoleChosen ? "selected" : ""}"
          aria-pressed=${isRoleChosen}
          data-tutorial-action="role"
          ?disabled=${!isAllowed("role")}
          @click=${() => act("role")}
        >
          <span class="thumb">${picture(view, sample.characterImage, t("rick"))}</span><span>${t("role")}</span>
        </button>
        <span class="drama-note">${t("roleHint")}</span>
      </div>
      <footer>
        <span class="spec">${t("ratio")}</span><span class="spec">${t("length")}</span>
        ${control(view, "next", { label: t("begin"), icon: "arrow-right", leads: true, kind: "primary", large: true })}
      </footer>
    </div>
  </div>`;
}

/**
 * data-tutorial-shot and promptField count shots from 0, while the titles count from 1: index 0
 * becomes number 1. The ratio handed to the styles is 16 / 9, about 1.78.
 */
function review(view: TutorialView): TemplateResult {
  const { sample } = view;
  return html`<header class="drama-tutorial-heading"><h1>${sample.title}</h1><p>${sample.brief}</p></header>
    <div class="drama-shots" style="--ratio: ${16 / 9}">
      ${sample.shots.map(
        (shot, index) =>
          html`<article class="drama-shot" data-tutorial-shot=${index}>
            ${shotCard({
              media: picture(view, shot.poster),
              slate: `${twoDigits(index)} · ${shot.title}`,
              title: t("shot", { number: index + 1 }),
              text: promptField(view, index, "drama-text", t("script", { number: index + 1 })),
              referenceNote: t("shotLength"),
            })}
          </article>`,
      )}
    </div>
    <footer class="drama-next">
      <p><b>${t("whole")}</b><small>${t("cost")}</small></p>
      ${control(view, "next", { label: t("confirm"), kind: "primary", large: true })}
    </footer>`;
}

/**
 * The last argument of film is the opposite of isGuided: false in the guided tour, true in the
 * free form.
 */
function result(view: TutorialView): TemplateResult {
  return html`<header class="drama-tutorial-heading"><h1>${view.sample.title}</h1></header>
    <div class="drama-screening">
      <div class="stage">
        ${film(view, t("film"), !view.isGuided)}
        <div class="drama-buttons">
          ${control(view, "expand-film", { label: t("enlarge"), icon: "maximize", large: true })}
          <span class="drama-note">${t("filmFacts")}</span>
        </div>
      </div>
      <aside>
        <div class="facts">
          <p class="drama-done">${icon("circle-check")}${t("done")}</p>
          <h2>${t("goOn")}</h2>
          <p>${t("nextEpisode")} ${icon("arrow-up-right")}</p>
        </div>
        <div class="files">${control(view, "complete", { label: t("finish"), kind: "primary", large: true })}</div>
      </aside>
    </div>`;
}

/**
 * As in professional-steps.ts, the order of the array is the order of the steps.
 */
export const quickSteps = [composer, review, result];
