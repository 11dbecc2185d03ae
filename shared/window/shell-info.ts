/** What is running: shown by the help panel, the settings and in copies for support. */
export interface ShellInfo {
  appName: string;
  version: string;
  hostRuntimeVersion: string;
  browserEngineVersion: string;
  scriptRuntimeVersion: string;
  buildStamp: string;
  /** True in a checkout, whose settings also show the sections for developers. */
  developmentProfile: boolean;
  /** Whether this run writes the task log; the page sends its debug records only then. */
  debugLogEnabled: boolean;
}
