import { ChromeCdpVideoCorvantaCapturePort } from "../capture/player-capture.ts";
import { promoteVideoCorvantaArtifact } from "../publishing/promote-artifact.ts";
import { NodeVideoCorvantaChildProcessPort } from "../render/child-process.ts";
import type { RenderControls, RenderStore, VideoCorvantaRendererDependencies } from "../render/local-renderer.ts";
import type { VideoCorvantaRenderProgressFrame } from "../render/progress-frames.ts";
import type { VideoCorvantaRenderJob } from "../render/render-job.ts";
import { VideoCorvantaRenderService } from "../render/render-service.ts";
import { executeVideoCorvantaProbe } from "../runtime/run-tools.ts";
import { VideoCorvantaSourceContractError } from "../scene/contract-error.ts";
import { ProductionVideoCorvantaArtifactProbe } from "../verification/artifact-probe.ts";
import { VideoCorvantaArtifactVerifier } from "../verification/artifact-verifier.ts";
import type { RenderThread } from "./render-thread.ts";

export interface ProductionOptions extends Pick<VideoCorvantaRendererDependencies, "dataRoot" | "ensureRuntime"> {
  privateStore: RenderStore;
  thread: RenderThread;
  onFault?: ((subject: string, error: unknown) => void) | undefined;
}

/** It includes the browser's start, which is slow on a cold or busy machine. */
const CAPTURE_LIMIT_MS = 15_000;

export function createVideoCorvantaProductionDependencies(
  options: ProductionOptions,
): VideoCorvantaRendererDependencies {
  const { dataRoot, ensureRuntime, privateStore, thread } = options;
  return {
    dataRoot,
    ensureRuntime,
    resolveAttachments: (request) => privateStore.resolveAttachments(request),
    registerRender: (registration) => privateStore.registerRender(registration),
    runRender: (job, controls) => createService(job, controls, options).execute(job, controls.signal),
    async checkScene(scene) {
      const verdict = await thread.job("checkScene")(scene);
      if ("files" in verdict) return verdict;
      throw new VideoCorvantaSourceContractError(verdict.message, verdict.reason, verdict.diagnostic);
    },
  };
}

/** The signal also ends the programs that verify, so that nothing runs on after a stop. */
function createService(
  { nodePath, driverPath, chromeHeadlessShellPath, ffmpegPath, ffprobePath }: VideoCorvantaRenderJob,
  { signal, onProgress }: RenderControls,
  { thread, onFault }: ProductionOptions,
): VideoCorvantaRenderService {
  const capture = new ChromeCdpVideoCorvantaCapturePort(chromeHeadlessShellPath, { timeoutMs: CAPTURE_LIMIT_MS });
  const probe = new ProductionVideoCorvantaArtifactProbe({
    ffmpegPath,
    ffprobePath,
    execute: (file, args) => executeVideoCorvantaProbe(file, args, signal),
    capturePlayerTarget: (request) => capture.capturePlayerTarget(request, signal),
    inspectPreviewReferences: thread.job("inspectPreviewReferences", signal),
    inspectPngFrame: thread.job("inspectPngFrame", signal),
    inspectRawFrame: thread.job("inspectRawFrame", signal),
  });
  const progress = new RisingPercent(onProgress);
  return new VideoCorvantaRenderService({
    nodePath,
    driverPath,
    child: new NodeVideoCorvantaChildProcessPort(),
    verifier: new VideoCorvantaArtifactVerifier(probe),
    async promote(...args) {
      await promoteVideoCorvantaArtifact(...args);
      progress.promoted();
    },
    onProgress: (frame) => progress.driverReported(frame),
    ...(onFault && { onFault }),
  });
}

/** Drawing the frames takes most of the time, and the four promotions with their verification the rest. */
class RisingPercent {
  readonly #report: RenderControls["onProgress"];
  #percent = 0;

  constructor(report: RenderControls["onProgress"]) {
    this.#report = report;
  }

  driverReported({ stage, completed, total }: VideoCorvantaRenderProgressFrame): void {
    this.#reach(stage === "export" ? 5 + Math.floor((75 * completed) / total) : 3);
  }

  promoted(): void {
    this.#reach(Math.min(100, this.#percent + 5));
  }

  #reach(percent: number): void {
    if (percent <= this.#percent) return;
    this.#percent = percent;
    this.#report?.(percent);
  }
}
