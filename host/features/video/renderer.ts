import type {
  VideoCorvantaRenderAuthority,
  VideoCorvantaRenderRequest,
  VideoCorvantaRenderResult,
  VideoRuntimeStatus,
} from "../../../shared/video/render.ts";

export type VideoCorvantaRenderExecutor = (
  request: VideoCorvantaRenderRequest,
  authority: VideoCorvantaRenderAuthority,
  run: { signal: AbortSignal; onProgress(percent: number): void },
) => Promise<VideoCorvantaRenderResult>;

export async function prepareVideoRuntime(): Promise<VideoRuntimeStatus> {
  return "unavailable";
}
