/*
 * Turns a request into a live job and makes its pages one after another, storing each before the
 * next begins. `run` takes each page through `#make`, which calls the runtime, inlines and checks
 * the pictures and saves. Errors from that loop meet in `#settle`, where a page already stored
 * outweighs a later failure unless the application is quitting. The job's status is the state they
 * share: it is replaced, not mutated, by `#change` when others must hear of it and by `#advance`
 * when not.
 */
import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type {
  ImageToUiAssetEvidence,
  ImageToUiDocument,
  ImageToUiGeneration,
} from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiCode, ImageToUiLiveStatus } from "../../../../shared/image-to-ui/jobs.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { textStart } from "../../../core/cut-text.ts";
import { AssetInliningError, inlineImageToUiAssets } from "../assets/inline-assets.ts";
import { codeOf, ImageToUiError } from "../failure.ts";
import { isModelName } from "../projects/document-rules.ts";
import { type GenerationOrder, readGenerationOrder } from "./generation-order.ts";
import { openUnfinishedOrder } from "./unfinished-orders.ts";
import type { ImageToUiWorkspace, LiveJob } from "./workspace.ts";

type Variant = Pick<ImageToUiGeneration, "variant" | "variantGroup">;

/** Makes a page, or two alternatives, and stores each as soon as it is done. */
export async function generate(workspace: ImageToUiWorkspace, request: unknown): Promise<ImageToUiDocument> {
  workspace.requireIdle();
  const order = readGenerationOrder(workspace, request);
  const { jobId, variantCount } = order;
  const job: LiveJob = {
    status: { jobId, phase: "queued", progress: 0, requestedVariants: variantCount, completedVariants: 0 },
    controller: new AbortController(),
  };
  return workspace.occupy(jobId, () => workspace.follow(job, () => new Generation(workspace, order, job).run()));
}

class Generation {
  readonly #workspace: ImageToUiWorkspace;
  readonly #order: GenerationOrder;
  readonly #job: LiveJob;
  readonly #startedAt = Date.now();
  /**
   * The document as the latest `#save` left it. It decides whether a failed job still counts as a
   * success and where a second page goes.
   */
  #saved: ImageToUiDocument | undefined;

  constructor(workspace: ImageToUiWorkspace, order: GenerationOrder, job: LiveJob) {
    this.#workspace = workspace;
    this.#order = order;
    this.#job = job;
  }

