/*
 * Answers the page's general desktop requests by passing each to the service that owns it:
 * diagnostics, host, updates, input source or system. Handlers mostly forward; the few that do
 * more turn a result into a boolean or keep two services in step.
 */
import { desktopMembers } from "../../../bridge/channels/desktop.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import { readBrandAssets } from "../diagnostics/brand-assets.ts";
import { getShellInfo } from "../diagnostics/shell-info.ts";
import { openExternalUrl } from "../open-external-url.ts";
import type { PageRequestServices } from "./page-requests.ts";

export function answerDesktopRequests(door: RequestDoor, services: PageRequestServices): void {
  const { desktop, host, diagnostics, mainWindow, inputSource } = services;
  door.answer(desktopMembers, {
    notifyRendererReady: mainWindow.markRendererReady,
    getBrandAssets: () => readBrandAssets(desktop.application.folders.resources),
    getShellInfo: () => getShellInfo(desktop.application, services.debugLogEnabled),
    getDiagnostics: () => diagnostics.getDiagnostics(),
    getRecentLogs: () => diagnostics.getRecentLogs(),
    // The system reports an error text, so an empty string means that the folder was opened.
    revealLogDirectory: async (id) => (await desktop.system.openPath(diagnostics.resolveLogRevealTarget(id))) === "",
    setTaskLogRecording: (enabled) => diagnostics.setRecording("taskLogRecording", enabled),
    setEvaluationLogRecording: (enabled) => diagnostics.setRecording("evaluationLogRecording", enabled),
    runRecoveryAction: (action, viewedSessionId) => host.runRecoveryAction(action, viewedSessionId),
    async updateDesktopPreferences(change) {
      const preferences = await host.updateDesktopPreferences(change);
      // Waits for the host first, since the appearance takes the theme from the host's
      // preferences. Changes without a theme leave it alone.
      if (change.theme) services.appearance.themeChosen();
      return preferences;
    },
    openExternalUrl: (address) => openExternalUrl(desktop.system, address),
    logRendererDebug: (record) => host.logRendererDebug(record),
    // `void` answers the page at once, without waiting for the input source or passing on its
    // result.
    captureInputSource: () => void inputSource.capture(),
    restoreInputSource: () => void inputSource.restore(),
    reportUnsavedEdits: (place, isUnsaved) => host.reportUnsavedEdits(place, isUnsaved),
    updateConnectivityRestored: () => services.updates.notifyConnectivityRestored(),
  });
}
