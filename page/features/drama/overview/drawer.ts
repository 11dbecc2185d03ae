/*
 * Draws one section of the overview as a modal drawer: its rows, the note field and the AI's
 * controls. It keeps no state of its own. Whatever it shows is read from the overview, its notes
 * and its AiSections at each draw, and input goes back to them, after which the overview draws
 * again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { wrapTabKey } from "../../../controls/floating/modal.ts";
import { factRows } from "../../prompt-studio/look/rows.ts";
import { dramaAction } from "../look/action.ts";
import { dramaField } from "../look/canvas.ts";
import { drawer } from "../look/overview.ts";
import type { Overview } from "./overview.ts";
import { projectFacts } from "./section-contents.ts";
import { sectionRows } from "./section-rows.ts";
import { sectionTitle } from "./section-titles.ts";
import { sectionSource, t } from "./texts.ts";

/** One section in full, with the note that the user and the AI write. */
export function sectionDrawer(overview: Overview, section: DramaSettlementSection): TemplateResult {
  const { project } = overview.options;
  const title = sectionTitle(section);
  // Shared by the scrim, the close button and the done button. Closing saves nothing: the note
  // stays in overview.notes, marked as unsaved.
  const close = () => overview.closeDrawer();
  // The overview wraps the Tab key only while no section is shown, so the drawer has to do it for
  // itself.
  return html`<div class="drama-drawer-layer" data-drama-settlement-drawer @keydown=${wrapTabKey}>
    <button type="button" class="scrim" tabindex="-1" aria-label=${t("closeDrawer")} @click=${close}></button>
    <section class="drama-drawer" role="dialog" aria-modal="true" aria-label=${title}>
      ${drawer({
        context: t("drawerOf", { project: project.title }),
        title,
        close: { label: t("closeDrawer"), marks: { "data-drama-settlement-drawer-close": true }, run: close },
        body: html`${section === "project" ? factRows(projectFacts(project, overview.episode)) : ""}
          <div class="drama-entries">${sectionRows(overview, section)}</div>
          ${noteField(overview, section)} ${aiControls(overview, section)}`,
        foot: html`<p>${t("from", { source: sectionSource(section) })}</p>
          ${dramaAction({ label: t("done"), kind: "primary", run: close })}`,
      })}
    </section>
  </div>`;
}

/**
 * live compares the text with what the textarea holds now, not with what was drawn last. The
 * redraw after each keystroke therefore leaves the field alone, while a differing text from the AI
 * is written into it.
 */
const noteField = (overview: Overview, section: DramaSettlementSection) =>
  dramaField(
    t("note"),
    html`<textarea
      class="input"
      rows="5"
      maxlength="20000"
      placeholder=${t("noteHint")}
      aria-label="${sectionTitle(section)} ${t("note")}"
      data-drama-settlement-note=${section}
      .value=${live(overview.notes.text(section))}
      @input=${(event: Event) => overview.editNote(section, (event.target as HTMLTextAreaElement).value)}
    ></textarea>`,
  );

/**
 * Running goes before failed in the label, since a poll can report a failed task while the request
 * is still open. Without a state, or after a success, the button offers to write. The aside has
 * its own button, which is gone once the text is added.
 */
function aiControls({ ai }: Overview, section: DramaSettlementSection): TemplateResult {
  const state = ai.state(section);
  const isRunning = ai.isRunning(section);
  const label = t(isRunning ? "aiRunning" : state?.status === "failed" ? "aiAgain" : "aiWrite");
  return html`<div class="drama-buttons">
      ${dramaAction({
        label,
        icon: "sparkles",
        busy: isRunning,
        disabled: isRunning,
        marks: { "data-drama-settlement-expand": section },
        run: () => void ai.expand(section),
      })}
      <span class="drama-note">${t("aiScope")}</span>
    </div>
    <p
      class="drama-note"
      role="status"
      data-tone=${state?.status === "failed" ? "danger" : "neutral"}
      data-state=${state?.status ?? ""}
      data-drama-settlement-ai-status=${section}
    >${isRunning ? t("aiMeanwhile") : (state?.message ?? "")}</p>
    ${state?.aside ? html`<p>${dramaAction({ label: t("aiAdd"), icon: "plus", run: () => ai.addAside(section) })}</p>` : nothing}`;
}
