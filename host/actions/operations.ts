export { commitCommandSuggestions } from "./commit/commit-commands.ts";
export { createCommit } from "./commit/request-commit.ts";
export { continueCommitApproval } from "./commit/run-commit.ts";
export { buildCommitSuggestion, deriveExecutionOutline } from "./outline/operations.ts";
export { stageGeneratedPyRunRepairIfNeeded } from "./repair/python-run-repair.ts";
export { executeProviderInfoToolCommand } from "./run/run-informational-command.ts";
