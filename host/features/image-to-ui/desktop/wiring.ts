/*
 * Builds the image-to-UI handlers by joining the host's services to the parts of the feature. The
 * account feeds the picture generator, both feed the runtime, and the runtime and the generator go
 * to the handlers with the dialogs, the previews and the export. One lifetime signal is handed to
 * the generator, the runtime, the handlers and the startup check, so that quitting reaches them
 * together. Previews and the check at startup are left out when the host has no desktop.
 */
import { join } from "node:path";
import { OFFLINE_HOSTS } from "../../../../shared/image-to-ui/library-files.ts";
import type { ImageToUiRuntimePreparation, ImageToUiTokenEstimate } from "../../../../shared/image-to-ui/operations.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createImageToUiImageGenerator } from "../assets/generate-image.ts";
import { imageToUiAttentionFromJob } from "../operations/attention.ts";
import { createImageToUiHandlers, type ImageToUiHandlers } from "../operations/handlers.ts";
import type { ImageToUiHandlerOptions } from "../operations/options.ts";
import { verifyImageToUiPreviewAssets } from "../preview/asset-visibility.ts";
import { captureImageToUiPreview } from "../preview/capture.ts";
import { openImageToUiPreview } from "../preview/open-preview.ts";
import { PreviewWindows } from "../preview/preview-windows.ts";
import type { ImageToUiRunRequest } from "../run-request.ts";
import { createImageToUiPreloadConsent } from "../runtime/consent-store.ts";
import { createImageToUiRuntime, type ImageToUiRuntime } from "../runtime/runtime.ts";
import { createImageToUiStartupPreload } from "../runtime/startup.ts";
import { createImageToUiAccount } from "./account.ts";
import { confirmImageAsset, confirmIncompleteExport, confirmStoring, pickExport } from "./dialogs.ts";

/**
 * Must equal the id in the plugin registry, or the feature counts as disabled.
 */
const pluginId = "plugin-image-to-ui";

/** Puts the feature together from the host's services. */
export function assembleImageToUi(host: CorvantaBackendHost): ImageToUiHandlers {
  const { lifetime } = host.imageToUiQuestions;
  // A storage layout decides the folder if the host has one; otherwise it is image-to-ui under the
  // storage root. Previews, consent and handlers are all given this same root.
  const root = host.options.storageLayout?.pluginStateRoot("image-to-ui") ?? join(host.storageRoot, "image-to-ui");
  // Looked up anew at each call, so a plugin that is switched on or off while the application runs
  // is noticed. One that isn't in the registry counts as disabled.
  const isEnabled = () =>
    host.getPluginRegistry().plugins.some(({ id, status }) => id === pluginId && status === "enabled");
  const account = createImageToUiAccount(host);
  const images = createImageToUiImageGenerator({
    account,
    confirm: (question) => confirmImageAsset(host, lifetime, question),
    shutdownSignal: lifetime,
  });
  const diagnostic = (jobId: string, record: Record<string, unknown>) => host.logImageToUiDiagnostic(jobId, record);
  // Hands paid work to the host's tracker without waiting for it; the runtime and the handlers
  // share this one function.
  const protect = (paidWork: Promise<unknown>) => void host.paidWork.track(paidWork);
  const previews = openPreviews(host, root);
  // In a packaged desktop the spread below adds nothing, so no development program is passed.
  const generation = createImageToUiRuntime({
    component: host.options.imageToUiComponent,
    ...(!host.options.desktop?.packaged && developmentPrograms()),
    preloadConsent: createImageToUiPreloadConsent(root),
    shutdownSignal: lifetime,
    isEnabled,
    confirmInstall: host.imageToUiQuestions.confirmRuntime,
    preparationDiagnostic: (state) => host.options.writeDebugLog?.(preparationLine(state)),
    account,
    images,
    capturePreview: previews.capturePreview,
    confirm: (...question) => confirmImageToUiInRenderer(host, ...question),
    assetStarted: (jobId, role) => diagnostic(jobId, { phase: "asset_generation", role, imageGenerationInvoked: true }),
    diagnostic,
    protect,
  });
  startPreparation(host, generation, isEnabled);
  return createImageToUiHandlers({
    root,
    isEnabled,
    lifetime,
    pickImport: () => host.pickHtmlStudioSource(),
    pickExport: (suggestedName) => pickExport(host, suggestedName),
    ...previews,
    async buildOfflineExport(page) {
      // The parsers of the export are large, and few sessions export anything.
      const { buildImageToUiOfflineExport } = await import("../export/build-archive.ts");
      const { createImageToUiOfflineResourceLoader } = await import("../export/resource-loader.ts");
      const loadResource = createImageToUiOfflineResourceLoader();
      // allowedRemoteHosts and loadResource come after the page's own fields, which therefore
      // can't replace them.
      return buildImageToUiOfflineExport({ ...page, allowedRemoteHosts: OFFLINE_HOSTS, loadResource });
    },
    confirmStoring: () => confirmStoring(host),
    confirmIncompleteExport: (unresolved) => confirmIncompleteExport(host, unresolved),
    task: {
      start: (request, cancel) => void host.startImageToUiTask(request, cancel),
      update: (status, artifactPath) => host.updateImageToUiTask(status, artifactPath),
    },
    protect,
    diagnostic,
    // The time of completion is taken here and overrides one that the status may carry.
    terminal: (status) => host.recordTaskAttention(imageToUiAttentionFromJob({ ...status, completedAtMs: Date.now() })),
    images,
    generation,
  });
}

