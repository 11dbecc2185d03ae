/*
 * Runs each order it is sent as a records job on the order's root, and answers with the result.
 */
import { answerJobs } from "../../../core/workers/answer-jobs.ts";
import { type JobInput, type JobName, type JobResult, runRecordsJob } from "./records-jobs.ts";

export interface RecordsOrder {
  root: string;
  name: JobName;
  input: JobInput<JobName>;
}

answerJobs<RecordsOrder, JobResult<JobName>>(({ root, name, input }) => runRecordsJob(root, name, input));
