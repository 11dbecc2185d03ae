// A model reply on its way through staging: its validated calls, and the results that they have been given so far.
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type {
  ProviderContinuation,
  ToolCallResult,
  ToolCallUse,
  ToolPolicyContext,
} from "../../../shared/agent/tool-records.ts";
import { whatHappened } from "../../../shared/session/turn-failure.ts";
import { planFileChanges } from "../../agent/plans/write-plans.ts";
import { isTransferOperation } from "../../agent/policy/run-command-operation.ts";
import { validateProviderToolCall } from "../../agent/policy/validate-tool-call.ts";
import { rejectionResult } from "../../agent/policy/validation.ts";
import { isInformationalToolCall } from "../../agent/tools/classification.ts";
import { providerRouteContext } from "../../core/call-contexts.ts";
import { perRecord } from "../../core/records/per-record.ts";
import { mapInSlices } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { providerToolTimelineRef } from "../../sessions/timeline/tool-references.ts";
import type { CommandPermissionDecision } from "../gate/commands/command-permission.ts";
import type { SideEffectStagingRequest, SideEffectStagingResult } from "./staging-records.ts";
import { resultsById } from "./tool-answers.ts";

export interface JudgedReply extends SideEffectStagingRequest {
  policyContext: ToolPolicyContext;
  calls: ToolCallUse[];
  results: Map<string, ToolCallResult>;
  /** Why calls were refused in the validation. */
  refusals: string[];
  /** The calls that change something or need the user, and had no result after the validation. */
  sideEffects: ToolCallUse[];
}

const sameDestination =
  "Give each item a destination_path of its own. End the path with a slash where it names a new folder.";

export async function judgeReply(
  host: CorvantaBackendHost,
  request: SideEffectStagingRequest,
  policyContext: ToolPolicyContext,
): Promise<JudgedReply> {
  const { session, completion, ledger, turnMessageId } = request;
  const results = resultsById(request.precomputedResults);
  const refusals: string[] = [];
  const refuseCall = (result: ToolCallResult) => {
    refusals.push(result.content);
    results.set(result.tool_use_id, result);
  };
  const actsByItself = (call: ToolCallUse) => call.name === "video_corvanta_render" || !isInformationalToolCall(call);
  const needsValidation = (call: ToolCallUse) =>
    actsByItself(call) || call.name === "run_command" || host.wecomReadNeedsGrant(call, session.id, turnMessageId);

  // Each path is looked up on the disk.
  const calls = await mapInSlices(completion.toolCalls ?? [], (call) => {
    if (results.has(call.id) || !needsValidation(call)) return call;
    const policy = host.fileValidationPolicy(call, policyContext, ledger);
    const checked = validateProviderToolCall(call, policy, ledger, { wecomCatalog: host.wecomCatalog });
    if (!checked.ok) {
      if (call.name.startsWith("wecom_")) host.logWecomPolicyRejection(session.id, call, "WECOM_INVALID_INPUT");
      refuseCall(checked.result);
      return call;
    }
    const permission = host.providerCommandPermission(session, checked.toolCall);
    if (permission?.decision === "deny") {
      refuseCall(toolErrorResult(call, permission.reason));
      showDeniedCommand(host, checked.toolCall, permission);
    }
    return checked.toolCall;
  });
  refuseSharedDestinations(calls.filter(({ id }) => !results.has(id))).forEach(refuseCall);
  const sideEffects = calls.filter(
    (call) => !results.has(call.id) && (actsByItself(call) || host.providerCommandNeedsApproval(session, call)),
  );
  return { ...request, policyContext, calls, results, refusals, sideEffects };
}

/** Of validated calls, whose paths are whole: the first would take the name that was meant for a folder. */
export function refuseSharedDestinations(calls: readonly ToolCallUse[]): ToolCallResult[] {
  const transfers = calls.filter(({ input }) => isTransferOperation(input.operation));
  const shared = [...Map.groupBy(transfers, ({ input }) => input.destination_path).values()];
  return shared.flatMap((same) => (same.length > 1 ? same.map((call) => rejectionResult(call, sameDestination)) : []));
}

/** Nothing else would tell the user that the model has tried it. */
function showDeniedCommand(
  host: CorvantaBackendHost,
  call: ToolCallUse,
  { matchedRule, reason }: CommandPermissionDecision,
): void {
  const { language } = host.preferences;
  const detail = matchedRule ? whatHappened({ code: "command_denied", name: matchedRule }, language) : reason;
  const toolRef = providerToolTimelineRef(call);
  host.recordRuntimeStep({ kind: "command", title: "run_command 失败", detail, status: "failed", toolRef });
}

/** What the reply makes of its files. Each edit takes a copy of its whole file, so it is planned once. */
export const fileChangesOf = perRecord(({ sideEffects, session }: JudgedReply) =>
  planFileChanges(sideEffects, session.workspacePath),
);

/** Gives each of the calls that has no result yet the error. */
export function refuse({ results }: JudgedReply, calls: readonly ToolCallUse[], reason: string): void {
  for (const call of calls) if (!results.has(call.id)) results.set(call.id, toolErrorResult(call, reason));
}

export function refuseForCorrection(reply: JudgedReply): void {
  const reason = "This side-effecting tool call was not executed or staged because the batch requires correction.";
  refuse(reply, reply.sideEffects, reason);
}

const resultsInOrder = ({ calls, results }: JudgedReply) => calls.flatMap(({ id }) => results.get(id) ?? []);

export function feedback(reply: JudgedReply, reason: "replay" | "correction"): SideEffectStagingResult {
  return { type: "feedback", toolCalls: reply.calls, results: resultsInOrder(reply), reason };
}

export const nothingStaged = (reply: JudgedReply): SideEffectStagingResult => ({
  type: "none",
  results: resultsInOrder(reply),
});

/** The turn as it waits for the approved calls. All others are sent back, so that the model can ask for them again. */
export function continuationAwaiting(
  host: CorvantaBackendHost,
  reply: JudgedReply,
  approved: readonly ToolCallUse[],
): ProviderContinuation {
  const { session, continuation, completion, calls, ledger } = reply;
  const approvedToolCallIds = approved.map(({ id }) => id);
  const approvedIds = new Set(approvedToolCallIds);
  const others = calls.filter(({ id }) => !approvedIds.has(id));
  refuse(
    reply,
    others,
    "This side-effecting tool call was not executed because this host stages one approval at a time.",
  );
  const known = resultsById([...reply.evidence, ...reply.results.values()]);
  // Some models number their calls anew in every reply.
  for (const id of approvedToolCallIds) known.delete(id);
  const { turn, prompt, htmlDelivery } = continuation;
  const { frozenRoute = providerRouteContext.getStore() ?? host.frozenRouteBySession.get(session.id) } = continuation;
  return {
    ...structuredClone({ turn, prompt, htmlDelivery, policyContext: reply.policyContext }),
    previousAssistantContent: completion.content,
    previousToolCalls: calls,
    priorToolResults: [...known.values()],
    approvedToolCallIds,
    frozenRoute: frozenRoute ?? null,
    ...(ledger && { evidenceSnapshot: ledger.snapshot() }),
  };
}
