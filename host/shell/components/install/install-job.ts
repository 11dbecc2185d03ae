/*
 * Follows one installation from its queueing to its end and tells everybody who waits. Progress
 * goes to the joined listeners and is remembered as the latest report, while diagnostics go to a
 * single callback given at construction. The outcome promise is settled by succeed or fail, after
 * the last progress report has gone out. Callbacks are called through notifyListener, so an
 * exception thrown by one of them neither stops the others nor reaches the installation.
 */
import type { ComponentPolicy, ComponentResourceDefinition } from "../catalog/definition.ts";
import type { ComponentInstallation } from "./installation-store.ts";

export interface ComponentResourceProgress {
  componentId: string;
  phase: "queued" | "downloading" | "extracting" | "ready" | "failed";
  receivedBytes: number;
  totalBytes: number;
  percentage: number;
}

export type ProgressListener = (progress: ComponentResourceProgress) => void;

export interface ComponentResourceDiagnostic {
  event: string;
  stage: string;
  reason: ComponentPolicy;
  details: object;
  error?: unknown;
  componentId: string;
  version: string;
}

/** One wish for a component, which everybody who asks for it meanwhile shares and hears about. */
export class InstallJob {
  readonly definition: ComponentResourceDefinition;
  readonly outcome = Promise.withResolvers<ComponentInstallation>();
  readonly #reason: ComponentPolicy;
  readonly #onDiagnostic: ((diagnostic: ComponentResourceDiagnostic) => void) | undefined;
  readonly #listeners = new Set<ProgressListener>();
  /**
   * The latest report serves twice: latecomers get it on joining, and its byte count stands in
   * when a new phase brings none.
   */
  #lastProgress: ComponentResourceProgress | undefined;
  /**
   * Starts at 0, so the step of 0 percent is not logged.
   */
  #lastLoggedStep = 0;

  constructor(
    definition: ComponentResourceDefinition,
    reason: ComponentPolicy,
    onDiagnostic?: (diagnostic: ComponentResourceDiagnostic) => void,
  ) {
    this.definition = definition;
    this.#reason = reason;
    this.#onDiagnostic = onDiagnostic;
  }

  /** A late listener is told at once how far the job is. */
  join(listener: ProgressListener | undefined): void {
    if (!listener) return;
    // In a set, a function that joins twice is still called once for each report.
    this.#listeners.add(listener);
    if (this.#lastProgress) notifyListener(listener, this.#lastProgress);
  }

  /**
   * Without a byte count the last known one is kept, so a failure halfway still shows how far the
   * download came. Before any report it is 0.
   */
  emitProgress(phase: ComponentResourceProgress["phase"], receivedBytes = this.#receivedBytes): void {
    const { id: componentId, archive } = this.definition;
    // Rounded down, so 100 means that everything has arrived: 999 of 1000 bytes give 99.
    const percentage = Math.floor((receivedBytes * 100) / archive.size);
    const progress = { componentId, phase, receivedBytes, totalBytes: archive.size, percentage };
    this.#lastProgress = progress;
    for (const listener of this.#listeners) notifyListener(listener, progress);
  }

  /**
   * An arrow function in a field keeps its `this` when it is passed on as a bare callback.
   */
  readonly emitDownloadProgress = (receivedBytes: number): void => {
    this.emitProgress("downloading", receivedBytes);
    const expectedBytes = this.definition.archive.size;
    // Progress goes out for every chunk, but the log gets steps of ten. With 1000 bytes expected,
    // 150 give step 10 and 470 give step 40; the steps between are skipped, and 480 logs nothing
    // more.
    const percentage = Math.floor((receivedBytes * 10) / expectedBytes) * 10;
    if (percentage <= this.#lastLoggedStep) return;
    this.#lastLoggedStep = percentage;
    this.emitDiagnostic("download_progress", "download-stream", { receivedBytes, expectedBytes, percentage });
  };

  emitDiagnostic(event: string, stage: string, details: object, error?: unknown): void {
    const { id: componentId, version } = this.definition;
    notifyListener(this.#onDiagnostic, { event, stage, reason: this.#reason, details, error, componentId, version });
  }

  /**
   * Reports the full size even if nothing was downloaded, so a listener who joins a finished job
   * is still told "ready".
   */
  succeed(installation: ComponentInstallation): void {
    this.emitProgress("ready", this.definition.archive.size);
    this.outcome.resolve(installation);
  }

  /**
   * Listeners and the log hear of the failure before the promise rejects. The stage and the error
   * go to the log only, as a progress report has no room for them.
   */
  fail(stage: string, error: unknown): void {
    this.emitProgress("failed");
    const details = { receivedBytes: this.#receivedBytes, expectedBytes: this.definition.archive.size };
    this.emitDiagnostic("failed", stage, details, error);
    this.outcome.reject(error);
  }

  get #receivedBytes(): number {
    return this.#lastProgress?.receivedBytes ?? 0;
  }
}

export function notifyListener<Values extends unknown[]>(
  listener: ((...values: Values) => void) | undefined,
  ...values: Values
): void {
  try {
    listener?.(...values);
  } catch {
    // A listener that throws must not fail the installation.
  }
}
