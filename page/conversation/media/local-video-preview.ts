// Plays films of this machine, for which the host hands out addresses.
import { LOCAL_VIDEO_PREFIX } from "../../../shared/system/schemes.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  incompatible: {
    "zh-CN": "此视频的编码无法在这里播放，可保存到本机后用其他播放器打开。",
    "en-US": "This video's format can't be played here. Save it and open it in another player.",
  },
});

export interface VideoPreviewOptions {
  /** Resolves to the address of a converted copy, for a film that the element can't decode. */
  prepareCompatibleLocalVideoPreview?(path: string): Promise<string>;
  /** Called with a sentence for the user when no copy can be played either. */
  onCompatibilityFailure?(message: string): void;
}

interface Hydration {
  phase: "original" | "preparing-proxy" | "proxy" | "failed";
  listening: AbortController;
}

/** The latest one of each element; the others must not touch it any more. */
const hydrations = new WeakMap<HTMLVideoElement, Hydration>();

/**
 * Gives the element a film by its web address or its path. `dataset.loadState` tells "loading", "ready" or "failed", and
 * then `dataset.loadError` why.
 */
export async function hydrateLocalVideoPreview(
  video: HTMLVideoElement,
  path: string,
  prepareLocalVideoPreview: (path: string) => Promise<string>,
  options: VideoPreviewOptions = {},
): Promise<void> {
  const hydration = beginHydration(video);
  const isCurrent = () => hydrations.get(video) === hydration;
  if (isHttpsVideoSource(path)) {
    show(video, path);
    return;
  }
  video.removeAttribute("src");
  video.dataset.loadState = "loading";
  delete video.dataset.loadError;
  try {
    const address = await prepareLocalVideoPreview(path);
    if (!isCurrent()) return;
    requireMediaUrl(address);
    show(video, address);
  } catch (error) {
    if (isCurrent()) fail(video, errorMessage(error));
    return;
  }

  const { signal } = hydration.listening;
  video.addEventListener(
    "error",
    () => {
      if (video.error?.code === MediaError.MEDIA_ERR_DECODE) void playCompatibleCopy();
    },
    { signal },
  );

  async function playCompatibleCopy(): Promise<void> {
    const prepare = options.prepareCompatibleLocalVideoPreview;
    if (hydration.phase !== "original" || !prepare) {
      giveUp();
      return;
    }
    hydration.phase = "preparing-proxy";
    try {
      const address = await prepare(path);
      requireMediaUrl(address);
      if (!isCurrent() || hydration.phase !== "preparing-proxy") return;
      hydration.phase = "proxy";
      show(video, address);
      video.load();
    } catch {
      giveUp();
    }
  }

  function giveUp(): void {
    if (!isCurrent() || hydration.phase === "failed") return;
    hydration.phase = "failed";
    hydration.listening.abort();
    const message = t("incompatible");
    fail(video, message);
    options.onCompatibilityFailure?.(message);
  }
}

function beginHydration(video: HTMLVideoElement): Hydration {
  hydrations.get(video)?.listening.abort();
  const hydration: Hydration = { phase: "original", listening: new AbortController() };
  hydrations.set(video, hydration);
  return hydration;
}

function show(video: HTMLVideoElement, address: string): void {
  video.src = address;
  video.dataset.loadState = "ready";
  delete video.dataset.loadError;
}

function fail(video: HTMLVideoElement, reason: string): void {
  Object.assign(video.dataset, { loadState: "failed", loadError: reason });
}

const isHttpsVideoSource = (path: string): boolean => /^https:/i.test(path);

/** The host hands out one name after the prefix, and nothing that leads elsewhere. */
const isCorvantaMediaUrl = (address: string): boolean =>
  address.startsWith(LOCAL_VIDEO_PREFIX) && /^[\w-]+$/.test(address.slice(LOCAL_VIDEO_PREFIX.length));

function requireMediaUrl(address: string): void {
  if (!isCorvantaMediaUrl(address)) throw new Error("Invalid local video preview URL");
}
