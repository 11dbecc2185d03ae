import { join } from "node:path";
import type { StandIns } from "../../../core/stand-ins.ts";
import type { MediaTools } from "../../../host-options.ts";
import {
  createScreenshotCodegenComponentConfig,
  type ScreenshotCodegenComponentConfig,
  type ScreenshotCodegenRuntimePaths,
} from "./image-to-ui-runtime.ts";
import type { RuntimeSetting } from "./runtime-setting.ts";

const SERVICE = "image-to-ui-runtime";

/** The runtime of a checkout, written when it is first asked for. Its worker is the one that is being worked on. */
export function createCheckoutImageToUiRuntime(
  setting: RuntimeSetting,
  standIns: StandIns | undefined,
): ScreenshotCodegenComponentConfig {
  const developmentEnginePath = join(setting.appPath, "resources/image-to-ui-engine/image_to_ui_engine/worker.py");
  async function open(): Promise<ScreenshotCodegenComponentConfig> {
    const { runtimePath, pythonPath, ffmpegPath, ffprobePath } = standIns?.has(SERVICE)
      ? await standIns.settingsOf(SERVICE)
      : {};
    // All four are needed to skip the descriptor. If ffprobePath is missing, for example, the
    // other tools are ignored and only runtimePath is still used, as the folder to check.
    if (runtimePath && pythonPath && ffmpegPath && ffprobePath)
      return asInstalled({ runtimePath, pythonPath, workerPath: developmentEnginePath, ffmpegPath, ffprobePath });
    return createScreenshotCodegenComponentConfig({
      ...setting,
      developmentEnginePath,
      ...(runtimePath && { developmentRuntimePath: runtimePath }),
    });
  }
  return {
    componentAvailable: true,
    // Has to answer synchronously, so it cannot wait for open.
    downloadSize: () => 0,
    inspectInstalledRuntime: async () => (await open()).inspectInstalledRuntime(),
    inspectInstalledVideoRuntime: async () => (await open()).inspectInstalledVideoRuntime(),
    installRuntime: async (listener, reason) => (await open()).installRuntime(listener, reason),
    installVideoRuntime: async (listener) => (await open()).installVideoRuntime(listener),
  };
}

/** The machine's own programs are no component, whose files could be checked. */
function asInstalled(paths: ScreenshotCodegenRuntimePaths & MediaTools): ScreenshotCodegenComponentConfig {
  // One object answers for the engine and for the video tools, since it has the members of both.
  // Listeners are not called, as nothing is installed.
  const answer = async () => paths;
  return {
    componentAvailable: true,
    downloadSize: () => 0,
    inspectInstalledRuntime: answer,
    inspectInstalledVideoRuntime: answer,
    installRuntime: answer,
    installVideoRuntime: answer,
  };
}
