/*
 * Asks the host what it can generate and turns the answer into an overlay, or into null when pages
 * can be made. Callers get a visit number from begin() and pass it to load(); install() takes its
 * own. An answer for an older number no longer decides the result. While a preparation or
 * installation runs, a timer keeps asking, and changes of the overlay are reported through the
 * changed callback.
 */
import type {
  ImageToUiCapabilities,
  ImageToUiGenerationCapabilities,
  ImageToUiResult,
  ImageToUiRuntimePreparation,
} from "../../../../shared/image-to-ui/operations.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { t } from "../texts.ts";

/**
 * Counted from the end of one poll to the start of the next, so slow answers do not pile up.
 */
const POLL_PAUSE_MS = 700;

export interface Overlay {
  look: "loading" | "blocked";
  title: string;
  text: string;
  canInstall: boolean;
}

interface EnvironmentApi {
  capabilities(): Promise<ImageToUiResult<ImageToUiCapabilities>>;
  installRuntime(): Promise<ImageToUiResult<ImageToUiCapabilities>>;
}

/** Knows whether pages can be generated, and covers the panel until they can. */
export class Environment {
  readonly #api: EnvironmentApi;
  readonly #changed: () => void;
  #visit = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /**
   * The latest poll, kept so that install() can wait for it to finish.
   */
  #poll: Promise<void> | undefined;
  #isInstalling = false;
  overlay: Overlay | null = null;
  generation: ImageToUiGenerationCapabilities | undefined;
  /** Whether single pictures can be made. */
  hasPictures = false;

  constructor(api: EnvironmentApi, changed: () => void) {
    this.#api = api;
    this.#changed = changed;
  }

  /** What belongs to an earlier visit of the panel, or came before an installation, is out of date. */
  begin(): number {
    return ++this.#visit;
  }

  isCurrent(visit: number): boolean {
    return visit === this.#visit;
  }

  /** The reason is empty if the way of working can be used. */
  reasonAgainst(mode: "image" | "text"): string {
    // The host must be available in general and also support this mode; one of the two is not
    // enough. Before the first answer the general "unavailable" text is returned.
    if (this.generation?.available && this.generation[mode]) return "";
    return reasonText(this.generation?.reason);
  }

  /** Resolves to true if pages can be generated. */
  async load(visit: number): Promise<boolean> {
    // Forgets the old answer, so that reasonAgainst refuses both modes until the new one arrives.
    this.generation = undefined;
    this.#cover(loading());
    const answer = await this.#ask(() => this.#api.capabilities());
    if (!this.isCurrent(visit)) return false;
    return this.#take(answer);
  }

  async install(): Promise<boolean> {
    const visit = this.begin();
    this.#cover(loading(this.generation));
    this.#isInstalling = true;
    // Starts polling although the host may not report a phase yet; #isInstalling keeps it going
    // until the call returns.
    this.#follow();
    expectDialog();
    const answer = await this.#ask(() => this.#api.installRuntime());
    this.#isInstalling = false;
    if (!this.isCurrent(visit)) return false;
    if (answer) return this.#take(answer);
    // A late answer of the poll must not cover up what is decided now.
    clearTimeout(this.#timer);
    // A poll that is already under way cannot be stopped by clearing the timer, and it sets a new
    // timer when it ends. Hence the wait, and the second clearing after it.
    await this.#poll;
    clearTimeout(this.#timer);
    if (!this.isCurrent(visit)) return false;
    const { target, phase } = this.generation?.runtimePreparation ?? {};
    // A failed core preparation is shown with its reason. In other cases the state is unclear, so
    // it is asked for afresh under the same visit.
    if (target !== "core" || phase !== "failed") return this.load(visit);
    this.#cover(blocked(this.generation));
    return false;
  }

  /** Keeps what the host has said in passing. */
  update({ generation, imageGeneration }: ImageToUiCapabilities): void {
    this.generation = generation;
    this.hasPictures = imageGeneration.available;
  }

  uncover(): void {
    this.#cover(null);
  }

  #take(answer: ImageToUiCapabilities | undefined): boolean {
    // Without an answer the earlier generation and hasPictures stay as they were.
    if (answer) this.update(answer);
    this.#follow();
    const isReady = answer !== undefined && isRuntimeReady(answer.generation) && answer.generation.available;
    // Until the user has agreed to an installation, the host knows of none.
    const cover = this.#isInstalling ? loading : blocked;
    this.#cover(isReady ? null : cover(answer?.generation));
    return isReady;
  }

  /** A preparation goes on by itself, also while the panel is closed. */
  #follow(): void {
    // Clearing first keeps a single timer pending, however often this is called.
    clearTimeout(this.#timer);
    const phase = this.generation?.runtimePreparation?.phase;
    if (!this.#isInstalling && (!phase || phase === "ready" || phase === "failed")) return;
    this.#timer = setTimeout(() => {
      this.#poll = this.#look();
    }, POLL_PAUSE_MS);
  }

