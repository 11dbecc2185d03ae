import { parentPort, type Transferable } from "node:worker_threads";
import { errorMessage } from "../../../shared/text/error-message.ts";

export type JobReply<Result> = { result: Result } | { failure: string };

/** The thread's side of a `TimeLimitedWorker`. `transfer` names the buffers of a result that are moved, not copied. */
export function answerJobs<Job, Result>(
  perform: (job: Job) => Result | Promise<Result>,
  transfer: (result: Result) => Transferable[] = () => [],
): void {
  const port = parentPort!;
  port.on("message", async (job: Job) => {
    try {
      const result = await perform(job);
      port.postMessage({ result } satisfies JobReply<Result>, transfer(result));
    } catch (error) {
      port.postMessage({ failure: errorMessage(error) } satisfies JobReply<Result>);
    }
  });
}
