/*
 * Answers the jobs that `ProgramThread` sends, running each as a plain program or as a client, and
 * passing on the abort signal in both cases.
 */
import { answerJobs } from "../workers/answer-jobs.ts";
import { type ClientLimits, type ClientRun, type OutputStream, runClient } from "./clients/run-client.ts";
import { type ProgramOutcome, type RunLimits, runProgram } from "./run-program.ts";

interface Command {
  executable: string;
  args: readonly string[];
}

export type ProgramJob = Command &
  // The output of a client comes at the end in any case.
  ({ program: RunLimits } | { client: ClientLimits; tellsOutput: boolean });

export type ProgramNews = [text: string, stream: OutputStream];

answerJobs<ProgramJob, ProgramOutcome | ClientRun, ProgramNews>(({ executable, args, ...job }, { signal, tell }) => {
  if ("program" in job) return runProgram(executable, args, { ...job.program, signal });
  // A callback can't be cloned into a message to another thread, so the job carries only a flag,
  // and output travels back as news.
  const onOutput = job.tellsOutput ? (...news: ProgramNews) => tell(news) : undefined;
  return runClient(executable, args, { ...job.client, signal, onOutput });
});
