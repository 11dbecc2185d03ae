import { existsSync } from "node:fs";
import type { ContextDocument } from "../../../context/fragments/fragment.ts";
import { confirmedFacts } from "../../../context/memory/selection.ts";
import { type ResolvedPromptContext, transferFacts } from "../../../context/references/resolve-prompt.ts";
import { isInside } from "../../../core/path-identity.ts";
import { PromptExecutionPausedError } from "../../../core/prompt-paused-error.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { sessionEventRoot } from "../../../sessions/state/session-events.ts";
import type { TurnOwner } from "../turn-record.ts";

/** What a turn remembered when it began. It is kept, so that the model's memory doesn't shift after each action. */
export interface RecalledMemory {
  turnMessageId: string | null;
  facts: string[];
  artifacts: ContextDocument[];
  /** What earlier turns of the thread made, in words for the model; the conversation itself tells of this one. */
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

  // The packet's own facts are mostly what the host notes of its work, such as the ids of approvals.
  const artifacts = packet.artifacts.flatMap(({ path, content }) => (content === null ? [] : { path, content }));
  recall(host, sessionId, turnMessageId, artifacts);
}

/** A turn that goes on after a restart recalls anew. */
export function recalledForTurn(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): RecalledMemory {
  const recalled = host.recalledMemoryBySession.get(sessionId);
  return recalled?.turnMessageId === turnMessageId ? recalled : recall(host, sessionId, turnMessageId);
}

function recall(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
  artifacts: ContextDocument[] = [],
): RecalledMemory {
  const { workspacePath, executionHistory } = availableSession(host, sessionId);
  const facts = [...confirmedFacts(host.workspaceMemory.list(workspacePath)), ...transferFacts(executionHistory)];
  const producedFiles = filesOfThread(host, sessionId, workspacePath);
  const recalled = { turnMessageId, facts, artifacts, producedFiles };
  host.recalledMemoryBySession.set(sessionId, recalled);
  return recalled;
}

/** Newest last. The thread itself keeps only its last few runs. */
function filesOfThread(host: CorvantaBackendHost, sessionId: string, workspacePath: string): string[] {
  const paths = host.workspaceMemory
    .list(workspacePath, sessionId)
    .flatMap(({ artifactRefs }) => artifactRefs.filter(({ requiredForFollowUp }) => requiredForFollowUp))
    .map(({ path }) => path)
    .filter((path) => !isInside(path, sessionEventRoot(host)));
  return [...new Set(paths)]
    .slice(-mostProducedFiles)
    .filter((path) => existsSync(path))
    .map((path) => {
      const copy = host.editedCopyInPlaceOf(path);
      return copy ? `${path} (the user has edited it since, and sees ${copy} in its place: change that file)` : path;
    });
}
