/*
 * Lets a page follow and steer the application's update. The requests and the push all carry the
 * same snapshot type, so one function in the page can take in either.
 */
import type { DesktopUpdateSnapshot } from "../../shared/window/desktop-update.ts";
import { push, request } from "../members.ts";

export const updateMembers = {
  getUpdateState: request<[], DesktopUpdateSnapshot>("update:get-update-state"),
  checkForUpdates: request<[], DesktopUpdateSnapshot>("update:check-for-updates"),
  retryUpdateDownload: request<[], DesktopUpdateSnapshot>("update:retry-update-download"),
  requestRestartToUpdate: request<[force: boolean], DesktopUpdateSnapshot>("update:request-restart-to-update"),
  onUpdateStateChanged: push<DesktopUpdateSnapshot>("update:state-changed"),
};
