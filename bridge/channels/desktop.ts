import type { DesktopPreferences, DesktopPreferencesChange } from "../../shared/preferences/desktop-preferences.ts";
import type { DiagnosticsSnapshot, RecoveryResult } from "../../shared/session/bootstrap-data.ts";
import type { MenuAction } from "../../shared/window/menu-action.ts";
import type { ShellInfo } from "../../shared/window/shell-info.ts";
import { push, request, signal } from "../members.ts";

/** Pictures as data addresses, which the page keeps from its start. */
export interface BrandAssets {
  logoLight: string;
  logoDark: string;
  icon: string;
}

/** Where the page holds edits that nothing has stored. */
export type EditedPlace = "html-studio" | "image-to-ui" | "agenda" | "game-ui";

export const desktopMembers = {
  notifyRendererReady: signal<[]>("desktop:renderer-ready"),
  getBrandAssets: request<[], BrandAssets>("desktop:get-brand-assets"),
  getShellInfo: request<[], ShellInfo>("desktop:get-shell-info"),
  getDiagnostics: request<[], DiagnosticsSnapshot>("desktop:get-diagnostics"),
  getRecentLogs: request<[], string>("desktop:get-recent-logs"),
  revealLogDirectory: request<[id?: string], boolean>("desktop:reveal-log-directory"),
  setTaskLogRecording: request<[enabled: boolean], DiagnosticsSnapshot>("desktop:set-task-log-recording"),
  setEvaluationLogRecording: request<[enabled: boolean], DiagnosticsSnapshot>("desktop:set-evaluation-log-recording"),
  /** Without a stored thread it acts on the one that worked last. */
  runRecoveryAction: request<[action: string, viewedSessionId?: string], RecoveryResult>("desktop:run-recovery-action"),
  updateDesktopPreferences: request<[change: DesktopPreferencesChange], DesktopPreferences>(
    "desktop:update-desktop-preferences",
  ),
  openExternalUrl: request<[address: string], boolean>("desktop:open-external-url"),
  logRendererDebug: signal<[record: { sessionId: string; payload: unknown }]>("desktop:log-renderer-debug"),
  /** Remember and give back what macOS changes of the keyboard in a field for keys; see `InputSourceController`. */
  captureInputSource: signal<[]>("desktop:capture-input-source"),
  restoreInputSource: signal<[]>("desktop:restore-input-source"),
  reportUnsavedEdits: signal<[place: EditedPlace, isUnsaved: boolean]>("desktop:report-unsaved-edits"),
  updateConnectivityRestored: signal<[]>("desktop:update-connectivity-restored"),
  onMenuAction: push<MenuAction>("desktop:menu-action"),
};
