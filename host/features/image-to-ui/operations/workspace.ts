import { rmSync } from "node:fs";
import { join } from "node:path";
import type { ImageToUiDocument, ImageToUiRevision } from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiLiveStatus } from "../../../../shared/image-to-ui/jobs.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { LatestAsset } from "../assets/latest-asset.ts";
import { codeOf, ImageToUiError } from "../failure.ts";
import { isImageToUiId } from "../ids.ts";
import { ImageToUiJobs } from "../jobs/job-store.ts";
import { ImageToUiStore } from "../projects/document-store.ts";
import { ImageToUiInputs } from "../uploads/input-store.ts";
import type { ImageToUiHandlerOptions } from "./options.ts";

/** How often a running job looks whether the plugin is still enabled. */
const lookEveryMs = 500;

export interface LiveJob {
  status: ImageToUiLiveStatus;
  readonly controller: AbortController;
}

/** What the operations share: the stores, each opened at its first use, and the one job that may run. */
export class ImageToUiWorkspace {
  readonly options: ImageToUiHandlerOptions;
  readonly liveJobs = new Map<string, LiveJob>();
  readonly latestAsset: LatestAsset;
  #store: ImageToUiStore | undefined;
  #inputs: ImageToUiInputs | undefined;
  #jobs: ImageToUiJobs | undefined;
  #activeJobId: string | null = null;
  #hasEntered = false;
  #latestInputIds: readonly string[] = [];

  constructor(options: ImageToUiHandlerOptions) {
    this.options = options;
    this.latestAsset = new LatestAsset(options.root);
  }

  get store(): ImageToUiStore {
    this.#store ??= new ImageToUiStore(this.options.root);
    return this.#store;
  }

  get inputs(): ImageToUiInputs {
    this.#inputs ??= new ImageToUiInputs(this.options.root);
    return this.#inputs;
  }

  get jobs(): ImageToUiJobs {
    this.#jobs ??= this.#openJobs();
    return this.#jobs;
  }

  get activeJob(): LiveJob | undefined {
    return this.liveJobs.get(this.#activeJobId ?? "");
  }

  /** Comes before every operation. The first one clears away what a killed process was working on. */
  enter(): void {
    this.requireEnabled();
    if (this.#hasEntered) return;
    this.#hasEntered = true;
    for (const name of ["jobs", "captures"]) {
      rmSync(join(this.options.root, name), { recursive: true, force: true });
    }
  }

  /** A dialog may have been open for long. */
  requireEnabled(): void {
    if (!this.options.isEnabled()) throw new ImageToUiError("plugin_disabled");
  }

  requireIdle(): void {
    if (this.#activeJobId !== null) throw new ImageToUiError("busy");
  }

  /** Holds the one place for a job while it works. */
  async occupy<Result>(jobId: string, work: () => Promise<Result>): Promise<Result> {
    this.requireIdle();
    this.#activeJobId = jobId;
    try {
      return await work();
    } finally {
      this.#activeJobId = null;
    }
  }

  /** Makes the job visible and cancellable while it works. Disabling the plugin or quitting ends it. */
  async follow<Result>(job: LiveJob, work: () => Promise<Result>): Promise<Result> {
    const { jobId } = job.status;
    const { lifetime, isEnabled } = this.options;
    const end = () => job.controller.abort();
    this.liveJobs.set(jobId, job);
    lifetime.addEventListener("abort", end);
    const watch = setInterval(() => {
      if (!isEnabled()) end();
    }, lookEveryMs);
    try {
      return await work();
    } finally {
      clearInterval(watch);
      lifetime.removeEventListener("abort", end);
      this.liveJobs.delete(jobId);
    }
  }

  /** A full disk costs nothing that was paid for: the user makes room and tries again. */
  async storePaid<Result>(store: () => Result): Promise<Result> {
    for (;;) {
      try {
        return store();
      } catch (error) {
        const { lifetime, confirmStoring } = this.options;
        const isStorageFailure = (codeOf(error) ?? "storage_error") === "storage_error";
        if (!isStorageFailure || lifetime.aborted || !(await confirmStoring())) throw error;
      }
    }
  }

  /** The uploads that the next one must not sweep away. */
  retainedInputIds(): Set<string> {
    const asset = this.latestAsset.read();
    return new Set([...this.store.inputIds(), ...this.#latestInputIds, ...(asset ? [asset.inputId] : [])]);
  }

  setLatestInputs(ids: readonly string[]): void {
    this.#latestInputIds = ids;
  }

  addLatestInput(id: string): void {
    this.#latestInputIds = [...this.#latestInputIds, id];
  }

  readRevision(request: unknown): { document: ImageToUiDocument; revision: ImageToUiRevision } {
    const { documentId, revisionId } = requireTexts(request, ["documentId", "revisionId"]);
    const document = this.store.read(documentId);
    const revision = document.revisions.find(({ id }) => id === revisionId);
    if (!revision) throw new ImageToUiError("not_found", "Revision not found");
    return { document, revision };
  }

  #openJobs(): ImageToUiJobs {
    const { root, task, terminal } = this.options;
    const jobs = new ImageToUiJobs(root);
    // Only these are news: the others were reported when they ended.
    for (const job of jobs.interrupted) {
      task.update(job);
      terminal?.(job);
    }
    return jobs;
  }
}

export function requireRecord(request: unknown): Record<string, unknown> {
  if (isRecord(request)) return request;
  throw new ImageToUiError("invalid_request", "The request is no record");
}

export function requireTexts<Key extends string>(request: unknown, keys: readonly Key[]): Record<Key, string> {
  const record = requireRecord(request);
  if (keys.every((key) => isText(record[key]))) return record as Record<Key, string>;
  throw new ImageToUiError("invalid_request", `The request needs ${keys.join(", ")}`);
}

export function requireJobId(jobId: unknown): string {
  if (isImageToUiId(jobId)) return jobId;
  throw new ImageToUiError("invalid_request", "Invalid job ID");
}
