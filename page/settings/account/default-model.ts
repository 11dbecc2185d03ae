/*
 * Builds the two rows in which the user picks the account's default model and its reasoning
 * effort, with a button that refreshes the catalog. The current values come from the account on
 * every call and nothing is kept here. Either choice sends model and effort together as one
 * preference, so changing one has to carry the other along.
 */
import { html, type TemplateResult } from "lit-html";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import { selectControl } from "../../controls/choice.ts";
import { offeredModel } from "../models/effective-preference.ts";
import { buildModelGroups } from "../models/model-groups.ts";
import { preferredReasoningEffort, reasoningChoicesForModel, standardEffort } from "../models/reasoning.ts";
import type { SettingsPage } from "../settings-page.ts";
import { iconButton, settingRow } from "../surface/layout.ts";
import { handleDefaultModelPreference, handleRefreshAccountModels } from "./model-changes.ts";
import { t } from "./texts.ts";

export function defaultModelRows(page: SettingsPage, account: AccountBootstrap, canRefresh: boolean): TemplateResult {
  const { accountRefreshPending, accountDefaultPending, accountModelSelectionPending } = page.state;
  // Any of the three running operations locks all the controls, so that two changes to the account
  // cannot be started side by side from these rows.
  const isPending = accountRefreshPending || accountDefaultPending || accountModelSelectionPending;
  // Without an entry, because no default is set or it is not offered, both selects are disabled
  // and the reasoning list is empty.
  const entry = offeredModel(account, account.defaults?.modelId);
  const effort = account.defaults?.reasoningEffort ?? null;
  const disabled = isPending || !entry;

  function chooseModel(modelId: string): void {
    const chosen = offeredModel(account, modelId);
    // The present effort is passed along so that the new model's effort is derived from it instead
    // of being lost.
    if (chosen)
      void handleDefaultModelPreference(page, { modelId, reasoningEffort: preferredReasoningEffort(chosen, effort) });
  }

  function chooseEffort(value: string): void {
    // The select works with strings, so `standardEffort` stands in for a null effort: null is
    // turned into it for display and back into null here.
    const reasoningEffort = value === standardEffort ? null : value;
    if (entry) void handleDefaultModelPreference(page, { modelId: entry.id, reasoningEffort });
  }

  const refresh = iconButton(t("catalog.refresh"), "ti ti-refresh", () => handleRefreshAccountModels(page), {
    id: "account-refresh-models",
    disabled: isPending || !canRefresh,
    busy: accountRefreshPending,
  });
  const model = selectControl({
    id: "account-default-model",
    label: t("default.model"),
    value: entry?.id,
    options: buildModelGroups(account.catalog, account.selectedModelIds).map(({ label, entries }) => ({
      label,
      options: entries.map(({ id, displayName }) => ({ value: id, label: displayName })),
    })),
    disabled,
    choose: chooseModel,
  });
  const reasoning = selectControl({
    id: "account-default-reasoning",
    label: t("default.reasoning"),
    value: effort ?? standardEffort,
    options: (entry ? reasoningChoicesForModel(entry) : []).map(({ value, label }) => ({
      value: value ?? standardEffort,
      label,
    })),
    disabled,
    choose: chooseEffort,
  });
  return html`${settingRow(t("default.model"), t("default.model.hint"), [refresh, model])}
  ${settingRow(t("default.reasoning"), t("default.reasoning.hint"), reasoning)}`;
}
