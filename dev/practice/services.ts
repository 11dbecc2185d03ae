import { join } from "node:path";
import { namedClient } from "../outside-clients/named-client.ts";
import type { PracticeService } from "./stand-ins.ts";

/** Of a library that runs already, in place of one beside the application. */
const libraryOrigin = process.env.CORVANTA_LIBRARY_ORIGIN;
const feishuClient = namedClient("CORVANTA_FEISHU_CLIENT");
const wecomClient = namedClient("CORVANTA_WECOM_CLIENT");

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
      origin:
        libraryOrigin ?? (await (await import("../prompt-library/stand-in-library.ts")).startStandInLibrary()).origin,
    }),
  },
  relay: {
    isPublic: false,
    start: async () => ({ origin: (await (await import("../relay/stand-in-relay.ts")).startStandInRelay()).origin }),
  },
  splatService: {
    isPublic: false,
    start: async () => (await import("../voxelle/stand-in-splats.ts")).startStandInSplats(),
  },
  directorDesk: {
    isPublic: false,
    start: async () => ({ root: join(import.meta.dirname, "../director-desk") }),
  },
  map: {
    isPublic: true,
    start: async () => ({ relayBaseUrl: (await (await import("../map/stand-in-relay.ts")).startMapRelay()).origin }),
  },
  cloudflare: {
    isPublic: true,
    start: async (folder) =>
      (await (await import("../cloudflare/stand-in-cloudflare.ts")).startStandInCloudflare(folder)).settings,
  },
  wecom: {
    isPublic: !wecomClient,
    start: async (folder) =>
      wecomClient
        ? (await import("../outside-clients/pack-client.ts")).packClient(wecomClient, folder)
        : (await import("../wecom/practice-client.ts")).packPracticeWecom(folder),
  },
  "wrangler-runtime": {
    isPublic: false,
    start: async (folder) => (await import("../cloudflare/wrangler-runtime.ts")).installPinnedWrangler(folder),
  },
  feishu: {
    // A user's own client is packed in the same way, and needs no practice mode.
    isPublic: !feishuClient,
    start: async (folder) =>
      feishuClient
        ? (await import("../outside-clients/pack-client.ts")).packClient(feishuClient, folder)
        : (await (await import("../feishu/stand-in-feishu.ts")).startStandInFeishu(folder)).settings(),
  },
  "image-to-ui-runtime": {
    isPublic: false,
    start: async (folder) => (await import("../image-to-ui/practice-runtime.ts")).writePracticeRuntime(folder),
  },
  "video-runtime": {
    isPublic: false,
    start: async () => (await import("../render-runtime/practice-runtime.ts")).startCheckoutRuntime(),
  },
};
