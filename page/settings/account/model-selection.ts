/*
 * Shows the catalog as groups of check boxes, from which the user chooses the models on offer.
 * Ticking only changes the draft in the page state and renders again; the host hears of it when
 * the confirm button passes the draft to `handleAccountModelSelection`. Count, boxes and button
 * all read the same `shown` list.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { VelmoraCatalogEntry } from "../../../shared/account/model-catalog.ts";
import { icon } from "../../controls/icon.ts";
import { buildModelGroups, type ModelGroup } from "../models/model-groups.ts";
import type { SettingsPage } from "../settings-page.ts";
import { button, settingRow } from "../surface/layout.ts";
import { handleAccountModelSelection } from "./model-changes.ts";
import { t } from "./texts.ts";

const most = 8;

/** The models that the composer offers: ticked here, and saved together. */
export function modelSelection(page: SettingsPage, account: AccountBootstrap, catalogLine: string): TemplateResult {
  const { state } = page;
  // Until there is a draft, the stored selection is shown.
  const shown = state.accountModelSelectionDraft ?? account.selectedModelIds;
  const isSaving = state.accountModelSelectionPending;

  function toggle(modelId: string): void {
    const next = shown.includes(modelId) ? shown.filter((id) => id !== modelId) : [...shown, modelId];
    // A selection that is already above the limit can still shrink. With 10 ticked, removing one
    // gives 9, which is within max(8, 10); with 8 ticked, adding one gives 9 and is refused.
    const isRefused = next.length > Math.max(most, shown.length);
    state.accountSettingsMessage = isRefused ? t("list.full", { most }) : "";
    if (!isRefused) state.accountModelSelectionDraft = next;
    page.render();
  }

  function checkBox({ id, displayName }: VelmoraCatalogEntry): TemplateResult {
    const isDefault = id === account.defaults?.modelId;
    // After a refused tick the draft is unchanged, but the browser has already ticked the box.
    // `live` compares with the actual element and so unticks it again. The default model's box is
    // disabled, which keeps that model from being removed here.
    return html`<label data-tooltip=${isDefault ? t("list.default") : displayName}>
      <input
        type="checkbox"
        data-account-model-selection-id=${id}
        .checked=${live(shown.includes(id))}
        ?disabled=${isSaving || isDefault}
        @change=${() => toggle(id)}
      /><span>${displayName}</span>
    </label>`;
  }

  function family({ family, label, entries, collapsedByDefault }: ModelGroup): TemplateResult {
    // Counted against the draft, so the figure follows each tick before anything is saved.
    const ticked = entries.filter(({ id }) => shown.includes(id));
    return html`<details data-account-model-family=${family} ?open=${!collapsedByDefault}>
      <summary>
        ${icon("chevron-down")}${label}
        <span class="hint">${ticked.length}/${entries.length}</span>
      </summary>
      <div>${entries.map(checkBox)}</div>
    </details>`;
  }

  // The button stands out once the draft differs from the stored ids, compared in order. An empty
  // selection cannot be confirmed.
  const controls = html`<span id="account-model-selection-count" class="hint">${t("list.count", { count: shown.length, most })}</span>
    ${button(t(isSaving ? "list.saving" : "list.confirm"), () => handleAccountModelSelection(page, shown), {
      id: "account-model-selection-confirm",
      look: shown.join() === account.selectedModelIds.join() ? undefined : "primary",
      busy: isSaving,
      disabled: !account.catalog || shown.length === 0,
    })}`;
  return html`${settingRow(t("list"), catalogLine, controls)}
    <div id="account-model-selection-list" class="setting-detail" role="group" aria-label=${t("list.name")}>
      ${account.catalog ? buildModelGroups(account.catalog).map(family) : nothing}
    </div>`;
}
