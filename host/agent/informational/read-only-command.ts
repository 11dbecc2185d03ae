/*
 * Runs a command that only reads, without asking the user, and returns its output to the model as
 * evidence. The command must first be recognised as read-only and then be allowed by the session's
 * current permissions. When it ends, artifacts go into the history only if the same work and turn
 * are still active, while the model gets the output in either case.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import { addToHistory } from "../../actions/executor/execution-history.ts";
import { buildToolActionResultFromCommandRecord } from "../../actions/results/tool-action-result.ts";
import { trimOutput } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildRunCommandSuggestionFromToolCall, isReadOnlyRunCommandToolCall } from "../plans/command-suggestions.ts";
import { buildRunResultContent } from "../tools/tool-results.ts";
import { watchOwner } from "./file-authority-guard.ts";
import { type InformationalCall, withEvidenceLine } from "./informational-call.ts";
import { asCommand, endStep, runToolCommand, unsupportedCall } from "./tool-command.ts";

export async function runReadOnlyCommand(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, ownerId, ledger, round } = call;
  const suggestion = isReadOnlyRunCommandToolCall(toolCall) && buildRunCommandSuggestionFromToolCall(toolCall);
  if (!suggestion) return unsupportedCall(toolCall);
  if (!mayRunUnasked(host, call)) {
    return toolErrorResult(
      toolCall,
      "This command was not run: it reads paths that need the user's approval. Use read_file for a single file.",
    );
  }

  return asCommand(host, call, suggestion, async () => {
    // Both are taken before the command starts, because the user may send a new message or stop
    // the work while it runs.
    const turnMessageId = host.activeRuntimeTurnMessageId;
    const isSameWork = watchOwner(host, ownerId);
    const record = await runToolCommand(host, call, suggestion, { terminalOutput: true });
    // A late record would otherwise appear under a turn that didn't produce it. Commands without
    // artifacts leave no entry here.
    if (record.artifacts.length > 0 && ownerId && isSameWork() && host.activeRuntimeTurnMessageId === turnMessageId) {
      const stamped = { ...record, turnMessageId: turnMessageId ?? undefined };
      addToHistory(host, ownerId, stamped);
      reportArtifacts(host, call, suggestion, stamped);
    }
    const succeeded = record.status === "completed";
    // Blank streams are left out, so a command that wrote only to stderr shows no empty line
    // before it.
    endStep(call, succeeded, record.summary, trimOutput([record.stdout, record.stderr].filter(isNonBlank).join("\n")));

    const content = buildRunResultContent(record);
    // A failed command is recorded too, marked as such, but its id is withheld, so the model gets
    // nothing to cite.
    const observation = ledger?.recordCommandOutput({ toolActionId: toolCall.id, round, content, succeeded });
    return {
      tool_use_id: toolCall.id,
      content: withEvidenceLine(content, succeeded ? observation?.id : null),
      is_error: !succeeded,
    };
  });
}

/** The rules can have changed since the call was sorted, and its paths can be ones that `read_file` may not open. */
function mayRunUnasked(host: CorvantaBackendHost, { toolCall, ownerId }: InformationalCall): boolean {
  const session = host.sessions.get(ownerId ?? "");
  // Anything but a clear "allow" counts as no, including a missing session, a session without a
  // workspace and a missing decision.
  return !!session?.workspacePath && host.providerCommandPermission(session, toolCall)?.decision === "allow";
}

function reportArtifacts(
  host: CorvantaBackendHost,
  { step }: InformationalCall,
  suggestion: CommandSuggestion,
  record: ExecutionRecord,
): void {
  // Any status other than "completed" is reported as a failure.
  const eventName = record.status === "completed" ? "tool_completed" : "tool_failed";
  const result = buildToolActionResultFromCommandRecord(record, suggestion);
  host.pushToolActionStep(eventName, result, record.label, record.summary, step.agentRole);
}
