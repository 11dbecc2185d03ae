/*
 * Answers a `read_file` call by running a local read command and cutting its output down to the
 * page the model asked for. The file guard is checked around the command, so a read that lost its
 * permission meanwhile is thrown away. Only then is the text recorded as evidence and as known to
 * the session, and the result approved for the turn's cache.
 */
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { buildLocalActionCommand } from "../../actions/local/local-action-command.ts";
import { isPackedDocument, isPartialRead } from "../../actions/local/read-file.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { fileToolTargets } from "../../permissions/security/file-targets.ts";
import { buildLocalActionIntentFromToolCall } from "../plans/read-suggestions.ts";
import { type PageRequest, pageOf } from "../tools/file-pages.ts";
import { buildToolCallResultContent } from "../tools/tool-results.ts";
import { createFileAuthorityGuard } from "./file-authority-guard.ts";
import { type InformationalCall, withEvidenceLine } from "./informational-call.ts";
import { asCommand, endStep, runToolCommand, unsupportedCall } from "./tool-command.ts";

/** For a text that the model knows in part. */
const changeInPlace = " Change this file with edit_file: write_file would drop what you have not read.";

export async function readFile(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, policy, ledger, readTarget, round } = call;
  const intent = buildLocalActionIntentFromToolCall(toolCall, policy.workspacePath);
  if (!intent) return unsupportedCall(toolCall);
  const suggestion = buildLocalActionCommand(intent);

  return asCommand(host, call, suggestion, async () => {
    // Created before the command starts, since it compares everything later with the state it
    // finds now.
    const guard = createFileAuthorityGuard(host, call);
    const { label, status, stdout, stderr, summary } = await runToolCommand(host, call, suggestion, {
      guard: guard.check,
    });
    // Must come before the text is recorded or returned: the output may stem from a file that the
    // call may no longer read.
    guard.check();
    endStep(call, status === "completed", `${suggestion.command}\n${summary}`);
    if (status !== "completed") return toolErrorResult(toolCall, `File read failed: ${stderr || summary}`);

    const observation =
      readTarget &&
      ledger?.recordRead({
        toolActionId: toolCall.id,
        toolName: "read_file",
        resource: readTarget,
        round,
        content: stdout,
      });
    // The heading is split off so that pages and known ranges count from the first character of
    // the document's own text. Without a heading its length is 0.
    const [heading = ""] = /^DocumentEvidence: .*\r?\n\r?\n/.exec(stdout) ?? [];
    const content = stdout.slice(heading.length);
    const { text, start, note } = pageOf(content, requestedPage(toolCall), isPartialRead(heading));
    const howToChange = text && !isPackedDocument(intent.sourcePath ?? "") ? changeInPlace : "";
    const result = buildToolCallResultContent(label, heading + text, stderr);
    const told = withEvidenceLine(note ? `${result}\n\n[${note}${howToChange}]` : result, observation?.id);
    const [file] = fileToolTargets(toolCall, policy.workspacePath);
    if (call.ownerId && file) {
      // The whole content is handed over along with the range that the model was shown, so the
      // unseen part stays distinguishable.
      host.knownTexts.noteRead(call.ownerId, file.path, content, { start, end: start + text.length });
    }
    return guard.approve({ tool_use_id: toolCall.id, content: told, is_error: false });
  });
}

/** Models send numbers as text too, and 0 or null for what they mean to leave out. */
function requestedPage({ input }: ToolCallUse): PageRequest {
  // "3" gives 3 and 2.7 gives 2; 0, null, negative numbers and words give undefined.
  const count = (value: unknown) => (Number(value) >= 1 ? Math.floor(Number(value)) : undefined);
  return { offset: count(input.offset), column: count(input.column), limit: count(input.limit) };
}
