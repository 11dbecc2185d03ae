/*
 * Works out what the generator can do right now from two sources: the local runtime's readiness
 * and the account's snapshot of models. The snapshot is narrowed to the offered models, each gets
 * its routes from velmoraRoute, and the runtime's state then decides whether pictures and video
 * are really usable. A source that fails counts as not ready or not connected, so the answer still
 * describes a state the page can show. The job runner uses readAccount and offeredModels too, so
 * both work from the same selection.
 */
import type {
  ImageToUiGenerationCapabilities,
  ImageToUiModel,
  ImageToUiRuntimePreparation,
} from "../../../../shared/image-to-ui/operations.ts";
import type { ImageToUiRoute } from "../run-request.ts";
import { tessarinModel, velmoraRoute } from "./routes.ts";
import type {
  ImageToUiAccount,
  ImageToUiAccountSnapshot,
  ImageToUiRuntimeReadiness,
  ImageToUiRuntimeState,
} from "./runtime-port.ts";

type Models = ImageToUiAccountSnapshot["models"];

export const CONNECTION_LABEL = "Velmora";

/** What the user's account and runtime can do at the moment. */
export async function readGenerationCapabilities(
  runtime: ImageToUiRuntimeState,
  account: ImageToUiAccount,
): Promise<ImageToUiGenerationCapabilities> {
  // A check that throws is reported like a runtime that isn't available.
  const readiness = await runtime.readiness().catch(() => ({ available: false, video: false }));
  const snapshot = await readAccount(account);
  const offered = offeredModels(snapshot);
  const models = usableModels(offered, readiness, runtime);
  const isConnected = snapshot?.connected === true;
  // A connection alone isn't enough: without a usable model the account counts as not configured.
  const isReady = isConnected && models.length > 0;
  const image = isReady && models.some((model) => model.image);
  const video = isReady && models.some((model) => model.video);
  const text = isReady && readiness.available;
  const preparation: ImageToUiRuntimePreparation | undefined = runtime.preparation && { ...runtime.preparation };
  return {
    ...availability(runtime, readiness, isReady, { image, video }),
    modelLabel: CONNECTION_LABEL,
    runtimeReady: readiness.available,
    videoRuntimeReady: readiness.video,
    videoSupported: isConnected && offered.some((model) => isVideoRoute(velmoraRoute(model, "video"))),
    videoInstallationAvailable: runtime.canInstallVideo,
    ...(preparation && { runtimePreparation: preparation }),
    connectionConfigured: isReady,
    configurationAvailable: false,
    installationAvailable: runtime.hasComponent && !runtime.paths,
    providers: [{ id: "velmora", label: CONNECTION_LABEL, configured: isReady, text, image, video, models }],
  };
}

/**
 * The order decides which reason is shown: a missing runtime hides a missing connection. Known
 * paths with a failed check mean runtime_check_failed, no paths mean runtime_not_installed.
 */
function availability(
  { paths }: ImageToUiRuntimeState,
  readiness: ImageToUiRuntimeReadiness,
  isAccountReady: boolean,
  able: { image: boolean; video: boolean },
): ImageToUiGenerationCapabilities {
  if (!readiness.available) {
    return { available: false, reason: paths ? "runtime_check_failed" : "runtime_not_installed" };
  }
  if (!isAccountReady) {
    return { available: false, reason: "connection_required", image: false, video: false, text: false };
  }
  return { available: true, ...able, text: true, connectionLabel: CONNECTION_LABEL };
}

/** Undefined if the account can't be read. A cached catalogue may date from before the generator's model. */
export async function readAccount(account: ImageToUiAccount): Promise<ImageToUiAccountSnapshot | undefined> {
  const snapshot = await account.snapshot().catch(() => undefined);
  // Only a connected account whose cached list lacks the offered model is asked again. If the
  // refresh fails, the cached snapshot is still returned.
  const isOutdated = snapshot?.connected && snapshot.catalogSource === "cache" && offeredModels(snapshot).length === 0;
  return isOutdated ? account.refreshModels().catch(() => snapshot) : snapshot;
}

export function offeredModels(snapshot: ImageToUiAccountSnapshot | undefined): Models {
  // With the source "none" the models are passed on unfiltered, and without a snapshot the list is
  // empty. Any other source is cut down to the one configured model.
  if (!snapshot || snapshot.catalogSource === "none") return snapshot?.models ?? [];
  return snapshot.models.filter(({ id }) => id === tessarinModel());
}

function usableModels(
  offered: Models,
  { available, video }: ImageToUiRuntimeReadiness,
  { paths }: ImageToUiRuntimeState,
): ImageToUiModel[] {
  // A model stays if it has a route for text or for pictures, even while the runtime isn't
  // available; its image and video flags are then false.
  const models = offered
    .filter((model) => velmoraRoute(model, "text") ?? velmoraRoute(model, "image"))
    .map((model) => {
      const imageRoute = velmoraRoute(model, "image");
      // The route openai-chat takes text only, so a model that gets it for a picture job can't
      // read pictures. Video also needs the runtime's video part and a path to ffmpeg.
      return {
        ...model,
        image: available && imageRoute !== null && imageRoute !== "openai-chat",
        video: available && video && Boolean(paths?.ffmpegPath) && isVideoRoute(velmoraRoute(model, "video")),
      };
    });
  // Models that read pictures come first, and within both groups the catalogue's order is kept.
  return [...models.filter(({ image }) => image), ...models.filter(({ image }) => !image)];
}

/**
 * The route openai-responses is missing here on purpose of the rule in supportsRequest: it takes
 * pictures and plain text, but no video.
 */
const isVideoRoute = (route: ImageToUiRoute | null) => route === "gemini-native" || route === "openai-chat-vision";
