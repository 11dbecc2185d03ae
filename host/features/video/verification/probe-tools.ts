import type { CaptureRequest } from "../capture/capture-request.ts";

export interface ProbeTools {
  ffprobePath: string;
  ffmpegPath: string;
  /** Runs a program without a shell, and resolves to its output. */
  execute(file: string, args: string[]): Promise<string>;
  capturePlayerTarget(request: CaptureRequest): Promise<void>;
}
