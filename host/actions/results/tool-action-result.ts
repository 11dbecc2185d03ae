// The uniform reports of commands and approvals.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolActionResult, ToolActionStatus } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalDecision, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import { nowIso } from "../../core/clock.ts";
import { isNativeFilesystemCommandSuggestion, isWebCommand } from "../local/command-kinds.ts";
import { inferToolActionAdapterId, inferToolActionKind } from "./action-adapters.ts";
import { toolActionErrorFromCommandRecord } from "./failure-excerpt.ts";

/**
 * Applies to links found in web output only; the record's own artifacts are not limited.
 */
const MAX_LINK_ARTIFACTS = 8;

/**
 * Reports have no timeout status, so a timeout is folded into "failed". Typed as a full Record,
 * the table stops compiling when a new record status has no entry.
 */
const statusOfRecord: Record<ExecutionRecord["status"], ToolActionStatus> = {
  running: "running",
  completed: "succeeded",
  failed: "failed",
  timeout: "failed",
};

const statusOfDecision: Record<ApprovalDecision, ToolActionStatus> = {
  pending: "awaiting_approval",
  approved: "succeeded",
  rejected: "cancelled",
};

/** Without the plan of a file action: a thread would store the whole file for each of its edits. */
function commandOf(suggestion: CommandSuggestion) {
  const { command, executable, args } = suggestion;
  // Only the first argument of a file action is kept. Other commands keep their full argument
  // list.
  return { command, executable, args: isNativeFilesystemCommandSuggestion(suggestion) ? args.slice(0, 1) : args };
}

/** The result of a command that has not finished. */
export function buildToolActionResultFromSuggestion(
  suggestion: CommandSuggestion,
  executionId: string,
  status: ToolActionStatus,
  turnMessageId: string | null,
  startedAt: string,
): ToolActionResult {
  // The execution id serves as both action id and command execution id, so the running, progress
  // and final reports of one execution share an identity.
  return {
    actionId: executionId,
    adapterId: inferToolActionAdapterId(suggestion),
    actionKind: inferToolActionKind(suggestion),
    status,
    taskId: null,
    turnMessageId,
    commandExecutionId: executionId,
    approvalId: null,
    summary: suggestion.label,
    startedAt,
    finishedAt: null,
    command: commandOf(suggestion),
    artifacts: [],
    approval: null,
    error: null,
    metadata: { suggestionId: suggestion.id, permissionLevel: suggestion.permissionLevel },
  };
}

export function buildRunningToolActionProgressResult(
  suggestion: CommandSuggestion,
  executionId: string,
  startedAt: string,
  turnMessageId: string | null,
  summary: string,
  metadata: Record<string, unknown>,
): ToolActionResult {
  const running = buildToolActionResultFromSuggestion(suggestion, executionId, "running", turnMessageId, startedAt);
  // Progress metadata is added to the suggestion's id and permission level, and a progress key of
  // the same name would win.
  return { ...running, summary, metadata: { ...running.metadata, ...metadata } };
}

export function buildToolActionResultFromCommandRecord(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
): ToolActionResult {
  const { executionId, turnMessageId = null, startedAt, command, stdout, stderr, exitCode } = record;
  const status = statusOfRecord[record.status];
  // The base report supplies ids, adapter and kind; the fields after the spread replace its
  // placeholders. Metadata is replaced as a whole here, not merged, so suggestionId and
  // permissionLevel give way to the record's command id and label.
  return {
    ...buildToolActionResultFromSuggestion(suggestion, executionId, status, turnMessageId, startedAt),
    summary: record.summary,
    finishedAt: record.finishedAt,
    command: { ...commandOf(suggestion), command, stdout, stderr, exitCode },
    artifacts: toolActionArtifactsFromCommandRecord(record, suggestion),
    resultSummary: record.resultSummary ?? null,
    error: toolActionErrorFromCommandRecord(record),
    metadata: { commandId: record.commandId, label: record.label },
  };
}

/** The record's own artifacts, then the links of a web action that are not among them. */
export function toolActionArtifactsFromCommandRecord(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
): ExecutionArtifact[] {
  // Copies each artifact and turns an absent `exists` into an explicit null, so a report says
  // "unknown" the same way for files and links.
  const own = record.artifacts.map((artifact) => ({ ...artifact, exists: artifact.exists ?? null }));
  const links = extractWebArtifactsFromRecord(record, suggestion);
  // When a link has the same path as one of the record's own artifacts, the record's version is
  // kept and the link dropped.
  return [...own, ...links.filter((link) => !own.some(({ path }) => path === link.path))];
}

