/*
 * Takes a job from request to the worker's result, with the user's consent in between. A run
 * checks the runtime, chooses a model and its route, reads the credential, asks the user, reads
 * the credential again and only then starts the worker. Pictures that the page needs go through an
 * asset handler that exists only if the job has a budget and the generator is available. Refusals
 * before the worker starts are ImageToUiErrors, whose codes the page can word. A proposal is the
 * same run with a fixed set of text-only fields, and its result is parsed as JSON.
 */
import { velmoraSite } from "../../../../shared/account/sites.ts";
import { IMAGE_TO_UI_STAGE_LABELS, type ImageToUiStage } from "../../../../shared/image-to-ui/jobs.ts";
import type { ImageToUiProposal, ImageToUiTokenEstimate } from "../../../../shared/image-to-ui/operations.ts";
import { createAssetService } from "../assets/asset-service.ts";
import type { ImageToUiImageGenerator } from "../assets/generate-image.ts";
import { PaidPictures } from "../assets/paid-pictures.ts";
import { ImageToUiError } from "../failure.ts";
import type {
  ImageToUiAssetHandler,
  ImageToUiCapturePreview,
  ImageToUiDiagnosticSink,
  ImageToUiEngineRequest,
  ImageToUiRoute,
  ImageToUiRunRequest,
} from "../run-request.ts";
import { CONNECTION_LABEL, offeredModels, readAccount } from "./capabilities.ts";
import { readsPictures, supportsRequest, velmoraRoute } from "./routes.ts";
import type { ImageToUiAccount, ImageToUiCredential, ImageToUiRuntimeState } from "./runtime-port.ts";
import { readImageToUiTokenEstimate } from "./token-estimate.ts";

export interface WorkerRun {
  pythonPath: string;
  workerPath: string;
  request: ImageToUiEngineRequest;
  signal: AbortSignal;
  onProgress?(progress: number): void;
  onDiagnostic: ImageToUiDiagnosticSink;
  capturePreview?: ImageToUiCapturePreview;
  /** Absent for a job that may ask for no pictures. */
  assetRequest?: ImageToUiAssetHandler;
}

export interface JobRunnerOptions {
  runtime: ImageToUiRuntimeState;
  account: ImageToUiAccount;
  images: ImageToUiImageGenerator;
  /** Resolves with the page, or the proposal as JSON. */
  runWorker(run: WorkerRun): Promise<string>;
  capturePreview?: ImageToUiCapturePreview;
  /** Asks the user before anything is paid. */
  confirm(request: ImageToUiRunRequest, connectionLabel: string, estimate?: ImageToUiTokenEstimate): Promise<boolean>;
  assetStarted(jobId: string, role: string): void;
  diagnostic(jobId: string, record: Record<string, unknown>): void;
  /** Lets nobody quit unasked before the promise settles. */
  protect(paidWork: Promise<unknown>): void;
}

/**
 * The route fits the job's own input mode, while sees is judged by the picture route. A text job
 * can thus run over openai-chat with a model that sees.
 */
interface ChosenModel {
  id: string;
  label: string;
  route: ImageToUiRoute;
  sees: boolean;
}

export interface ImageToUiJobRunner {
  run(request: ImageToUiRunRequest, signal: AbortSignal, onProgress?: (progress: number) => void): Promise<string>;
  propose(
    request: Pick<ImageToUiRunRequest, "jobId" | "workspace" | "prompt" | "instruction" | "provider" | "model">,
    signal: AbortSignal,
  ): Promise<ImageToUiProposal>;
}

