// The reply's writes, or else its first command: run at once where that is allowed, else put before the user.

import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { filesOfPlan } from "../../actions/generated-content.ts";
import { handlingPlanOf } from "../../agent/plans/handling-plan.ts";
import type { RunCommandPlan, WriteFilePlan, WriteFilesPlan } from "../../agent/plans/plan-records.ts";
import { callMovedWithDeck, rewritePptCorvantaHtmlDeliveryPlan } from "../../agent/plans/ppt-delivery.ts";
import {
  buildGeneratedContentBatchWriteApproval,
  buildGeneratedContentWriteApproval,
} from "../../agent/plans/write-approvals.ts";
import { isTransferOperation } from "../../agent/policy/run-command-operation.ts";
import {
  completedEquivalentBatchWriteRecord,
  completedEquivalentSingleWriteRecord,
} from "../../agent/side-effects/equivalent-writes.ts";
import { fromBase64 } from "../../agent/side-effects/execution-plans.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { digestInSlices } from "../../core/canonical-digest.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { longestCarried } from "../../core/records/longest-carried.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { mapInSlices } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { editOf } from "../approvals/file-permission.ts";
import { type ApprovalNotice, keepTurnWaiting } from "../approvals/pending-approval.ts";
import { changeThread, suggestFirst } from "../approvals/thread-updates.ts";
import { plannedFileOperation } from "../gate/files/file-operation.ts";
import { plannedFileActions } from "../gate/files/scoped-file-access.ts";
import { isPptHtmlDelivery } from "../reviews/ppt-workflow.ts";
import { approvalRequiredText, buildCommandApproval } from "./command-approval.ts";
import { fileAccessQuestion } from "./files/file-access-approval.ts";
import { continuationAwaiting, feedback, fileChangesOf, type JudgedReply } from "./judged-reply.ts";
import type { SideEffectStagingResult } from "./staging-records.ts";
import { resultOfRun } from "./tool-answers.ts";

type WritePlan = WriteFilePlan | WriteFilesPlan;

/**
 * Plans the reply's file and command calls together and sends the plan down one of three ways: a
 * write, a single command, or a group of transfers. Null means that the reply holds nothing for
 * this stage; up to then no result has been set, so the caller can go on with it.
 */
export async function stageLocalAction(
  host: CorvantaBackendHost,
  reply: JudgedReply,
): Promise<SideEffectStagingResult | null> {
  const { session, turnMessageId, sideEffects } = reply;
  // Other side effects stay out of the plan. They are not lost: `continuationAwaiting` later goes
  // through all calls of the reply and gives those that were not approved a result.
  const stageable = sideEffects.filter(({ name }) => ["write_file", "edit_file", "run_command"].includes(name));
  const needsApproval = (call: ToolCallUse) => host.providerCommandNeedsApproval(session, call);
  const planned = handlingPlanOf(stageable, await fileChangesOf(reply), needsApproval);
  const isDeck = isPptHtmlDelivery(host, session.id, turnMessageId);
  const plan = isDeck
    ? rewritePptCorvantaHtmlDeliveryPlan(planned, session.workspacePath, session.id, turnMessageId)
    : planned;
  if (plan?.type === "run_command") {
    // With two or more transfers among the calls, all of them go into one question, although the
    // plan names only one. A single transfer takes the way of an ordinary command. `includes`
    // compares by identity, so the plan has to carry the very call object of the reply.
    const transfers = stageable.filter(({ input }) => isTransferOperation(input.operation));
    const isOneOfSeveral = transfers.length > 1 && transfers.includes(plan.toolCall);
    const response = isOneOfSeveral ? stageTransfers(host, reply, transfers) : stageCommand(host, reply, plan);
    return { type: "approval", response: await response };
  }
  return plan?.type === "write_file" || plan?.type === "write_files" ? stageWrite(host, reply, plan, isDeck) : null;
}

/**
 * Tries to get by without the user before it asks: first it looks for an equal write already done
 * in this turn, then it lets the host carry out the plan under access already given. Only if both
 * come to nothing are the intent and the approval built.
 */
