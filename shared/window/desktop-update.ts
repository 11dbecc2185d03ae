export type DesktopUpdatePhase =
  | "disabled"
  | "idle"
  | "checking"
  | "not-available"
  | "available"
  | "downloading"
  | "downloaded"
  | "install-blocked"
  | "installing"
  | "error";

/** Work that a restart would interrupt. */
export interface DesktopUpdateInstallBlocker {
  kind: string;
  label: string;
  detail: string | null;
}

/** The state of the self-update, which the host pushes to the page whenever it changes. */
export interface DesktopUpdateSnapshot {
  phase: DesktopUpdatePhase;
  /** False while no release feed is configured. */
  enabled: boolean;
  currentVersion: string;
  /** The build number, which decides whether a release is newer. */
  currentInternalVersion: number;
  availableVersion: string | null;
  availableInternalVersion: number | null;
  downloadPercent: number | null;
  transferredBytes: number | null;
  totalBytes: number | null;
  bytesPerSecond: number | null;
  checkedAt: string | null;
  releaseNotes: string | null;
  stagingPercentage: number | null;
  installBlockers: DesktopUpdateInstallBlocker[];
  errorContext: "check" | "download" | "install" | null;
  errorCode: string | null;
  errorMessage: string | null;
}
