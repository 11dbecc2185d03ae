import { createHash } from "node:crypto";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { compareText } from "../plans/stops.ts";

/** Tells whether anything that an import builds on has changed. Equal records give the same hash in any order. */
export function hashFieldSalesFeishuApplySurface(data: FieldSalesData): string {
  const { accounts, sites, visitPlans, visitStops } = data;
  const lists = Object.entries({ accounts, sites, visitPlans, visitStops }).map(
    ([name, records]: [string, readonly { id: string }[]]) => [
      name,
      records.toSorted((one, other) => compareText(one.id, other.id)),
    ],
  );
  return createHash("sha256")
    .update(canonicalJson(Object.fromEntries(lists)))
    .digest("hex");
}
