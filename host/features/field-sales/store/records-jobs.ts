// What takes seconds with hundreds of thousands of customers, and then runs in a thread of its own.
import type { FeishuPlanApplyRequest, FeishuPlanApplyResult } from "../../../../shared/field-sales/feishu-import.ts";
import type { AccountsImport, FieldSalesSite, ImportMode } from "../../../../shared/field-sales/records.ts";
import { importAccountsCsv } from "../customers/import-accounts.ts";
import { applyToStore } from "../feishu/apply.ts";
import { createFieldSalesFeishuDraftStore, type FieldSalesFeishuDraft } from "../feishu/draft-store.ts";
import type { PreviewInput } from "../feishu/preview.ts";
import { buildFieldSalesFeishuDraft } from "../feishu/preview-operation.ts";
import { type FeishuApplyRecovery, recoverFeishuApply } from "../feishu/recovery.ts";
import { idsOf } from "../record-ids.ts";
import { createFieldSalesStore, type FieldSalesStore } from "./field-sales-store.ts";

/**
 * Each job takes the store, its input and the root folder in that order, which lets runRecordsJob
 * call them all the same way by name. A job that has no input but needs the root, such as
 * recoverFeishu, still has to name the second parameter.
 */
export const recordsJobs = {
  import: (store: FieldSalesStore, { csv, mode }: { csv: string | Uint8Array; mode: ImportMode }): AccountsImport =>
    importAccountsCsv(store, csv, mode),
  clear: (store: FieldSalesStore): void => store.clearAll(),
  /** Returns the ids of those whose customer still exists; the others are left out. */
  saveSites(store: FieldSalesStore, { sites }: { sites: readonly FieldSalesSite[] }): ReadonlySet<string> {
    // Read at the time of the job, so a site whose customer was deleted after the input was put
    // together is dropped instead of being stored without an owner.
    const accounts = idsOf(store.listAccounts());
    const kept = sites.filter(({ accountId }) => accounts.has(accountId));
    // Even an empty batch would make the store read and rewrite the whole list of sites.
    if (kept.length > 0) store.upsertSites(kept);
    return idsOf(kept);
  },
  /** The draft that the user will review. */
  previewFeishu: (store: FieldSalesStore, input: PreviewInput, root: string): FieldSalesFeishuDraft =>
    createFieldSalesFeishuDraftStore(root).save(buildFieldSalesFeishuDraft(input, store.readData())),
  applyFeishu: (
    store: FieldSalesStore,
    { draft, request }: FeishuApply,
    root: string,
  ): FeishuPlanApplyResult["applied"] => applyToStore(store, createFieldSalesFeishuDraftStore(root), draft, request),
  recoverFeishu: (store: FieldSalesStore, _input: undefined, root: string): FeishuApplyRecovery =>
    recoverFeishuApply(store, createFieldSalesFeishuDraftStore(root)),
};

interface FeishuApply {
  draft: FieldSalesFeishuDraft;
  request: FeishuPlanApplyRequest;
}

export type JobName = keyof typeof recordsJobs;
/**
 * The second parameter of the job; for clear, which declares none, this is undefined.
 */
export type JobInput<Name extends JobName> = Parameters<(typeof recordsJobs)[Name]>[1];
export type JobResult<Name extends JobName> = ReturnType<(typeof recordsJobs)[Name]>;

/**
 * Opens a new store for each job. Opening it undoes a replacement whose journal is still on disk,
 * so the job starts from whole lists; but the journal of a replacement still running elsewhere
 * would be undone too, so jobs on one root must not overlap.
 */
export function runRecordsJob<Name extends JobName>(root: string, name: Name, input: JobInput<Name>): JobResult<Name> {
  type Job = (store: FieldSalesStore, input: JobInput<Name>, root: string) => JobResult<Name>;
  return (recordsJobs[name] as Job)(createFieldSalesStore(root), input, root);
}
