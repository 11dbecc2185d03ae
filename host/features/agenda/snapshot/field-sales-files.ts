/*
 * Loads four JSON lists from one folder at the same time and returns them as a single object.
 * Parsed content takes its declared type as it stands, and a file that holds broken JSON rejects
 * the whole read.
 */
import { join } from "node:path";
import { readTextIfPresent } from "../../knowledge/vault/vault-files.ts";

/** What the agenda reads of the field-sales records. */
export interface FieldSalesRecords {
  accounts: { id: string; companyName: string }[];
  sites: { id: string; accountId: string }[];
  visitPlans: { id: string; name: string; visitDate: string | null; createdAt: string }[];
  visitStops: FieldStop[];
}

export interface FieldStop {
  id: string;
  visitPlanId: string;
  siteId: string;
  orderIndex: number;
  plannedDay: string | null;
  startTime: string | null;
  endTime: string | null;
  status: string;
}

/** A missing file is an empty list. */
export async function readFieldSalesFiles(folder: string): Promise<FieldSalesRecords> {
  const read = async (name: string) => JSON.parse((await readTextIfPresent(join(folder, `${name}.json`))) ?? "[]");
  // The names follow the order of the destructuring; moving one alone would put its records under
  // another key.
  const [accounts, sites, visitPlans, visitStops] = await Promise.all(
    ["accounts", "sites", "visit-plans", "visit-stops"].map(read),
  );
  return { accounts, sites, visitPlans, visitStops };
}
