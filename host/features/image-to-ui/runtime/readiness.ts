/*
 * Finds the installed runtime, runs the given check on its paths and remembers the outcome.
 * Concurrent calls of `read` share one cached promise; a result without a usable runtime is
 * dropped after it has been read, so that a later call looks again. `adopt` and `settle` let the
 * preparation replace paths and result after an installation. Lookups and checks that reject count
 * as not ready and don't reach the caller as errors.
 */
import type { ImageToUiRuntimePaths, ImageToUiRuntimeReadiness } from "../models/runtime-port.ts";
import type { ImageToUiRuntimeComponent } from "./component.ts";

export const NOT_READY: ImageToUiRuntimeReadiness = { available: false, video: false };

export interface ReadinessOptions {
  component?: ImageToUiRuntimeComponent;
  /** Used only without a component. */
  pythonPath?: string;
  workerPath?: string;
  ffmpegPath?: string;
  check(paths: ImageToUiRuntimePaths): Promise<ImageToUiRuntimeReadiness>;
}

/** Knows where the runtime lies and whether it passed its check. Only a runtime that works is remembered. */
export class RuntimeReadiness {
  readonly #options: ReadinessOptions;
  #cached: Promise<ImageToUiRuntimeReadiness> | undefined;
  #paths: ImageToUiRuntimePaths | undefined;
  #last = NOT_READY;

  constructor(options: ReadinessOptions) {
    this.#options = options;
  }

  get paths(): ImageToUiRuntimePaths | undefined {
    return this.#paths;
  }

  /** The result of the last inspection, without a new one. */
  get last(): ImageToUiRuntimeReadiness {
    return this.#last;
  }

  async read(): Promise<ImageToUiRuntimeReadiness> {
    // The tools for recordings may have been installed since.
    if (this.#cached && this.#last.available && !this.#last.video) {
      // The new step is chained to the cached promise, so that callers who arrive together wait in
      // line for it. If no tools have appeared, the earlier result comes through unchanged.
      this.#cached = this.#cached.then((earlier) => this.#withNewVideoTools(earlier));
    }
    this.#cached ??= this.#inspect();
    const current = this.#cached;
    const readiness = await current;
    // `settle` or another read may have replaced the promise during the wait. The comparison makes
    // sure that an unavailable result clears its own entry and not a newer one.
    if (!readiness.available && this.#cached === current) this.#cached = undefined;
    return readiness;
  }

  /** Takes over newly installed paths, and checks them. */
  async adopt(paths: ImageToUiRuntimePaths): Promise<ImageToUiRuntimeReadiness> {
    const readiness = await this.#check(paths);
    this.settle(paths, readiness);
    return readiness;
  }

  settle(paths: ImageToUiRuntimePaths | undefined, readiness: ImageToUiRuntimeReadiness): void {
    // The three fields change together, so that `paths`, `last` and the next `read` tell the same
    // story.
    this.#paths = paths;
    this.#last = readiness;
    this.#cached = Promise.resolve(readiness);
  }

  async #inspect(): Promise<ImageToUiRuntimeReadiness> {
    const installed = await this.#installedPaths();
    // If there are no video tools to add, the installed paths are used as they are.
    this.#paths = installed && ((await this.#addVideoTools(installed)) ?? installed);
    this.#last = this.#paths ? await this.#check(this.#paths) : NOT_READY;
    return this.#last;
  }

  async #installedPaths(): Promise<ImageToUiRuntimePaths | undefined> {
    const { component, pythonPath, workerPath, ffmpegPath } = this.#options;
    if (component) return (await component.inspectInstalledRuntime().catch(() => null)) ?? undefined;
    // Python and worker are needed together; one without the other counts as no runtime. The path
    // to ffmpeg is optional and is left out when empty.
    return pythonPath && workerPath ? { pythonPath, workerPath, ...(ffmpegPath && { ffmpegPath }) } : undefined;
  }

  /** Undefined if the paths have the tools already, or none are installed. */
  async #addVideoTools(paths: ImageToUiRuntimePaths): Promise<ImageToUiRuntimePaths | undefined> {
    if (paths.ffmpegPath) return undefined;
    // Without a component the whole chain gives `undefined`, so configured paths gain no tools
    // here.
    const tools = await this.#options.component?.inspectInstalledVideoRuntime().catch(() => null);
    return tools ? { ...paths, ...tools } : undefined;
  }

  async #withNewVideoTools(earlier: ImageToUiRuntimeReadiness): Promise<ImageToUiRuntimeReadiness> {
    const paths = this.#paths && (await this.#addVideoTools(this.#paths));
    const readiness = paths && (await this.#check(paths));
    // The enlarged runtime must pass as a whole before its paths are taken over. Otherwise the
    // earlier result stands, and video tools that don't work can't take a working core away.
    if (!readiness?.available) return earlier;
    this.#paths = paths;
    this.#last = readiness;
    return readiness;
  }

  #check(paths: ImageToUiRuntimePaths): Promise<ImageToUiRuntimeReadiness> {
    return this.#options.check(paths).catch(() => NOT_READY);
  }
}
