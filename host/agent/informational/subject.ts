import type { ToolCallFileTarget, ToolCallResult, ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Subject } from "../../subject.ts";
import { executeProviderInfoToolCall } from "./execute-tool.ts";

export interface InformationalToolState {
  /** What the turn grants, for each prompt context that was built; calls from any other are refused. */
  readonly providerToolPolicyContextByPromptContext: WeakMap<object, ToolPolicyContext>;
  /** The session's review as the model saw it in that prompt. */
  readonly contentReviewByPromptContext: WeakMap<object, ApprovalRequest | null | undefined>;
  /** The files behind each successful result of a file tool. */
  readonly informationalFileResultTargets: WeakMap<
    ToolCallResult,
    { toolCallId: string; targets: ToolCallFileTarget[] }
  >;
  /** For each session, the domains that have refused a fetch in its current turn. */
  readonly fetchUrl403Domains: Map<string, Set<string>>;
  /** For each session, the links that its searches have found. The turn's policy holds the same list. */
  readonly foundFeishuDocuments: Map<string, string[]>;
}

const operations = { executeProviderInfoToolCall };

export const informationalTools: Subject<InformationalToolState, typeof operations> = {
  operations,
  createState: () => ({
    providerToolPolicyContextByPromptContext: new WeakMap(),
    contentReviewByPromptContext: new WeakMap(),
    informationalFileResultTargets: new WeakMap(),
    fetchUrl403Domains: new Map(),
    foundFeishuDocuments: new Map(),
  }),
  bySession: (host) => [host.fetchUrl403Domains, host.foundFeishuDocuments],
};
