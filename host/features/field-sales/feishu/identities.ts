// Ids that depend only on what a document says. Plans keep them in their bindings, so their form may never change.
import { createHash } from "node:crypto";
import type { FeishuPlanCandidate, FeishuPlanRow } from "../../../../shared/field-sales/feishu-import.ts";
import { compareText } from "../plans/stops.ts";

export type ExtractedRow = Omit<FeishuPlanRow, "rowId">;
export interface ExtractedPlan extends Omit<FeishuPlanCandidate, "candidateId" | "rows"> {
  rows: ExtractedRow[];
}

/** The form in which names and addresses are compared. */
export const normalizeName = (value: string): string =>
  value
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[\s\p{P}]/gu, "");

type IdentityPart = string | null | readonly IdentityPart[];

const identityKey = (...parts: readonly IdentityPart[]): string => JSON.stringify(parts);

/** Made of the kind and 32 digits of the digest of the parts. */
export function digestId(kind: "plan" | "row" | "account" | "site", ...parts: readonly IdentityPart[]): string {
  return idOfKey(kind, identityKey(...parts));
}

const idOfKey = (kind: string, key: string) => `${kind}-${createHash("sha256").update(key).digest("hex").slice(0, 32)}`;

export function addCandidateIds(plans: readonly ExtractedPlan[]): FeishuPlanCandidate[] {
  const placesOf = ({ rows }: ExtractedPlan) => rows.map((row) => identityKey(...placeOf(row))).sort(compareText);
  const keys = tellApart(plans, "duplicate plans are indistinguishable", [
    (plan) => [normalizeName(plan.name), placesOf(plan)],
    (plan) => [normalizeName(plan.ownerLabel ?? "")],
    (plan) => [plan.visitDate],
  ]);
  return plans.map((plan, index) => ({
    ...plan,
    candidateId: idOfKey("plan", keys[index]!),
    rows: addRowIds(plan.rows),
  }));
}

export function addRowIds(rows: readonly ExtractedRow[]): FeishuPlanRow[] {
  const keys = tellApart(rows, "duplicate rows are indistinguishable", [
    placeOf,
    (row) => [row.plannedDay],
    (row) => [row.startTime, row.endTime],
  ]);
  return rows.map((row, index) => ({ rowId: idOfKey("row", keys[index]!), ...row }));
}

const placeOf = ({ companyName, address }: ExtractedRow) => [normalizeName(companyName), normalizeName(address)];

/** Only items that share their key get the next facts added to it, so that most ids outlast a change of these facts. */
function tellApart<Item>(
  items: readonly Item[],
  duplicateMessage: string,
  [first, ...others]: [(item: Item) => IdentityPart[], ...((item: Item) => IdentityPart[])[]],
): string[] {
  let keys = items.map((item) => identityKey(...first(item)));
  const shared = () => {
    const counts = Map.groupBy(keys, (key) => key);
    return new Set(keys.filter((key) => counts.get(key)!.length > 1));
  };
  for (const facts of others) {
    const ambiguous = shared();
    keys = keys.map((key, index) => (ambiguous.has(key) ? identityKey(key, ...facts(items[index]!)) : key));
  }
  if (shared().size > 0) throw new Error(duplicateMessage);
  return keys;
}
