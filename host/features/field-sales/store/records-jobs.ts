// What takes seconds with hundreds of thousands of customers, and then runs in a thread of its own.
import type { AccountsImport, FieldSalesSite, ImportMode } from "../../../../shared/field-sales/records.ts";
import { importAccountsCsv } from "../customers/import-accounts.ts";
import { idsOf } from "../record-ids.ts";
import type { FieldSalesStore } from "./field-sales-store.ts";

export const recordsJobs = {
  import: (store: FieldSalesStore, { csv, mode }: { csv: string | Uint8Array; mode: ImportMode }): AccountsImport =>
    importAccountsCsv(store, csv, mode),
  clear: (store: FieldSalesStore): void => store.clearAll(),
  /** Returns the ids of those whose customer still exists; the others are left out. */
  saveSites(store: FieldSalesStore, { sites }: { sites: readonly FieldSalesSite[] }): ReadonlySet<string> {
    const accounts = idsOf(store.listAccounts());
    const kept = sites.filter(({ accountId }) => accounts.has(accountId));
    if (kept.length > 0) store.upsertSites(kept);
    return idsOf(kept);
  },
};

export type JobName = keyof typeof recordsJobs;
export type JobInput<Name extends JobName> = Parameters<(typeof recordsJobs)[Name]>[1];
export type JobResult<Name extends JobName> = ReturnType<(typeof recordsJobs)[Name]>;

export function runRecordsJob<Name extends JobName>(
  store: FieldSalesStore,
  name: Name,
  input: JobInput<Name>,
): JobResult<Name> {
  return (recordsJobs[name] as (store: FieldSalesStore, input: JobInput<Name>) => JobResult<Name>)(store, input);
}
