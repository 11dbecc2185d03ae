/*
 * Builds the two panes of the model menu as templates, one listing models by family and one
 * listing the efforts of the current model. Neither keeps state: what they show comes from the
 * `PaneView`, and a click calls back into it, after which the menu changes its state and draws
 * again. Both start with the same back row.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { icon } from "../../controls/icon.ts";
import { offeredModel } from "../models/effective-preference.ts";
import { buildModelGroups, type ModelGroup } from "../models/model-groups.ts";
import { preferredReasoningEffort, reasoningChoicesForModel, standardEffort } from "../models/reasoning.ts";
import { t } from "./texts.ts";

/**
 * Made anew for each draw, so a template's click handlers work with the preference that was
 * current when it was drawn.
 */
export interface PaneView {
  account: AccountBootstrap;
  current: ModelPreference;
  otherModelsExpanded: boolean;
  toggleOtherModels(): void;
  back(): void;
  pick(preference: ModelPreference): void;
}

/**
 * Put into each choice, chosen or not; `aria-checked` is what tells them apart, and the menu also
 * uses it to find the choice to focus.
 */
const tick = icon("check");

export function modelPane(view: PaneView): TemplateResult {
  const groups = buildModelGroups(view.account.catalog, view.account.selectedModelIds);
  return html`<div id="composer-model-panel" role="group" aria-label=${t("model.choose")}>
    ${backRow(t("model"), view.back)}
    <div id="composer-model-list" class="choices" role="group" aria-label=${t("model.list")}>
      ${groups.map((group) => modelGroup(group, view))}
    </div>
  </div>`;
}

/**
 * Choosing a model carries the effort over if the new model offers it. With `high` in use, a model
 * that requires an effort and has only `low` and `medium` is picked with `medium`.
 */
function modelGroup({ label, entries, collapsedByDefault }: ModelGroup, view: PaneView): TemplateResult {
  const { current, otherModelsExpanded } = view;
  // The shared flag matters only to a group that is folded by default; the others are open
  // regardless of it.
  const isOpen = !collapsedByDefault || otherModelsExpanded;
  const toggle = html`<button
    type="button"
    role="menuitem"
    class="family"
    aria-expanded=${isOpen}
    data-account-other-models-toggle
    @click=${view.toggleOtherModels}
  >
    ${label}<i class="ti ti-${isOpen ? "chevron-up" : "chevron-down"}" aria-hidden="true"></i>
  </button>`;
  // The plain heading is hidden from screen readers because the group's own label already says it.
  return html`<div role="group" aria-label=${label}>
    ${collapsedByDefault ? toggle : html`<p class="family" aria-hidden="true">${label}</p>`}
    ${
      isOpen
        ? entries.map(
            (entry) =>
              html`<button
              type="button"
              role="menuitemradio"
              aria-checked=${entry.id === current.modelId}
              data-account-model-id=${entry.id}
              @click=${() =>
                view.pick({
                  modelId: entry.id,
                  reasoningEffort: preferredReasoningEffort(entry, current.reasoningEffort),
                })}
            >
              <span>${entry.displayName}</span>${tick}
            </button>`,
          )
        : nothing
    }
  </div>`;
}

export function reasoningPane({ account, current, back, pick }: PaneView): TemplateResult {
  // A model that is no longer offered has no entry, and the pane then shows its back row above an
  // empty list.
  const entry = offeredModel(account, current.modelId);
  return html`<div id="composer-reasoning-panel" role="group" aria-label=${t("reasoning.choose")}>
    ${backRow(t("reasoning"), back)}
    <div id="composer-reasoning-options" class="choices" role="group" aria-label=${t("reasoning")}>
      ${(entry ? reasoningChoicesForModel(entry) : []).map(
        ({ value, label }) =>
          html`<button
            type="button"
            role="menuitemradio"
            aria-checked=${value === current.reasoningEffort}
            data-account-reasoning-effort=${value ?? standardEffort}
            @click=${() => pick({ modelId: current.modelId, reasoningEffort: value })}
          >
            <span>${label}</span>${tick}
          </button>`,
      )}
    </div>
  </div>`;
}

/**
 * Stands outside the `.choices` element, which keeps it out of the arrow keys' round.
 */
function backRow(label: string, back: () => void): TemplateResult {
  return html`<button type="button" role="menuitem" data-account-model-back @click=${back}>
      ${icon("chevron-left")}${label}
    </button>
    <div role="separator"></div>`;
}
