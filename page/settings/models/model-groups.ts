/*
 * Decides which catalog models the composer offers and sorts them into families for the menu and
 * for the fallback choice.
 */
import {
  isSelectableVelmoraComposerModel,
  type ModelFamily,
  modelFamilies,
  type VelmoraCatalog,
  type VelmoraCatalogEntry,
} from "../../../shared/account/model-catalog.ts";
import { t } from "./texts.ts";

export interface ModelGroup {
  family: ModelFamily;
  label: string;
  entries: VelmoraCatalogEntry[];
  collapsedByDefault: boolean;
}

/** An account without a saved selection offers all its models, as the host does. */
export function isComposerModelSelectable(
  entry: VelmoraCatalogEntry,
  selectedModelIds: readonly string[] = [],
): boolean {
  const isSelected = selectedModelIds.length === 0 || selectedModelIds.includes(entry.id);
  return isSelected && isSelectableVelmoraComposerModel(entry);
}

export function buildModelGroups(catalog: VelmoraCatalog | null, selectedModelIds?: readonly string[]): ModelGroup[] {
  // Without a catalog nothing is offered, and the result is an empty list.
  const offered = catalog?.entries.filter((entry) => isComposerModelSelectable(entry, selectedModelIds)) ?? [];
  // `modelFamilies` sets the order of the groups. Families without models are dropped, so the
  // first group, if there is one, has a first entry to fall back on.
  return modelFamilies
    .map((family) => ({
      family,
      label: t(`family.${family}`),
      entries: offered.filter((entry) => entry.family === family),
      collapsedByDefault: family === "other",
    }))
    .filter(({ entries }) => entries.length > 0);
}