export function createImageToUiJobRunner(options: JobRunnerOptions): ImageToUiJobRunner {
  const { runtime, account, images, confirm } = options;
  // One store for all runs of this runner, so a later run can pick up a picture that an earlier,
  // cancelled one has ordered.
  const pictures = new PaidPictures(options.protect);

  async function run(
    request: ImageToUiRunRequest,
    signal: AbortSignal,
    onProgress?: (progress: number) => void,
  ): Promise<string> {
    const { available } = await runtime.readiness();
    const { paths } = runtime;
    if (!available || !paths) throw new ImageToUiError("runtime_unavailable", "The runtime is not ready");
    // The label is split off because only onModel needs it; the rest goes into the engine's
    // request.
    const { label, ...model } = await chooseModel(request);
    request.onModel?.({ id: model.id, label });
    // Read before the question, so that there is something to compare with afterwards. This
    // credential, not the later one, is used for the job.
    const credential = await readCredential();
    await requireConsent(request, signal, paths.ffprobePath);
    const current = await readCredential();
    // What the user has agreed to is a bill for one account.
    if (current.apiKey !== credential.apiKey || siteOf(current) !== siteOf(credential)) {
      throw new ImageToUiError("connection_required", "The account has changed");
    }

    const diagnostic: ImageToUiDiagnosticSink = (record) => options.diagnostic(request.jobId, record);
    // Only generating a page may order pictures. An absent budget counts as 0, and a proposal
    // never gets a handler.
    const mayMakePictures = request.operation === "generate" && (request.assetBudget ?? 0) > 0;
    const assetRequest =
      mayMakePictures && (await images.capabilities()).available
        ? createAssetService({
            job: request,
            credential,
            account,
            images,
            pictures,
            budget: request.assetBudget ?? 0,
            assetStarted: (role) => options.assetStarted(request.jobId, role),
            diagnostic,
          })
        : undefined;
    // The user may have cancelled while the generator's capabilities were read. This is the last
    // check before the job counts as paid.
    requireRunning(signal);
    // Called before the worker starts, so a job whose worker fails has been reported as paid all
    // the same.
    request.onPaid?.();
    return options.runWorker({
      pythonPath: paths.pythonPath,
      workerPath: paths.workerPath,
      request: engineRequest(request, { ...model, address: velmoraSite(credential.siteId).origin, ...credential }),
      signal,
      onProgress,
      // Every record reaches the diagnostics, but only a known stage is passed on as progress for
      // the user.
      onDiagnostic(record) {
        if (isStage(record.stage)) request.onStage?.(record.stage);
        diagnostic(record);
      },
      ...(options.capturePreview && { capturePreview: options.capturePreview }),
      ...(assetRequest && { assetRequest }),
    });
  }

  /** The one that was asked for, or else the first that can do the job. */
  async function chooseModel(request: ImageToUiRunRequest): Promise<ChosenModel> {
    const snapshot = await readAccount(account);
    // A job that names the provider "vertex" is refused like a missing account, since this runner
    // only works through the connected one.
    if (!snapshot?.connected || request.provider === "vertex") {
      throw new ImageToUiError("connection_required", "No account is connected");
    }
    // Drops the models without a fitting route and keeps the route found for the others. With
    // pictures, for example, a model on openai-chat falls out here.
    const able = offeredModels(snapshot).flatMap((model) => {
      const route = velmoraRoute(model, request.inputMode);
      return supportsRequest(route, request)
        ? [{ id: model.id, label: model.label, route, sees: readsPictures(model) }]
        : [];
    });
    if (able.length === 0) throw new ImageToUiError("connection_required", "The account has no model for the job");
    // A chosen model must be among those that can do the job. If it isn't, the code is
    // provider_invalid; connection_required is for an account where none can.
    const chosen = request.model ? able.find(({ id }) => id === request.model) : able[0];
    if (!chosen) throw new ImageToUiError("provider_invalid", "The account doesn't offer the chosen model");
    return chosen;
  }

  async function readCredential(): Promise<ImageToUiCredential> {
    // A read that fails, no credential and an empty key all end in the same refusal.
    const credential = await account.readCredential().catch(() => null);
    if (credential?.apiKey) return credential;
    throw new ImageToUiError("connection_required", "The account has no key");
  }

  async function requireConsent(
    request: ImageToUiRunRequest,
    signal: AbortSignal,
    ffprobePath: string | undefined,
  ): Promise<void> {
    request.onStage?.("confirmation");
    const estimate = await readImageToUiTokenEstimate(request, ffprobePath);
    // The estimate may take a while, and a job cancelled meanwhile should not open a question. The
    // check is also needed because a listener added to an already aborted signal is never called.
    requireRunning(signal);
    // Resolves with false on an abort, which the race below treats like a refusal. Otherwise a
    // cancelled job would wait until somebody answers the question.
    const { promise: aborted, resolve } = Promise.withResolvers<false>();
    const decline = () => resolve(false);
    signal.addEventListener("abort", decline);
    try {
      const isConfirmed = await Promise.race([confirm(request, CONNECTION_LABEL, estimate), aborted]);
      if (!isConfirmed) throw new ImageToUiError("cancelled", "The user declined");
    } finally {
      // The signal lives on for the rest of the job, so the listener must not stay on it.
      signal.removeEventListener("abort", decline);
    }
    // Consent may win the race just as the job is cancelled; then the cancellation counts.
    requireRunning(signal);
  }

  return {
    run,
    // The fixed fields come after the spread, so a caller can't turn a proposal into another kind
    // of job. A result that is no JSON rejects the promise with the parser's error.
    async propose(request, signal) {
      const proposal = await run(
        { ...request, operation: "revise-prompt", stack: "html_css", inputMode: "text", inputIds: [], media: [] },
        signal,
      );
      return JSON.parse(proposal);
    },
  };
}

function requireRunning(signal: AbortSignal): void {
  if (signal.aborted) throw new ImageToUiError("cancelled");
}

/**
 * Compares the sites that the ids resolve to, not the raw values.
 */
const siteOf = ({ siteId }: ImageToUiCredential) => velmoraSite(siteId).id;

/**
 * Object.hasOwn keeps inherited names such as "toString" from passing as a stage.
 */
const isStage = (stage: unknown): stage is ImageToUiStage =>
  typeof stage === "string" && Object.hasOwn(IMAGE_TO_UI_STAGE_LABELS, stage);

/** Only what the engine knows: the rest stays with the host. */
function engineRequest(
  request: ImageToUiRunRequest,
  { id, route, sees, address, apiKey }: ImageToUiEngineRequest["model"],
): ImageToUiEngineRequest {
  // Fields are listed one by one, so callbacks, inputIds and the credential's siteId stay behind.
  // A new field that the engine needs has to be added here and in the result below.
  const { jobId, workspace, keptFolder, operation, prompt, instruction, stack, inputMode, media } = request;
  const { initialHtml, selection, variant, assetBudget } = request;
  return {
    jobId,
    workspace,
    keptFolder,
    operation,
    prompt,
    instruction,
    stack,
    inputMode,
    media,
    initialHtml,
    selection,
    variant,
    assetBudget,
    model: { id, route, sees, address, apiKey },
  };
}
