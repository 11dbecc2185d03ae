/*
 * Answers import jobs: each one opens the store at the root it names and runs the whole import
 * there, with the job's mode.
 */
import type { AccountsImport, ImportMode } from "../../../../shared/field-sales/records.ts";
import { answerJobs } from "../../../core/workers/answer-jobs.ts";
import { createFieldSalesStore } from "../store/field-sales-store.ts";
import { importAccountsCsv } from "./import-accounts.ts";

export interface ImportJob {
  root: string;
  csv: string | Uint8Array;
  mode: ImportMode;
}

answerJobs<ImportJob, AccountsImport>(({ root, csv, mode }) =>
  importAccountsCsv(createFieldSalesStore(root), csv, mode),
);
