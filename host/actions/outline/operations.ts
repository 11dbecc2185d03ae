// The threads and their runtimes lie a floor below, so they ask for their planning state through the host.
import type { CommitHelperState, ExecutionOutline } from "../../../shared/agent/execution-outline.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import * as commit from "./commit-proposal.ts";
import * as outline from "./outline.ts";

export function deriveExecutionOutline(
  _host: CorvantaBackendHost,
  ...from: Parameters<typeof outline.deriveExecutionOutline>
): ExecutionOutline {
  return outline.deriveExecutionOutline(...from);
}

export function buildCommitSuggestion(
  _host: CorvantaBackendHost,
  ...from: Parameters<typeof commit.buildCommitSuggestion>
): CommitHelperState {
  return commit.buildCommitSuggestion(...from);
}
