// Decides what becomes of the calls of a model reply that change something. One approval waits at a time.
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import { maxNoProgressInformationalToolRounds } from "../../agent/loop/limits.ts";
import { buildEditFileFailureToolResult, buildMultipleEditMatchUserMessage } from "../../agent/plans/edit-failure.ts";
import { normalizedWriteArtifactPath } from "../../agent/side-effects/equivalent-writes.ts";
import { findDuplicateToolCallId } from "../../agent/tools/tool-results.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { holdWecomReads, stageFeishuDocument, stageWecomWrite } from "./connector-approvals.ts";
import {
  feedback,
  fileChangesOf,
  type JudgedReply,
  judgeReply,
  nothingStaged,
  refuseForCorrection,
} from "./judged-reply.ts";
import { stageKnowledgeWrite } from "./knowledge-write.ts";
import { stageLocalAction } from "./local-action-approvals.ts";
import { mayCorrect, type SideEffectStagingRequest, type SideEffectStagingResult } from "./staging-records.ts";

/**
 * Null passes the reply on to the next branch. Anything else ends the search, even a `none` that
 * stages nothing.
 */
type Outcome = SideEffectStagingResult | null;
type Branch = (host: CorvantaBackendHost, reply: JudgedReply) => Outcome | Promise<Outcome>;

/** The first one that applies decides. */
const branches: Branch[] = [
  renderVideos,
  correctRejectedCalls,
  holdWecomReads,
  stageWecomWrite,
  stageFeishuDocument,
  stageKnowledgeWrite,
  correctFailedEdit,
  stageLocalAction,
];

export async function stageProviderContinuationSideEffectApproval(
  host: CorvantaBackendHost,
  request: SideEffectStagingRequest,
): Promise<SideEffectStagingResult> {
  const { session, continuation, completion, promptContext, ledger } = request;
  // The work runs in an async context that carries the session's id. A call from elsewhere
  // prepares the helper runtime, enters that context and calls itself again; the second pass finds
  // the id equal and goes on, so this nests once.
  if (executionContext.getStore() !== session.id) {
    host.ensureTransientHelperRuntime(session.id, session.workspacePath);
    return executionContext.run(session.id, () => stageProviderContinuationSideEffectApproval(host, request));
  }
  const { toolCalls = [] } = completion;
  const policyContext = host.providerToolPolicyContextByPromptContext.get(promptContext);
  // Results are kept by call id, so two calls with the same id could not get an answer each. Such
  // a reply stages nothing.
  if (toolCalls.length === 0 || findDuplicateToolCallId(toolCalls) !== null || !policyContext) {
    return { type: "none", results: [] };
  }

  const turn = { ...continuation, priorToolResults: [...request.evidence], policyContext };
  const response = await host.stageFileAccessApproval(session, completion, turn, ledger);
  if (response) return { type: "approval", response };

  const reply = await judgeReply(host, request, policyContext);
  // Awaited one after another, since the branches write into the same `reply`. Rejected calls come
  // before the staging branches, so a single refusal keeps the calls beside it from being staged.
  for (const branch of branches) {
    const outcome = await branch(host, reply);
    if (outcome) return outcome;
  }
  return nothingStaged(reply);
}

/** The user confirmed a render in the studio, so it needs no approval here. */
async function renderVideos(host: CorvantaBackendHost, reply: JudgedReply): Promise<Outcome> {
  const renders = reply.sideEffects.filter(({ name }) => name === "video_corvanta_render");
  if (renders.length === 0) return null;
  for (const call of renders) {
    const result = await host.executeVideoCorvantaRenderToolCall(call, reply.policyContext, reply.turnMessageId);
    reply.results.set(call.id, result);
  }
  return feedback(reply, "replay");
}

function correctRejectedCalls(_host: CorvantaBackendHost, reply: JudgedReply): Outcome {
  if (reply.refusals.length === 0) return null;
  // Comes before the choice, so it holds for both ways out. A first refusal takes the set of known
  // reasons from 0 to 1 and earns another try; the same reason again leaves it at 1, and nothing
  // is staged.
  refuseForCorrection(reply);
  return mayCorrect(reply.correction, reply.refusals) ? feedback(reply, "correction") : nothingStaged(reply);
}

async function correctFailedEdit(host: CorvantaBackendHost, reply: JudgedReply): Promise<Outcome> {
  const { correction } = reply;
  const [failure] = (await fileChangesOf(reply)).failures;
  if (!failure) return null;
  const path = normalizedWriteArtifactPath(failure.path ?? toolInputString(failure.toolCall, "path") ?? "");
  const earlierReason = correction?.editFailuresByResolvedPath.get(path);
  // Ends the turn when the path failed for this same reason last time and the failure has a
  // message about multiple matches. Otherwise the edit may still go back to the model.
  const unresolved = earlierReason === failure.reason && buildMultipleEditMatchUserMessage(failure);
  if (unresolved) {
    host.pushRuntimeStep("command", "edit_file 多匹配未解决", unresolved, "failed");
    return { type: "terminal", content: unresolved };
  }

  // Replaces the older reason, so failures A, B, A on one path do not count as a repeat.
  correction?.editFailuresByResolvedPath.set(path, failure.reason);
  reply.results.set(failure.toolCall.id, buildEditFileFailureToolResult(failure, earlierReason !== undefined));
  refuseForCorrection(reply);
  // The count is shared by all paths, so failing on one new file after another cannot go on past
  // the limit.
  if (!correction || correction.editCorrectionRounds >= maxNoProgressInformationalToolRounds)
    return nothingStaged(reply);
  correction.editCorrectionRounds += 1;
  return feedback(reply, "correction");
}
