// Carries out the approved file calls of a reply one after the other, and hands their results back to the model.

import { join } from "node:path";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { recordOfCommand } from "../../../actions/executor/execution-history.ts";
import { generatedFileText } from "../../../actions/generated-content.ts";
import { buildFilesystemActionSuggestion } from "../../../actions/local/filesystem-suggestion.ts";
import { outcomeUnknown } from "../../../agent/loop/answer-calls.ts";
import { buildEditFileFailureToolResult } from "../../../agent/plans/edit-failure.ts";
import { buildToolCallHandlingPlan } from "../../../agent/plans/handling-plan.ts";
import { planFileChanges } from "../../../agent/plans/write-plans.ts";
import { validateProviderToolCall } from "../../../agent/policy/validate-tool-call.ts";
import type { ProviderPromptContext } from "../../../agent/turn/prompt-context-record.ts";
import { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { letOthersRun } from "../../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { fileApprovalTicketContext } from "../../gate/call-contexts.ts";
import { RUN_WITHIN_MODEL_TURN } from "../../gate/commands/allowed-provider-command.ts";
import { filePermissionCovers } from "../../gate/files/file-operation.ts";
import { refuseSharedDestinations } from "../judged-reply.ts";
import { completeResults, resultOfRun, resultsById } from "../tool-answers.ts";
import { changesFiles } from "./file-batch-texts.ts";
import { deferredResult, remainingBatch, retainPausedFileAccessApproval } from "./paused-file-batch.ts";

/**
 * State that one pass over the batch shares. `results` is filled by call id as refusals, reads and
 * changes come in, and `progress` in `continueFileAccessApproval` reads the same map, so whatever
 * was set there outlives an early return or a throw.
 */
interface Batch {
  approval: ApprovalRequest;
  approved: ToolCallUse[];
  policyContext: ToolPolicyContext;
  promptContext: ProviderPromptContext;
  ledger: TurnEvidenceLedger | null;
  results: Map<string, ToolCallResult>;
}

const notPlanned = "The approved file operation could not be planned. No file was changed.";

/**
 * Rebuilds the batch from the stored continuation and runs it under the approval's ticket. After
 * that there are three ways on: a pause keeps the approval with its progress, a new question takes
 * over what is left of the batch, and otherwise the results go to `continueRunCommandApproval`,
 * which carries the turn on.
 */
export async function continueFileAccessApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { providerContinuation: continuation, filePermission } = approval;
  // Without a policy context the calls could not be validated again, and without a file permission
  // there would be nothing to check them against, so nothing is run.
  if (!continuation?.policyContext || !filePermission) {
    return host.composeUnavailableResponse(session.id, "Missing file approval continuation.");
  }
  const { policyContext, evidenceSnapshot, previousToolCalls, approvedToolCallIds, priorToolResults } = continuation;
  const { currentPrompt: prompt, suppressNetworkSearch, workspacePath } = policyContext;
  const ledger = evidenceSnapshot ? TurnEvidenceLedger.hydrate(evidenceSnapshot, workspacePath ?? "") : null;
  // A continuation without `approvedToolCallIds` counts all its calls as approved, while an empty
  // list approves none. With calls a, b, c and the ids c and a, the batch is a, c: the order is
  // that of the reply, not that of the ids.
  const batch: Batch = {
    approval,
    approved: previousToolCalls.filter(({ id }) => approvedToolCallIds?.includes(id) ?? true),
    policyContext,
    promptContext: await host.buildProviderPromptContext(session.id, {
      prompt,
      suppressNetworkSearch,
      policyContext,
      ledger,
    }),
    ledger,
    results: resultsById(priorToolResults),
  };
  // A function and not a value, because it has to read the results and the ledger at the moment of
  // the pause, the new question or the end.
  const progress = () => ({
    ...approval,
    providerContinuation: {
      ...continuation,
      priorToolResults: [...batch.results.values()],
      evidenceSnapshot: ledger?.snapshot(),
    },
  });

  try {
    // The ticket covers these operations only, not what the turn does after them.
    await fileApprovalTicketContext.run(approval, () => runBatch(host, batch));
  } finally {
    // This stands in `finally` because `runBatch` throws when it finds the session paused before a
    // call, and the results gathered until then must still be kept. A cancelled session keeps
    // nothing here, even if it was paused too.
    const isPaused = host.userPausedSessions.has(session.id) && !host.cancelledSessions.has(session.id);
    if (isPaused) retainPausedFileAccessApproval(host, progress());
  }
  const asked = pendingApprovalOf(host, session.id);
  // A call of the batch has led to a question of its own, and `runBatch` stopped there. The new
  // approval keeps its own fields, is given the remaining batch, and falls back on this approval's
  // file permission only if it has none.
  if (asked) {
    // What has run already must not run again with the next answer.
    host.createPendingApproval({
      ...asked,
      ...remainingBatch({ ...progress(), filePermission: asked.filePermission ?? filePermission }),
    });
    await host.saved();
    return currentResponse(host, session.id);
  }
  const finished = progress();
  const { toolResults } = completeResults(finished.providerContinuation, deferredResult);
  // The session is fetched again, since the one passed in dates from before all the awaits of the
  // batch.
  return host.continueRunCommandApproval(requireSession(host, session.id), finished, undefined, toolResults);
}