async function stageWrite(
  host: CorvantaBackendHost,
  reply: JudgedReply,
  plan: WritePlan,
  isDeck: boolean,
): Promise<SideEffectStagingResult> {
  const { session, turnMessageId } = reply;
  // A batch plan may name all its calls; where it doesn't, and for a single file, the one
  // `toolCall` stands for the whole plan.
  const approved = (plan.type === "write_files" && plan.toolCalls) || [plan.toolCall];
  const files = filesOfPlan(plan);
  // Built before the search for an equal write, because it also sets the refusals of the other
  // calls. So the feedback below has an answer for them too.
  const continuation = continuationAwaiting(host, isDeck ? movedWithDeck(reply) : reply, approved);
  const done =
    plan.type === "write_file"
      ? completedEquivalentSingleWriteRecord(host.executionHistory, turnMessageId, plan, fromBase64)
      : completedEquivalentBatchWriteRecord(host.executionHistory, turnMessageId, files, fromBase64);
  // Nothing is written again. Each approved call gets the result of the earlier record, headed by
  // a note that tells the model to move on, and the reply goes back as a replay.
  if (done) {
    for (const call of approved) {
      const result = resultOfRun(call, done);
      reply.results.set(call.id, { ...result, content: `${alreadyWritten}\n${result.content}` });
    }
    return feedback(reply, "replay");
  }

  if (plan.type === "write_files") await mapInSlices(files, digestInSlices);
  const { approvalRequest: request, suggestion } =
    plan.type === "write_file"
      ? buildGeneratedContentWriteApproval(session.id, turnMessageId, plan)
      : buildGeneratedContentBatchWriteApproval(session.id, turnMessageId, plan.files);
  const scoped = await host.executeScopedGeneratedPlan(session, plan, suggestion, turnMessageId, continuation);
  // The host has handled the plan itself, so no card and no intent are made. The continuation goes
  // along, as the turn still has to be resumed from it.
  if (scoped) return { type: "approval", response: await keepTurnWaiting(host, scoped, continuation) };

  const copy = plan.type === "write_files" ? host.generatedProjects.gameBatchCopy(files) : null;
  const intent = intentOf(reply, plan.type, suggestion);
  // Later spreads win. `intentOf` sets the content and file fields to null, `filesAsIntent` then
  // fills in those that the plan has, and `copy` may replace the texts last. For a single file
  // `copy` is null, and spreading null adds nothing.
  const pendingIntent = { ...intent, ...filesAsIntent(plan), detail: request.detail, ...copy };
  const facts = await factsOf(plannedFileActions(plan, suggestion), request);
  suggestFirst(host, suggestion);
  const response = await ask(
    host,
    reply,
    {
      ...withoutLongText(request),
      ...copy,
      ...facts,
      providerContinuation: continuation,
    },
    { pendingIntent },
  );
  return { type: "approval", response };
}

/** What the approval says of its files. To look through all of them when it is staged would hold the host. */
async function factsOf(
  actions: readonly FilesystemActionPlan[],
  { filePermission }: ApprovalRequest,
): Promise<Pick<ApprovalRequest, "edits" | "filePermission">> {
  // `editOf` gives a list of entries for each action, so the lists are flattened once before they
  // become one object. If two entries share a key, the last one stays.
  const edits = Object.fromEntries((await mapInSlices(actions, editOf)).flat());
  // A permission that the builder has already put on the request is kept as it is, and the digests
  // are then not needed here. Otherwise one operation is derived from each action, after the
  // digests have been worked through in slices.
  if (filePermission) return { edits, filePermission };
  await mapInSlices(actions, digestInSlices);
  return { edits, filePermission: { globalSecurityRevision: 0, operations: actions.map(plannedFileOperation) } };
}

/** The card shows the calls. A long text would lie in every record of the approval besides, and go to the page with it. */
function withoutLongText(request: ApprovalRequest): ApprovalRequest {
  // The limit itself still passes: a text of exactly `longestCarried` characters stays, one more
  // and both the text and its label are left out. A request without a text comes back unchanged.
  const { editableText = "", editLabel: _, ...others } = request;
  return editableText.length > longestCarried ? { ...others } : request;
}

/**
 * Only the list of calls is new. The copy shares its `results` map with the original reply, so
 * refusals set through it also show up in the reply that `stageWrite` goes on with.
 */
function movedWithDeck(reply: JudgedReply): JudgedReply {
  const { session, turnMessageId } = reply;
  const calls = reply.calls.map((call) => callMovedWithDeck(call, session.workspacePath, session.id, turnMessageId));
  return { ...reply, calls };
}

const alreadyWritten =
  "Equivalent filesystem write already completed successfully in this user turn. Do not request it again; continue with remaining actions or produce the final answer.";

/**
 * A batch keeps its files as a list, a single file is spread over the intent's own fields.
 * `editedFrom` appears only for an edit, so a plain write has no such key at all.
 */
function filesAsIntent(plan: WritePlan): Partial<PendingIntent> {
  if (plan.type === "write_files") return { files: plan.files };
  const { content, destinationDirectory, filename, contentKind, editedFrom } = plan;
  return { content, destinationDirectory, filename, contentKind, ...(editedFrom && { editedFrom }) };
}

