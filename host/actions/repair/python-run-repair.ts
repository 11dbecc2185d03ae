// When a script that the agent wrote fails on its first run, the model gets exactly one chance to repair it.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import {
  buildGeneratedPyRunFailureFeedback,
  extractPythonScriptNameFromCommand,
} from "../../agent/artifact-runs/completion-messages.ts";
import { buildToolCallHandlingPlan } from "../../agent/plans/handling-plan.ts";
import type { WriteFilePlan } from "../../agent/plans/plan-records.ts";
import { buildGeneratedContentWriteApproval } from "../../agent/plans/write-approvals.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { createMessage, getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread, saveAndRespond } from "../../permissions/approvals/thread-updates.ts";
import { buildCommandApproval } from "../../permissions/staging/command-approval.ts";
import { withSuggestionFirst } from "../outline/outline.ts";

/**
 * The file fields of a pending intent, for one that only runs a command.
 */
const noFile = { content: null, destinationDirectory: null, filename: null, contentKind: null };

/**
 * All three must hold: the run ended in any state but "completed", its id marks it as a follow-up
 * run, and its command names a Python script. A failed Python command with another id is left
 * alone.
 */
export function isGeneratedPyArtifactRunFailure({ status, commandId, command }: ExecutionRecord): boolean {
  const runsPython = extractPythonScriptNameFromCommand(command) !== null;
  return status !== "completed" && commandId.startsWith("followup-run-") && runsPython;
}

/** The response with what the model proposed; null when no repair applies or it proposed nothing usable. */
export async function stageGeneratedPyRunRepairIfNeeded(
  host: CorvantaBackendHost,
  session: Session,
  record: ExecutionRecord,
  turnMessageId: string,
): Promise<SessionResponse | null> {
  // The key is the command's text within one session: the same command that fails again after its
  // repair gets no second one, while another script in that session still does.
  const attempt = `${session.id}:${record.command}`;
  if (!isGeneratedPyArtifactRunFailure(record) || host.generatedPyRunRepairAttempts.has(attempt)) return null;
  // Before the model is asked, so that a failing call uses it up as well.
  host.generatedPyRunRepairAttempts.add(attempt);

  const { toolCalls, content } = await askForRepair(host, session, record);
  // An empty project path becomes null, so that it isn't taken for a folder.
  const plan = await buildToolCallHandlingPlan(toolCalls, host.activeProject.path || null);
  // Looked up again because the session may have been deleted or replaced while the model was
  // answering; from here on the old object is no longer used.
  const live = host.sessions.get(session.id);
  if (!live) return null;
  if (plan?.type === "write_file") return stageRewrite(host, live, plan, turnMessageId);
  if (plan?.type === "run_command") {
    // The run goes through approval like the rewrite below, with the suggestion attached both to
    // the approval and to the pending intent.
    const { suggestion } = plan;
    const approval = { ...buildCommandApproval(session.id, suggestion), turnMessageId, directSuggestion: suggestion };
    const intent = { id: timedId("pending-tool-repair-run"), title: suggestion.label, turnMessageId, ...noFile };
    return stage(host, approval, suggestion, { ...intent, kind: "confirm_command" });
  }
  // Reached without a plan and with a plan of any other type. The model's words then become an
  // ordinary message; blank text counts as no answer, and the caller gets null.
  if (!content.trim()) return null;
  changeThread(host, session.id, {}, createMessage("assistant", "Corvanta", content.trim()));
  return saveAndRespond(host, session.id);
}

/**
 * Sends the user's latest prompt again together with the failed run as a tool result, so the model
 * sees both the task and what went wrong. It changes no file and runs nothing itself; the caller
 * decides what becomes of the answer.
 */
async function askForRepair(host: CorvantaBackendHost, session: Session, record: ExecutionRecord) {
  const script = extractPythonScriptNameFromCommand(record.command) ?? "the script";
  const detail = `Generated Python follow-up run failed; feeding stderr back to provider once for ${script}.`;
  host.pushRuntimeStep("provider", "Generated Python repair requested", detail, "active");

  // A session without a user prompt still gets its repair, with empty text in its place.
  const prompt = getLatestUserPrompt(session) ?? "";
  const context = await host.buildProviderPromptContext(session.id, { prompt });
  // The feedback stands alone: the previous content and calls are passed empty, since the run
  // didn't come from a tool call of this exchange.
  const toolResults = [buildGeneratedPyRunFailureFeedback(record)];
  return host.completePromptForSession(session.id, prompt, host.activeProject.path, host.developerSettings, context, {
    toolContinuation: { previousAssistantContent: "", previousToolCalls: [], toolResults },
  });
}

/**
 * Ends in one of two ways: the host writes the file at once and its response is returned, or the
 * write waits for the user's approval.
 */
async function stageRewrite(
  host: CorvantaBackendHost,
  session: Session,
  plan: WriteFilePlan,
  turnMessageId: string,
): Promise<SessionResponse> {
  const { suggestion, approvalRequest } = buildGeneratedContentWriteApproval(session.id, turnMessageId, plan);
  // The approval is built beforehand because its suggestion is needed on both paths; the request
  // itself is staged only when this returns nothing.
  const written = await host.executeScopedGeneratedPlan(session, plan, suggestion, turnMessageId);
  if (written) return written;
  // The intent holds the whole content, so the file can be written after the approval without
  // asking the model again. The key editedFrom is left out when the plan has none.
  const { content, destinationDirectory, filename, contentKind, editedFrom } = plan;
  return stage(host, approvalRequest, suggestion, {
    id: timedId("pending-tool-repair-write"),
    kind: "save_generated_file",
    title: "Repair generated Python script",
    turnMessageId,
    content,
    destinationDirectory,
    filename,
    contentKind,
    ...(editedFrom && { editedFrom }),
  });
}

/**
 * The common end of both repairs. Callers give what differs, and the omitted fields are filled in
 * here, so the intent's detail is always the text of its approval.
 */
function stage(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  commandSuggestion: CommandSuggestion,
  intent: Omit<PendingIntent, "detail" | "commandSuggestion" | "sourceMessageId" | "createdAt">,
): Promise<SessionResponse> {
  // Done before the approval is requested, so the outline already begins with the repair when the
  // host handles the request.
  host.executionOutline = withSuggestionFirst(host.executionOutline, commandSuggestion);
  const { detail } = approval;
  const pendingIntent = { ...intent, detail, commandSuggestion, sourceMessageId: null, createdAt: nowIso() };
  return host.requestApproval(approval, { pendingIntent });
}
