/*
 * Connects the artifact requests that arrive at the door to the services that carry them out. One
 * description of the machine feeds both the launchers and the detection of applications, and the
 * rest of the desktop object forwards to the host's system, clipboard and dialogs. Spectacle
 * requests are answered here too, by the overlay.
 */
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { artifactMembers, spectacleMembers } from "../../../bridge/channels/artifacts.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { PageRequestServices } from "../requests/page-requests.ts";
import { createArtifactFileActionService } from "./actions.ts";
import { type AppLocations, detectInstalledArtifactFileApps } from "./installed-apps.ts";
import { createLaunchers } from "./launchers.ts";
import { resolveVideoCorvantaArtifactTarget } from "./video-target.ts";

export function answerArtifactRequests(
  door: RequestDoor,
  { desktop, host, mainWindow, overlay }: PageRequestServices,
): void {
  const locations: AppLocations = {
    // The real one, since these are the programs of this very machine.
    platform: process.platform,
    exists: existsSync,
    env: process.env,
    userApplicationsFolder: join(homedir(), "Applications"),
  };
  // A function, so that each save dialog follows the language set at that time.
  const title = () => (host.preferences.language === "zh-CN" ? "另存为" : "Save as");
  const artifactFileActions = createArtifactFileActionService({
    ...createLaunchers(locations),
    platform: locations.platform,
    resolveTarget: (target) => resolveVideoCorvantaArtifactTarget(target, host.resolveVideoArtifact),
    // Detection runs again at each call, so a program installed or removed while the host runs is
    // noticed.
    installedApps: () => detectInstalledArtifactFileApps(locations),
    openPath: (path) => desktop.system.openPath(path),
    revealPath: (path) => desktop.system.revealPath(path),
    writeClipboardText: (text) => desktop.clipboard.writeText(text),
    askWhereToSave: (startPath) => desktop.dialogs.save({ title: title(), startPath }, mainWindow.window),
  });
  door.answer(artifactMembers, {
    getArtifactFileCapabilities: artifactFileActions.capabilities,
    performArtifactFileAction: artifactFileActions.perform,
    readArtifactText: artifactFileActions.readText,
    // Reduces the result to a boolean. `perform` turns failures into results, so a refused target
    // gives false here and no rejection.
    revealArtifactForSpectacle: async (path) => (await artifactFileActions.perform({ path, action: "reveal" })).ok,
  });
  door.answer(spectacleMembers, { monsterLaunchSpectacle: overlay.launchSpectacle });
}
