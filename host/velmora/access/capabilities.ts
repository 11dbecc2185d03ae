import type { VelmoraCapabilities } from "../../../shared/account/account-records.ts";
import { velmoraMediaModel } from "../../../shared/account/media-models.ts";
import type { VelmoraSiteId } from "../../../shared/account/sites.ts";
import { hasEndpoint, IMAGE_ENDPOINT_TYPES, TEXT_ENDPOINT_TYPES, VIDEO_ENDPOINT_TYPES } from "./endpoint-types.ts";
import { firstOfEachId, type VelmoraModelRow } from "./model-rows.ts";

const MEDIA_ENDPOINTS = [...IMAGE_ENDPOINT_TYPES, ...VIDEO_ENDPOINT_TYPES];

/** Sorts the models of a key by what they can be used for; one without a known endpoint is in no list. */
export function velmoraCapabilities(
  rows: readonly VelmoraModelRow[],
  siteId: VelmoraSiteId,
  checkedAt: string,
): VelmoraCapabilities {
  const capabilities: VelmoraCapabilities = { siteId, checkedAt, llm: [], image: [], video: [], unsupportedMedia: [] };
  for (const { id, supported_endpoint_types: endpoints = [] } of firstOfEachId(rows)) {
    const media = velmoraMediaModel(id);
    if (media) capabilities[media.kind].push(id);
    else if (hasEndpoint(endpoints, MEDIA_ENDPOINTS)) capabilities.unsupportedMedia.push(id);
    else if (hasEndpoint(endpoints, TEXT_ENDPOINT_TYPES)) capabilities.llm.push(id);
  }
  return capabilities;
}