  async #look(): Promise<void> {
    const visit = this.#visit;
    const answer = await this.#ask(() => this.#api.capabilities());
    // Once the panel is uncovered, a poll just refreshes the stored values and does not bring the
    // cover back. A failed request changes nothing, and polling goes on if the last known phase
    // calls for it.
    if (answer && this.isCurrent(visit) && this.overlay) {
      this.#take(answer);
      return;
    }
    if (answer) this.update(answer);
    this.#follow();
  }

  /**
   * A refusal and a thrown error both become undefined, so callers have one case of failure to
   * handle.
   */
  async #ask(call: () => Promise<ImageToUiResult<ImageToUiCapabilities>>): Promise<ImageToUiCapabilities | undefined> {
    try {
      const answer = await call();
      return answer.ok ? answer.value : undefined;
    } catch (error) {
      console.warn("Whether pages can be generated is unknown:", error);
      return undefined;
    }
  }

  #cover(overlay: Overlay | null): void {
    this.overlay = overlay;
    this.#changed();
  }
}

/**
 * Only the core part holds up page generation; a video component being downloaded does not count.
 */
const isPreparing = (preparation?: ImageToUiRuntimePreparation) =>
  preparation?.target === "core" && preparation.phase !== "ready" && preparation.phase !== "failed";

const isRuntimeReady = ({ runtimeReady, runtimePreparation }: ImageToUiGenerationCapabilities) =>
  runtimeReady === true && !isPreparing(runtimePreparation);

function loading(generation?: ImageToUiGenerationCapabilities): Overlay {
  const preparation = generation?.runtimePreparation;
  return {
    look: "loading",
    title: t(isPreparing(preparation) ? "preparingTitle" : "loadingTitle"),
    text: isPreparing(preparation) ? runtimePreparationLabel(preparation) : t("loadingText"),
    canInstall: false,
  };
}

function blocked(generation?: ImageToUiGenerationCapabilities): Overlay {
  // A preparation in progress is a reason to wait, not a fault: a core phase of "queued" gives the
  // loading look without buttons.
  if (isPreparing(generation?.runtimePreparation)) return loading(generation);
  const reason = generation?.reason;
  return {
    look: "blocked",
    title: t(reason === "connection_required" ? "serviceTitle" : "environmentTitle"),
    text: reason ? reasonText(reason) : t("environmentUnknown"),
    canInstall: generation?.installationAvailable === true && reason !== "runtime_check_failed",
  };
}

const reasonText = (reason: ImageToUiGenerationCapabilities["reason"]) => t(reason ?? "unavailable");

export function runtimePreparationLabel(preparation: ImageToUiRuntimePreparation | undefined): string {
  if (!preparation) return "";
  const { target, phase, percentage } = preparation;
  const component = t(target === "core" ? "coreComponent" : "videoComponent");
  const known = phase === "queued" || phase === "extracting" || phase === "verifying" || phase === "failed";
  // A phase outside the known ones is worded as "ready". While downloading, a percentage of 42
  // adds " 42%", and 0 adds nothing.
  if (phase !== "downloading") return t(known ? phase : "ready", { component });
  return t(phase, { component }) + (percentage > 0 ? ` ${percentage}%` : "");
}
