import { createSignal } from "../../../shared/signal.ts";
import type { DesktopUpdatePhase, DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import type { DesktopUpdateLogger } from "./logs/update-log.ts";
import { type InstallationIdentity, requireDesktopInternalVersion } from "./source/remote-metadata.ts";

type SnapshotPatch = Partial<Omit<DesktopUpdateSnapshot, "phase">>;

export const noTrouble = {
  installBlockers: [],
  errorContext: null,
  errorCode: null,
  errorMessage: null,
} satisfies SnapshotPatch;

export const noRelease = {
  availableVersion: null,
  availableInternalVersion: null,
  downloadPercent: null,
  transferredBytes: null,
  totalBytes: null,
  bytesPerSecond: null,
  releaseNotes: null,
  stagingPercentage: null,
  ...noTrouble,
} satisfies SnapshotPatch;

export function createDesktopUpdateSnapshot(identity: InstallationIdentity, enabled: boolean): DesktopUpdateSnapshot {
  requireDesktopInternalVersion(identity.internalVersion, { allowZero: true });
  return {
    phase: enabled ? "idle" : "disabled",
    enabled,
    currentVersion: identity.version,
    currentInternalVersion: identity.internalVersion,
    checkedAt: null,
    ...noRelease,
  };
}

/** The one snapshot that finding, downloading and installing a release all write to. */
export class UpdateState {
  readonly changed = createSignal<DesktopUpdateSnapshot>();
  readonly #logger: DesktopUpdateLogger;
  #snapshot: DesktopUpdateSnapshot;

  constructor(snapshot: DesktopUpdateSnapshot, logger: DesktopUpdateLogger) {
    this.#snapshot = snapshot;
    this.#logger = logger;
  }

  get snapshot(): Readonly<DesktopUpdateSnapshot> {
    return this.#snapshot;
  }

  isIn(...phases: DesktopUpdatePhase[]): boolean {
    return phases.includes(this.#snapshot.phase);
  }

  moveTo(phase: DesktopUpdatePhase, patch: SnapshotPatch): void {
    this.#snapshot = { ...this.#snapshot, ...patch, phase };
    this.changed.emit(this.#snapshot);
  }

  log(event: string, details?: object): void {
    this.#logger.log(event, this.#snapshot, details);
  }
}
