import { html } from "lit-html";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { QUICK_DURATIONS, QUICK_SHOT_COUNT } from "../draft.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { changeDraft } from "./change-draft.ts";
import { t } from "./texts.ts";

/** How long the film will be. A choice holds at once. */
export function openFilmSettings(screen: QuickScreen): void {
  openDialog({
    title: t("settings"),
    signal: screen.options.whileShown?.(),
    content: () =>
      html`<div class="mode-choice" role="group" aria-label=${t("settings")}>
        ${QUICK_DURATIONS.map(
          (durationMs) =>
            html`<label class="filter-chip">
              <input
                type="radio"
                name="duration"
                value=${durationMs}
                ?checked=${durationMs === screen.options.draft.durationMs}
                @change=${() => changeDraft(screen, { durationMs })}
              />
              ${t("duration", { seconds: durationMs / 1000, each: durationMs / 1000 / QUICK_SHOT_COUNT })}
            </label>`,
        )}
      </div>`,
    actions: [{ answer: "done", label: t("done") }],
  });
}
