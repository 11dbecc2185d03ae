import { join } from "node:path";
import type { ImageToUiLiveStatus } from "../../../../shared/image-to-ui/jobs.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createImageToUiImageGenerator } from "../assets/generate-image.ts";
import { imageToUiAttentionFromJob } from "../operations/attention.ts";
import { createImageToUiHandlers, type ImageToUiHandlers } from "../operations/handlers.ts";
import { createImageToUiAccount } from "./account.ts";
import { confirmImageAsset, confirmIncompleteExport, pickExport } from "./dialogs.ts";

const pluginId = "plugin-image-to-ui";

/** Puts the feature together from the host's services. */
export function assembleImageToUi(host: CorvantaBackendHost): ImageToUiHandlers {
  const { lifetime } = host.imageToUiQuestions;
  const root = host.options.storageLayout?.pluginStateRoot("image-to-ui") ?? join(host.storageRoot, "image-to-ui");
  const isEnabled = () =>
    host.getPluginRegistry().plugins.some(({ id, status }) => id === pluginId && status === "enabled");
  const account = createImageToUiAccount(host);
  const images = createImageToUiImageGenerator({
    account,
    confirm: (question) => confirmImageAsset(host, lifetime, question),
    shutdownSignal: lifetime,
  });
  const diagnostic = (jobId: string, record: Record<string, unknown>) => host.logImageToUiDiagnostic(jobId, record);
  return createImageToUiHandlers({
    root,
    isEnabled,
    lifetime,
    pickImport: () => host.pickHtmlStudioSource(),
    pickExport: (suggestedName) => pickExport(host, suggestedName),
    confirmIncompleteExport: (unresolved) => confirmIncompleteExport(host, unresolved),
    task: {
      start: (request, cancel) => void host.startImageToUiTask(request, cancel),
      update: (status, artifactPath) => host.updateImageToUiTask(status, artifactPath),
    },
    diagnostic,
    terminal: (status: ImageToUiLiveStatus) =>
      host.recordTaskAttention(imageToUiAttentionFromJob({ ...status, completedAtMs: Date.now() })),
    images,
  });
}
