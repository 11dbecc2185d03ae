export { hasSoundToolCache } from "../loop/loop-checkpoints.ts";
export { completePromptForSession } from "../model-call/complete-prompt.ts";
export { buildProviderPromptContext } from "./preparation/prompt-context.ts";
export { checkpointToolResults, continueRunCommandApproval } from "./resuming/after-action.ts";
export { continuePreparedPromptForHost, submitPromptForHost as runTurn } from "./submit-prompt.ts";
