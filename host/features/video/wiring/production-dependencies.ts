/*
 * Joins the renderer's dependencies from two sources: the private store answers for attachments
 * and registrations, and the render thread runs renders and scene checks. News from the thread is
 * split into progress and faults on its way to the callbacks.
 */
import { resolve } from "node:path";
import { isWithin } from "../files/link-free-path.ts";
import type { RenderStore, VideoCorvantaRendererDependencies } from "../render/local-renderer.ts";
import { VideoCorvantaSourceContractError } from "../scene/contract-error.ts";
import type { RenderThread } from "./render-thread.ts";

export interface ProductionOptions
  extends Pick<VideoCorvantaRendererDependencies, "dataRoot" | "outputRoot" | "ensureRuntime"> {
  privateStore: RenderStore;
  thread: RenderThread;
  onFault?: ((subject: string, error: unknown) => void) | undefined;
}

export function createVideoCorvantaProductionDependencies(
  options: ProductionOptions,
): VideoCorvantaRendererDependencies {
  const { dataRoot, ensureRuntime, privateStore, thread, onFault } = options;
  return {
    dataRoot,
    outputRoot: resolveOutputRoot(options),
    ensureRuntime,
    resolveAttachments: (request) => privateStore.resolveAttachments(request),
    registerRender: (registration) => privateStore.registerRender(registration),
    runRender: (job, { signal, onProgress }) =>
      thread.runRender(job, signal, (news) => {
        // News can still arrive after a stop while the job winds down; neither progress nor faults
        // are passed on then.
        if (signal?.aborted) return;
        if ("percent" in news) onProgress?.(news.percent);
        else onFault?.(news.subject, news.fault);
      }),
    async checkScene(scene) {
      const verdict = await thread.job("checkScene")(scene);
      if ("files" in verdict) return verdict;
      // The thread returns a refusal as plain data, so the error is rebuilt here for callers that
      // tell it by its class.
      throw new VideoCorvantaSourceContractError(verdict.message, verdict.reason, verdict.diagnostic);
    },
  };
}

/**
 * Without an `outputRoot`, a data root of `/data` gives `/data/outputs`. A root elsewhere is
 * refused before any dependencies are returned.
 */
function resolveOutputRoot({ dataRoot, outputRoot = resolve(dataRoot, "outputs") }: ProductionOptions): string {
  if (isWithin(dataRoot, outputRoot)) return resolve(outputRoot);
  throw new Error("Video Corvanta output root must be contained by the user plugin root");
}
