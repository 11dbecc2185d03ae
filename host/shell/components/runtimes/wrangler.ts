/*
 * Gives the host a function that finds the wrangler command script and its preload script on each
 * call. A checkout takes both from its own resources; a packaged application asks the component
 * manager for the first and carries the second itself.
 */
import { join } from "node:path";
import type { WranglerRuntime } from "../../../host-options.ts";
import type { RuntimeSetting } from "./runtime-setting.ts";

const cliScript = "wrangler/wrangler-dist/cli.js";

export function createDesktopWranglerRuntimeResolver(setting: RuntimeSetting): () => Promise<WranglerRuntime> {
  const { platform, arch, appPath, resourcesPath, componentResources } = setting;
  return async () => {
    if (!setting.isPackaged) {
      // Only the other platforms have a folder for each architecture, such as
      // "wrangler-runtime/darwin-arm64".
      const folder = platform === "win32" ? "wrangler" : `wrangler-runtime/${platform}-${arch}`;
      return {
        cliPath: join(appPath, "resources", folder, "node_modules", cliScript),
        preloadPath: join(appPath, "resources/wrangler/preload.js"),
      };
    }
    // Thrown on the call, not when the resolver is made, so host options can be built without a
    // catalog.
    if (!componentResources)
      throw new Error("Wrangler component catalog is unavailable for this packaged application.");
    const { runtimePath } = await componentResources.ensure("wrangler", "on-demand");
    return {
      cliPath: join(runtimePath, cliScript),
      preloadPath: join(resourcesPath, "component-launchers/wrangler/preload.js"),
    };
  };
}
