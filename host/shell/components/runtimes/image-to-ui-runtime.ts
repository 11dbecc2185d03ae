/*
 * Finds, verifies and installs the engine and the video tools behind one interface with two forms.
 * A packaged application gets them from the component manager, a checkout from a folder on disk.
 * In both, validateRuntimeDescriptor checks the files and returns tool paths, which are then
 * shaped for the engine or for video. An installation fetched on request gets one more try if that
 * check fails.
 */
import { lstat } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { MediaTools } from "../../../host-options.ts";
import { type ComponentPolicy, IMAGE_TO_UI_CORE, IMAGE_TO_UI_VIDEO } from "../catalog/definition.ts";
import type { ProgressListener } from "../install/install-job.ts";
import type { ComponentInstallation } from "../install/installation-store.ts";
import type { DefaultComponentResourceManager } from "../resource-manager.ts";
import { inspectDevelopmentRuntimeFast, type ToolPaths, validateRuntimeDescriptor } from "./runtime-descriptor.ts";
import { checkRuntimePath } from "./runtime-files.ts";
import type { RuntimeSetting } from "./runtime-setting.ts";

/**
 * The video tools are optional, because a core of schema 2 comes without them.
 */
export interface ScreenshotCodegenRuntimePaths extends Partial<MediaTools> {
  runtimePath: string;
  pythonPath: string;
  workerPath: string;
}

/** How the image-to-UI feature finds and installs its engine and its video tools. */
export interface ScreenshotCodegenComponentConfig {
  componentAvailable: boolean;
  /** The bytes still to download; null when nobody can tell. */
  downloadSize(target: "core" | "video"): number | null;
  /**
   * Null means not installed. A runtime that is there but fails its check rejects instead.
   */
  inspectInstalledRuntime(): Promise<ScreenshotCodegenRuntimePaths | null>;
  /** Only in a checkout. */
  inspectInstalledRuntimeFast?(): Promise<ScreenshotCodegenRuntimePaths>;
  inspectInstalledVideoRuntime(): Promise<MediaTools | null>;
  installRuntime(listener?: ProgressListener, reason?: ComponentPolicy): Promise<ScreenshotCodegenRuntimePaths>;
  installVideoRuntime(listener?: ProgressListener): Promise<MediaTools>;
}

export interface ImageToUiSetting extends RuntimeSetting {
  developmentRuntimePath?: string;
  /** A worker script that is being worked on, in place of the runtime's own. */
  developmentEnginePath?: string;
}

export function createScreenshotCodegenComponentConfig(setting: ImageToUiSetting): ScreenshotCodegenComponentConfig {
  return setting.isPackaged ? packagedRuntime(setting) : developmentRuntime(setting);
}

/** In a checkout it resolves to nothing, and the system's tools are used. */
export function createDramaMediaToolsResolver(setting: RuntimeSetting): () => Promise<MediaTools | undefined> {
  return async () => {
    if (!setting.isPackaged) return undefined;
    try {
      // Installs only if the tools are not there yet, but verifies them at each call.
      return await packagedRuntime(setting).installVideoRuntime();
    } catch (cause) {
      const error = new Error("视频合成组件暂时无法准备，请检查网络后重试。已生成镜头已保留。", { cause });
      // The code lets a caller recognise this failure without reading the message; the original
      // error stays in the cause.
      throw Object.assign(error, { code: "DRAMA_MEDIA_RUNTIME_UNAVAILABLE" });
    }
  };
}

function developmentRuntime(setting: ImageToUiSetting): ScreenshotCodegenComponentConfig {
  const { platform, arch, appPath, developmentEnginePath } = setting;
  // The default folder is named after the machine, for example win32-x64.
  const root = setting.developmentRuntimePath ?? join(appPath, "resources/image-to-ui-runtime", `${platform}-${arch}`);

  async function inspect(): Promise<ScreenshotCodegenRuntimePaths> {
    // The whole runtime is verified even if its worker is replaced below, so the descriptor must
    // still name a valid worker of its own.
    const paths = corePaths(root, await validateRuntimeDescriptor(root, setting));
    if (!developmentEnginePath) return paths;
    await checkRuntimePath(developmentEnginePath);
    // lstat doesn't follow links, so a link to a worker script is refused.
    const isFile = (await lstat(developmentEnginePath)).isFile();
    if (!isFile) throw new Error("Screenshot-codegen development worker is unavailable.");
    return { ...paths, workerPath: developmentEnginePath };
  }
  return {
    componentAvailable: true,
    downloadSize: () => 0,
    inspectInstalledRuntime: inspect,
    inspectInstalledRuntimeFast: async () => corePaths(root, await inspectDevelopmentRuntimeFast(root, setting)),
    // A runtime without video tools gives null here, while installVideoRuntime below throws, as a
    // checkout has no way to fetch them.
    inspectInstalledVideoRuntime: async () => findMediaTools(await inspect()),
    installRuntime: inspect,
    installVideoRuntime: async () => requireMediaTools(await inspect()),
  };
}

