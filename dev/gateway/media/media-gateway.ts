/*
 * Joins the picture and film routes into one gateway feature, and lets a test serve pictures from
 * an invented HTTPS host.
 */
import type { Fetch } from "../../../host/velmora/media/media-http.ts";
import type { GatewayFeature } from "../routes.ts";
import { imageRoutes } from "./image-routes.ts";
import type { MediaOptions } from "./media-services.ts";
import { videoRoutes } from "./video-routes.ts";

export const createMediaFeature = (options: MediaOptions = {}): GatewayFeature => ({
  // The options are spread last, so they win over members of the same name in `gateway`.
  routes: (gateway) => ({ ...imageRoutes({ ...gateway, ...options }), ...videoRoutes({ ...gateway, ...options }) }),
});

export const media = createMediaFeature();

export const practiceImageHost = "images.practice.invalid";

/** The host's options that lead the image host, which has to be HTTPS, to a stand-in gateway. */
export function imageHostAt(gatewayOrigin: string): { imageHost: string; fetchImpl: Fetch } {
  return {
    imageHost: practiceImageHost,
    // Only addresses on the practice host are redirected; others are fetched unchanged.
    fetchImpl: (address, request) => fetch(address.replace(`https://${practiceImageHost}`, gatewayOrigin), request),
  };
}
