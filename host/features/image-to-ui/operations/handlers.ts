/*
 * Builds the table of operations that the page can call, all working on one shared
 * `ImageToUiWorkspace`. Each call passes through `guard`, which enters the workspace inside an
 * envelope, and those that would disturb a running job also pass through `whenIdle`. The functions
 * below then check the request, do the work or hand it to the store, the inputs or the runtime,
 * and return plain values or throw. Creating the table also schedules the notices about
 * interrupted jobs.
 */
import { randomUUID } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { imageToUiRequests } from "../../../../bridge/channels/image-to-ui.ts";
import type { MemberHandlers } from "../../../../bridge/members.ts";
import type { ImageToUiInput } from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiLiveStatus } from "../../../../shared/image-to-ui/jobs.ts";
import { IMAGE_TO_UI_TEXT_LIMITS, IMAGE_TO_UI_VIEWPORTS } from "../../../../shared/image-to-ui/limits.ts";
import type {
  ImageToUiCapabilities,
  ImageToUiCapture,
  ImageToUiGenerationCapabilities,
  ImageToUiProposal,
  ImageToUiProposalRequest,
  ImageToUiUpload,
} from "../../../../shared/image-to-ui/operations.ts";
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import { ImageToUiError } from "../failure.ts";
import { isLive } from "../jobs/job-store.ts";
import { imageToUiContentHash } from "../jobs/selection.ts";
import { isWithin } from "../projects/document-rules.ts";
import { exportHtml, exportZip } from "./export.ts";
import { generate } from "./generate.ts";
import { generateAsset, readLatestAsset } from "./generate-asset.ts";
import { importHtml } from "./import.ts";
import { envelope } from "./messages.ts";
import type { ImageToUiHandlerOptions } from "./options.ts";
import { ImageToUiWorkspace, requireJobId, requireRecord, requireTexts } from "./workspace.ts";

export type ImageToUiHandlers = MemberHandlers<typeof imageToUiRequests>;

/** The operations that the page calls. Each answers with an envelope, whatever happens. */
export function createImageToUiHandlers(options: ImageToUiHandlerOptions): ImageToUiHandlers {
  const workspace = new ImageToUiWorkspace(options);
  // `enter` runs inside the envelope, so an error that it throws becomes a failed answer like any
  // error of the work itself.
  const guard = <Value>(work: () => Value | Promise<Value>) =>
    envelope(() => {
      workspace.enter();
      return work();
    });
  /** For what would get in the way of a running job. */
  const whenIdle = <Value>(work: () => Value | Promise<Value>) =>
    guard(() => {
      workspace.requireIdle();
      return work();
    });

  // Only schedules the reading, so the handlers are returned before any job of the last run is
  // looked at.
  reportInterruptedJobs(workspace);
  return {
    installRuntime: (request) => whenIdle(() => installRuntime(workspace, request)),
    proposeRevision: (request) => whenIdle(() => proposeRevision(workspace, request)),
    exportZip: (request) => whenIdle(() => exportZip(workspace, request)),
    captureRevision: (request) => whenIdle(() => captureRevision(workspace, request)),
    generateAsset: (request) => whenIdle(() => generateAsset(workspace, request)),
    latestAsset: () => guard(() => readLatestAsset(workspace)),
    capabilities: () => guard(() => readCapabilities(options)),
    list: () => guard(() => workspace.store.list()),
    read: (request) => guard(() => workspace.store.read(requireTexts(request, ["documentId"]).documentId)),
    importHtml: () => guard(() => importHtml(workspace)),
    // Saving by hand isn't held up by a running job. The new revision names its parent, which the
    // store is given along with the HTML.
    saveRevision: (request) =>
      guard(() => workspace.store.saveRevision(requireTexts(request, ["documentId", "parentRevisionId", "html"]))),
    exportHtml: (request) => guard(() => exportHtml(workspace, request)),
    uploadInputs: (request) => whenIdle(() => uploadInputs(workspace, request)),
    readInputs: (request) => guard(() => readInputs(workspace, request)),
    configureConnection: () => whenIdle(() => configureConnection(options)),
    generate: (request) => whenIdle(() => generate(workspace, request)),
    // Status and cancel must stay outside `whenIdle`: they are needed precisely while a job is
    // running, when it would refuse them.
    generationStatus: (request) => guard(() => readStatus(workspace, request)),
    cancelGeneration: (request) => guard(() => cancelGeneration(workspace, request)),
    openPreview: (request) =>
      guard(() => {
        const { revision } = workspace.readRevision(request);
        if (!options.openPreview) throw new ImageToUiError("runtime_unavailable");
        return options.openPreview(revision.html);
      }),
  };
}

