/*
 * Connects the signed component catalog to the options with which the host starts. The first
 * function verifies the catalog and builds a resource manager from it, or returns null. The second
 * takes that manager, or the null, and puts it into one setting from which the paths,
 * configurations and resolvers of the single programs are made. A missing manager therefore
 * doesn't stop the options from being built.
 */
import { createPublicKey } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { StandIns } from "../../core/stand-ins.ts";
import { resolveVideoCorvantaRuntimeManifestPath } from "../../features/video/runtime/manifest-file.ts";
import type { HostOptions } from "../../host-options.ts";
import { sanitizeValue } from "../updates/logs/log-sanitizers.ts";
import type { ReleaseContext } from "../updates/start-updates.ts";
import { verifySignedComponentResourceCatalog } from "./catalog/catalog.ts";
import { IMAGE_TO_UI_CORE } from "./catalog/definition.ts";
import { DefaultComponentResourceManager } from "./resource-manager.ts";
import { carriedProgramPaths } from "./runtimes/carried-programs.ts";
import { createCheckoutImageToUiRuntime } from "./runtimes/checkout-image-to-ui.ts";
import {
  createDramaMediaToolsResolver,
  createScreenshotCodegenComponentConfig,
} from "./runtimes/image-to-ui-runtime.ts";
import { createDesktopManagedPythonRuntimeConfig } from "./runtimes/managed-python.ts";
import type { RuntimeSetting } from "./runtimes/runtime-setting.ts";
import { createDesktopWranglerRuntimeResolver } from "./runtimes/wrangler.ts";

/** Returns null in a checkout, without a release directory, and when the catalog can't be trusted. */
export function initializeComponentResourceManager(releases: ReleaseContext): DefaultComponentResourceManager | null {
  const { application, endpoint, platform, arch, timing, writeDebugLog } = releases;
  if (!application.packaged || !endpoint) return null;
  const folder = join(application.folders.resources, "component-resources");
  const files = {
    catalogPath: join(folder, "catalog.json"),
    catalogSignaturePath: join(folder, "catalog.json.sig"),
    catalogPublicKeyPath: join(folder, "catalog.public.pem"),
  };
  // Reading the three files, parsing the key, verifying and constructing the manager share one
  // try, so a failure in any of these steps gives null and the application goes on without
  // components.
  try {
    // Kept as raw bytes, as a signature holds for the exact bytes and not for a parsed or
    // re-encoded text.
    const bytes = readFileSync(files.catalogPath);
    const signature = readFileSync(files.catalogSignaturePath);
    const publicKey = createPublicKey(readFileSync(files.catalogPublicKeyPath, "utf8"));
    return new DefaultComponentResourceManager({
      catalog: verifySignedComponentResourceCatalog(bytes, signature, { publicKey }, platform, arch),
      rootDir: releases.layout.systemComponentsRoot(),
      baseUrl: endpoint.directoryUrl,
      intranetBaseUrl: releases.intranetEndpoint?.directoryUrl,
      intranetCircuit: releases.intranetCircuit,
      timing,
      // Each diagnostic goes through sanitizeValue before it is turned into text for the log.
      onDiagnostic: (diagnostic) =>
        writeDebugLog(`Component resource ${JSON.stringify(sanitizeValue("", diagnostic))}`),
      // Failures of background work are only recorded here, in the timing marks and in the log;
      // nothing is thrown on.
      onError(componentId, error) {
        timing.mark("component_resource_background_failed", { componentId, error });
        writeDebugLog(`Component resource ${componentId} background preparation failed: ${error}`);
      },
    });
  } catch (error) {
    // All three paths are recorded with the error, since any of the files may be the cause.
    timing.mark("component_resource_catalog_failed", { ...files, error });
    writeDebugLog(`Signed component resource catalog unavailable: ${error}`);
    return null;
  }
}

/** How the host gets at the programs that come as components. */
export function componentHostOptions(
  { application, platform, arch }: ReleaseContext,
  componentResources: DefaultComponentResourceManager | null,
  standIns?: StandIns,
): HostOptions {
  // The resolvers below share this one object, so they agree on platform, folders and manager. In
  // it componentResources is null in a checkout and after a failed catalog.
  const setting: RuntimeSetting = {
    platform,
    arch,
    isPackaged: application.packaged,
    appPath: application.folders.application,
    resourcesPath: application.folders.resources,
    componentResources,
  };
  // Made before the test below, which looks for the executable that this configuration names.
  const managedPython = createDesktopManagedPythonRuntimeConfig(setting);
  // A checkout into which nobody has put a private Python uses the system's.
  const hasPython = application.packaged || existsSync(managedPython?.executablePath ?? "");
  // Spreading false adds nothing, so a checkout without a private Python gets options with no
  // managedPython key at all. In a packaged application without a manager, enableImageToUiPlugin
  // is undefined and not false, because the optional call ends early.
  return {
    ...carriedProgramPaths(setting),
    ...(hasPython && { managedPython }),
    // A checkout's runtime is written when it is first asked for.
    enableImageToUiPlugin: application.packaged ? componentResources?.offers(IMAGE_TO_UI_CORE) : true,
    imageToUiComponent: application.packaged
      ? createScreenshotCodegenComponentConfig(setting)
      : createCheckoutImageToUiRuntime(setting, standIns),
    videoRuntimeManifestPath: resolveVideoCorvantaRuntimeManifestPath({
      ...setting,
      architecture: arch,
      overridePath: process.env.CORVANTA_VIDEO_RUNTIME_MANIFEST,
      cwd: process.cwd(),
    }),
    dramaMediaTools: createDramaMediaToolsResolver(setting),
    resolveWranglerRuntime: createDesktopWranglerRuntimeResolver(setting),
  };
}