export function extractWebArtifactsFromRecord(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
): ExecutionArtifact[] {
  // Only completed web commands yield links, so addresses in an error page or in ordinary command
  // output do not become artifacts.
  if (record.status !== "completed" || !isWebCommand(suggestion)) return [];
  const links = new Map<string, ExecutionArtifact>();
  // The address ends at the first closing parenthesis, and only http and https targets match, so
  // relative links are passed over.
  for (const [, text = "", address = ""] of record.stdout.matchAll(/\[([^\]]+)\]\((https?:\/\/[^)]+)\)/g)) {
    const path = address.trim();
    // HTML entities are removed from the label. If nothing is left, as with `[&amp;](…)`, the
    // address itself becomes the label.
    const label = text.replace(/&[#a-z0-9]+;/gi, "").trim() || path;
    // The first label for an address stays, and the map keeps the order in which addresses appear.
    if (!links.has(path)) links.set(path, { path, kind: "read", label, added: null, removed: null, exists: null });
    // The limit counts distinct addresses, because a repeated link does not increase the size.
    if (links.size === MAX_LINK_ARTIFACTS) break;
  }
  return [...links.values()];
}

export function buildToolActionResultFromApproval(
  approval: ApprovalRequest,
  decision: ApprovalDecision,
): ToolActionResult {
  const { id, kind, followUp, directSuggestion } = approval;
  const source = approvalSource(kind);
  // Undefined for requests without such an operation, in which case the metadata gets no operation
  // key at all.
  const operation = approval.wecomOperation?.request.operation;
  // An approved action gets a row of its own, which names it.
  const target = decision === "rejected" && approvalTarget(approval);
  // The approval's id is both action id and approval id, and no command execution is linked even
  // when a command is attached. A pending approval has no finish time. For the metadata, a
  // follow-up's title and detail take precedence over those of the request, and source, operation
  // and target appear only when there is something to say.
  return {
    actionId: id,
    adapterId: `approval.${kind}`,
    actionKind: "approval",
    status: statusOfDecision[decision],
    taskId: null,
    turnMessageId: approval.turnMessageId ?? null,
    commandExecutionId: null,
    approvalId: id,
    summary: approval.detail,
    startedAt: approval.createdAt ?? nowIso(),
    finishedAt: decision === "pending" ? null : nowIso(),
    command: directSuggestion ? commandOf(directSuggestion) : null,
    artifacts: [],
    approval: { approvalId: id, decision },
    error: null,
    metadata: {
      approvalKind: kind,
      permissionLabel: approval.permissionLabel,
      displayTitle: followUp?.title ?? approval.title,
      progressDetail: followUp?.detail ?? approval.detail,
      followUpId: followUp?.id ?? null,
      followUpKind: followUp?.kind ?? null,
      sourceActionId: followUp?.sourceActionId ?? null,
      sourceArtifactPath: followUp?.sourceArtifactPath ?? null,
      ...(source && { source }),
      ...(operation !== undefined && { operation }),
      ...(target && { target }),
    },
  };
}

/** The names of the files that the approval is about, or else its command. */
function approvalTarget({ filePermission, commandPermission, directSuggestion }: ApprovalRequest): string | undefined {
  const paths = filePermission?.operations.flatMap(({ targets }) => targets.map(({ path }) => path)) ?? [];
  // Duplicates are removed by display name, not by path, so two files with the same name in
  // different folders are listed once.
  const names = [...new Set(paths.map(displayNameForPath))].join(", ");
  // Without file targets the joined string is empty, and || rather than ?? is what lets the
  // command take over.
  return names || commandPermission?.command || directSuggestion?.command;
}

function approvalSource(kind: ApprovalRequest["kind"]): string | null {
  // One prefix covers the whole family of wecom kinds, while the other two sources are matched by
  // their exact kind. Kinds outside these have no source.
  if (kind.startsWith("wecom_")) return "wecom";
  if (kind === "ppt_stage") return "ppt";
  return kind === "feishu_doc_create" ? "feishu" : null;
}
