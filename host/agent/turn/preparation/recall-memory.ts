import type { ContextDocument } from "../../../context/fragments/fragment.ts";
import type { ResolvedPromptContext } from "../../../context/references/resolve-prompt.ts";
import { PromptExecutionPausedError } from "../../../core/prompt-paused-error.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import type { TurnOwner } from "../turn-record.ts";

/** What a turn remembered when it began. It is kept, so that the model's memory doesn't shift after each action. */
export interface RecalledMemory {
  turnMessageId: string;
  /** Of the earlier results to which the prompt refers. */
  referenceFacts: string[];
  facts: string[];
  artifacts: ContextDocument[];
}

const mostArtifactCharacters = 16_000;

/** Pauses the turn, before any model is called, when the memory contradicts itself and the user has yet to hear of it. */
export async function recallMemory(
  host: CorvantaBackendHost,
  { sessionId, submissionId, turnMessageId }: TurnOwner,
  references: ResolvedPromptContext,
): Promise<void> {
  const packet = await host.workspaceMemory.buildPacket({
    workspacePath: availableSession(host, sessionId).workspacePath,
    prompt: references.resolvedPrompt,
    maxArtifactChars: mostArtifactCharacters,
    needArtifact: references.resolutions.length > 0,
    allowFullArtifact: true,
    noNetwork: references.suppressNetworkSearch,
    allowConflictingMemory:
      host.allowWorkspaceMemoryConflictBySubmission.delete(submissionId) ||
      host.allowWorkspaceMemoryConflictBySession.has(sessionId),
  });
  if (packet.userNotice) throw new PromptExecutionPausedError("workspace_memory_conflict", packet.userNotice, true);

  const artifacts = packet.artifacts.flatMap(({ path, content }) => (content === null ? [] : { path, content }));
  const recalled = { turnMessageId, referenceFacts: references.memoryFacts, facts: packet.facts, artifacts };
  host.recalledMemoryBySession.set(sessionId, recalled);
}

export function recalledForTurn(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): Omit<RecalledMemory, "turnMessageId"> {
  const recalled = host.recalledMemoryBySession.get(sessionId);
  return recalled?.turnMessageId === turnMessageId ? recalled : { referenceFacts: [], facts: [], artifacts: [] };
}
