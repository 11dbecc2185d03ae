// The steps of a render that would hold the host's event loop. Each loads its library when it is first needed.
import { answerJobs, type JobTalk } from "../../../core/workers/answer-jobs.ts";
import type { VideoCorvantaRenderJob } from "../render/render-job.ts";
import type { RuntimeSetting } from "../runtime/ensure-runtime.ts";
import { VideoCorvantaSourceContractError } from "../scene/contract-error.ts";
import type { SceneToCheck } from "../scene/scene-records.ts";
import type { RenderNews } from "./run-render.ts";

const jobs = {
  async runRender(job: VideoCorvantaRenderJob, talk: JobTalk<RenderNews>) {
    return (await import("./run-render.ts")).runRender(job, talk);
  },

  async ensureRuntime(setting: RuntimeSetting) {
    return (await import("../runtime/ensure-runtime.ts")).ensureVideoCorvantaProductionRuntime(setting);
  },

  /** A refusal is returned, since only the message of a thrown error leaves the thread. */
  async checkScene(scene: SceneToCheck) {
    const { checkScene } = await import("../scene/check-scene.ts");
    try {
      return checkScene(scene);
    } catch (error) {
      if (!(error instanceof VideoCorvantaSourceContractError)) throw error;
      return { message: error.message, reason: error.reason, diagnostic: error.diagnostic };
    }
  },
};

export type ThreadJobs = typeof jobs;

export interface ThreadJob {
  name: keyof ThreadJobs;
  args: unknown[];
}

answerJobs(({ name, args }: ThreadJob, talk: JobTalk<RenderNews>) =>
  Reflect.apply(jobs[name], undefined, [...args, talk]),
);