function stageCommand(host: CorvantaBackendHost, reply: JudgedReply, plan: RunCommandPlan): Promise<SessionResponse> {
  const { session, turnMessageId } = reply;
  const { toolCall, suggestion } = plan;
  // Needed on both ways: a command that runs at once has to return to the same turn as one that
  // waits for the user.
  const providerContinuation = continuationAwaiting(host, reply, [toolCall]);
  suggestFirst(host, suggestion);
  // The rules are asked about the planned call, and only an explicit "allow" runs it. A missing
  // decision leads to the question like "ask" does.
  if (host.providerCommandPermission(session, toolCall)?.decision === "allow") {
    return host.executeAllowedProviderCommand(session, suggestion, providerContinuation, turnMessageId);
  }
  const approval = { ...buildCommandApproval(session.id, suggestion), turnMessageId, providerContinuation };
  const text = reply.origin === "tool" ? approvalRequiredText(suggestion) : approval.detail;
  return ask(host, reply, approval, { text, pendingIntent: intentOf(reply, "run_command", suggestion) });
}

/** Whoever tidies a folder is asked once, and sees where everything goes. */
async function stageTransfers(
  host: CorvantaBackendHost,
  reply: JudgedReply,
  transfers: ToolCallUse[],
): Promise<SessionResponse> {
  const { session, turnMessageId, policyContext, ledger } = reply;
  const { workspacePath } = policyContext;
  const files = await mapInSlices(transfers, (call) => host.fileOperation(call, workspacePath, ledger));
  const question = fileAccessQuestion(
    host,
    files.filter((file) => file !== null),
    transfers,
    workspacePath,
  );
  // All transfers are named as approved, so one answer covers them together. With only the planned
  // call here, `continuationAwaiting` would refuse the rest.
  const providerContinuation = continuationAwaiting(host, reply, transfers);
  return ask(host, reply, { ...question, sessionId: session.id, turnMessageId, providerContinuation });
}

const intentKinds = {
  write_file: { kind: "save_generated_file", action: "write" },
  write_files: { kind: "save_generated_files", action: "write-batch" },
  run_command: { kind: "confirm_command", action: "run" },
} as const;

/**
 * Chosen by the origin of the reply and then by the type of the plan. A batch of files from a tool
 * reply gets an id built on "pending-tool-write-batch", a command from a continuation one built on
 * "pending-provider-continuation-run".
 */
const intentWords = {
  tool: {
    prefix: "pending-tool",
    write_file: "Write file from tool call",
    write_files: "Write generated files from tool calls",
    run_command: "Run command from tool call",
  },
  continuation: {
    prefix: "pending-provider-continuation",
    write_file: "Write file from provider continuation",
    write_files: "Write files from provider continuation",
    run_command: "Run command from provider continuation",
  },
};

/**
 * Makes the part of the intent that all three types have in common; a reply without an origin
 * counts as a continuation. The fields left null are filled in later: the file fields by
 * `stageWrite`, `sourceMessageId` by `ask`. For a command the file fields stay null.
 */
function intentOf(
  { origin = "continuation", turnMessageId }: JudgedReply,
  type: keyof typeof intentKinds,
  suggestion: CommandSuggestion,
): PendingIntent {
  const { kind, action } = intentKinds[type];
  return {
    id: timedId(`${intentWords[origin].prefix}-${action}`),
    kind,
    title: intentWords[origin][type],
    detail: suggestion.reason,
    commandSuggestion: suggestion,
    sourceMessageId: null,
    turnMessageId,
    content: null,
    destinationDirectory: null,
    filename: null,
    contentKind: null,
    createdAt: nowIso(),
  };
}

/** What the model said with its call stands before the question. */
function ask(
  host: CorvantaBackendHost,
  { session, completion }: JudgedReply,
  approval: ApprovalRequest,
  { pendingIntent, ...notice }: ApprovalNotice & { pendingIntent?: PendingIntent } = {},
): Promise<SessionResponse> {
  // If the model said nothing but blanks, no empty message is put in the thread, and the intent
  // keeps its null `sourceMessageId`.
  if (!completion.content.trim()) return host.requestApproval(approval, { ...notice, pendingIntent });
  const said = createMessage("assistant", "Corvanta", completion.content);
  changeThread(host, session.id, {}, said);
  host.logAssistantMessages(session.id, [said], {
    providerMode: completion.mode,
    providerLabel: completion.providerLabel,
  });
  // The message has to exist first, because the intent points to its id. A question without an
  // intent, as for transfers, stays without one.
  return host.requestApproval(approval, {
    ...notice,
    pendingIntent: pendingIntent && { ...pendingIntent, sourceMessageId: said.id },
  });
}
