import { existsSync } from "node:fs";
import type { ContextDocument } from "../../../context/fragments/fragment.ts";
import { confirmedFacts } from "../../../context/memory/selection.ts";
import type { ResolvedPromptContext } from "../../../context/references/resolve-prompt.ts";
import { isInside } from "../../../core/path-identity.ts";
import { PromptExecutionPausedError } from "../../../core/prompt-paused-error.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { sessionEventRoot } from "../../../sessions/state/session-events.ts";
import type { TurnOwner } from "../turn-record.ts";

/** What a turn remembered when it began. It is kept, so that the model's memory doesn't shift after each action. */
export interface RecalledMemory {
  turnMessageId: string;
  facts: string[];
  artifacts: ContextDocument[];
  /** What earlier turns of the thread made; the conversation itself tells of this one. */
  producedFiles: string[];
}

const mostArtifactCharacters = 16_000;
const mostProducedFiles = 40;

/** Pauses the turn, before any model is called, when the memory contradicts itself and the user has yet to hear of it. */
export async function recallMemory(
  host: CorvantaBackendHost,
  { sessionId, submissionId, turnMessageId }: TurnOwner,
  references: ResolvedPromptContext,
): Promise<void> {
  const { workspacePath } = availableSession(host, sessionId);
  const packet = await host.workspaceMemory.buildPacket({
    workspacePath,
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
  // The packet's own facts are mostly what the host notes of its work, such as the ids of approvals.
  const facts = [...confirmedFacts(host.workspaceMemory.list(workspacePath)), ...references.memoryFacts];
  const producedFiles = filesOfThread(host, sessionId, workspacePath);
  host.recalledMemoryBySession.set(sessionId, { turnMessageId, facts, artifacts, producedFiles });
}

/** Newest last. The thread itself keeps only its last few runs. */
function filesOfThread(host: CorvantaBackendHost, sessionId: string, workspacePath: string): string[] {
  const paths = host.workspaceMemory
    .list(workspacePath, sessionId)
    .flatMap(({ artifactRefs }) => artifactRefs.filter(({ requiredForFollowUp }) => requiredForFollowUp))
    .map(({ path }) => path)
    .filter((path) => !isInside(path, sessionEventRoot(host)));
  return [...new Set(paths)].slice(-mostProducedFiles).filter((path) => existsSync(path));
}

export function recalledForTurn(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): Omit<RecalledMemory, "turnMessageId"> {
  const recalled = host.recalledMemoryBySession.get(sessionId);
  return recalled?.turnMessageId === turnMessageId ? recalled : { facts: [], artifacts: [], producedFiles: [] };
}
