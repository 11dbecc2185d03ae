/*
 * Puts the parts of the updater together for one start of the application. `createReleaseContext`
 * has to come first, as its endpoints, circuit and timing log go into the other steps.
 * `initializeDesktopUpdateService` builds the service from that context and starts it, and
 * `answerUpdateRequests` then joins the service to the page: requests go in, state changes come
 * out. `completeUpdateRestart` needs only the context.
 */
import { join } from "node:path";
import { updateMembers } from "../../../bridge/channels/updates.ts";
import type { Application, Installer } from "../../../desktop/desktop-runtime.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { AppStorageLayout } from "../../core/storage/app-storage-layout.ts";
import { ReleaseClient } from "./client/release-client.ts";
import { DesktopUpdaterAdapter } from "./client/updater-adapter.ts";
import { DesktopUpdateTimingTrace } from "./logs/timing-trace.ts";
import { createDesktopUpdateLogger } from "./logs/update-log.ts";
import type { RestartHooks } from "./restart/restart-request.ts";
import { createIntranetCircuit, type IntranetCircuit } from "./source/intranet-circuit.ts";
import {
  type DesktopRuntimeUpdateConfig,
  resolveDesktopRuntimeUpdateConfig,
  type UpdateConfigSources,
} from "./source/runtime-config.ts";
import { DesktopUpdateService } from "./update-service.ts";

export interface ReleaseSetting extends UpdateConfigSources {
  application: Pick<Application, "version" | "packaged" | "folders">;
  layout: AppStorageLayout;
}

/** What the self-update and the runtime components share: both come from the same release directory. */
export interface ReleaseContext extends ReleaseSetting, DesktopRuntimeUpdateConfig {
  /**
   * One instance for everybody who holds this context, so a failure that one of them records keeps
   * the others away from the intranet source as well.
   */
  intranetCircuit: IntranetCircuit;
  timing: DesktopUpdateTimingTrace;
}

export function createReleaseContext(setting: ReleaseSetting): ReleaseContext {
  // The handoff is written before the restart and completed after it, possibly by another version,
  // so both have to agree on its path. `performance.timeOrigin` gives the start of the process
  // itself, which is earlier than this call.
  const timing = new DesktopUpdateTimingTrace({
    handoffPath: join(setting.layout.userStateRoot(), "update-restart-handoff.json"),
    logPath: join(setting.layout.systemLogRoot(), "desktop-update-timing.jsonl"),
    processStartedAtMs: Math.round(performance.timeOrigin),
    recordProcessStart: true,
  });
  const config = resolveDesktopRuntimeUpdateConfig(setting);
  return { ...setting, ...config, intranetCircuit: createIntranetCircuit(), timing };
}

/** On a desktop without an installer, as in a checkout, the service is disabled. */
export function initializeDesktopUpdateService(
  releases: ReleaseContext,
  installer: Installer | undefined,
  hooks: RestartHooks,
): DesktopUpdateService {
  const { endpoint, intranetEndpoint, intranetCircuit, timing, platform } = releases;
  // Stays null when the installer or the endpoint is absent. The service is created all the same,
  // so the page's requests still have something that answers them.
  let updater: DesktopUpdaterAdapter | null = null;
  if (installer && endpoint) {
    const folder = releases.layout.systemRuntimeRoot("updates");
    const client = new ReleaseClient({ feedFile: endpoint.feedFile, folder, installer });
    updater = new DesktopUpdaterAdapter({ platform, updater: client, nativeUpdater: installer, timing });
  }
  // The two endpoints and the circuit are passed on as they are, so the service shares the
  // circuit's state with the other users of the context. A build without a number is entered as 0,
  // which the eligibility check accepts for the local side.
  const service = new DesktopUpdateService({
    endpoint,
    intranetEndpoint,
    intranetCircuit,
    timing,
    updater,
    identity: {
      version: releases.application.version,
      internalVersion: releases.metadata.corvantaInternalVersion ?? 0,
    },
    logger: createDesktopUpdateLogger(releases.writeDebugLog),
    ...hooks,
  });
  service.start();
  return service;
}

/** Tells the timing log which version has come up after a restart. */
export function completeUpdateRestart({ timing, application, metadata }: ReleaseContext): void {
  // Has to use the same fallback as the identity given to the service, or one build would go by
  // two numbers.
  const currentInternalVersion = metadata.corvantaInternalVersion ?? 0;
  timing.completeRestartHandoff({ currentVersion: application.version, currentInternalVersion });
}

export function answerUpdateRequests(
  door: RequestDoor,
  updates: DesktopUpdateService,
  sendToPage: (channel: string, payload: unknown) => void,
): void {
  // A check that comes from the page is marked "manual". `force` counts only when it is exactly
  // true: the text "true" or an absent value leaves the blockers in force.
  door.answer(updateMembers, {
    getUpdateState: () => updates.getState(),
    checkForUpdates: () => updates.checkForUpdates("manual"),
    retryUpdateDownload: () => updates.retryUpdateDownload(),
    requestRestartToUpdate: (force) => updates.requestRestartToUpdate(force === true),
  });
  // State changes are pushed to the page, so it needn't ask for the state again and again.
  updates.subscribe((snapshot) => sendToPage(updateMembers.onUpdateStateChanged.channel, snapshot));
}
