/*
 * Serves what a worker asks for while its job runs. Each request is checked at once and a bad one
 * throws to the caller, while the slow part goes on as a task whose result is sent through the
 * port as one line of JSON. What fails inside a task goes to the port's fail instead, since the
 * caller has long returned. Finished pictures are remembered, so that later captures can put them
 * into the page. After the last request, settled tells when the tasks are through.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_ASSET_BUDGET } from "../../../../shared/image-to-ui/limits.ts";
import type { ImageToUiScreenshot } from "../../../../shared/image-to-ui/operations.ts";
import { inlineImageToUiAssets } from "../assets/inline-assets.ts";
import type { WorkerRun } from "../models/run-job.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";
import { MAX_PREVIEWS, WORKER_LIMITS } from "./limits.ts";
import type { WorkerAssetEvent } from "./parse-event.ts";
import { SupervisorError } from "./process.ts";

type JobServices = Pick<WorkerRun, "request" | "capturePreview" | "assetRequest">;

export interface WorkerRequestsPort {
  /** Fires when the job ends. */
  signal: AbortSignal;
  /** Writes a line to the worker, or throws if it takes no more. */
  reply(line: string): void;
  /**
   * Takes what a task threw. It is handed on as a bare function, so an implementation must not
   * depend on `this`.
   */
  fail(error: unknown): void;
}

/** Does what the worker asks for while it writes a page: captures of a draft, and pictures for it. */
export class WorkerRequests {
  readonly #run: JobServices;
  readonly #port: WorkerRequestsPort;
  readonly #previews = new Set<string>();
  readonly #orderedAssets = new Set<string>();
  /**
   * Grows as pictures are finished, not as they are ordered, so a capture knows just those that
   * were ready when it began.
   */
  readonly #assets: ImageToUiAssetEvidence[] = [];
  readonly #tasks = new Set<Promise<void>>();
  #isCapturing = false;

  constructor(run: JobServices, port: WorkerRequestsPort) {
    this.#run = run;
    this.#port = port;
  }

  preview(requestId: string): void {
    // One capture runs at a time, since they share one preview file. An id stays used even if its
    // capture failed, and still counts towards the limit.
    if (this.#isCapturing || this.#previews.size >= MAX_PREVIEWS || this.#previews.has(requestId)) {
      throw new Error("Invalid preview request");
    }
    this.#previews.add(requestId);
    this.#isCapturing = true;
    this.#start(async () => {
      // The flag falls before the answer is sent, so a worker that asks again on reading it is not
      // refused.
      const images = await this.#capture().finally(() => {
        this.#isCapturing = false;
      });
      // This stands outside the catch in #capture, so too many pictures reach the port's fail,
      // whereas a failed capture is answered with an empty list.
      if (images.length > 2) throw new Error("Too many screenshots");
      const pictures = images.map(({ data }) => ({ mimeType: "image/png", data }));
      // With pictures this is false, and spreading false adds no member to the answer.
      const error = images.length === 0 && { error: "preview_unavailable" };
      return { operation: "preview-result", requestId, images: pictures, ...error };
    });
  }

  asset({ assetId, role, description, textBearing, referencePath }: WorkerAssetEvent): void {
    const { assetRequest } = this.#run;
    if (!assetRequest || !role || !description) throw new Error("Invalid asset request");
    if (this.#orderedAssets.has(assetId) || this.#orderedAssets.size >= IMAGE_TO_UI_ASSET_BUDGET) {
      throw new Error("Duplicate or excessive asset request");
    }
    // Taken before the work starts, so a repeated id is refused even while the first order is
    // still open or after it failed.
    this.#orderedAssets.add(assetId);
    this.#start(async () => {
      const asset = { assetId, role, description, textBearing, ...(referencePath && { referencePath }) };
      const evidence = await assetRequest(asset, this.#port.signal);
      this.#assets.push(evidence);
      const { relativePath, mimeType, sha256, sizeBytes } = evidence;
      return { operation: "asset-result", assetId, ok: true, relativePath, mimeType, sha256, sizeBytes };
    });
  }

  /** Resolves when nothing is being made any more. */
  async settled(): Promise<void> {
    // Promise.all sees only the tasks present when it is called. The loop catches those added
    // during the wait.
    while (this.#tasks.size > 0) await Promise.all(this.#tasks);
  }

  #start(work: () => Promise<{ operation: string }>): void {
    // The callback may name `task` because it runs later, when the constant is set and the task is
    // in the set.
    const task = this.#answer(work)
      .catch(this.#port.fail)
      .finally(() => this.#tasks.delete(task));
    this.#tasks.add(task);
  }

  async #answer(work: () => Promise<{ operation: string }>): Promise<void> {
    const answer = await work();
    // An answer that comes after the end of the job is dropped without an error.
    if (this.#port.signal.aborted) return;
    const reply = JSON.stringify({ version: 1, jobId: this.#run.request.jobId, ...answer });
    // Counted in bytes, as characters outside ASCII take several. The limit holds for asset
    // answers too.
    if (Buffer.byteLength(reply) > WORKER_LIMITS.previewReply) {
      throw new SupervisorError("generation_failed", "Image-to-UI preview was too large.");
    }
    this.#port.reply(`${reply}\n`);
  }

  /** The worker can go on without screenshots, so nothing that goes wrong here ends the job. */
  async #capture(): Promise<ImageToUiScreenshot[]> {
    const { capturePreview, request } = this.#run;
    if (!capturePreview) return [];
    const path = join(request.workspace, "preview.html");
    try {
      // Checked before the file is read or overwritten. A refused path lands in the catch and
      // becomes an empty list.
      checkImageToUiPath(request.workspace, path);
      const html = await readFile(path, "utf8");
      const page = await inlineImageToUiAssets(html, request.workspace, this.#assets, false);
      // The capture is given a path and not the text, so the page with its pictures must be on
      // disk first.
      if (page !== html) await writeFile(path, page);
      return await capturePreview(path, this.#port.signal);
    } catch {
      return [];
    }
  }
}
