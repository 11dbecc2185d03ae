// The host's own readers pass the command rules, so the file rules judge what they open.
import { hash, randomUUID } from "node:crypto";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { nowIso } from "../../core/clock.ts";
import { isInside } from "../../core/path-identity.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { stageAndRespond } from "../../permissions/gate/commands/command-approval.ts";
import { FILE_ACCESS_DENIED } from "../../permissions/gate/files/file-call-policy.ts";
import { permissionOwnerIfAny } from "../../permissions/gate/permission-owner.ts";
import type { AssessedFileTarget, FileTargetAssessment } from "../../permissions/security/assess-file-targets.ts";
import { canonicalSecurityTargetsMatch, pathWithinWorkspace } from "../../permissions/security/canonical-path.ts";
import { isDirectory } from "../../permissions/security/is-directory.ts";
import { walkForLinks } from "../../permissions/security/link-walk.ts";
import { nativeReadTargets } from "../local/command-kinds.ts";
import { withSuggestionFirst } from "../outline/outline.ts";
import { approvalCoversTargets, assessForRun } from "./assessed-targets.ts";
import { watchAuthority } from "./authority-snapshot.ts";

/** The response with which the run ends, or the guard to call before and after the read; none for other commands. */
export async function authorizeDocumentRead(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  turnMessageId?: string | null,
): Promise<{ response: SessionResponse } | { guard: (() => void) | null }> {
  // An empty list means that the command isn't one of the host's own readers, so it gets neither a
  // decision nor a guard here.
  const readTargets = nativeReadTargets(suggestion);
  if (readTargets.length === 0) return { guard: null };
  const assessment = assessForRun(host, readTargets);
  const { decision, targets } = assessment;
  // A denial ends the run before any approval or grant is looked at, so neither can lift it.
  if (decision === "deny") {
    const { id, label, command } = suggestion;
    return { response: await host.finalizeCommandFailure(session, id, label, command, FILE_ACCESS_DENIED) };
  }

  // A function and not a value: the guard runs later, and must see the continuation that the
  // session has at that time.
  const continuing = () => host.approvalContinuationsBySession.get(session.id);
  // An allowed read still asks where a link leads out of the project. Say the rules allow `docs`,
  // but its canonical path lies outside the workspace: the user is asked, unless the approval
  // being answered covers the targets or a grant does.
  const mustAsk =
    (decision === "ask" || leadsOutOfProject(session.workspacePath, assessment)) &&
    !approvalCoversTargets(host, continuing(), session.id, targets) &&
    !isGranted(host, session.id, assessment);
  if (mustAsk) {
    host.executionOutline = withSuggestionFirst(host.executionOutline, suggestion);
    const approval = documentApproval(host, session, suggestion, targets, turnMessageId);
    return { response: stageAndRespond(host, session, approval) };
  }

  // Nothing is awaited between the assessment and this line, so what is watched belongs to the
  // same moment as the decision. The guard compares against it each time it is called.
  const stillHolds = watchAuthority(host, session.id);
  return {
    guard() {
      // Only a continuation with a file permission can go stale. A read that the rules or a grant
      // let through has none, and rests on the two other conditions.
      const isStale = continuing()?.filePermission && !host.filePermissionIsCurrent(continuing());
      if (isStale || !stillHolds() || !canonicalSecurityTargetsMatch(targets)) {
        throw new Error("Document file authority changed before access.");
      }
    },
  };
}

/** The user names a file or folder of the project, and can't know where its maker has linked it to. */
function leadsOutOfProject(workspacePath: string, { targets, allowedPaths }: FileTargetAssessment): boolean {
  // A path that is null counts as not outside, so it alone never makes the user be asked.
  const isOutside = (path: string | null) => path !== null && !pathWithinWorkspace(workspacePath, path);
  // Only targets that are named inside the workspace count, as one named outside is no surprise to
  // the user; paths listed as allowed are left out too. For a recursive read, the folder's own
  // canonical path is tested first, and the links beneath it are walked only if that lies inside.
  return targets
    .filter(({ path }) => workspacePath && isInside(path, workspacePath) && !allowedPaths.includes(path))
    .some(
      ({ canonicalPath, recursive }) =>
        isOutside(canonicalPath) ||
        (recursive && isDirectory(canonicalPath) && [...walkForLinks(canonicalPath)].some(isOutside)),
    );
}

/**
 * Two ways lead to a yes: full access for targets within the workspace, or a file grant for every
 * target. The caller has already returned on an empty target list, which `every` would otherwise
 * accept.
 */
function isGranted(host: CorvantaBackendHost, sessionId: string, assessment: FileTargetAssessment): boolean {
  const { reason, targets, recursivePreflight } = assessment;
  const owner = permissionOwnerIfAny(host, sessionId);
  // Neither full access nor a grant answers for a sensitive path: only an approval that covers it
  // spares the question.
  if (!owner || reason === "sensitive_path") return false;
  // Full access yields to a rule that was configured to ask. One target beyond the owner's
  // workspace is enough to lose this way for the whole read.
  const isFullRead =
    host.permissionAccess.isFullAccess(owner) &&
    reason !== "configured_ask" &&
    targets.every(({ path }) => pathWithinWorkspace(owner.workspacePath, path));
  // The grant is asked for with both the name and the canonical path, so that it can be judged by
  // where the name leads.
  const hasGrant = ({ path, canonicalPath }: AssessedFileTarget) =>
    host.permissionAccess.permits(owner, { kind: "file", path, canonicalPath, access: "read" });
  // Grants count only if the look into the folders was completed; otherwise the targets may not
  // tell all that would be read. Full access doesn't depend on that.
  return isFullRead || (recursivePreflight.complete && targets.every(hasGrant));
}

function documentApproval(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  targets: AssessedFileTarget[],
  turnMessageId?: string | null,
): ApprovalRequest {
  // Covers the whole suggestion, its id included: a change to any field gives another fingerprint,
  // while the order of the keys makes no difference.
  const inputFingerprint = hash("sha256", canonicalJson(suggestion));
  // The approval carries the assessed targets and the revision of the security settings, so that
  // its answer can later be held against the state in which the question was put.
  return {
    id: `approval-file-${randomUUID()}`,
    kind: "command",
    title: "Approve document access",
    detail: `Read document: ${targets.map(({ path }) => path).join(", ")}`,
    permissionLabel: "File access approval (once)",
    sessionId: session.id,
    directSuggestion: suggestion,
    turnMessageId: turnMessageId ?? getLatestUserTurnMessageId(session),
    filePermission: {
      globalSecurityRevision: host.securityCenterSettings.revision,
      operations: [{ toolCallId: suggestion.id, operation: "read_file", inputFingerprint, targets }],
    },
    createdAt: nowIso(),
  };
}
