import type { VelmoraCapabilities } from "../../../../shared/account/account-records.ts";
import type { MediaStudio } from "../account/media-studio.ts";

/** Opens the studio in place of the chat for a key that only makes pictures or videos; returns true if it did. */
export function openVelmoraMediaOnlyWorkspace(
  capabilities: VelmoraCapabilities | undefined,
  studio: Partial<MediaStudio>,
): boolean {
  const view = capabilities && velmoraInitialMediaView(capabilities);
  if (!studio.open || !view || capabilities.llm.length > 0) return false;
  studio.open(view);
  return true;
}

export function velmoraInitialMediaView({ image, video }: VelmoraCapabilities): "image" | "video" | null {
  if (image.length > 0) return "image";
  return video.length > 0 ? "video" : null;
}
