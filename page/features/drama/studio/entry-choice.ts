import { html, render, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import type { DramaMode } from "./remembered-place.ts";
import { t } from "./texts.ts";
import "./entry-choice.css";

/** Each card draws its way of working, from left to right. */
const cards = [
  {
    mode: "quick",
    line: "quickLine",
    glyphs: ["pencil", "arrow-right", "layout-columns", "arrow-right", "movie"],
  },
  {
    mode: "professional",
    line: "professionalLine",
    glyphs: ["photo", "user", "movie", "movie", "movie"],
  },
] as const;

/** Fills `container` with the choice between the two ways of making a film. */
export function renderDramaEntry(
  container: HTMLElement,
  onChoose: (mode: DramaMode) => void,
  onBack: () => void,
): void {
  const card = ({ mode, line, glyphs }: (typeof cards)[number]): TemplateResult => html`<button
    type="button"
    class="drama-entry-card"
    data-drama-entry-mode=${mode}
    @click=${() => onChoose(mode)}
  >
    <span class="pictogram ${mode}" aria-hidden="true">${glyphs.map((glyph) => icon(glyph))}</span>
    <b>${t(mode)}</b>
    <span class="line">${t(line)}</span>
    ${icon("arrow-up-right")}
  </button>`;
  render(
    html`<section class="drama-entry" data-drama-entry="true">
      <header>
        <button type="button" class="button quiet" @click=${onBack}>${icon("arrow-left")}${t("back")}</button>
        <h3>${t("title")}</h3>
      </header>
      <div class="cards">${cards.map(card)}</div>
    </section>`,
    container,
  );
}
