export { getSessionContextBudget } from "./budget/context-budget.ts";
export { autoCompactRatioForModel, contextWindowForRoute } from "./budget/context-window.ts";
export { activateApprovedCommandChain, settleLiveChainsOnShutdown } from "./chains/chain-operations.ts";
export { buildCompactionTransaction } from "./compaction/commit.ts";
export { confirmSemanticMemoryCandidate } from "./memory/confirmation.ts";
export { recordCheckpointResults, recordContinuation, recordProviderResponse } from "./recording/continuation.ts";
export { ensureContextHistory, restoreLostHistory } from "./recording/history-loading.ts";
export { recordHostAction } from "./recording/host-action.ts";
export { prepareSessionHistoryContext } from "./recording/prepare-request.ts";
export { recordSkillItem } from "./recording/skills.ts";
export { forgetSteeringInput, forgetWaitingSteers, recordSteeringInput } from "./recording/steering.ts";
export {
  recordHostPrompt,
  recordSubmissionTurnInput,
  recordTurnInput,
} from "./recording/turn-input.ts";
