import { draftSessionId } from "../../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaVideoDraftSource } from "../../../../../shared/media/targets/records.ts";
import { sha256 } from "../../../../../shared/sha256.ts";

export interface VideoDraftIdentity {
  jobId: string;
  sessionId: string;
}

/** Equal for equal sources. Never change it: it names the thread in which the host keeps the draft. */
export function chatVideoDraftSourceKey(source: PromptCorvantaVideoDraftSource): string {
  const { kind, sessionId, messageId } = source;
  return JSON.stringify([kind, sessionId, messageId, "artifactPath" in source ? source.artifactPath : null]);
}

/** One reply of a chat always leads to the same draft. */
export function promptCorvantaVideoDraftIdentity(source: PromptCorvantaVideoDraftSource): VideoDraftIdentity {
  const jobId = `chat-${sha256(chatVideoDraftSourceKey(source))}`;
  return { jobId, sessionId: draftSessionId("video", jobId) };
}