/** The notices can be made only once the start that is under way is over. */
function reportInterruptedJobs(workspace: ImageToUiWorkspace): void {
  if (!workspace.options.terminal || !workspace.options.isEnabled()) return;
  queueMicrotask(() => {
    // Nobody awaits a microtask, so an error that left it would be uncaught. Here it costs the
    // notices, not the start.
    try {
      workspace.enter();
      // Opening the list reports them.
      void workspace.jobs;
    } catch (error) {
      console.warn("[image-to-ui] The jobs of the last run could not be read:", error);
    }
  });
}

async function installRuntime(
  { options }: ImageToUiWorkspace,
  request: { target?: unknown } | undefined,
): Promise<ImageToUiCapabilities> {
  if (!options.generation) throw new ImageToUiError("runtime_unavailable");
  // No request, no target and a null target all mean "core".
  const target = request === undefined ? "core" : (requireRecord(request).target ?? "core");
  if (target === "video") throw new ImageToUiError("video_unavailable");
  if (target !== "core") throw new ImageToUiError("invalid_request", "Unknown target");
  await options.generation.install("core");
  return readCapabilities(options);
}

/**
 * Asks the runtime for a proposal in a job folder of its own and stores nothing in the project.
 * The signal passed on is `lifetime`, so quitting ends the work.
 */
async function proposeRevision(
  workspace: ImageToUiWorkspace,
  request: ImageToUiProposalRequest,
): Promise<ImageToUiProposal> {
  const { prompt, instruction, provider, model } = requireRecord(request) as unknown as ImageToUiProposalRequest;
  // The instruction must have content as well as keep to its limit; for the prompt only the limit
  // is tested here.
  const isValid =
    isWithin(prompt, IMAGE_TO_UI_TEXT_LIMITS.prompt) &&
    isNonBlank(instruction) &&
    isWithin(instruction, IMAGE_TO_UI_TEXT_LIMITS.instruction);
  if (!isValid) throw new ImageToUiError("invalid_request", "Invalid instruction");
  const { root, generation, lifetime } = workspace.options;
  if (!generation) throw new ImageToUiError("runtime_unavailable");
  const jobId = randomUUID();
  const folder = join(root, "jobs", jobId);
  return workspace.occupy(jobId, async () => {
    try {
      await mkdir(folder, { recursive: true });
      const asked = { prompt, instruction, provider, model, jobId, workspace: folder };
      return await generation.propose(asked, lifetime);
    } finally {
      // With `force`, a folder that was never made is no error, so a failed `mkdir` still reports
      // its own cause.
      await rm(folder, { recursive: true, force: true });
    }
  });
}

/**
 * Writes the revision's HTML to a temporary page, has it captured and returns one picture for each
 * viewport, with the hash of the HTML they show. The folder goes in `finally`, whether or not the
 * capture worked.
 */
