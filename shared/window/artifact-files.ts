// What the user may do with a file that a turn made.

export interface ArtifactApplication {
  id: string;
  label: string;
}

/** Every flag is false for a path that doesn't exist or that the host refuses. */
export interface ArtifactFileCapabilities {
  exists: boolean;
  isDirectory: boolean;
  canCopyText: boolean;
  /** False for programs and scripts. */
  canOpenDefault: boolean;
  /** The installed applications that suit the file. */
  apps: ArtifactApplication[];
  canChooseOtherApp: boolean;
  canOpenTerminal: boolean;
}

export type ArtifactFileAction =
  "open-default" | "open-with" | "choose-app" | "save-as" | "copy-path" | "copy-content" | "reveal" | "open-terminal";

export interface ArtifactFileActionRequest {
  path: string;
  action: ArtifactFileAction;
  /** Only for "open-with". */
  appId?: string;
}

export interface ArtifactFileActionResult {
  ok: boolean;
  /** The user closed a dialog. */
  cancelled?: boolean;
  /** Why the action failed. */
  message?: string;
}
