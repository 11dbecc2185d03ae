// Generated content as a write that waits for the user.
import { join } from "node:path";
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest, FilePermission } from "../../../shared/approvals/approval-request.ts";
import { generatedFileText, sanitizeGeneratedFileContent } from "../../actions/generated-content.ts";
import { buildFilesystemActionSuggestion } from "../../actions/local/filesystem-suggestion.ts";
import { canonicalDigest } from "../../core/canonical-digest.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { hostPlatform } from "../../core/platform.ts";
import { longestCarried } from "../../core/records/longest-carried.ts";
import { assertSafeFilePathSpelling, canonicalSecurityPath } from "../../permissions/security/canonical-path.ts";

/**
 * The two belong together: the request's `commandId` is the suggestion's `id`, so neither can be
 * rebuilt alone.
 */
export interface WriteApproval {
  suggestion: CommandSuggestion;
  approvalRequest: ApprovalRequest;
}

/**
 * Marks a suggestion that doesn't hold its content. It is copied at each use, so that no two
 * suggestions share one array.
 */
const batchArgs = ["filesystem-action-batch"];

/**
 * `Required` makes both keys mandatory, but a null turn id is still allowed.
 */
type Turn = Required<Pick<ApprovalRequest, "sessionId" | "turnMessageId">>;
type TextFile = Pick<GeneratedFile, "destinationDirectory" | "filename" | "content" | "editedFrom">;

/**
 * The one source of the path for the action, the texts and the permission targets, so that the
 * user approves the path that is written.
 */
const pathOf = ({ destinationDirectory, filename }: TextFile) => join(destinationDirectory, filename);

/**
 * Text of up to `longestCarried` characters travels inside the suggestion. Longer text is left out
 * of it and has to come from the session's pending intent.
 */
export function buildGeneratedContentWriteApproval(
  sessionId: string,
  turnMessageId: string | null,
  file: TextFile & { contentKind?: string | null },
): WriteApproval {
  // An empty kind falls back to "text" just as null does.
  const contentKind = file.contentKind || "text";
  // The final text is made first, so the length check, the suggestion and the text shown to the
  // user all rest on the same content.
  const content = generatedFileText({ ...file, contentKind });
  const label = contentKind === "html" ? "Write HTML file" : "Write file";
  const suggestion =
    content.length > longestCarried ? intentSuggestion(file, label) : writeSuggestion({ ...file, content }, label);
  return writeApproval({ sessionId, turnMessageId }, suggestion, {
    detail: `Approval required before writing the generated ${contentKind} into ${pathOf(file)}.`,
    editableText: content,
    editLabel: `Content to be written into ${file.filename} (review before approving; edits here are not applied)`,
  });
}

/** Throws for an unsafe path. The suggestion carries no content: the files travel in the session's pending intent. */
export function buildGeneratedContentBatchWriteApproval(
  sessionId: string,
  turnMessageId: string | null,
  files: readonly GeneratedFile[],
  includeFilePermission = true,
): WriteApproval {
  // All paths are checked before anything is built, whether or not a permission is asked for, so
  // one bad path stops the whole batch.
  for (const file of files) assertSafeFilePathSpelling(pathOf(file), hostPlatform());
  // A set keeps the order of first appearance: folders a, b, b give a as `folder` and one other,
  // which reads "a and 1 more directories".
  const [folder, ...others] = new Set(files.map((file) => file.destinationDirectory));
  const target = others.length > 0 ? `${folder} and ${others.length} more directories` : folder;
  const suggestion: CommandSuggestion = {
    id: timedId("write-generated-files"),
    label: `Write ${files.length} files`,
    command: `Write ${files.length} generated files into ${target}`,
    executable: HOST_NATIVE_EXECUTABLE,
    args: [...batchArgs],
    reason: `Write ${files.length} generated files and verify them on disk.`,
    permissionLevel: "approval_required",
  };
  // A file with an object among its values gets the permission even if the caller opted out.
  const hasNestedValue = files.flatMap(Object.values).some((value) => typeof value === "object" && value !== null);
  return writeApproval({ sessionId, turnMessageId }, suggestion, {
    detail: `Approval required before writing ${files.length} generated files into ${target}.`,
    ...((includeFilePermission || hasNestedValue) && { filePermission: filePermissionFor(files) }),
  });
}

/**
 * Always carries its content in the suggestion, whatever the length, and passes that same
 * suggestion on as `directSuggestion`.
 */
export function buildWebSummaryWriteApproval(
  sessionId: string,
  turnMessageId: string | null,
  file: TextFile,
): WriteApproval {
  // Trimmed first, so the file ends in exactly one line break.
  const content = `${sanitizeGeneratedFileContent(file.content).trim()}\n`;
  const suggestion = writeSuggestion({ ...file, content }, "Write file");
  return writeApproval({ sessionId, turnMessageId }, suggestion, {
    detail: `Approval required before writing the grounded web summary into ${pathOf(file)}.`,
    directSuggestion: suggestion,
  });
}

/** Like that of a batch: the content travels in the session's pending intent. */
const intentSuggestion = (file: TextFile, label: string): CommandSuggestion => ({
  ...writeSuggestion({ ...file, content: "" }, label),
  args: [...batchArgs],
});

/**
 * `replaces` is set only for an edit. It holds the hash of the bytes that the edit was made from,
 * while a plain write names no earlier version.
 */
function writeSuggestion(file: TextFile, label: string): CommandSuggestion {
  return buildFilesystemActionSuggestion(
    {
      kind: "write_file",
      destinationPath: pathOf(file),
      content: file.content,
      encoding: "utf8",
      createParentDirectories: true,
      ...(file.editedFrom && { replaces: file.editedFrom }),
    },
    { label },
  );
}

/**
 * `particulars` come last, so a caller's fields win over the common ones set here.
 */
function writeApproval(
  turn: Turn,
  suggestion: CommandSuggestion,
  particulars: Pick<ApprovalRequest, "detail"> & Partial<ApprovalRequest>,
): WriteApproval {
  const approvalRequest: ApprovalRequest = {
    id: timedId("approval"),
    kind: "command",
    title: suggestion.label,
    permissionLabel: "Local filesystem action approval",
    ...turn,
    commandId: suggestion.id,
    createdAt: nowIso(),
    ...particulars,
  };
  return { suggestion, approvalRequest };
}

/**
 * One operation for each file, in the order given, since the ids are made from the position. The
 * fingerprint covers the whole file record, so a change of content alone already gives another
 * one.
 */
function filePermissionFor(files: readonly GeneratedFile[]): FilePermission {
  const operations = files.map((file, index) => ({
    toolCallId: `generated-file-${index}`,
    operation: "write_file",
    inputFingerprint: canonicalDigest(file),
    targets: [{ path: pathOf(file), canonicalPath: canonicalSecurityPath(pathOf(file)) }],
  }));
  // The revision is stamped when the approval is staged.
  return { globalSecurityRevision: 0, operations };
}
