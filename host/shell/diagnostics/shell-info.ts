/*
 * Gathers name, versions and mode of the running application. The build stamp joins version, mode
 * and a path: the executable's when packaged, the application folder's in a checkout. Copies of
 * one version in different places thus differ.
 */
import type { Application } from "../../../desktop/desktop-runtime.ts";
import type { ShellInfo } from "../../../shared/window/shell-info.ts";

export const APP_NAME = "Corvanta";

export function getShellInfo(application: Application, debugLogEnabled = false): ShellInfo {
  const { version, versions, packaged, folders } = application;
  return {
    appName: APP_NAME,
    version,
    hostRuntimeVersion: versions.runtime,
    browserEngineVersion: versions.browser,
    scriptRuntimeVersion: versions.script,
    buildStamp: packaged ? `${version}|packaged|${process.execPath}` : `${version}|dev|${folders.application}`,
    developmentProfile: !packaged,
    debugLogEnabled,
  };
}
