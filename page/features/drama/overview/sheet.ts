/*
 * Draws the whole overview: a head with the actions, a card for each section, and the drawer of
 * the section that is shown. It keeps no state; everything is read from the `Overview` at each
 * drawing, and clicks and keys only call its methods. While the drawer is open, head and cards are
 * inert, so that focus and clicks stay with the drawer.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  DRAMA_SETTLEMENT_SECTIONS,
  type DramaSettlementSection,
} from "../../../../shared/drama/settlement-sections.ts";
import { dramaAction } from "../look/action.ts";
import { overviewSection } from "../look/overview.ts";
import { dramaHead } from "../look/screen.ts";
import { sectionDrawer } from "./drawer.ts";
import type { Overview } from "./overview.ts";
import { sectionRows } from "./section-rows.ts";
import { sectionTitle } from "./section-titles.ts";
import { t } from "./texts.ts";

/**
 * The order of the keys is the order of the cards on the sheet.
 */
const sections = Object.keys(DRAMA_SETTLEMENT_SECTIONS) as DramaSettlementSection[];

/**
 * Sections without an entry get no extra class and keep the usual size.
 */
const sizes: Partial<Record<DramaSettlementSection, string>> = {
  storyboard: "wide",
  lighting: "small",
  keywords: "small",
  audio: "small",
  cinematography: "small",
};

/** The overview: all sections on one sheet, and one of them in the drawer. */
export function overviewSheet(overview: Overview): TemplateResult {
  const { options, notice, isBusy, shownSection } = overview;
  const { project, onContinue } = options;
  // Stays undefined without `onContinue`, and the button is then left out instead of disabled.
  const saveAndContinue = onContinue && (() => void overview.saveAnd(onContinue));
  // The first episode is named like its project.
  const place = [...new Set([project.title, overview.episode?.title])].filter(Boolean).join(" / ");
  // The drawer is drawn next to the head and the cards, not within them, since `inert` would
  // disable it as well.
  const isBehind = shownSection !== undefined;
  return html`<header class="drama-head" ?inert=${isBehind}>
      ${dramaHead({
        back: { label: t("back"), disabled: isBusy, run: () => overview.close() },
        title: t("title"),
        detail: html`<span role="status">${notice || place}</span>`,
        tools: html`${dramaAction({
          label: t("save"),
          icon: "device-floppy",
          disabled: isBusy,
          run: () => overview.askToSave(),
        })}
        ${
          saveAndContinue
            ? dramaAction({
                label: t("continue"),
                icon: "player-play",
                kind: "primary",
                disabled: isBusy,
                marks: { "data-drama-settlement-generate": true },
                run: saveAndContinue,
              })
            : nothing
        }`,
      })}
    </header>
    <div class="drama-overview" ?inert=${isBehind}>${sections.map((section) => sectionCard(overview, section))}</div>
    ${shownSection ? sectionDrawer(overview, shownSection) : nothing}`;
}

function sectionCard(overview: Overview, section: DramaSettlementSection): TemplateResult {
  const { ai, notes } = overview;
  const isRunning = ai.isRunning(section);
  // A failure counts only while nothing runs, so a new try shows as running and not as failed.
  const hasFailed = !isRunning && ai.state(section)?.status === "failed";
  const show = () => overview.show(section);
  // The card acts as a button, so Enter and Space open it as a click does. Keys pressed in a
  // control inside, such as the button that adjusts a shot, bubble up to here and are ignored by
  // comparing the targets. `preventDefault` keeps Space from scrolling the page.
  return html`<article
    class="drama-section ${sizes[section] ?? ""}"
    tabindex="0"
    aria-label=${sectionTitle(section)}
    aria-busy=${isRunning}
    data-drama-settlement-module=${section}
    @click=${show}
    @keydown=${(event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
      event.preventDefault();
      show();
    }}
  >
    ${overviewSection({
      title: sectionTitle(section),
      hint: t(isRunning ? "aiRunning" : hasFailed ? "aiFailed" : "details"),
      hasFailed,
      rows: sectionRows(overview, section),
      note: notes.text(section),
    })}
  </article>`;
}