function packagedRuntime(setting: RuntimeSetting): ScreenshotCodegenComponentConfig {
  const { componentResources: components } = setting;
  // Handing over the installation adds the check against the pin and sets the component id that
  // the descriptor must bear.
  const verify = (found: ComponentInstallation) => validateRuntimeDescriptor(found.runtimePath, setting, found);
  const verifyCore = async (found: ComponentInstallation) => corePaths(found.runtimePath, await verify(found));
  const verifyVideo = async (found: ComponentInstallation) => requireMediaTools(await verify(found));
  return {
    componentAvailable: components !== null,
    // No catalog and a component that the catalog lacks both end as null.
    downloadSize: (target) =>
      components?.getDownloadSize(target === "core" ? IMAGE_TO_UI_CORE : IMAGE_TO_UI_VIDEO) ?? null,
    // The lookup is the quick one; the full check follows only if something was found.
    async inspectInstalledRuntime() {
      const installation = components?.getInstalled(IMAGE_TO_UI_CORE);
      return installation ? verifyCore(installation) : null;
    },
    async inspectInstalledVideoRuntime() {
      const installation = components?.getInstalled(IMAGE_TO_UI_VIDEO);
      return installation ? verifyVideo(installation) : null;
    },
    async installRuntime(listener, reason = "on-demand") {
      const unavailable = "runtime_unavailable: Screenshot-codegen is unavailable";
      if (!components) throw new Error(`${unavailable} because this release has no trusted component catalog.`);
      try {
        // Whatever fails in here, the download or the check, reaches the caller under one code,
        // with the details in the cause.
        return await installVerified(components, [IMAGE_TO_UI_CORE, reason, listener], verifyCore);
      } catch (cause) {
        throw Object.assign(new Error(`${unavailable} in this release.`, { cause }), { code: "runtime_unavailable" });
      }
    },
    async installVideoRuntime(listener) {
      if (!components) throw new Error("Screenshot-codegen video runtime has no trusted component catalog.");
      // Failures pass through as they are, without the code that installRuntime adds.
      return installVerified(components, [IMAGE_TO_UI_VIDEO, "on-demand", listener], verifyVideo);
    },
  };
}

/** The manager would go on serving a component whose damage only the full check sees, so it is fetched once more. */
async function installVerified<Paths>(
  components: DefaultComponentResourceManager,
  request: Parameters<DefaultComponentResourceManager["ensure"]>,
  verify: (installation: ComponentInstallation) => Promise<Paths>,
): Promise<Paths> {
  const installation = await components.ensure(...request);
  try {
    // The await matters: without it a failed check would leave the function as a rejected promise
    // and skip the catch.
    return await verify(installation);
  } catch {
    // Behind a link every download is refused alike, and none must follow the first.
    await checkRuntimePath(dirname(installation.installationPath));
    // If two callers find the same damage, the second may find a newer copy in place, which
    // discard leaves alone. The request below then gets that copy.
    await components.discard(installation);
    // A second failure goes to the caller, so there are at most two attempts.
    return verify(await components.ensure(...request));
  }
}

/**
 * The rest member carries on the video tools if the descriptor had them, as with schema 1.
 */
function corePaths(
  runtimePath: string,
  { pythonPath, workerPath, ...media }: ToolPaths,
): ScreenshotCodegenRuntimePaths {
  if (!pythonPath || !workerPath) throw new Error("Screenshot-codegen runtime descriptor is incomplete.");
  return { runtimePath, pythonPath, workerPath, ...media };
}

/**
 * Half a pair counts as none, since callers are promised both programs.
 */
const findMediaTools = ({ ffmpegPath, ffprobePath }: ToolPaths): MediaTools | null =>
  ffmpegPath && ffprobePath ? { ffmpegPath, ffprobePath } : null;

function requireMediaTools(paths: ToolPaths): MediaTools {
  const tools = findMediaTools(paths);
  if (!tools) throw new Error("Screenshot-codegen video runtime is unavailable.");
  return tools;
}
