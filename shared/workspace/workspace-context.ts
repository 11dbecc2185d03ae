/** The name and folder of a workspace; without one the path is empty. */
export interface ProjectSummary {
  name: string;
  path: string;
}

/** A row of the project list; `hasSession` turns true once a thread with content used the folder. */
export interface RecentProject extends ProjectSummary {
  hasSession?: boolean;
}

export interface GitOverview {
  available: boolean;
  branch: string;
  dirty: boolean;
  changedFiles: string[];
  /** Lines of the diff statistics. */
  diffSummary: string[];
}

/** What a short scan of the workspace folder found; the paths are relative to it. */
export interface WorkspaceContext {
  fileCount: number;
  directoryCount: number;
  sampleFiles: { path: string; kind: "file" }[];
  sampleDirectories: { path: string; kind: "directory" }[];
  git: GitOverview;
  /** Absent where nobody has looked. */
  hasBuildScript?: boolean;
}
