// What the user is shown of a batch of file calls.
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest, FileAccessOperation } from "../../../../shared/approvals/approval-request.ts";
import { normalizeReadFileToolCall } from "../../../agent/policy/read-arguments.ts";
import { canonicalSecurityPath } from "../../security/canonical-path.ts";
import { fileToolTargets } from "../../security/file-targets.ts";

/** Among file calls, a command is a copy or a move. */
export const changesFiles = ({ name }: ToolCallUse): boolean =>
  ["write_file", "edit_file", "run_command"].includes(name);

/** One line for each operation; `treeRemark` follows a folder that is taken with everything in it. */
export function describeOperations(operations: readonly FileAccessOperation[], treeRemark: string): string {
  return operations
    .map(({ operation, targets }) => {
      const paths = targets.map(({ path, recursive }) => (recursive ? path + treeRemark : path));
      return `${operation}: ${paths.join(" → ")}`;
    })
    .join("\n");
}

export function reviewOfChanges(calls: readonly ToolCallUse[]): Pick<ApprovalRequest, "editableText" | "editLabel"> {
  const changes = calls
    .filter(changesFiles)
    .map(({ name, input }) => JSON.stringify({ operation: name, ...input }, null, 2));
  return changes.length > 0
    ? { editableText: changes.join("\n\n"), editLabel: "Requested file changes (review only)" }
    : {};
}

/** The paths as the model wrote them, with what they stand for now. */
export function writtenPathBindings(calls: readonly ToolCallUse[], workspacePath: string | null) {
  return calls
    .flatMap((call) => fileToolTargets(normalizeReadFileToolCall(call), workspacePath))
    .map(({ path }) => ({ path, canonicalPath: canonicalSecurityPath(path) }));
}
