import { readFileSync } from "node:fs";
import type { ApprovalRequest, FileEdit } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import { changedLines } from "../../actions/files/changed-lines.ts";
import { isUnseenFile, overwritesOf, type WholeWrite } from "../../actions/files/overwrites.ts";
import { exactDiff } from "../../actions/files/shown-diff.ts";
import { reportsOf } from "../../actions/local/command-kinds.ts";
import { filesystemActionPlansForExecution } from "../../agent/side-effects/execution-plans.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { decodeText } from "../../core/decode-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { plannedFileOperation } from "../gate/files/file-operation.ts";
import { fileRulesOf } from "../security/file-rules.ts";

/**
 * Binds the approval of a file action to the rules of this moment, and to the files that its paths stand for now: the
 * user's answer then covers those files, and no others that a link may lead to later.
 */
export function withFilePermission(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): ApprovalRequest {
  const plans = plansOf(host, approval, session);
  const operations = approval.filePermission?.operations ?? plans.map(plannedFileOperation);
  if (operations.length === 0) return withReplacedReports(host, approval);
  const globalSecurityRevision = host.securityCenterSettings.revision;
  const filePermission = { ...approval.filePermission, globalSecurityRevision, operations };
  const shown = approval.overwrites;
  const overwrites = overwritesOf(wholeWritesOf(approval, plans), fileRulesOf(host)).map((overwrite) =>
    shown && isUnseenFile(overwrite.path, shown) ? { ...overwrite, changedMeanwhile: true as const } : overwrite,
  );
  return {
    ...approval,
    filePermission,
    overwrites,
    edits: approval.edits ?? Object.fromEntries(plans.flatMap(editOf)),
  };
}

/**
 * What an edit changes, by its path. It may replace every place where its text stands, which only the file tells. This
 * holds as long as the edit does, since that is bound to the file as it is now.
 */
export function editOf(plan: FilesystemActionPlan): [path: string, edit: FileEdit][] {
  if (plan.kind !== "write_file" || plan.replaces === undefined || plan.encoding !== "utf8") return [];
  const { destinationPath: path, content } = plan;
  try {
    const before = decodeText(readFileSync(path))?.text ?? "";
    const { added, removed } = changedLines(before, content);
    return [[path, { lines: Math.max(added ?? 0, removed), ...exactDiff(path, before, content) }]];
  } catch {
    // A file that is gone by now can't be edited either.
    return [];
  }
}

/** A scan of resumes names its report after the keyword, so the next one replaces a table that the user may have edited. */
function withReplacedReports(host: CorvantaBackendHost, approval: ApprovalRequest): ApprovalRequest {
  const reports = approval.directSuggestion ? reportsOf(approval.directSuggestion) : [];
  const overwrites = overwritesOf(
    reports.map((path) => ({ path })),
    fileRulesOf(host),
  );
  return overwrites.length > 0 ? { ...approval, overwrites } : approval;
}

/** Returns true if approving would replace a file that changed or appeared while the approval waited. */
export function overwritesUnseenFile(host: CorvantaBackendHost, approval: ApprovalRequest, session: Session): boolean {
  const writes = wholeWritesOf(approval, plansOf(host, approval, session));
  return writes.some(({ path }) => isUnseenFile(path, approval.overwrites ?? []));
}

/** An edit isn't among them: it names both of its sides, and is checked against its file when it runs. */
function wholeWritesOf(approval: ApprovalRequest, plans: readonly FilesystemActionPlan[]): WholeWrite[] {
  if (approval.kind === "file_access") {
    const writes = approval.filePermission?.operations.filter(({ operation }) => operation === "write_file") ?? [];
    const paths = new Set(writes.flatMap(({ targets }) => targets.map(({ path }) => path)));
    return [...paths].map((path) => ({ path }));
  }
  return plans.flatMap((plan) =>
    plan.kind === "write_file" && plan.replaces === undefined
      ? { path: plan.destinationPath, text: plan.encoding === "utf8" ? plan.content : undefined }
      : [],
  );
}

function plansOf(host: CorvantaBackendHost, approval: ApprovalRequest, session: Session): FilesystemActionPlan[] {
  const suggestion = approval.kind === "command" && host.approvalCommandSuggestion(approval, session);
  if (!suggestion) return [];
  return filesystemActionPlansForExecution(host.pendingNativeFilesystemPlan(session, suggestion), suggestion) ?? [];
}
