/*
 * Draws the start screen of a quick film and ties its controls to the draft. Typing, the example
 * and the ratio all go through changeDraft, which alters the draft object in place, tells the host
 * and draws the screen again. The settings, the reference library and the planning get the same
 * screen object, so they work from the same draft.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { DRAMA_RATIOS, type DramaRatio } from "../../../../../shared/drama/asset-records.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { dramaAction } from "../../look/action.ts";
import { tierLabel } from "../../own-model.ts";
import { hasContent } from "../draft.ts";
import { startPlanning } from "../film/planning.ts";
import { dismissHint } from "../hints.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { changeDraft } from "./change-draft.ts";
import { openFilmSettings } from "./film-settings.ts";
import { recentFilms } from "./history.ts";
import { chosenReferences } from "./references.ts";
import { t } from "./texts.ts";

/** Where a film begins: one sentence, the references if any, and the button. Below it are the films so far. */
export function composerScreen(screen: QuickScreen): TemplateResult {
  const { draft } = screen.options;

  // Typing and the example share this path, so both replace the whole brief and dismiss the "role"
  // hint.
  function write(brief: string): void {
    changeDraft(screen, { brief });
    dismissHint(screen, "role");
  }

  function takeExample(): void {
    write(t("example.brief"));
    // The example is only a start: the focus moves to the textarea so that the user can edit it.
    // The search stays within this screen's container.
    screen.options.container.querySelector<HTMLElement>("[data-drama-quick-brief]")?.focus();
  }

  // live compares the brief with what the textarea really holds, so a redraw while typing doesn't
  // set the value again and move the caret, yet the example still gets in. A brief of spaces alone
  // keeps the begin button disabled, as trim leaves nothing, though hasContent already counts it
  // as content.
  return html`<section class="drama-quick-home">
    <div class="drama-quick-start">
      <h1>${t("title")}</h1>
      <div class="drama-composer">
        <textarea
          data-drama-quick-brief
          aria-label=${t("brief")}
          placeholder=${t("brief.hint")}
          .value=${live(draft.brief)}
          @input=${(event: Event) => write((event.target as HTMLTextAreaElement).value)}
        ></textarea>
        ${chosenReferences(screen)}
        <footer>
          ${selectControl({
            label: t("ratio"),
            value: draft.ratio,
            options: DRAMA_RATIOS.map((value) => ({ value, label: t(value) })),
            choose: (ratio) => changeDraft(screen, { ratio: ratio as DramaRatio }),
          })}
          <span class="spec">${t("length", { seconds: draft.durationMs / 1000, model: tierLabel(screen.options.billing) })}</span>
          ${dramaAction({
            ...{ label: t("more"), icon: "dots", iconOnly: true, marks: { "data-drama-quick-more": "" } },
            run: () => openFilmSettings(screen),
          })}
          ${dramaAction({
            ...{ label: t("begin"), icon: "arrow-right", kind: "primary", leads: true, large: true },
            marks: { "data-drama-quick-begin": "" },
            disabled: !draft.brief.trim(),
            run: () => void startPlanning(screen),
          })}
        </footer>
      </div>
      <div class="below">
        <span role="status">${hasContent(draft) ? t("saved") : nothing}</span>
        ${dramaAction({ label: t("example"), icon: "arrow-up-right", kind: "quiet", leads: true, run: takeExample })}
      </div>
    </div>
    ${recentFilms(screen)}
  </section>`;
}
