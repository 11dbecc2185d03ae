import type { PracticeService } from "./stand-ins.ts";

/**
 * The one list of the stand-ins that run beside a checkout, by the name under which a feature asks for its own:
 * `map: { isPublic: true, start: async (folder) => (await import("../map/stand-in-map.ts")).startPracticeMap(folder) }`
 */
export const practiceServices: Record<string, PracticeService> = {
  mediaSite: {
    isPublic: false,
    start: async (folder) => ({
      origin: (await (await import("../media-site/stand-in-site.ts")).startStandInSite(folder)).origin,
    }),
  },
  promptLibrary: {
    isPublic: false,
    start: async () => ({
      origin: (await (await import("../prompt-library/stand-in-library.ts")).startStandInLibrary()).origin,
    }),
  },
  relay: {
    isPublic: false,
    start: async () => ({ origin: (await (await import("../relay/stand-in-relay.ts")).startStandInRelay()).origin }),
  },
  cloudflare: {
    isPublic: true,
    start: async (folder) =>
      (await (await import("../cloudflare/stand-in-cloudflare.ts")).startStandInCloudflare(folder)).settings,
  },
  "wrangler-runtime": {
    isPublic: false,
    start: async (folder) => (await import("../cloudflare/wrangler-runtime.ts")).installPinnedWrangler(folder),
  },
  "video-runtime": {
    isPublic: false,
    start: async () => (await import("../render-runtime/practice-runtime.ts")).startCheckoutRuntime(),
  },
};
