/*
 * Answers view queries inside a worker from one HeldRecords, made at the first job; later jobs
 * reuse it, whatever root they name.
 */
import { answerJobs } from "../../../core/workers/answer-jobs.ts";
import { HeldRecords } from "./held-records.ts";
import { answerQuery, type QueryInput, type QueryName, type QueryResult } from "./queries.ts";

export interface ViewOrder {
  root: string;
  name: QueryName;
  input: QueryInput<QueryName>;
}

let records: HeldRecords | undefined;

answerJobs<ViewOrder, QueryResult<QueryName>>(({ root, name, input }) => {
  records ??= new HeldRecords(root);
  return answerQuery(records.read(), name, input);
});
