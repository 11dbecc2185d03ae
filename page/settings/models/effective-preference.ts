import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { VelmoraCatalogEntry } from "../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { buildModelGroups, isComposerModelSelectable } from "./model-groups.ts";
import { preferredReasoningEffort } from "./reasoning.ts";

/** The catalog's entry of a model, if the composer offers it. */
export function offeredModel(account: AccountBootstrap, modelId: string | undefined): VelmoraCatalogEntry | undefined {
  const entry = account.catalog?.entries.find(({ id }) => id === modelId);
  return entry && isComposerModelSelectable(entry, account.selectedModelIds) ? entry : undefined;
}

/** What a thread runs on: its own choice, else the account's default, else the first model that is offered. */
export function effectiveModelPreference(
  account: AccountBootstrap | null,
  own: ModelPreference | null | undefined,
): ModelPreference | null {
  if (!account?.catalog || !account.defaults) return null;
  const wanted = [own, account.defaults].find((preference) => offeredModel(account, preference?.modelId));
  if (wanted) return wanted;
  const first = buildModelGroups(account.catalog, account.selectedModelIds)[0]?.entries[0];
  return first ? { modelId: first.id, reasoningEffort: preferredReasoningEffort(first, null) } : null;
}
