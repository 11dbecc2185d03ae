/*
 * Builds the checkpoint from which a turn can resume after its first tool results, and checks and
 * copies checkpoints before they are stored. The builder fills a complete resume state with the
 * starting values of a loop, takes over the calls and results of the continuation, and passes
 * everything through the same check that later checkpoints get. Nothing here writes to the log or
 * the host; the store does that.
 */
import type { EvidenceSnapshot } from "../../../shared/agent/evidence-snapshot.ts";
import { type ToolContinuation, ToolLoopCheckpoint, type TurnRecord } from "../../../shared/agent/tool-records.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";

export interface ContinuationCheckpointInput {
  sessionId: string;
  submissionId: string;
  operationId: string;
  turnMessageId: string;
  /**
   * Supplies the prompt, the frame and the start time, so a resumed turn keeps its original start.
   */
  turn: TurnRecord;
  workspacePath: string;
  frozenRoute: FrozenProviderRoute | null;
  /** The prompt of the next model call. */
  requestPrompt: string;
  /** Holds a result for each of its calls. */
  continuation: ToolContinuation;
  createdAt: string;
  /**
   * Becomes null in the checkpoint when absent.
   */
  evidenceSnapshot?: EvidenceSnapshot;
}

/**
 * Bounds the evidence that a checkpoint carries, as each one is written to the log in full.
 */
const mostWikiSearches = 100;

/** For a turn of which no more is known, such as that of an approval from an earlier version. */
export const turnOfPrompt = (prompt: string): TurnRecord => ({
  prompt,
  frame: {
    displayPrompt: prompt,
    promptWithAttachments: prompt,
    providerPromptWithStagePreflight: prompt,
    internalTurn: null,
    promptAttachments: [],
    imageAttachmentIntent: "none",
    isWebsiteClonerTurn: false,
    isGameLiveDemoTurn: false,
    suppressNetworkSearch: false,
    providerGenerationAgentRole: null,
  },
  submitStartedAt: Date.now(),
});

/** The first checkpoint of a turn that has no tool loop yet: the loop starts with the continuation's results. */
export function createProviderContinuationCheckpoint(input: ContinuationCheckpointInput): ToolLoopCheckpoint {
  const { sessionId, submissionId, operationId, turnMessageId, turn, workspacePath, frozenRoute } = input;
  const { requestPrompt, continuation, createdAt } = input;
  // The same calls and results go into the checkpoint three times: at its top level, as the last
  // executed ones and in the next request.
  const { previousAssistantContent, previousToolCalls, toolResults } = continuation;
  // Revision 1 is enough for a new operation, whose head counts as 0 in the store. The loop count
  // is 1 because the continuation's calls are its first round.
  return storedCheckpoint({
    schemaVersion: 1,
    sessionId,
    submissionId,
    operationId,
    turnMessageId,
    prompt: turn.prompt,
    workspacePath,
    frozenRoute,
    previousAssistantContent,
    previousToolCalls,
    toolResults,
    completedToolCallIds: toolResults.map((result) => result.tool_use_id),
    toolLoopCount: 1,
    createdAt,
    status: "ready",
    revision: 1,
    resumeState: {
      frame: turn.frame,
      submitStartedAt: turn.submitStartedAt,
      promiseContinuationInjected: false,
      toolLoopTerminalFallbackAttempted: false,
      noProgressBudgetExhausted: false,
      videoCorvantaVerifiedMp4: false,
      videoCorvantaRenderMissing: false,
      sideEffectCorrectionAttempted: false,
      promptCorvantaToolCorrectionAttempted: false,
      llmWikiToolCorrectionAttempted: false,
      feishuDocToolCorrectionAttempted: false,
      consecutiveNoProgressToolRounds: 0,
      lastEditFileFailureUserMessage: null,
      toolCallFailureMemo: [],
      searchWebTopicAttempts: [],
      toolCallSuccessCalls: [],
      toolCallSuccessCache: [],
      wikiSearchEvidence: wikiSearches(continuation),
      noProgressExecutedToolCalls: [],
      noProgressExecutedToolResults: [],
      lastExecutedToolCalls: previousToolCalls,
      lastExecutedToolResults: toolResults,
      infoToolLoopStepId: null,
      fetchUrl403Domains: [],
      evidenceSnapshot: input.evidenceSnapshot ?? null,
      nextRequest: { prompt: requestPrompt, position: "loop", continuation },
    },
  });
}

/** A copy that shares nothing with the running loop; a checkpoint from which no turn could resume is refused. */
export function storedCheckpoint(checkpoint: ToolLoopCheckpoint): ToolLoopCheckpoint {
  // The check comes first, so a checkpoint that breaks the schema throws before it is copied or
  // logged.
  return copyPlainData(ToolLoopCheckpoint.parse(checkpoint));
}

/**
 * Pairs each "kb_search" call with its result by id, in the order of the calls; a call without a
 * result is left out. The newest are kept: of 120 such pairs, the first 20 are dropped.
 */
function wikiSearches({ previousToolCalls, toolResults }: ToolContinuation) {
  const results = new Map(toolResults.map((result) => [result.tool_use_id, result]));
  return previousToolCalls
    .flatMap((call) => {
      const result = results.get(call.id);
      return call.name === "kb_search" && result ? [{ call, result }] : [];
    })
    .slice(-mostWikiSearches);
}
