/*
 * Stands in for the video renderer until it is needed: the first `render` or `prepare` imports its
 * module and builds it, and later calls share that instance. `dispose` ends the instance if there
 * is one and bars any further use.
 */
import { errorMessage } from "../../../shared/text/error-message.ts";
import type { VideoRuntimeStatus } from "../../../shared/video/render.ts";
import type { HostOptions } from "../../host-options.ts";
import type { RenderExecutor, RenderStore } from "./render/local-renderer.ts";
import type { VideoRenderer } from "./wiring/video-renderer.ts";

export const VIDEO_PLUGIN_ID = "video-corvanta";

export interface LazyRenderer {
  render: RenderExecutor;
  prepare(): Promise<VideoRuntimeStatus>;
  dispose(): void;
}

/** The host's one renderer, loaded at its first use. */
export function createLazyRenderer(options: HostOptions, dataRoot: string, privateStore: RenderStore): LazyRenderer {
  let renderer: VideoRenderer | undefined;
  let isDisposed = false;
  async function load(): Promise<VideoRenderer> {
    const { VideoRenderer } = await import("./wiring/video-renderer.ts");
    // Checked after the import, since `dispose` may run while the module loads. A renderer built
    // then would never be disposed of.
    if (isDisposed) throw new Error("The host has ended.");
    // No `await` lies between this test and the assignment, so calls that load at the same time
    // still get one renderer.
    renderer ??= new VideoRenderer({
      dataRoot,
      systemRuntimeRoot: options.storageLayout?.systemRuntimeRoot(VIDEO_PLUGIN_ID),
      manifestPath: options.videoRuntimeManifestPath,
      standIns: options.standIns,
      privateStore,
      onFault: (subject, error) => console.warn(`[video] ${subject}: ${errorMessage(error)}`),
    });
    return renderer;
  }
  return {
    render: async (...call) => (await load()).render(...call),
    prepare: async () => (await load()).prepare(),
    dispose() {
      isDisposed = true;
      renderer?.dispose();
    },
  };
}
