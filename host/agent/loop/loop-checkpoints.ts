import {
  type ToolCallResult,
  type ToolLoopCheckpoint,
  toolLoopCheckpointKey,
} from "../../../shared/agent/tool-records.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { checkpointLeftBy } from "../../sessions/pause/continuation-check.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { toolCallCacheKey } from "../tools/cache-keys.ts";
import type { TurnOwner } from "../turn/turn-record.ts";
import { answerCalls, outcomeUnknown } from "./answer-calls.ts";
import { type LoopingTurn, type ResumableCheckpoint, storedLoopState } from "./loop-state.ts";
import type { LoopRequest } from "./loop-step.ts";

/** Stores the point from which a resume would send this request. Returns false for a turn that has called no tool yet. */
export function checkpointRequest(host: CorvantaBackendHost, turn: LoopingTurn, request: LoopRequest): boolean {
  const { sessionId, submissionId, operationId, turnMessageId, frame, loop } = turn;
  const { lastExecutedToolCalls, lastExecutedToolResults } = loop.progress;
  const batch = request.continuation.previousToolCalls.length
    ? request.continuation
    : { previousAssistantContent: "", previousToolCalls: lastExecutedToolCalls, toolResults: lastExecutedToolResults };
  if (batch.previousToolCalls.length === 0) return false;

  return storeCheckpoint(host, {
    schemaVersion: 1,
    sessionId,
    submissionId,
    operationId,
    turnMessageId,
    prompt: turn.prompt,
    workspacePath: turn.workspacePath,
    frozenRoute: turn.frozenRoute,
    ...batch,
    completedToolCallIds: batch.previousToolCalls.map(({ id }) => id),
    toolLoopCount: Math.max(1, loop.toolLoopCount),
    createdAt: nowIso(),
    status: "ready",
    resumeState: {
      ...storedLoopState(loop),
      frame,
      submitStartedAt: turn.submitStartedAt,
      pptOutlineGeneration: host.isPptCorvantaOutlineGeneration(sessionId, turnMessageId),
      fetchUrl403Domains: [...(host.fetchUrl403Domains.get(sessionId) ?? [])],
      evidenceSnapshot: turn.evidenceLedger?.snapshot() ?? null,
      nextRequest: { ...request, prompt: frame.providerPromptWithStagePreflight },
    },
  });
}

/** An allowed action runs at once; if the host dies in it, the resumed turn must not simply run it again. */
export async function checkpointBeforeActing(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
  results: readonly ToolCallResult[],
): Promise<void> {
  checkpointRequest(host, turn, { position: "loop", continuation: answerCalls(reply, results, outcomeUnknown) });
  await host.getSessionEventLog(turn.sessionId).flush();
}

/** Stores the checkpoint above every earlier one of its turn and operation. */
export function storeCheckpoint(host: CorvantaBackendHost, checkpoint: ToolLoopCheckpoint): boolean {
  const head = host.toolLoopCheckpointHeads.get(checkpoint.sessionId)?.get(toolLoopCheckpointKey(checkpoint)) ?? 0;
  return host.persistToolLoopCheckpoint({ ...checkpoint, revision: head + 1 }) !== null;
}

export function checkpointOfTurn(host: CorvantaBackendHost, owner: TurnOwner): ResumableCheckpoint | null {
  const checkpoint = checkpointLeftBy(host, owner.sessionId, owner.submissionId);
  const resumeState = checkpoint?.turnMessageId === owner.turnMessageId && checkpoint.resumeState;
  return resumeState ? { ...checkpoint, resumeState } : null;
}

/** A turn that waits, for an approval or for a resume, keeps its checkpoint. */
export async function consumeCheckpointOfEndedTurn(host: CorvantaBackendHost, owner: TurnOwner): Promise<void> {
  const { sessionId, operationId } = owner;
  const checkpoint = checkpointOfTurn(host, owner);
  const waits = pendingApprovalOf(host, sessionId)?.providerContinuation || host.pausedPromptSessions.has(sessionId);
  if (checkpoint?.operationId !== operationId || waits || host.userPausedSessions.has(sessionId)) return;
  // The answer must be on disk before the way back to it is given up.
  await host.saved();
  host.consumeToolLoopCheckpoint(sessionId, checkpoint);
}

/** Returns true if the checkpoint can be resumed with every cached result under the key of its own call. */
export function hasSoundToolCache(_host: CorvantaBackendHost, { resumeState }: ToolLoopCheckpoint): boolean {
  return resumeState?.toolCallSuccessCalls.every(([key, call]) => key === toolCallCacheKey(call)) ?? false;
}
