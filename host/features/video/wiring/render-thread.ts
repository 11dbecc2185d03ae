import { TimeLimitedWorker } from "../../../core/workers/time-limited-worker.ts";
import type { RenderEnding, VideoCorvantaRenderJob } from "../render/render-job.ts";
import type { RenderNews } from "./run-render.ts";
import type { ThreadJob, ThreadJobs } from "./thread-jobs.ts";

/** Downloads, frames, captures and probes have limits of their own. */
const LAST_RESORT_MS = 12 * 60 * 60_000;

/** Runs the jobs of `thread-jobs.ts`. The thread starts with the first and lasts until `stop`. */
export class RenderThread extends TimeLimitedWorker<ThreadJob, unknown, RenderNews> {
  constructor() {
    super({
      script: new URL("./thread-jobs.ts", import.meta.url),
      timeLimitMs: LAST_RESORT_MS,
      memoryLimitMb: 1_024,
      messages: {
        timedOut: "Video Corvanta render step timed out",
        outOfMemory: "Video Corvanta render step ran out of memory",
      },
    });
  }

  job<Name extends keyof ThreadJobs>(name: Name, signal?: AbortSignal): ThreadJobs[Name] {
    return ((...args: unknown[]) => this.run({ name, args }, signal)) as ThreadJobs[Name];
  }

  /** When the signal fires, the job still ends its programs and removes its files. */
  runRender(
    job: VideoCorvantaRenderJob,
    signal: AbortSignal | undefined,
    onNews: (news: RenderNews) => void,
  ): Promise<RenderEnding> {
    return this.supervise({ name: "runRender", args: [job] }, signal, onNews) as Promise<RenderEnding>;
  }
}
