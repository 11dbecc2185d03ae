import type { MediaTools } from "../../../host-options.ts";
import type { ImageToUiRuntimePaths } from "../models/runtime-port.ts";

export interface ImageToUiComponentProgress {
  phase: string;
  receivedBytes: number;
  totalBytes: number;
  percentage: number;
}

type Listener = (progress: ImageToUiComponentProgress) => void;

/** The installed programs of the generator: its interpreter with the engine, and the tools for recordings. */
export interface ImageToUiRuntimeComponent {
  /** Null while it isn't installed. */
  inspectInstalledRuntime(): Promise<ImageToUiRuntimePaths | null>;
  inspectInstalledVideoRuntime(): Promise<MediaTools | null>;
  installRuntime(listener: Listener, reason: "background" | "on-demand"): Promise<ImageToUiRuntimePaths>;
  installVideoRuntime(listener: Listener): Promise<MediaTools>;
  /** In bytes; null when nobody can tell. */
  downloadSize(target: "core" | "video"): number | null;
}
