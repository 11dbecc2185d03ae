/*
 * Brings the runtime to a working state on request: it looks at what is there, gets permission,
 * lets the component install what is missing, checks the result and publishes the phases on the
 * way. `prepare` guards a single running preparation, which a second call for the same target
 * joins and a call for another target can't interrupt. `RuntimeReadiness` holds the paths and the
 * result of the check; this class changes them through `adopt` after an installation and through
 * `settle` after a failure. The check at startup reads and reports, but installs nothing.
 */
import type { ImageToUiRuntimeQuestion } from "../../../../bridge/channels/image-to-ui.ts";
import type { ImageToUiRuntimePreparation } from "../../../../shared/image-to-ui/operations.ts";
import { ImageToUiError } from "../failure.ts";
import type { ImageToUiRuntimePaths, ImageToUiRuntimeState } from "../models/runtime-port.ts";
import type { ImageToUiComponentProgress, ImageToUiRuntimeComponent } from "./component.ts";
import type { ImageToUiPreloadConsent } from "./consent-store.ts";
import { NOT_READY, type ReadinessOptions, RuntimeReadiness } from "./readiness.ts";

type Target = ImageToUiRuntimePreparation["target"];

export interface ImageToUiPreparationOptions extends ReadinessOptions {
  /**
   * A preparation looks at this before it starts, after the user's answer and after the
   * installation, so an abort in between takes effect at the next of these points.
   */
  shutdownSignal: AbortSignal;
  isEnabled(): boolean;
  /** Remembers whether the runtime may be prepared in the background; without one it may not. */
  preloadConsent?: ImageToUiPreloadConsent;
  /** Asks the user before anything is downloaded; without it the answer is no. */
  confirmInstall?(question: ImageToUiRuntimeQuestion): Promise<boolean>;
  /** Hears of each new phase, and of every tenth of a download. */
  preparationDiagnostic?(state: ImageToUiRuntimePreparation): void;
}

/**
 * Spread before a known total, so that `totalBytes` can replace the zero.
 */
const none = { receivedBytes: 0, totalBytes: 0, percentage: 0 };

/** Installs and checks the runtime on request, one target at a time. */
export class RuntimePreparation implements ImageToUiRuntimeState {
  readonly #options: ImageToUiPreparationOptions;
  readonly #readiness: RuntimeReadiness;
  /**
   * Outlives the preparation, so that `ready` or `failed` can still be read until another
   * preparation clears it.
   */
  #published: ImageToUiRuntimePreparation | undefined;
  /**
   * Set while a preparation is under way; its promise is the one that later callers for the same
   * target share.
   */
  #running: { target: Target; ready: Promise<true> } | undefined;
  #startup: Promise<void> | undefined;
  #lastDiagnostic = "";

  constructor(options: ImageToUiPreparationOptions) {
    this.#options = options;
    this.#readiness = new RuntimeReadiness(options);
  }

  /**
   * Arrow functions in fields keep their `this` when they are handed on without the object, as the
   * runtime's factory does with `install` and `prepareStartup`.
   */
  readonly install = (target: Target = "core") => this.prepare(target, false);

  readonly prepareStartup = () => {
    // The promise is kept after it settles, so later calls get the first check's outcome and start
    // no second one.
    this.#startup ??= this.#verifyAtStart();
    return this.#startup;
  };

