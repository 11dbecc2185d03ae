import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import type { VideoCorvantaRenderResult, VideoRuntimeStatus } from "../../../../shared/video/render.ts";
import { hostPlatform } from "../../../core/platform.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import type { StandIns } from "../../../core/stand-ins.ts";
import {
  createVideoCorvantaLocalRenderer,
  type RenderExecutor,
  type RenderStore,
  stagingParentOf,
} from "../render/local-renderer.ts";
import type { VideoCorvantaLocalRuntime } from "../runtime/installed-tools.ts";
import { createVideoCorvantaProductionDependencies } from "./production-dependencies.ts";
import { RenderThread } from "./render-thread.ts";

export interface VideoRendererOptions {
  /** The feature's own folder. */
  dataRoot: string;
  /** Where the runtime is installed, when not below `dataRoot`. */
  systemRuntimeRoot?: string | undefined;
  manifestPath?: string | undefined;
  /** A checkout without a manifest packs a runtime from the machine's programs. */
  standIns?: StandIns | undefined;
  privateStore: RenderStore;
  /** For the log: why the runtime, the driver or an artifact failed. */
  onFault?(subject: string, error: unknown): void;
}

export const CHECKOUT_RUNTIME = "video-runtime";

/** A checkout starts a whole browser on a new profile for each capture, often beside a running test suite. */
const CHECKOUT_CAPTURE_LIMIT_MS = 120_000;

/** The host's one way to render. Nothing runs, and no thread exists, between its uses. */
export class VideoRenderer {
  readonly #options: VideoRendererOptions;
  readonly #disposal = new AbortController();
  readonly #installation = new SingleFlight<VideoCorvantaLocalRuntime>();
  /** Nobody else stages here, so whatever is there at the start was left by a host that was killed. */
  readonly #swept: Promise<void>;

  constructor(options: VideoRendererOptions) {
    this.#options = options;
    this.#swept = rm(stagingParentOf(options.dataRoot), { recursive: true, force: true }).catch((error) =>
      options.onFault?.("cleanup", error),
    );
  }

  /** Installs or verifies the runtime ahead of a render, which would use up its permission on a broken download. */
  async prepare(): Promise<VideoRuntimeStatus> {
    if (!this.#hasManifest() && !this.#options.standIns?.has(CHECKOUT_RUNTIME)) return "unavailable";
    try {
      await this.#ensureRuntime();
      return "ready";
    } catch (error) {
      this.#options.onFault?.("runtime", error);
      return (error as NodeJS.ErrnoException).code === "UNSUPPORTED_SYSTEM" ? "unsupported" : "failed";
    }
  }

  async render(...[request, authority, controls]: Parameters<RenderExecutor>): Promise<VideoCorvantaRenderResult> {
    const signal = AbortSignal.any([this.#disposal.signal, controls?.signal ?? []].flat());
    const thread = new RenderThread();
    const ensureRuntime = () => this.#ensureRuntime();
    const execute = createVideoCorvantaLocalRenderer(
      createVideoCorvantaProductionDependencies({ ...this.#options, thread, ensureRuntime }),
    );
    try {
      await this.#swept;
      return await execute(request, authority, { ...controls, signal });
    } finally {
      thread.stop();
    }
  }

  /** Ends every render and an installation. */
  dispose(): void {
    this.#disposal.abort();
  }

  #hasManifest(): boolean {
    return existsSync(this.#options.manifestPath ?? "");
  }

  #ensureRuntime(): Promise<VideoCorvantaLocalRuntime> {
    return this.#installation.run(undefined, async () => {
      const { dataRoot, systemRuntimeRoot, standIns, manifestPath = "" } = this.#options;
      const isPacked = !this.#hasManifest() && standIns?.has(CHECKOUT_RUNTIME);
      const packed = isPacked ? await standIns?.settingsOf(CHECKOUT_RUNTIME) : undefined;
      const thread = new RenderThread();
      const ensure = thread.job("ensureRuntime", this.#disposal.signal);
      const runtime = await ensure({
        manifestPath: packed?.manifestPath ?? manifestPath,
        isCheckoutRuntime: packed !== undefined,
        platform: hostPlatform(),
        architecture: process.arch,
        dataRoot,
        systemRuntimeRoot,
      }).finally(() => thread.stop());
      return packed ? { ...runtime, captureLimitMs: CHECKOUT_CAPTURE_LIMIT_MS } : runtime;
    });
  }
}
