import type { EventEmitter } from "node:events";

export interface UpdateInfo {
  version?: string;
  internalVersion?: unknown;
  releaseNotes?: unknown;
}

export interface DownloadProgress {
  percent?: number;
  transferred?: number;
  total?: number;
  bytesPerSecond?: number;
}

export interface UpdaterEvents {
  "download-progress": [DownloadProgress];
  "update-downloaded": [UpdateInfo];
  error: [Error];
}

/** All that the update service knows of whoever fetches and installs a release. */
export interface UpdaterPort extends EventEmitter<UpdaterEvents> {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  setFeedURL(options: { provider: "generic"; url: string }): void;
  /** Resolves to null when the release is not offered to this installation. */
  checkForUpdates(): Promise<{ updateInfo: UpdateInfo } | null>;
  downloadUpdate(): Promise<unknown>;
  quitAndInstall(isSilent: boolean, isForceRunAfter: boolean): void;
}
