import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

const commands = {
  image: { label: "Prompt Corvanta image generation", command: "prompt_corvanta_image_gen" },
  videoQueue: { label: "Prompt Corvanta video generation", command: "prompt_corvanta_video_queue" },
  videoRun: { label: "Prompt Corvanta video generation", command: "prompt_corvanta_video_gen" },
};

/** Answers a request that failed before it had a thread with a new one that says why. */
export function failureSession(
  host: CorvantaBackendHost,
  operation: keyof typeof commands,
  commandId: string,
  reason: string,
): Promise<SessionResponse> {
  const { label, command } = commands[operation];
  return host.finalizeCommandFailure(host.createSessionDraft(), commandId, label, command, reason);
}