/** Serve a host without a component, such as one that runs alone. */
function developmentPrograms() {
  // A variable that isn't set leaves its path undefined.
  const { CORVANTA_IMAGE_TO_UI_PYTHON: pythonPath, CORVANTA_IMAGE_TO_UI_FFMPEG: ffmpegPath } = process.env;
  // The path climbs four levels from this module's folder to the one that holds resources, so it
  // must change if the module moves.
  const workerPath = join(import.meta.dirname, "../../../../resources/image-to-ui-engine/image_to_ui_engine/worker.py");
  return { pythonPath, ffmpegPath, workerPath };
}

/** A host without a desktop has no windows for them. */
function openPreviews(
  { options }: CorvantaBackendHost,
  root: string,
): Pick<ImageToUiHandlerOptions, "openPreview" | "capturePreview" | "verifyAssets"> {
  // With an empty object neither the handlers nor the runtime get a preview function, so both must
  // do without.
  if (!options.desktop) return {};
  // The three functions below share this one set of windows.
  const windows = new PreviewWindows(options.desktop.hiddenPages, root);
  return {
    openPreview: (html) => openImageToUiPreview(windows, html),
    capturePreview: (path, signal) => captureImageToUiPreview(windows, path, signal),
    verifyAssets: (html, assets, signal) => verifyImageToUiPreviewAssets(windows, html, assets, signal),
  };
}

/** Looks whether the runtime works, so that the panel opens at once. A checkout's would be written for nobody. */
function startPreparation(
  host: CorvantaBackendHost,
  { prepareStartup }: Pick<ImageToUiRuntime, "prepareStartup">,
  enabled: () => boolean,
): void {
  // Also returns for a host without a desktop, where packaged is undefined.
  if (!host.options.desktop?.packaged) return;
  const signal = host.imageToUiQuestions.lifetime;
  const diagnostic = host.options.writeDebugLog;
  // prepareStartup has been taken out of the runtime object, so it can't rely on being called as
  // its method.
  createImageToUiStartupPreload({ signal, enabled, run: prepareStartup, diagnostic }).start();
}

function confirmImageToUiInRenderer(
  host: CorvantaBackendHost,
  request: ImageToUiRunRequest,
  connectionLabel: string,
  tokenEstimate: ImageToUiTokenEstimate | undefined,
): Promise<boolean> {
  // Media is reduced to a count and the initial HTML to a yes or no, so neither is itself sent to
  // the page.
  const { operation, stack, inputMode, media, prompt, instruction, variant, variantCount, assetBudget } = request;
  return host.imageToUiQuestions.confirmGeneration({
    operation,
    connectionLabel,
    stack,
    inputMode,
    mediaCount: media.length,
    prompt,
    instruction,
    variant,
    variantCount,
    includesCurrentProject: request.initialHtml !== undefined,
    assetBudget,
    tokenEstimate,
  });
}

function preparationLine(state: ImageToUiRuntimePreparation): string {
  const { target, phase, percentage, receivedBytes, totalBytes } = state;
  const size = `percentage=${percentage}, receivedBytes=${receivedBytes}, totalBytes=${totalBytes}`;
  return `Tessarin runtime preparation (target=${target}, phase=${phase}, ${size}).`;
}