/**
 * Prepares everything first and then runs the calls strictly one by one, because a later call may
 * build on the file that an earlier one has left. It returns nothing: its outcome is what stands
 * in `batch.results` and whether an approval is pending.
 */
async function runBatch(host: CorvantaBackendHost, batch: Batch): Promise<void> {
  const { approval, results } = batch;
  const { sessionId } = approval;
  const { calls, refusals } = await prepare(host, batch);
  // One refusal holds back the whole batch. If b of a, b, c is refused, a and c are told that the
  // batch needs correction, and b gets its own reason. Calls that already had a result from before
  // keep it, unless they are refused themselves.
  if (refusals.length > 0) {
    const reason = "The file batch requires correction. No file action in this batch was executed.";
    for (const call of approval.providerContinuation?.previousToolCalls ?? []) {
      if (!results.has(call.id)) results.set(call.id, toolErrorResult(call, reason));
    }
    for (const refusal of refusals) results.set(refusal.tool_use_id, refusal);
    return;
  }
  const operations = Map.groupBy(approval.filePermission?.operations ?? [], ({ toolCallId }) => toolCallId);
  // The first call puts the approval as a whole to the check. By the time of a later call the
  // earlier ones may have changed files that the approval describes, so it asks only about the
  // targets of its own operations.
  const isCurrent = (call: ToolCallUse) =>
    call === calls[0]
      ? host.filePermissionIsCurrent(approval)
      : filePermissionCovers(
          host,
          approval,
          (operations.get(call.id) ?? []).flatMap(({ targets }) => targets),
        );
  for (const call of calls) {
    // Looked up anew before each call, as the session can lose its owner or be paused while the
    // previous call is awaited. The throw ends the loop, so no later call is started.
    const mayRun = host.getLiveContinuationOwner(sessionId) && !host.userPausedSessions.has(sessionId);
    if (!mayRun || !isCurrent(call)) {
      throw new Error("File approval changed or its owner is unavailable before execution.");
    }
    // `changeFile` sets the result itself, since a change can also end without one. A read changes
    // no file and needs neither checkpoint nor plan, so its result is stored directly.
    if (changesFiles(call)) await changeFile(host, batch, call);
    else results.set(call.id, await host.executeProviderInfoToolCall(call, batch.promptContext, batch.ledger, 1));
    // The order matters: a pending approval ends the run at once and leaves the remaining calls
    // without a result, which is how they are still open later. Only without one is a pause waited
    // out, and then the next round checks the owner again.
    if (pendingApprovalOf(host, sessionId)) return;
    await host.waitForSessionResume(sessionId);
  }
}

