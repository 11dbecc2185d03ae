/*
 * Reports microphone and screen access on macOS and Windows. Other platforms get "unknown" for
 * both without being asked, as does a device whose lookup is missing or throws.
 */
import type { MeetingPermissionSnapshot } from "../../../shared/meetings/records.ts";
import type { MediaAccess } from "../../../shared/system/media-access.ts";

export function readMeetingMediaPermissions(platform: string, mediaAccess?: MediaAccess): MeetingPermissionSnapshot {
  if (platform !== "darwin" && platform !== "win32")
    return { platform: "other", microphone: "unknown", screen: "unknown" };
  const statusOf: MediaAccess = (device) => {
    try {
      return mediaAccess?.(device) ?? "unknown";
    } catch {
      return "unknown";
    }
  };
  return { platform, microphone: statusOf("microphone"), screen: statusOf("screen") };
}
