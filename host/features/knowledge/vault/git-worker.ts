/*
 * Worker that answers each job by running its program, with the job's remaining fields passed as
 * options.
 */
import { type RunOptions, runProgram } from "../../../core/programs/run-program.ts";
import { answerJobs } from "../../../core/workers/answer-jobs.ts";

export interface GitJob extends Pick<RunOptions, "env" | "timeoutMs" | "input"> {
  executable: string;
  args: string[];
}

answerJobs(({ executable, args, ...options }: GitJob) => runProgram(executable, args, options));
