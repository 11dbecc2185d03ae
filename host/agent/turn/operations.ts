export { hasSoundToolCache } from "../loop/loop-checkpoints.ts";
export { completePromptForSession } from "../model-call/complete-prompt.ts";
export { checkpointToolResults, continueRunCommandApproval } from "./after-action.ts";
export { buildProviderPromptContext } from "./prompt-context.ts";
export { continuePreparedPromptForHost, submitPromptForHost as runTurn } from "./submit-prompt.ts";