  /**
   * If the first `upsert` fails, this rejects at once, without `#settle`. Later errors are held in
   * `failure`, so that the folder is removed and the outcome told in either case.
   */
  async run(): Promise<ImageToUiDocument> {
    const { options, jobs } = this.#workspace;
    const { jobId, generation, variantCount } = this.#order;
    const { controller } = this.#job;
    // A job that can't be recorded isn't begun.
    await jobs.upsert(this.#job.status);
    const { prompt, stack, inputMode, inputIds } = generation;
    let failure: unknown;
    try {
      options.task.start({ jobId, prompt, stack, inputMode, inputCount: inputIds.length }, () => controller.abort());
      const group = randomUUID();
      // The pages take turns because, without a parent, the second joins the document that the
      // first has created. An error in the first leaves the second unmade.
      for (let index = 0; index < variantCount; index += 1) {
        const variant: Variant = variantCount === 1 ? {} : { variant: index === 0 ? "A" : "B", variantGroup: group };
        // `protect` gets this promise once `onPaid` is called. `finally` resolves it whether the
        // page was stored or failed; otherwise the hold on quitting would never end.
        const { promise: settled, resolve: settle } = Promise.withResolvers<void>();
        await this.#make(index, variant, () => options.protect(settled)).finally(settle);
      }
    } catch (error) {
      failure = error;
    }
    // A folder that can't be removed must not turn a stored page into a failure.
    await rm(this.#folder, { recursive: true, force: true }).catch(() => {});
    return this.#settle(failure);
  }

  get #folder(): string {
    return join(this.#workspace.options.root, "jobs", this.#order.jobId);
  }

  async #make(index: number, variant: Variant, onPaid: () => void): Promise<void> {
    const { options, inputs } = this.#workspace;
    const { jobId, generation, variantCount, assetBudget, parent, selection } = this.#order;
    const { signal } = this.#job.controller;
    // A cancel during the first page stops here before the runtime is called for the second; the
    // first stays stored.
    if (signal.aborted) throw new ImageToUiError("cancelled");
    if (!options.generation) throw new ImageToUiError("runtime_unavailable");
    // Each page has an equal share of the progress: of two, the second starts at 1 / 2 = 0.5, and
    // halfway through it `#advance` gets (1 + 0.5) / 2 = 0.75. Clearing `stage` keeps the first
    // page's "saving" from showing on the second.
    this.#change({ phase: "running", stage: undefined, progress: index / variantCount });
    const folder = join(this.#folder, variant.variant ?? "A");
    const media = inputs.copyToJob(generation.inputIds, folder);
    const unfinished = await openUnfinishedOrder(options.root, this.#order, media);
    const assets: ImageToUiAssetEvidence[] = [];
    let model: string | undefined;
    const html = await options.generation.run(
      {
        jobId,
        workspace: folder,
        keptFolder: unfinished.folder,
        operation: "generate",
        ...generation,
        media,
        initialHtml: parent?.html,
        selection,
        variant: variant.variant,
        variantCount,
        assetBudget,
        onPaid,
        onStage: (stage) => this.#change({ stage }),
        onAsset: (evidence) => assets.push(evidence),
        onModel: ({ id, label }) => {
          model = id;
          this.#change({ modelLabel: label });
        },
      },
      signal,
      (progress) => this.#advance((index + progress) / variantCount),
    );

    // From here on the page is paid for: a cancel ends the checks, and the page is stored.
    const page = await this.#finished(html, folder, assets).catch(async (error) => {
      // Only a page that can't be finished gets here. A failed run or a failed save doesn't pass
      // through this catch and leaves the answers alone.
      await unfinished.forgetAnswers();
      throw error;
    });
    this.#change({ stage: "saving" });
    // Later keys win: the model that the runtime reported replaces the requested one, and the
    // field becomes undefined if no valid name was reported.
    await this.#save(page, {
      ...generation,
      ...variant,
      provider: "velmora",
      model: isModelName(model) ? model : undefined,
      ...(assets.length > 0 && { assets }),
    });
    await unfinished.finish().catch(() => {});
  }

  async #finished(html: string, folder: string, assets: readonly ImageToUiAssetEvidence[]): Promise<string> {
    const page = await inlineImageToUiAssets(html, folder, assets);
    if (assets.length > 0) await this.#checkPictures(page, assets);
    return page;
  }

  /** Only a picture that certainly can't be seen makes the page useless; a check that couldn't be made doesn't. */
  async #checkPictures(page: string, assets: readonly ImageToUiAssetEvidence[]): Promise<void> {
    const { verifyAssets, diagnostic } = this.#workspace.options;
    const { signal } = this.#job.controller;
    this.#change({ stage: "asset_check" });
    try {
      if (!signal.aborted) await verifyAssets?.(page, assets, signal);
    } catch (error) {
      // After a cancel even `generation_failed` is only noted, because the paid page is to be
      // stored anyway.
      if (!signal.aborted && codeOf(error) === "generation_failed") throw error;
      diagnostic(this.#order.jobId, { phase: "asset_check_unavailable" });
    }
  }

  async #save(html: string, generation: ImageToUiGeneration): Promise<void> {
    const { parent } = this.#order;
    // With a parent, both pages are recorded under it. Without one, the first has no place and
    // needs a title, while the second goes into the document just saved, with a null parent.
    const place = parent ?? (this.#saved && { documentId: this.#saved.id, parentRevisionId: null });
    const title = place ? "" : this.#title();
    this.#saved = await this.#workspace.storePaid(() =>
      this.#workspace.store.recordGeneration(title, html, generation, place),
    );
    this.#change({
      documentId: this.#saved.id,
      revisionId: this.#saved.revisions.at(-1)?.id,
      completedVariants: (this.#job.status.completedVariants ?? 0) + 1,
    });
  }

  /**
   * A blank prompt gives way to the first input's name without its ending: "home.v2.png" becomes
   * "home.v2". The fallback stands twice because cutting and trimming can empty a text that wasn't
   * empty before.
   */
  #title(): string {
    const { prompt, inputIds } = this.#order.generation;
    const [inputId] = inputIds;
    const named = prompt.trim() || (inputId && this.#workspace.inputs.read(inputId).input.name.replace(/\.\w+$/, ""));
    return textStart(oneLine(named || "UI 项目"), 40).trim() || "UI 项目";
  }

  async #settle(failure: unknown): Promise<ImageToUiDocument> {
    const { lifetime, terminal } = this.#workspace.options;
    // The next start finds the job unfinished and tells that it was interrupted.
    if (lifetime.aborted) throw new ImageToUiError("cancelled", "The application quits", { cause: failure });
    const { signal } = this.#job.controller;
    const code = failure === undefined ? undefined : failureCode(failure);
    const reason = failure instanceof ImageToUiError ? failure.reason : undefined;
    // The signal counts even if nothing failed: a cancel that comes after payment ends the job as
    // "cancelled", yet the stored document is still returned below.
    const isCancelled = signal.aborted || code === "cancelled";
    const elapsedMs = Date.now() - this.#startedAt;
    if (isCancelled) this.#change({ phase: "cancelled", stage: undefined, elapsedMs });
    else if (this.#saved)
      this.#change({ phase: "succeeded", stage: undefined, progress: 1, errorCode: code, elapsedMs });
    else this.#change({ phase: "failed", stage: undefined, errorCode: code, errorReason: reason, elapsedMs });
    terminal?.(this.#job.status);
    if (this.#saved) return this.#saved;
    throw new ImageToUiError(isCancelled ? "cancelled" : failureCode(failure), "The generation ended", {
      cause: failure,
      reason,
    });
  }

  /** Tells the page, the thread and the list of jobs. */
  #change(change: Partial<ImageToUiLiveStatus>): void {
    const { status } = this.#job;
    const keys = Object.keys(change) as (keyof ImageToUiLiveStatus)[];
    if (keys.every((key) => status[key] === change[key])) return;
    this.#job.status = { ...status, ...change };
    const { task, diagnostic } = this.#workspace.options;
    task.update(this.#job.status, change.phase === "succeeded" ? this.#writeArtifact() : undefined);
    // A stage or a model label reaches the task only; the list of jobs is written for a new phase
    // or revision.
    if (change.phase === undefined && change.revisionId === undefined) return;
    this.#workspace.jobs.upsert(this.#job.status).catch(() => {
      // The page is stored by now, which counts for more than the record of its job.
      diagnostic(this.#order.jobId, { phase: "job_not_recorded" });
    });
  }

  /**
   * Raises the progress without telling the task or the list of jobs, so it shows when the live
   * status is next read. A lower value is ignored, and 1 is the ceiling.
   */
  #advance(progress: number): void {
    const { status } = this.#job;
    if (progress > status.progress) this.#job.status = { ...status, progress: Math.min(progress, 1) };
  }

  /**
   * Needs both ids in the status. `#change` calls it on success only, after `#save` has put them
   * there.
   */
  #writeArtifact(): string | undefined {
    const { documentId, revisionId } = this.#job.status;
    try {
      return this.#workspace.store.materializeRevision(documentId!, revisionId!);
    } catch {
      // The thread then shows the result without its file.
      return undefined;
    }
  }
}

function failureCode(error: unknown): ImageToUiCode {
  return codeOf(error) ?? (error instanceof AssetInliningError ? "generation_failed" : "storage_error");
}
