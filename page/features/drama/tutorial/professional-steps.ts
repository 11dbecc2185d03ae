/*
 * Draws the three screens of the professional tutorial: the board of shots, the first shot in
 * detail and the overview. Each is a function from a TutorialView to a template. The buttons come
 * from control with an action name: next leads from the board to the shot and from there to the
 * overview, and complete ends the tutorial. All three read the same sample, so a prompt changed in
 * it appears wherever that shot is drawn next.
 */
import { html, type TemplateResult } from "lit-html";
import { dramaField } from "../look/canvas.ts";
import { overviewRow, overviewSection } from "../look/overview.ts";
import { shotFrame } from "../look/shot-frame.ts";
import { t } from "./texts.ts";
import { control, figure, picture, promptField, type TutorialView, twoDigits } from "./view.ts";

function canvas(view: TutorialView): TemplateResult {
  const { sample } = view;
  return html`<div class="drama-tutorial-canvas">
    <aside>
      <h2>${sample.title}</h2>
      <p>${t("episode")}</p>
      <h3>${t("castAndPlaces")}</h3>
      ${figure(view, sample.characterImage, t("rick"), t("rickReference"))}
      ${figure(view, sample.sceneImage, t("hospitalScene"), t("hospitalReference"))}
    </aside>
    <section>
      <header><h2>${t("board")}</h2><p class="drama-note">${t("boardFacts")}</p></header>
      <div class="shots">
        ${sample.shots.map(
          (shot, index) =>
            html`<article class="drama-pro-node">
              <header><b>${twoDigits(index)}</b></header>
              <div class="drama-frame">${shotFrame({ media: picture(view, shot.poster) })}</div>
              <div class="copy"><b>${shot.title}</b><p>${shot.prompt}</p></div>
            </article>`,
        )}
      </div>
      <footer>${control(view, "next", { label: t("showShot"), kind: "primary", large: true })}</footer>
    </section>
  </div>`;
}

function shotDetail(view: TutorialView): TemplateResult {
  const { sample } = view;
  // This step works on one shot: the 01 in the heading, data-tutorial-shot and the index given to
  // promptField all mean the first. Showing another means changing them together. The sample must
  // hold at least one shot.
  const [first] = sample.shots;
  return html`<div class="drama-tutorial-shot">
    <section>
      <h2>01 · ${first!.title}</h2>
      <div class="drama-frame">${shotFrame({ media: picture(view, first!.poster) })}</div>
      <div class="edit" data-tutorial-shot="0">
        ${dramaField(t("action"), promptField(view, 0, "input", t("action")))}
        ${control(view, "refine", { label: t("refine"), icon: "sparkles", large: true })}
        <p class="drama-note">${t("refineHint")}</p>
      </div>
    </section>
    <aside>
      <h3>${t("references")}</h3>
      ${figure(view, sample.characterImage, t("rick"), t("rickPerson"))}
      ${figure(view, sample.sceneImage, t("hospitalScene"), t("hospitalMood"))}
      ${control(view, "next", { label: t("showOverview"), kind: "primary", large: true })}
    </aside>
  </div>`;
}

function overview(view: TutorialView): TemplateResult {
  const { sample } = view;
  const section = (className: string, title: string, rows: unknown) =>
    html`<article class="drama-section ${className}">${overviewSection({ title, hint: "", rows })}</article>`;
  // The text goes to overviewRow, so figure gets an empty one. The same helper serves characters,
  // places and shots.
  const reference = (file: string, title: string, text: string) =>
    html`<div class="drama-entry-row">${overviewRow({ title, text, pictures: figure(view, file, title, "") })}</div>`;
  // One name gives both texts: "light" looks up light for the heading and lightText for the body.
  // A name added to the type needs both keys.
  const note = (title: "light" | "mood" | "sound" | "camera") =>
    section("small", t(title), html`<p class="drama-note">${t(`${title}Text`)}</p>`);
  // The film length reuses boardFacts, which also stands beside the board's heading in the first
  // step, so changing that text alters both.
  const facts = [
    [t("project"), `${sample.title} · ${t("awake")}`],
    [t("filmLength"), t("boardFacts")],
    [t("tone"), t("toneText")],
  ];
  return html`<header class="drama-tutorial-facts">
      <h1>${t("overview")}</h1>
      <dl>${facts.map(([term, value]) => html`<div><dt>${term}</dt><dd>${value}</dd></div>`)}</dl>
      <div class="drama-buttons">
        ${control(view, "complete", { label: t("finish"), large: true })}
        ${control(view, "expand-film", { label: t("showFilm"), icon: "player-play", kind: "primary", large: true })}
      </div>
    </header>
    <div class="drama-overview">
      ${section("half", t("characters"), reference(sample.characterImage, t("rick"), t("charactersText")))}
      ${section("half", t("places"), reference(sample.sceneImage, t("hospital"), t("placesText")))}
      ${section(
        "wide",
        t("storyboard"),
        sample.shots.map((shot, index) => reference(shot.poster, `${index + 1}. ${shot.title}`, shot.prompt)),
      )}
      ${note("light")} ${note("mood")} ${note("sound")} ${note("camera")}
    </div>`;
}

/**
 * The position in the array is the position of the step, so the order must match what the labels
 * of the next buttons announce.
 */
export const professionalSteps = [canvas, shotDetail, overview];
