/*
 * Tells the managed Python support where its interpreter and manifest are, on Windows and macOS
 * only. A checkout gets fixed paths under its resources; a packaged application gets the installed
 * component's paths, if there is one, and a function that installs it on demand.
 */
import { join } from "node:path";
import type { ManagedPythonOptions, ManagedPythonPaths } from "../../../actions/platform/managed-python.ts";
import type { RuntimeSetting } from "./runtime-setting.ts";

const componentId = "managed-python";

export function createDesktopManagedPythonRuntimeConfig(setting: RuntimeSetting): ManagedPythonOptions | undefined {
  const { platform, arch, componentResources } = setting;
  if (platform !== "win32" && platform !== "darwin") return undefined;
  const pathsIn = (root: string): ManagedPythonPaths => ({
    executablePath: join(root, platform === "win32" ? "python.exe" : "bin/python3"),
    manifestPath: join(root, "quenvara-runtime.json"),
  });
  if (!setting.isPackaged) {
    // On macOS the folder carries the architecture, for example darwin-arm64.
    return pathsIn(join(setting.appPath, "resources", "python", platform === "win32" ? "" : `darwin-${arch}`));
  }
  const installed = componentResources?.getInstalled(componentId);
  // Spreading null adds nothing, so before the first installation the paths are absent and only
  // resolveRuntime can supply them.
  return {
    ...(installed && pathsIn(installed.runtimePath)),
    async resolveRuntime(onProgress) {
      if (!componentResources) {
        throw new Error("Managed Python component catalog is unavailable for this packaged application.");
      }
      return pathsIn((await componentResources.ensure(componentId, "on-demand", onProgress)).runtimePath);
    },
  };
}
