import type {
  MediaDiagnosticsEvent,
  PromptCorvantaVideoGenerationRequest,
  VideoJobResponse,
} from "../../../../shared/media/generation.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { failureSession } from "../gateway/failure-session.ts";
import { isSessionDeleted } from "../gateway/failure-texts.ts";
import type { VideoListener } from "./queue-state.ts";
import { runRelayVideo } from "./run-relay-video.ts";
import { isForGateway } from "./video-request.ts";

export interface PromptCorvantaVideoExecution {
  /** Only goes on with what was submitted under the request's job id. */
  resumeOnly?: boolean;
  /** The job's thread is not made the active one, and a refusal is thrown instead of getting a thread. */
  suppressFocus?: boolean;
  /** The owner id of the wallet or account that must pay. */
  expectedWalletId?: string;
  outputDirectory?: string;
  /** What it changes is saved before the job is created. If it throws, none is. */
  beforeCreate?(): void;
  signal?: AbortSignal;
  /** A relay job whose fate is open is not shown as failed. */
  preserveUncertain?: boolean;
  /**
   * The caller is a queue that works in the background: the run leaves the focus alone, and one of the gateway ends as
   * "running" when its video isn't ready yet.
   */
  queueMode?: boolean;
  diagnostics?(event: MediaDiagnosticsEvent): void;
}

export async function runPromptCorvantaVideoGen(
  host: CorvantaBackendHost,
  request: PromptCorvantaVideoGenerationRequest,
  listener?: VideoListener,
  execution: PromptCorvantaVideoExecution = {},
): Promise<VideoJobResponse> {
  if (!isForGateway(request)) return runRelayVideo(host, request, listener, execution);
  try {
    return await host.runVelmoraVideoGen(request, listener, execution);
  } catch (error) {
    if (execution.suppressFocus || isSessionDeleted(error) || host.disposed) throw error;
    return failureSession(host, "videoRun", "velmora-video-request-failed", host.velmoraMediaFailure(error).message);
  }
}