/** Validates all calls and tries the edits out, so that either all of them start or none. */
async function prepare(host: CorvantaBackendHost, { approved, policyContext, ledger }: Batch) {
  const calls: ToolCallUse[] = [];
  const refusals: ToolCallResult[] = [];
  for (const asked of approved) {
    await letOthersRun();
    const call = host.fileCallForPolicy(asked, ledger, policyContext.workspacePath);
    const checked = validateProviderToolCall(call, host.fileCallPolicy(call, policyContext, ledger), ledger);
    // A read meets the file policy once more, and has to look as it did when it was approved.
    if (checked.ok) calls.push(changesFiles(call) ? checked.toolCall : call);
    else refusals.push(checked.result);
  }
  // Only calls that passed the validation are compared and planned. One call can be refused here
  // for its destination and again below for its plan; `runBatch` sets the refusals in order, so
  // the later one counts.
  refusals.push(...refuseSharedDestinations(calls));
  for (const failure of (await planFileChanges(calls, policyContext.workspacePath)).failures) {
    const { content } = buildEditFileFailureToolResult(failure);
    refusals.push(toolErrorResult(failure.toolCall, `${notPlanned}\n${content}`));
  }
  return { calls, refusals };
}

async function changeFile(host: CorvantaBackendHost, batch: Batch, call: ToolCallUse): Promise<void> {
  const { approval, results } = batch;
  // Planned only now: an edit builds on what the calls before it made of the file.
  const suggestion = await suggestionFor(call, batch.policyContext.workspacePath);
  if (!suggestion) {
    results.set(call.id, toolErrorResult(call, notPlanned));
    return;
  }
  // Used from two places: by the callback when the action is paused, and below with the record
  // found in the response. Both write under the same call id, so the later record replaces the
  // earlier.
  const retain = (record: ExecutionRecord) => results.set(call.id, resultOfRun(call, record));
  // If the host dies in the change, the resumed turn must not simply make it again.
  host.checkpointToolResults(approval, [...results.values(), toolErrorResult(call, outcomeUnknown)]);
  // The checkpoint has to be flushed before the change starts, otherwise a crash in between could
  // leave a changed file and no trace of the attempt. The unknown outcome goes only into the
  // checkpoint and not into `results`, where it would pass for the real result.
  await host.getSessionEventLog(approval.sessionId).flush();
  const response = await host.executeSuggestedCommandInternal(requireSession(host, approval.sessionId), suggestion, {
    ...RUN_WITHIN_MODEL_TURN,
    turnMessageId: approval.turnMessageId,
    onPausedFileAction: retain,
  });
  const record = recordOfCommand(response, suggestion.id);
  // Without a record, the call gets an error only if nothing is pending and the session isn't
  // paused. In those two cases it stays without a result, so that it still counts as not done.
  if (record) retain(record);
  else if (!response.pendingApproval && !host.userPausedSessions.has(approval.sessionId)) {
    results.set(call.id, toolErrorResult(call, "File operation did not execute."));
  }
}

/**
 * Turns one call into something the host can execute. A command plan brings its suggestion along,
 * and a file plan becomes a filesystem action on the joined path. Every other plan, or none, gives
 * null, which `changeFile` reports to the model as not planned. `replaces` is set only for an
 * edit, from the file state that the plan started from.
 */
async function suggestionFor(call: ToolCallUse, workspacePath: string | null): Promise<CommandSuggestion | null> {
  const plan = await buildToolCallHandlingPlan([call], workspacePath);
  if (plan?.type === "run_command") return plan.suggestion;
  if (plan?.type !== "write_file") return null;
  return buildFilesystemActionSuggestion({
    kind: "write_file",
    destinationPath: join(plan.destinationDirectory, plan.filename),
    content: generatedFileText(plan),
    encoding: "utf8",
    createParentDirectories: true,
    ...(plan.editedFrom && { replaces: plan.editedFrom }),
  });
}
