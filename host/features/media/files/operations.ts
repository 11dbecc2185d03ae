/*
 * Connects the host to the code that saves copies of media and prepares videos for the player.
 * Saving takes the downloads folder, language and dialog from the host. A preview either registers
 * the file as it is, or first has a trusted generated video converted and registers the copy.
 */
import type { SavedMedia, SaveMediaRequest } from "../../../../shared/media/feed-media.ts";
import { copyToFreeName } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { type SaveTools, savePromptCorvantaImageFile, savePromptCorvantaVideoFile } from "./save-copy.ts";
import { resolveTrustedGeneratedVideosRoot } from "./trusted-videos.ts";
import { createPromptCorvantaVideoPreviewService, runManagedFfmpeg } from "./video-preview.ts";

export function savePromptCorvantaImage(host: CorvantaBackendHost, request: SaveMediaRequest): Promise<SavedMedia> {
  return savePromptCorvantaImageFile(request, desktopOf(host).folders.downloads, saveTools(host));
}

export function savePromptCorvantaVideo(host: CorvantaBackendHost, request: SaveMediaRequest): Promise<SavedMedia> {
  return savePromptCorvantaVideoFile(request, desktopOf(host).folders.downloads, saveTools(host));
}

export function prepareLocalVideoPreview(host: CorvantaBackendHost, path: string): string {
  return host.localVideoPreviews.prepare(path);
}

/** Returns the address of a copy that every player can decode. Only generated videos are handed to ffmpeg. */
export async function prepareCompatibleLocalVideoPreview(host: CorvantaBackendHost, path: string): Promise<string> {
  const root = resolveTrustedGeneratedVideosRoot(path, host);
  if (!root) throw new Error("Only a generated video of a known project can be converted");
  // One service is kept for each root, so that later requests for the same folder meet the
  // conversions already running or done.
  const service =
    host.videoPreviewServices.get(root) ??
    createPromptCorvantaVideoPreviewService({
      generatedVideosRoot: root,
      // Resolved when a conversion needs it; without managed tools the plain name "ffmpeg" leaves
      // the search to the system's path.
      resolveFfmpeg: async () => (await host.options.dramaMediaTools?.())?.ffmpegPath ?? "ffmpeg",
      // Ties each run to the host's signal, so that aborting it reaches conversions still under
      // way.
      runFfmpeg: (file, args) => runManagedFfmpeg(file, args, host.videoConversions.signal),
    });
  host.videoPreviewServices.set(root, service);
  // It is the copy's path that gets an address here, not the source's.
  return host.localVideoPreviews.prepare(await service.prepare(path));
}

function saveTools(host: CorvantaBackendHost): SaveTools {
  return {
    language: host.preferences.language,
    showSaveDialog: (options) => desktopOf(host).chooseSavePath(options),
    copyFile: copyToFreeName,
  };
}
