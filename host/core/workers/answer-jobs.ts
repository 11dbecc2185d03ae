import { type MessagePort, parentPort, receiveMessageOnPort, type Transferable } from "node:worker_threads";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { type DamagedFile, takeDamagedFiles } from "../storage/damaged-files.ts";

/** Each job has a port of its own. Whatever the host sends over it asks the job to stop. */
export type ThreadOrder<Job> = { job: Job; port: MessagePort } | { exited: Int32Array };

export type JobMessage<Result, News> =
  { news: News } | { damaged: DamagedFile[] } | { result: Result } | { failure: string };

export interface JobTalk<News> {
  /** Fires when the host asks the job to stop. */
  signal: AbortSignal;
  tell(news: News): void;
}

/** The thread's side of a `TimeLimitedWorker`. `transfer` names the buffers of a result that are moved, not copied. */
export function answerJobs<Job, Result, News = never>(
  perform: (job: Job, talk: JobTalk<News>) => Result | Promise<Result>,
  transfer: (result: Result) => Transferable[] = () => [],
): void {
  async function answer(job: Job, port: MessagePort): Promise<void> {
    const send = (message: JobMessage<Result, News>, moved?: Transferable[]) => port.postMessage(message, moved);
    const stop = new AbortController();
    /** Only the host can tell the user. */
    function tellOfDamage(): void {
      const damaged = takeDamagedFiles();
      if (damaged.length > 0) send({ damaged });
    }
    // The host may have thought better of it while the thread was starting or busy.
    if (receiveMessageOnPort(port)) stop.abort();
    port.once("message", () => stop.abort());
    try {
      const result = await perform(job, { signal: stop.signal, tell: (news) => send({ news }) });
      tellOfDamage();
      send({ result }, transfer(result));
    } catch (error) {
      tellOfDamage();
      send({ failure: errorMessage(error) });
    }
  }
  parentPort!.on("message", (order: ThreadOrder<Job>) => {
    if ("job" in order) return void answer(order.job, order.port);
    process.once("exit", () => {
      Atomics.store(order.exited, 0, 1);
      Atomics.notify(order.exited, 0);
    });
    process.exit();
  });
}
