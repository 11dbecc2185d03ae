import type { VelmoraCapabilities } from "../../../../shared/account/account-records.ts";
import type { MediaStudio } from "../account/login-state.ts";

/** Opens the studio in place of the chat for a key that only makes pictures or videos; returns true if it did. */
export function openVelmoraMediaOnlyWorkspace(
  capabilities: VelmoraCapabilities | undefined,
  studio: MediaStudio | undefined,
): boolean {
  const view = capabilities && velmoraInitialMediaView(capabilities);
  if (!studio || !view || capabilities.llm.length > 0) return false;
  studio.open(view);
  return true;
}

export function velmoraInitialMediaView({ image, video }: VelmoraCapabilities): "image" | "video" | null {
  if (image.length > 0) return "image";
  return video.length > 0 ? "video" : null;
}
