/*
 * Turns one render job into verified files under the output root and a status. `execute` opens a
 * driver call and hands it to `#render` for a new video or to `#retry` for one artifact of an
 * earlier one. Both run the driver, verify what it left in staging, promote that and verify it
 * again in its new place. The slots in `Run` are changed in place along the way, and the final
 * status is read from them. Most failures become `false` in `#succeeds` and go to `onFault`, so
 * one bad artifact does not stop the others.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { VideoCorvantaRenderStatus } from "../../../../shared/video/render.ts";
import { mp4Sidecar } from "../files/artifacts.ts";
import { isNotFound } from "../files/link-free-path.ts";
import { safeExisting } from "../publishing/safe-paths.ts";
import { BARE_ENVIRONMENT } from "../runtime/run-tools.ts";
import type { VideoCorvantaArtifactVerifier } from "../verification/artifact-verifier.ts";
import type { ChildCommand, NodeVideoCorvantaChildProcessPort } from "./child-process.ts";
import { NdjsonProgress, type VideoCorvantaRenderProgressFrame } from "./progress-frames.ts";
import { type ArtifactSlot, type RenderJob, type RenderOutcome, slots, validRetry } from "./render-job.ts";

export interface RenderServiceDependencies {
  nodePath: string;
  driverPath: string;
  child: Pick<NodeVideoCorvantaChildProcessPort, "run">;
  verifier: Pick<VideoCorvantaArtifactVerifier, "verifyProject" | "verifyPreview" | "verifyMp4">;
  /**
   * Must reject when the move did not happen: `#publish` takes a normal return to mean that the
   * file is at its destination.
   */
  promote(source: string, destination: string, stagingRoot: string, outputRoot: string): Promise<void>;
  onProgress?(frame: VideoCorvantaRenderProgressFrame): void;
  /** The result tells only which artifacts failed; this is told why. */
  onFault?(subject: string, error: unknown): void;
  /**
   * Awaited at the end of `execute`, whatever the outcome. A rejection goes to `onFault` and
   * leaves the result as it was.
   */
  cleanupStaging?(stagingRoot: string): Promise<void>;
}

/** What one call of `execute` works on. */
interface Run {
  job: RenderJob;
  artifacts: ReturnType<typeof slots>;
  /**
   * One array for the whole run: the parser of a second driver call gets the same one, so its
   * frames belong to the same result.
   */
  progress: VideoCorvantaRenderProgressFrame[];
  signal: AbortSignal | undefined;
}

/**
 * The two belong together: the command's `onStdout` feeds this parser, and `#runDriver` finishes
 * the parser once the process has ended.
 */
interface DriverCall {
  command: ChildCommand;
  parser: NdjsonProgress;
}

const isVerified = (slot: ArtifactSlot) => slot.verificationState === "verified";

/** Runs the driver on a project, and publishes what passes verification both before and after it is moved. */
export class VideoCorvantaRenderService {
  readonly #dependencies: RenderServiceDependencies;

  constructor(dependencies: RenderServiceDependencies) {
    this.#dependencies = dependencies;
  }