  /**
   * During a preparation the last known result has to do: a new inspection could meet an
   * installation that is half done.
   */
  readonly readiness = async () => (this.#running ? this.#readiness.last : this.#readiness.read());

  get paths(): ImageToUiRuntimePaths | undefined {
    return this.#readiness.paths;
  }

  get preparation(): ImageToUiRuntimePreparation | undefined {
    // Covers the time before the first published state, for instance while the user is being
    // asked: the target is known, the counts are zero.
    return this.#published ?? (this.#running && { target: this.#running.target, phase: "queued", ...none });
  }

  get hasComponent(): boolean {
    return this.#options.component !== undefined;
  }

  get canInstallVideo(): boolean {
    // A size of `null` or a missing component means no; a size of 0 would still be a number and
    // mean yes.
    return typeof this.#options.component?.downloadSize("video") === "number";
  }

  /** In the background the user is asked only once, and never again. */
  prepare(target: Target, isBackground: boolean): Promise<true> {
    // The first caller's `isBackground` decides how the shared preparation runs; that of a caller
    // who joins has no effect.
    if (this.#running?.target === target) return this.#running.ready;
    if (this.#running) return Promise.reject(new ImageToUiError("busy", "Another runtime is being prepared"));
    this.#published = undefined;
    // The `finally` callback runs in a later microtask even if `#prepare` fails at once, so
    // `#running` is assigned below before it can be cleared.
    const ready = this.#prepare(target, isBackground).finally(() => {
      this.#running = undefined;
    });
    this.#running = { target, ready };
    return ready;
  }

  async #prepare(target: Target, isBackground: boolean): Promise<true> {
    const { component, shutdownSignal } = this.#options;
    // Refusals up to the `queued` state stand outside the `try`: this method then publishes no
    // `failed` phase and leaves the stored readiness alone.
    if (shutdownSignal.aborted) throw cancelled();
    if (!component) throw new ImageToUiError("runtime_unavailable", "There is no runtime to install");
    const earlier = await this.#readiness.read();
    // A result of `{ available: true, video: false }` is enough for `core`, but a request for
    // `video` goes on and installs the missing tools.
    if (earlier.available && (target === "core" || earlier.video)) return true;

    // Taken before the installation, because `adopt` replaces the stored paths. They are the base
    // for adding the video tools and what the `catch` goes back to.
    const earlierPaths = this.#readiness.paths;
    const size = downloadSize(component, target, earlier.available);
    const isAllowed = await this.#mayInstall({ target, downloadBytes: size, background: isBackground });
    // The answer may take long, so shutdown and the setting are looked at again before anything is
    // downloaded.
    if (!isAllowed || shutdownSignal.aborted || !this.#options.isEnabled()) throw cancelled();

    const totalBytes = size ?? 0;
    const whole = { receivedBytes: totalBytes, totalBytes, percentage: 100 };
    this.#publish({ target, phase: "queued", ...none, totalBytes });
    try {
      // If the core already works, the target can only be `video` here, and its paths are reused.
      // Without a core, a request for `video` installs both parts, the core first.
      const core = earlier.available ? earlierPaths : await this.#installCore(component, isBackground);
      const paths = target === "video" ? await this.#installVideo(component, core) : core;
      // An abort noticed here goes through the `catch` like a failed installation: the phase
      // becomes `failed` and the abort reason becomes the cause of the error.
      shutdownSignal.throwIfAborted();
      this.#publish({ target, phase: "verifying", ...whole });
      // `adopt` stores the new paths and result even when they don't pass, which is why the
      // `catch` has to settle the state again.
      const readiness = paths ? await this.#readiness.adopt(paths) : NOT_READY;
      if (!readiness.available || (target === "video" && !readiness.video)) throw new Error("The check failed");
      this.#publish({ target, phase: "ready", ...whole });
      return true;
    } catch (cause) {
      // A failed addition leaves the part that worked as it was.
      if (earlier.available) this.#readiness.settle(earlierPaths, earlier);
      else this.#readiness.settle(this.#readiness.paths, NOT_READY);
      // The counts stay where the work stopped, while the total is the size announced at the
      // start. A download that broke off at 40 percent is published as failed at 40; a failed
      // check shows 100.
      const { receivedBytes, percentage } = this.#published ?? none;
      this.#publish({ target, phase: "failed", receivedBytes, totalBytes, percentage });
      throw new ImageToUiError("runtime_unavailable", "The runtime could not be prepared", { cause });
    }
  }

  async #mayInstall(question: ImageToUiRuntimeQuestion): Promise<boolean> {
    const { preloadConsent, confirmInstall } = this.#options;
    if (question.background) {
      // `null` stands for a question not yet answered. A stored yes or no is returned without
      // asking, and so is the `false` that replaces a missing store.
      const stored = preloadConsent ? preloadConsent.read() : false;
      if (stored !== null) return stored;
    }
    const isAllowed = (await confirmInstall?.(question)) === true;
    // An answer given in the foreground isn't stored, so it doesn't decide for the background. If
    // the question itself fails, the error leaves before this line and nothing is remembered.
    if (question.background) await preloadConsent?.write(isAllowed);
    return isAllowed;
  }

  #installCore(component: ImageToUiRuntimeComponent, isBackground: boolean): Promise<ImageToUiRuntimePaths> {
    // Progress is published under `core` even when the request was for `video`, so such a request
    // reports first one target and then the other.
    return component.installRuntime(this.#listener("core"), isBackground ? "background" : "on-demand");
  }

  async #installVideo(
    component: ImageToUiRuntimeComponent,
    core: ImageToUiRuntimePaths | undefined,
  ): Promise<ImageToUiRuntimePaths> {
    if (!core) throw new Error("Recordings need the core runtime");
    // The video paths are laid over those of the core, so that one object describes the whole
    // runtime and can be checked in one go.
    return { ...core, ...(await component.installVideoRuntime(this.#listener("video"))) };
  }

  /** An installed component still has to pass the check. */
  #listener(target: Target) {
    return ({ phase, receivedBytes, totalBytes, percentage }: ImageToUiComponentProgress) =>
      this.#publish({
        target,
        phase: phase === "ready" ? "verifying" : phase,
        receivedBytes,
        totalBytes,
        percentage: Math.floor(percentage),
      });
  }

  #publish(state: ImageToUiRuntimePreparation): void {
    this.#published = state;
    // The state is stored at every call, but told to the diagnostic only when this key changes. 41
    // and 49 percent both give 4 and count as one; 50 gives 5 and is told again.
    const key = `${state.target} ${state.phase} ${Math.floor(state.percentage / 10)}`;
    if (key === this.#lastDiagnostic) return;
    this.#lastDiagnostic = key;
    try {
      this.#options.preparationDiagnostic?.(state);
    } catch {
      // The log is no reason to stop.
    }
  }

  async #verifyAtStart(): Promise<void> {
    const { shutdownSignal, isEnabled } = this.#options;
    // A preparation that the user has begun publishes its own state.
    if (shutdownSignal.aborted || !isEnabled() || this.#running) return;
    this.#publish({ target: "core", phase: "verifying", ...none });
    const { available } = await this.#readiness.read();
    // A preparation may have begun during the read, and its state must not be overwritten by this
    // older check.
    if (this.#running) return;
    // Finding no runtime is not a failure here, since nobody asked for one: the state is cleared
    // instead of becoming `failed`.
    if (available) this.#publish({ target: "core", phase: "ready", ...none, percentage: 100 });
    else this.#published = undefined;
  }
}

const cancelled = () => new ImageToUiError("cancelled", "The runtime is not to be prepared");

/**
 * Adds the core's size when `video` is wanted and the core is missing: 300 for the tools and 500
 * for the core make 800. If either size is unknown the sum is `null` too, rather than a number
 * that is too small.
 */
function downloadSize(component: ImageToUiRuntimeComponent, target: Target, hasCore: boolean): number | null {
  const size = component.downloadSize(target);
  if (target === "core" || hasCore) return size;
  const coreSize = component.downloadSize("core");
  return size === null || coreSize === null ? null : size + coreSize;
}
