import type { FieldSalesConfig, FieldSalesOrigin } from "../../../../shared/field-sales/records.ts";
import { isLocated } from "../../../../shared/field-sales/roster-rows.ts";
import { t } from "../texts.ts";

/** No origin has this id. */
export const ORIGIN_NONE_VALUE = "__none__";

export interface OriginOption {
  value: string;
  label: string;
  selected: boolean;
}

/** Only located origins are offered. The user's own choice counts before the default, also "none". */
export function buildOriginSelectOptions(
  origins: readonly FieldSalesOrigin[],
  defaultOriginId: string | null,
  selectedOriginId: string | null,
): OriginOption[] {
  const offered = origins.filter(isLocated);
  const wanted = selectedOriginId ?? defaultOriginId;
  const chosen = offered.some(({ id }) => id === wanted) ? wanted : ORIGIN_NONE_VALUE;
  const options = offered.map(({ id, label }) => ({ value: id, label }));
  return [{ value: ORIGIN_NONE_VALUE, label: t("noOrigin") }, ...options].map((option) => ({
    ...option,
    selected: option.value === chosen,
  }));
}

/** The origin at which a route starts, if it is located. */
export const effectiveOrigin = (
  config: Pick<FieldSalesConfig, "origins" | "defaultOriginId"> | null,
  selectedOriginId: string | null,
): FieldSalesOrigin | undefined =>
  config?.origins.find((origin) => origin.id === (selectedOriginId ?? config.defaultOriginId) && isLocated(origin));

/** Keeps the coordinates: only a search for the address changes them. */
export function updateOriginAddress(
  origins: readonly FieldSalesOrigin[],
  id: string,
  label: string,
  address: string,
): FieldSalesOrigin[] {
  const isKnown = origins.some((origin) => origin.id === id);
  if (!isKnown) return [...origins, { id, label, address, lat: null, lng: null }];
  return origins.map((origin) => (origin.id === id ? { ...origin, label, address } : origin));
}
