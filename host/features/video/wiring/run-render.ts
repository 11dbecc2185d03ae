// A render job as its thread runs it. Even starting a program holds an event loop for tens of milliseconds.

import { errorMessage } from "../../../../shared/text/error-message.ts";
import { complaintOf, failureOf } from "../../../../shared/video/render-failure.ts";
import type { JobTalk } from "../../../core/workers/answer-jobs.ts";
import { ChromeCdpVideoCorvantaCapturePort } from "../capture/player-capture.ts";
import { promoteVideoCorvantaArtifact } from "../publishing/promote-artifact.ts";
import { NodeVideoCorvantaChildProcessPort } from "../render/child-process.ts";
import type { VideoCorvantaRenderProgressFrame } from "../render/progress-frames.ts";
import type { RenderEnding, VideoCorvantaRenderJob } from "../render/render-job.ts";
import { VideoCorvantaRenderService } from "../render/render-service.ts";
import { executeVideoCorvantaProbe } from "../runtime/run-tools.ts";
import { ProductionVideoCorvantaArtifactProbe } from "../verification/artifact-probe.ts";
import { VideoCorvantaArtifactVerifier } from "../verification/artifact-verifier.ts";

/** What the thread tells the host while it works. */
export type RenderNews = { percent: number } | { subject: string; fault: string };

/** It includes the browser's start, which is slow on a cold or busy machine. */
const CAPTURE_LIMIT_MS = 15_000;

export async function runRender(
  job: VideoCorvantaRenderJob,
  { signal, tell }: JobTalk<RenderNews>,
): Promise<RenderEnding> {
  let explained: Pick<RenderEnding, "failure" | "complaint"> | undefined;
  const service = createService(job, signal, {
    onPercent: (percent) => tell({ percent }),
    onFault(subject, error) {
      const failure = failureOf(error);
      if (failure) explained ??= { failure, complaint: complaintOf(error) };
      tell({ subject, fault: errorMessage(error) });
    },
  });
  const { status, artifacts } = await service.execute(job, signal);
  return { status, artifacts, ...explained };
}

/** The signal also ends the programs that verify, so that nothing runs on after a stop. */
function createService(
  {
    nodePath,
    driverPath,
    chromeHeadlessShellPath,
    ffmpegPath,
    ffprobePath,
    captureLimitMs = CAPTURE_LIMIT_MS,
  }: VideoCorvantaRenderJob,
  signal: AbortSignal,
  { onPercent, onFault }: { onPercent(percent: number): void; onFault(subject: string, error: unknown): void },
): VideoCorvantaRenderService {
  const capture = new ChromeCdpVideoCorvantaCapturePort(chromeHeadlessShellPath, { timeoutMs: captureLimitMs });
  const probe = new ProductionVideoCorvantaArtifactProbe({
    ffmpegPath,
    ffprobePath,
    execute: (file, args) => executeVideoCorvantaProbe(file, args, signal),
    capturePlayerTarget: (request) => capture.capturePlayerTarget(request, signal),
  });
  const progress = new RisingPercent(onPercent);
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
    onFault,
  });
}

/** Drawing the frames takes most of the time, and the four promotions with their verification the rest. */
class RisingPercent {
  readonly #report: (percent: number) => void;
  #percent = 0;

  constructor(report: (percent: number) => void) {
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
    this.#report(percent);
  }
}
