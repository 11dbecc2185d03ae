import type { CaptureRequest } from "../capture/capture-request.ts";
import type { inspectPngFrame, inspectRawFrame } from "./read-frames.ts";
import type { inspectPreviewReferences } from "./references/follow-references.ts";

export interface ProbeTools {
  ffprobePath: string;
  ffmpegPath: string;
  /** Runs a program without a shell, and resolves to its output. */
  execute(file: string, args: string[]): Promise<string>;
  capturePlayerTarget(request: CaptureRequest): Promise<void>;
  /** These three would hold the event loop, so the host hands them to a thread. */
  inspectPreviewReferences: typeof inspectPreviewReferences;
  inspectPngFrame: typeof inspectPngFrame;
  inspectRawFrame: typeof inspectRawFrame;
}