  /** Problems of the driver or of an artifact are reported in the result, not thrown. */
  async execute(job: RenderJob, signal?: AbortSignal): Promise<RenderOutcome> {
    const retry = job.operation === "render" ? undefined : await validRetry(job);
    const run: Run = { job, artifacts: slots(job, retry), progress: [], signal };
    try {
      // A retry gives the driver the project that was published earlier, a render the staged one.
      // `return await` keeps the staging folder until the work on it is over.
      return await this.#withDriverCall(run, job.operation, retry?.project.path ?? job.project, async (call) => ({
        status: await (retry ? this.#retry(run, call) : this.#render(run, call)),
        artifacts: Object.values(run.artifacts),
        progress: run.progress,
        command: call.command,
      }));
    } finally {
      await this.#succeeds("cleanup", async () => this.#dependencies.cleanupStaging?.(job.stagingRoot));
    }
  }

  async #render(run: Run, call: DriverCall): Promise<VideoCorvantaRenderStatus> {
    const { job } = run;
    const { project, preview, mp4 } = run.artifacts;
    // The staged project is checked before the driver starts, so a project that does not match the
    // scene hash costs no render and publishes nothing.
    if (!(await this.#succeeds(project.kind, () => this.#verify(job, project, job.project)))) {
      project.verificationState = "failed";
      return "failed";
    }
    const ending = await this.#runDriver(call, run.signal);
    if (ending === "cancelled") return "cancelled";

    // This also runs after a driver fault, because the driver may have finished one of the files
    // before it failed. Verification decides what is usable, not the way the process ended.
    await this.#verifyAndPublish(job, preview, job.preview);
    await this.#verifyAndPublish(job, mp4, job.mp4);
    // Only the export is repeated, and only if the preview is good and no video reached the
    // output. A video that was moved but failed its second check has `exists` set and is not
    // exported again. A successful repeat also cancels out the first run's fault, so the status
    // can still be `complete`.
    const isRepaired = isVerified(preview) && !isVerified(mp4) && !mp4.exists && (await this.#exportAgain(run));
    await this.#publish(job, project, job.project);
    return statusOf(run, ending === "fault" && !isRepaired);
  }

  /**
   * Runs inside the outer driver call but with its own parser and temporary folder. A cancel here
   * counts as not repaired: `#render` still publishes the project and, with the preview verified,
   * reports `partial`.
   */
  #exportAgain(run: Run): Promise<boolean> {
    const { job, artifacts } = run;
    return this.#withDriverCall(run, "retry_export", job.project, async (call) => {
      if ((await this.#runDriver(call, run.signal)) === "cancelled") return false;
      await this.#verifyAndPublish(job, artifacts.mp4, job.mp4);
      return isVerified(artifacts.mp4);
    });
  }

  async #retry(run: Run, call: DriverCall): Promise<VideoCorvantaRenderStatus> {
    const { job } = run;
    const { project, preview, mp4 } = run.artifacts;
    // Slots still pending are judged by the files already in the output. The project must pass,
    // since the driver is about to build from it; a missing or failed preview or video does not
    // stop the retry.
    for (const slot of [preview, mp4, project])
      if (slot.verificationState === "pending") await this.#checkPrior(job, slot);
    if (!isVerified(project)) return "failed";
    const ending = await this.#runDriver(call, run.signal);
    if (ending === "cancelled") return "cancelled";
    // The project is verified by now, so this gives `partial`. The slot that was to be made anew
    // keeps the state that it had before the run.
    if (ending === "fault") return statusOf(run, true);

    if (job.operation === "retry_export") await this.#verifyAndPublish(job, mp4, job.mp4);
    else await this.#verifyAndPublish(job, preview, job.preview);
    return statusOf(run, false);
  }

  /** Each run of the driver has a parser and a temporary folder of its own. */
  async #withDriverCall<Result>(
    { job, progress }: Run,
    operation: RenderJob["operation"],
    project: string,
    use: (call: DriverCall) => Promise<Result>,
  ): Promise<Result> {
    const { nodePath, driverPath, onProgress } = this.#dependencies;
    const targets = { render: [job.preview, job.mp4], retry_export: [job.mp4], retry_preview: [job.preview] };
    const parser = new NdjsonProgress(progress, onProgress);
    // The browser opens a socket there, whose path may hold only about a hundred characters.
    const runtimeTemp = await mkdtemp("/tmp/vc-").catch(() => mkdtemp(join(tmpdir(), "vc-")));
    // The driver gets its operation, the project and then only the targets which that operation
    // writes: two paths for `render`, one for a retry. The temporary folder's names come after the
    // bare environment, so they win over values of the same name in it.
    const command: ChildCommand = {
      file: nodePath,
      args: [driverPath, operation, project, ...targets[operation]],
      env: {
        ...BARE_ENVIRONMENT,
        ...Object.fromEntries(["TEMP", "TMP", "TMPDIR", "MAC_CHROMIUM_TMPDIR"].map((name) => [name, runtimeTemp])),
      },
      onStdout: (text) => parser.push(text),
    };
    try {
      return await use({ command, parser });
    } finally {
      // Runs after `use` has settled, so the folder outlives the driver process. A failed removal
      // is reported but does not change the result.
      await this.#succeeds("cleanup", () => rm(runtimeTemp, { recursive: true, force: true, maxRetries: 3 }));
    }
  }

  async #runDriver({ command, parser }: DriverCall, signal?: AbortSignal): Promise<"done" | "cancelled" | "fault"> {
    let complaint = "";
    const onStderr = (text: string) => {
      // Keeps the last 2,000 characters, so a talkative driver cannot fill the memory and the end
      // of its output survives.
      complaint = (complaint + text).slice(-2_000);
    };
    try {
      const { cancelled } = await this.#dependencies.child.run({ ...command, onStderr }, signal);
      // Inside the `try`, so an error thrown while the last output is parsed counts as a driver
      // fault too.
      parser.finish();
      return cancelled ? "cancelled" : "done";
    } catch (error) {
      // An error after an abort is passed on instead of being counted as a fault, so in that case
      // `execute` rejects.
      if (signal?.aborted) throw error;
      this.#dependencies.onFault?.("driver", complaint.trim() || error);
      return "fault";
    }
  }

  async #checkPrior(job: RenderJob, slot: ArtifactSlot): Promise<void> {
    try {
      await safeExisting(job.outputRoot, slot.path);
    } catch (error) {
      // Only a path that is not there counts as `missing`. Any other refusal, such as an unsafe
      // path, is `failed`.
      slot.verificationState = isNotFound(error) ? "missing" : "failed";
      return;
    }
    slot.exists = await this.#succeeds(slot.kind, () => this.#verify(job, slot, slot.path));
    slot.verificationState = slot.exists ? "verified" : "failed";
  }

  async #verifyAndPublish(job: RenderJob, slot: ArtifactSlot, staged: string): Promise<void> {
    // Clears what an earlier check found, so that a retry whose new file fails cannot keep the old
    // `verified`.
    Object.assign(slot, { exists: false, verificationState: "failed" });
    if (await this.#succeeds(slot.kind, () => this.#verify(job, slot, staged))) await this.#publish(job, slot, staged);
  }

  async #publish(job: RenderJob, slot: ArtifactSlot, staged: string): Promise<void> {
    const promote = (from: string, to: string) => this.#dependencies.promote(from, to, job.stagingRoot, job.outputRoot);
    // Stays `failed` until the file has passed at its destination, so each early way out leaves
    // the right state.
    slot.verificationState = "failed";
    if (!(await this.#succeeds(slot.kind, () => promote(staged, slot.path)))) return;
    const isSound = await this.#succeeds(slot.kind, async () => {
      // The video's sidecar follows it before the second check, so that the check finds both files
      // in place.
      if (slot.kind === "mp4") await promote(mp4Sidecar(staged), mp4Sidecar(slot.path));
      await this.#verify(job, slot, slot.path);
    });
    if (isSound) slot.verificationState = "verified";
    // A file can be moved and then fail its check. It is then reported as existing but `failed`,
    // provided its path in the output can still be resolved.
    slot.exists = isSound || (await this.#succeeds(slot.kind, () => safeExisting(job.outputRoot, slot.path)));
  }

  /**
   * Each kind is held to more of the job than the one before: the project to the scene hash, the
   * preview also to the length, the video also to the audio.
   */
  #verify({ sceneHash, durationFrames, audio }: RenderJob, { kind }: ArtifactSlot, path: string): Promise<void> {
    const { verifier } = this.#dependencies;
    if (kind === "remotion_project") return verifier.verifyProject(path, sceneHash);
    if (kind === "html_preview") return verifier.verifyPreview(path, sceneHash, durationFrames);
    return verifier.verifyMp4(path, sceneHash, durationFrames, audio);
  }

  async #succeeds(subject: string, step: () => Promise<unknown>): Promise<boolean> {
    try {
      await step();
      return true;
    } catch (error) {
      this.#dependencies.onFault?.(subject, error);
      return false;
    }
  }
}

/**
 * `complete` needs every slot verified and no driver fault. With all three verified after an
 * unrepaired fault the answer is `partial`, and with none verified it is `failed`.
 */
function statusOf({ artifacts }: Run, hasDriverFault: boolean): VideoCorvantaRenderStatus {
  const all = Object.values(artifacts);
  if (!hasDriverFault && all.every(isVerified)) return "complete";
  return all.some(isVerified) ? "partial" : "failed";
}
