/*
 * Turns a permission snapshot into the texts shown for it, by platform and status.
 */
import type { MeetingPermissionSnapshot } from "../../../../shared/meetings/records.ts";
import type { MediaAccessStatus } from "../../../../shared/system/media-access.ts";
import { t } from "./texts.ts";

export const isBlocked = (status: MediaAccessStatus): boolean => status === "denied" || status === "restricted";

/** Only macOS asks the user for these. */
export function permissionsLine({ platform, microphone, screen }: MeetingPermissionSnapshot): string {
  return platform === "darwin" ? t("permissions", { microphone: t(microphone), screen: t(screen) }) : "";
}

export function errorMessageForMicFailure({ platform, microphone }: MeetingPermissionSnapshot): string {
  // Off macOS the status isn't looked at.
  if (platform !== "darwin") return t("refusedOnWindows");
  // The microphone has already failed here, so a status such as granted would contradict that and
  // is reported as denied.
  return t("refusedOnMac", { status: t(isBlocked(microphone) ? microphone : "denied") });
}
