import type { DesktopPreferences, DesktopPreferencesChange } from "../../shared/preferences/desktop-preferences.ts";
import type { ShellInfo } from "../../shared/shell-info.ts";
import { request, signal } from "../members.ts";

export const desktopMembers = {
  getShellInfo: request<[], ShellInfo>("desktop:get-shell-info"),
  getDesktopPreferences: request<[], DesktopPreferences>("desktop:get-desktop-preferences"),
  updateDesktopPreferences: request<[change: DesktopPreferencesChange], DesktopPreferences>(
    "desktop:update-desktop-preferences",
  ),
  openExternalUrl: request<[address: string], boolean>("desktop:open-external-url"),
  notifyRendererReady: signal<[]>("desktop:renderer-ready"),
};