async function captureRevision(workspace: ImageToUiWorkspace, request: unknown): Promise<ImageToUiCapture> {
  const { html } = workspace.readRevision(request).revision;
  const { root, capturePreview, lifetime } = workspace.options;
  if (!capturePreview) throw new ImageToUiError("runtime_unavailable");
  const folder = join(root, "captures", randomUUID());
  try {
    await mkdir(folder, { recursive: true });
    const page = join(folder, "preview.html");
    // `wx` refuses to overwrite a file, and the mode lets only the owner read the page where the
    // platform honours it.
    await writeFile(page, html, { flag: "wx", mode: 0o600 });
    const images = await capturePreview(page, lifetime).catch((cause) => {
      throw new ImageToUiError("generation_failed", "The page could not be captured", { cause });
    });
    // Pictures and viewports are matched by position, so a wrong count would pair a picture with
    // the wrong size or leave one undefined.
    if (images.length !== IMAGE_TO_UI_VIEWPORTS.length) throw new ImageToUiError("generation_failed");
    return {
      contentHash: imageToUiContentHash(html),
      images: IMAGE_TO_UI_VIEWPORTS.map((size, index) => ({ ...size, data: images[index]!.data })),
    };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

function uploadInputs(workspace: ImageToUiWorkspace, request: { files: ImageToUiUpload[] }): ImageToUiInput[] {
  const { files } = requireRecord(request) as unknown as typeof request;
  // Recordings are looked for first, so that they get their own code instead of whatever `upload`
  // would say. A value that isn't an array is left to `upload`.
  if (Array.isArray(files) && files.some((file) => isRecord(file) && file.mimeType === "video/mp4")) {
    throw new ImageToUiError("video_unavailable");
  }
  const inputs = workspace.inputs.upload(files, workspace.retainedInputIds());
  // Runs only after the upload has succeeded; a refused one leaves the latest inputs as they were.
  workspace.setLatestInputs(inputs.map(({ id }) => id));
  return inputs;
}

function readInputs(workspace: ImageToUiWorkspace, request: { inputIds: string[] }) {
  const { inputIds } = requireRecord(request) as typeof request;
  // All inputs are read before the latest ones are set, so an id that makes `read` throw changes
  // nothing.
  const inputs = inputIds.map((id) => workspace.inputs.read(id));
  workspace.setLatestInputs(inputIds);
  return inputs.map(({ input, bytes }) => ({ input, data: bytes.toString("base64") }));
}

/** There is nothing to configure any more: the account of the workbench serves. */
async function configureConnection(options: ImageToUiHandlerOptions): Promise<ImageToUiCapabilities | null> {
  if (!options.generation) throw new ImageToUiError("runtime_unavailable");
  return (await options.generation.configure()) ? readCapabilities(options) : null;
}

async function readStatus(
  workspace: ImageToUiWorkspace,
  request: { jobId?: unknown } | undefined,
): Promise<ImageToUiLiveStatus | null> {
  const { jobId } = request === undefined ? {} : requireRecord(request);
  if (jobId === undefined) {
    // Without an id, the active job comes before the latest recorded one. With an id, the live
    // status again goes first, because progress and stages don't reach the record by themselves.
    // The answer is a copy, and null if there is no such job.
    const status = workspace.activeJob?.status ?? (await workspace.jobs.latest());
    return status ? { ...status } : null;
  }
  const id = requireJobId(jobId);
  const status = workspace.liveJobs.get(id)?.status ?? (await workspace.jobs.get(id));
  return status ? { ...status } : null;
}

/**
 * True means that the abort was signalled, not that the job is over: the generation still has to
 * settle, and a page already paid for is stored. An unknown or ended job gives false.
 */
function cancelGeneration(workspace: ImageToUiWorkspace, request: unknown): boolean {
  const job = workspace.liveJobs.get(requireJobId(requireRecord(request).jobId));
  if (!job || !isLive(job.status)) return false;
  job.controller.abort();
  return true;
}

/** Recordings are switched off, whatever the runtime and the account could do. */
async function readCapabilities({ generation, images }: ImageToUiHandlerOptions): Promise<ImageToUiCapabilities> {
  // Without a runtime, the same shape is answered with `available: false`, so the page needs no
  // special case.
  const able: ImageToUiGenerationCapabilities = (await generation?.capabilities()) ?? {
    available: false,
    reason: "runtime_not_installed",
  };
  const providers = able.providers?.map((provider) => ({
    ...provider,
    video: false,
    models: provider.models.map((model) => ({ ...model, video: false })),
  }));
  // The fixed video values follow `...able` and therefore override it. `providers` is set only if
  // the runtime listed any; otherwise the key isn't added.
  return {
    htmlImport: true,
    manualRevision: true,
    generation: {
      ...able,
      video: false,
      videoSupported: false,
      videoInstallationAvailable: false,
      ...(providers && { providers }),
    },
    imageGeneration: {
      available: (await images?.capabilities())?.available ?? false,
      modelLabel: "Velmora / GPT Image 2",
    },
  };
}
