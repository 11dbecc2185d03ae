import type {
  ProviderContinuation,
  ToolCallResult,
  ToolCallUse,
  ToolContinuation,
  ToolLoopCheckpoint,
  ToolLoopResumeState,
} from "../../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createCorrectionState, type SideEffectCorrectionState } from "../../permissions/staging/staging-records.ts";
import type { FilesBehindResult } from "../tools/cached-results.ts";
import type { Turn } from "../turn/turn-record.ts";
import { answerCalls } from "./answer-calls.ts";
import { maxInformationalToolLoops } from "./limits.ts";
import { progressAfter } from "./progress.ts";

export interface LoopingTurn extends Turn {
  readonly loop: LoopState;
}

export type ResumableCheckpoint = ToolLoopCheckpoint & { resumeState: ToolLoopResumeState };

/** The members that a checkpoint stores as they are. */
type StoredAsIs = Omit<
  Required<ToolLoopResumeState>,
  | "frame"
  | "submitStartedAt"
  | "pptOutlineGeneration"
  | "evidenceSnapshot"
  | "nextRequest"
  | "fetchUrl403Domains"
  | `toolCall${string}`
  | "searchWebTopicAttempts"
>;

/** What the loop has counted and learned so far. */
export interface LoopState {
  toolLoopCount: number;
  readonly progress: StoredAsIs;
  /** The successful informational calls and their results, by cache key. */
  readonly calls: Map<string, ToolCallUse>;
  readonly results: Map<string, ToolCallResult>;
  readonly files: Map<string, FilesBehindResult>;
  /** How often a call has failed, by cache key. */
  readonly failures: Map<string, number>;
  readonly searchesByTopic: Map<string, number>;
  /** The rounds that were followed by a compaction. */
  readonly compactedRounds: Set<string>;
  readonly correction: SideEffectCorrectionState;
  replayRounds: number;
  isOutlineDemanded: boolean;
  isResultDemanded: boolean;
  isSearchShownAgain: boolean;
  /** Not all that the turn has found is from the web, or may not be: a resumed turn no longer knows. */
  hasOtherFindings: boolean;
  htmlDelivery: ProviderContinuation["htmlDelivery"];
}

export function createLoopState(): LoopState {
  return {
    toolLoopCount: 0,
    progress: {
      consecutiveNoProgressToolRounds: 0,
      recentRounds: [],
      noProgressBudgetExhausted: false,
      noProgressExecutedToolCalls: [],
      noProgressExecutedToolResults: [],
      lastExecutedToolCalls: [],
      lastExecutedToolResults: [],
      wikiSearchEvidence: [],
      promiseContinuationInjected: false,
      toolLoopTerminalFallbackAttempted: false,
      lastEditFileFailureUserMessage: null,
      sideEffectCorrectionAttempted: false,
      promptCorvantaToolCorrectionAttempted: false,
      llmWikiToolCorrectionAttempted: false,
      feishuDocToolCorrectionAttempted: false,
      videoCorvantaVerifiedMp4: false,
      videoCorvantaRenderMissing: false,
      infoToolLoopStepId: null,
    },
    calls: new Map(),
    results: new Map(),
    files: new Map(),
    failures: new Map(),
    searchesByTopic: new Map(),
    compactedRounds: new Set(),
    correction: createCorrectionState(),
    replayRounds: 0,
    isOutlineDemanded: false,
    isResultDemanded: false,
    isSearchShownAgain: false,
    hasOtherFindings: false,
    htmlDelivery: undefined,
  };
}

export function restoreLoopState({ toolLoopCount, resumeState: stored }: ResumableCheckpoint): LoopState {
  const fresh = createLoopState();
  const progress = Object.entries(fresh.progress).map(([name, value]) => [
    name,
    stored[name as keyof StoredAsIs] ?? value,
  ]);
  return {
    ...fresh,
    hasOtherFindings: true,
    toolLoopCount,
    progress: Object.fromEntries(progress),
    calls: new Map(stored.toolCallSuccessCalls),
    results: new Map(stored.toolCallSuccessCache),
    files: new Map(stored.toolCallFileTargets?.map(([key, targets]) => [key, { targets, stamp: null }])),
    failures: new Map(stored.toolCallFailureMemo),
    searchesByTopic: new Map(stored.searchWebTopicAttempts),
  };
}

/**
 * Results that came from local files are left out: a resumed turn could not trust them, the model has them in its
 * history, and with them every round would store more than the one before.
 */
export function storedLoopState(loop: LoopState) {
  const lasting = [...loop.calls].filter(([key, { name }]) => !loop.files.has(key) && name !== "run_command");
  return {
    ...loop.progress,
    toolCallSuccessCalls: lasting,
    toolCallSuccessCache: lasting.map(([key]): [string, ToolCallResult] => [key, loop.results.get(key)!]),
    toolCallFailureMemo: [...loop.failures],
    searchWebTopicAttempts: [...loop.searchesByTopic],
  };
}

export function countRound(host: CorvantaBackendHost, loop: LoopState, round: ToolContinuation): void {
  const { progress } = loop;
  const { previousToolCalls: calls, toolResults: results } = round;
  loop.toolLoopCount += 1;
  Object.assign(progress, progressAfter(progress, round, host));
  progress.lastExecutedToolCalls = calls;
  progress.lastExecutedToolResults = results;

  // A model may use an id again in a later round.
  const isFruitless = progress.consecutiveNoProgressToolRounds > 0;
  const fruitless = answerCalls(
    { content: "", toolCalls: isFruitless ? [...progress.noProgressExecutedToolCalls, ...calls] : [] },
    [...progress.noProgressExecutedToolResults, ...results],
  );
  progress.noProgressExecutedToolCalls = fruitless.previousToolCalls;
  progress.noProgressExecutedToolResults = fruitless.toolResults;
}

/**
 * After a compaction the model may have to read again what the summary left out. Where that alone fills the context
 * again, it would go on without end: only rounds among which one was new are forgotten.
 */
export function allowRepeating({ progress, compactedRounds }: LoopState): void {
  const rounds = progress.recentRounds;
  if (rounds.some((round) => !compactedRounds.has(round))) progress.recentRounds = [];
  for (const round of rounds) compactedRounds.add(round);
}

export const isBudgetSpent = ({ toolLoopCount, progress }: LoopState): boolean =>
  toolLoopCount >= maxInformationalToolLoops || progress.noProgressBudgetExhausted;
