export { hasSoundToolCache } from "../loop/loop-checkpoints.ts";
export { completePromptForSession } from "../model-call/complete-prompt.ts";
export { showPrompt } from "./preparation/prepare-turn.ts";
export { buildProviderPromptContext } from "./preparation/prompt-context.ts";
export { checkpointRun, checkpointToolResults, continueRunCommandApproval } from "./resuming/after-action.ts";
export { continuePreparedPromptForHost, submitPromptForHost as runTurn } from "./submit-prompt.ts";
