// The place in which a tab shows its map, and what stands there while there is none.
import { html, nothing, type TemplateResult } from "lit-html";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import type { FieldSales } from "../field-sales.ts";
import { t } from "./texts.ts";

export type MapState =
  | { kind: "none" | "loading" | "shown" }
  /** `reason` is a whole sentence; without keys the settings lead on, else another attempt. */
  | { kind: "failed"; reason: string; needsKeys: boolean };

/** `instead` is shown in place of the map, and below the reason if there is none. */
export function mapPlace(
  fieldSales: FieldSales,
  state: MapState,
  retry: () => void,
  instead?: TemplateResult,
): TemplateResult {
  return html`<div class="field-map-place">${instead ? [notice(), instead] : content()}</div>`;

  function content(): unknown {
    if (state.kind === "loading") return progressLine({ text: t("loading") });
    return state.kind === "failed" ? emptyState("ti ti-map-off", state.reason, action(state)) : nothing;
  }

  function notice(): unknown {
    if (state.kind !== "failed") return nothing;
    const { label, run } = action(state);
    return html`<p class="field-map-notice">
      ${icon("map-off")}<span>${state.reason}</span><button type="button" class="button small" @click=${run}>${label}</button>
    </p>`;
  }

  function action({ needsKeys }: MapState & { kind: "failed" }) {
    return needsKeys
      ? { label: t("enterKeys"), run: () => fieldSales.showTab("settings") }
      : { label: t("retry"), run: retry };
  }
}
