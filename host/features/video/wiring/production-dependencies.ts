import { randomUUID } from "node:crypto";
import { resolve } from "node:path";
import { BroadcastChannel, type MessagePort, receiveMessageOnPort } from "node:worker_threads";
import { isWithin } from "../files/link-free-path.ts";
import type { RenderControls, RenderStore, VideoCorvantaRendererDependencies } from "../render/local-renderer.ts";
import type { VideoCorvantaRenderJob } from "../render/render-job.ts";
import { VideoCorvantaSourceContractError } from "../scene/contract-error.ts";
import type { RenderThread } from "./render-thread.ts";
import type { RenderNews } from "./run-render.ts";

export interface ProductionOptions
  extends Pick<VideoCorvantaRendererDependencies, "dataRoot" | "outputRoot" | "ensureRuntime"> {
  privateStore: RenderStore;
  thread: RenderThread;
  onFault?: ((subject: string, error: unknown) => void) | undefined;
}

export function createVideoCorvantaProductionDependencies(
  options: ProductionOptions,
): VideoCorvantaRendererDependencies {
  const { dataRoot, ensureRuntime, privateStore, thread } = options;
  return {
    dataRoot,
    outputRoot: resolveOutputRoot(options),
    ensureRuntime,
    resolveAttachments: (request) => privateStore.resolveAttachments(request),
    registerRender: (registration) => privateStore.registerRender(registration),
    runRender: (job, controls) => runInThread(job, controls, options),
    async checkScene(scene) {
      const verdict = await thread.job("checkScene")(scene);
      if ("files" in verdict) return verdict;
      throw new VideoCorvantaSourceContractError(verdict.message, verdict.reason, verdict.diagnostic);
    },
  };
}

function resolveOutputRoot({ dataRoot, outputRoot = resolve(dataRoot, "outputs") }: ProductionOptions): string {
  if (isWithin(dataRoot, outputRoot)) return resolve(outputRoot);
  throw new Error("Video Corvanta output root must be contained by the user plugin root");
}

/** A stop is a message and not the thread's end, so that the job still ends its programs and removes its files. */
async function runInThread(
  job: VideoCorvantaRenderJob,
  { signal, onProgress }: RenderControls,
  { thread, onFault }: ProductionOptions,
) {
  const channel = new BroadcastChannel(randomUUID());
  const stop = () => channel.postMessage("stop");
  function hear(news: RenderNews): void {
    if (signal?.aborted) stop();
    else if ("percent" in news) onProgress?.(news.percent);
    else onFault?.(news.subject, news.fault);
  }
  channel.onmessage = ({ data }) => hear(data);
  signal?.addEventListener("abort", stop);
  try {
    return await thread.job("runRender")(job, channel.name);
  } finally {
    signal?.removeEventListener("abort", stop);
    // The result can overtake the last news.
    const next = () => receiveMessageOnPort(channel as unknown as MessagePort);
    for (let late = next(); late; late = next()) hear(late.message);
    channel.close();
  }
}
