import { desktopMembers } from "../../../bridge/channels/desktop.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { readBrandAssets } from "../diagnostics/brand-assets.ts";
import type { ShellDiagnostics } from "../diagnostics/shell-diagnostics.ts";
import { getShellInfo } from "../diagnostics/shell-info.ts";
import { openExternalUrl } from "../open-external-url.ts";
import type { RequestDoor } from "./register.ts";

export interface DesktopRequestServices {
  desktop: DesktopRuntime;
  host: CorvantaBackendHost;
  diagnostics: ShellDiagnostics;
  debugLogEnabled: boolean;
  markRendererReady(): void;
}

export function answerDesktopRequests(door: RequestDoor, services: DesktopRequestServices): void {
  const { desktop, host, diagnostics } = services;
  door.answer(desktopMembers, {
    notifyRendererReady: services.markRendererReady,
    getBrandAssets: () => readBrandAssets(desktop.application.folders.resources),
    getShellInfo: () => getShellInfo(desktop.application, services.debugLogEnabled),
    getDiagnostics: () => diagnostics.getDiagnostics(),
    getRecentLogs: () => diagnostics.getRecentLogs(),
    revealLogDirectory: async (id) => (await desktop.system.openPath(diagnostics.resolveLogRevealTarget(id))) === "",
    setTaskLogRecording: (enabled) => diagnostics.setRecording("taskLogRecording", enabled),
    setEvaluationLogRecording: (enabled) => diagnostics.setRecording("evaluationLogRecording", enabled),
    runRecoveryAction: (action) => host.runRecoveryAction(action),
    updateDesktopPreferences: (change) => host.updateDesktopPreferences(change),
    openExternalUrl: (address) => openExternalUrl(desktop.system, address),
    logRendererDebug: (record) => host.logRendererDebug(record),
    getDocumentationPage: () => {
      throw new Error("getDocumentationPage is not built yet.");
    },
    // The update service, which retries its downloads then, is still to come.
    updateConnectivityRestored: () => undefined,
  });
}
