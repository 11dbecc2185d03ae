/*
 * Draws one button for each entry of `ways` and reports the mode of the pressed one through
 * `onChoose`. It keeps no state and leaves the buttons in place after a click, so the caller has
 * to draw what comes next.
 */
import { html, render, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import type { DramaMode } from "./remembered-place.ts";
import { t } from "./texts.ts";
import "../look/look.css";

/** Each way draws how it works, from left to right. */
const ways = [
  { mode: "quick", line: "quickLine", glyphs: ["pencil", "arrow-right", "layout-columns", "arrow-right", "movie"] },
  { mode: "professional", line: "professionalLine", glyphs: ["photo", "user", "movie", "movie", "movie"] },
] as const;

/** Fills `container` with the choice between the two ways of making a film. */
export function renderDramaEntry(container: HTMLElement, onChoose: (mode: DramaMode) => void): void {
  // `mode` is text key, class name and data attribute at once, so renaming one also touches the
  // texts and whatever selects by these.
  const way = ({ mode, line, glyphs }: (typeof ways)[number]): TemplateResult => html`<button
    type="button"
    class="drama-entry-way"
    data-drama-entry-mode=${mode}
    @click=${() => onChoose(mode)}
  >
    <span class="pictogram ${mode}" aria-hidden="true">${glyphs.map((glyph) => icon(glyph))}</span>
    <b>${t(mode)}</b><span>${t(line)}</span><span class="corner">${icon("arrow-up-right")}</span>
  </button>`;
  render(
    html`<section class="drama-entry" data-drama-entry="true">
      <div class="drama-entry-ways">${ways.map(way)}</div>
    </section>`,
    container,
  );
}
