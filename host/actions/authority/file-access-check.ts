// The checks that run right before each access to a file, under the lease of its action.
import { existsSync } from "node:fs";
import type { ApprovalRequest, Overwrite } from "../../../shared/approvals/approval-request.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import type { FilesystemAccessChecks } from "../../agent/side-effects/run-filesystem-plans.ts";
import { filesystemPlansMatchCurrentOutputs } from "../../agent/side-effects/written-files.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { fileApprovalTicketContext } from "../../permissions/gate/call-contexts.ts";
import { filePermissionCovers } from "../../permissions/gate/files/file-operation.ts";
import { matchesExecutedPendingIntent } from "../../permissions/gate/pending-intent.ts";
import type { AssessedFileTarget } from "../../permissions/security/assess-file-targets.ts";
import { canonicalSecurityTargetsMatch } from "../../permissions/security/canonical-path.ts";
import { routineTaskContext } from "../../permissions/staging/routine-context.ts";
import { replacesUnknownText } from "../files/known-texts.ts";
import { isUnseenFile, stampOfBytes } from "../files/overwrites.ts";
import type { CommandRun } from "../run/command-run.ts";
import { watchAuthority } from "./authority-snapshot.ts";

/**
 * The targets are the assessed paths of these plans. One plan can have two of them, a source and a
 * destination.
 */
interface FileAccess {
  run: CommandRun;
  plans: readonly FilesystemActionPlan[];
  targets: readonly AssessedFileTarget[];
}

/** The ticket of the running file operations, else the approval whose answer is being carried out. */
export function fileTicketOf(host: CorvantaBackendHost, sessionId: string): ApprovalRequest | undefined {
  // The ticket in the context of the running call wins over the session's continuation, so an
  // operation keeps its own ticket even if the map holds another.
  return fileApprovalTicketContext.getStore() ?? host.approvalContinuationsBySession.get(sessionId);
}

/**
 * Call this at the moment when the operations are authorized: the authority and ticket to compare
 * with are captured here, not at the first access.
 */
export function createAccessChecks(host: CorvantaBackendHost, access: FileAccess): FilesystemAccessChecks {
  const { run, plans, targets } = access;
  const checkFilesystemAccess = createFileAccessCheck(host, access);
  // Grouped, as plans can share a path: each of them then gets all the targets assessed for it.
  const targetsByPath = Map.groupBy(targets, ({ path }) => path);
  return {
    beforeAccess: () => checkFilesystemAccess(targets),
    // All of them have been checked before the first one.
    ...(plans.length > 1 && {
      // Time passes while earlier plans run, so each later one is checked anew, with its own paths
      // and only itself as the operation. A single plan needs no such step, since `beforeAccess`
      // has just covered the same targets.
      beforeOperationAccess: (plan) =>
        checkFilesystemAccess(
          pathsOf(plan).flatMap((path) => targetsByPath.get(path) ?? []),
          [plan],
        ),
    }),
    ...createOverwriteChecks(host, run, fileTicketOf(host, run.sessionId)),
  };
}

/**
 * The source counts as well as the destination. The authorization builds its targets from this
 * same list, so the paths here match the keys of the grouped targets.
 */
export const pathsOf = (plan: FilesystemActionPlan): string[] =>
  "sourcePath" in plan ? [plan.sourcePath, plan.destinationPath] : [plan.destinationPath];

/** The files that an approval may replace: those that its card showed, and what it has written itself since. */
const replaceableFiles = new WeakMap<ApprovalRequest, Overwrite[]>();

function createOverwriteChecks(
  host: CorvantaBackendHost,
  { sessionId }: CommandRun,
  ticket: ApprovalRequest | undefined,
): FilesystemAccessChecks {
  const { knownTexts } = host;
  // A copy, so that later additions don't alter the approval itself. A second run under the same
  // ticket finds the list of the first, with its writes included. An empty list still counts: then
  // no existing file was shown on the card.
  const replaceable = ticket?.overwrites && (replaceableFiles.get(ticket) ?? [...ticket.overwrites]);
  if (ticket && replaceable) replaceableFiles.set(ticket, replaceable);
  // Whether the text was known must be noted before the edit, because afterwards the file no
  // longer holds that text.
  const editsOfKnown = new Set<string>();
  return {
    beforeReplace(plan) {
      const { destinationPath: path, replaces } = plan;
      // An edit replaces a part and is not refused here. A write of the whole file is held against
      // the approval's list if there is one, or else, under a ticket, against the texts that the
      // session knows. The test is for undefined because an empty value is still an edit.
      if (replaces !== undefined) {
        if (knownTexts.isKnown(sessionId, path)) editsOfKnown.add(path);
      } else if (replaceable) {
        if (isUnseenFile(path, replaceable)) throw new Error(changedSinceApproval(path));
      } else if (ticket && replacesUnknownText(host, sessionId, plan)) throw new Error(unknownText(path));
    },
    afterReplace({ destinationPath: path, replaces }, bytes) {
      // Without this the approval's own write would look like a foreign change. If it writes
      // `a.txt` twice, the second write finds the stamp of the first in the list.
      replaceable?.push({ path, stamp: stampOfBytes(bytes) });
      // After an edit of unknown text only the edited part is known, so the file isn't noted as a
      // whole.
      if (replaces === undefined || editsOfKnown.has(path)) knownTexts.noteWhole(sessionId, path, bytes);
    },
  };
}

const changedSinceApproval = (path: string) =>
  `${path} has changed since the write was approved, so it was not replaced. Read it again before you write it.`;

const unknownText = (path: string) =>
  `${path} was not replaced: it holds text that you have not read, or that has changed since. ` +
  "Read all of it with read_file, then write it with what must stay, or change a part with edit_file.";

/** A project can have hundreds of files: each is checked for its own path, and all together before and after. */
export function createProjectBatchChecks(
  host: CorvantaBackendHost,
  access: FileAccess,
  workspacePath: string,
): FilesystemAccessChecks {
  const { run, plans, targets } = access;
  const targetsByPath = Map.groupBy(targets, ({ path }) => path);
  // Keyed by the plan object itself: the runner must hand back these same objects, as an equal
  // copy isn't found. They are frozen so that none can be pointed at another path after its
  // targets were looked up.
  const targetsByPlan = new Map(
    Object.freeze(plans).map((plan) => {
      // Both errors arise while the checks are being built, before any file of the batch is
      // touched.
      if (plan.kind !== "write_file") throw new Error("Project file batches only support approved file writes.");
      const own = targetsByPath.get(plan.destinationPath);
      if (!own) throw new Error("Approved project file target is missing from the batch assessment.");
      return [Object.freeze(plan) as FilesystemActionPlan, own];
    }),
  );

  const ticket = fileTicketOf(host, run.sessionId);
  const intent = host.sessions.get(run.sessionId)?.pendingIntent;
  // Decided once, at the start. If the intent isn't the run's own, each check below throws, the
  // first one included. A run that captured no intent passes.
  const ownsIntent = !run.capturedIntent || matchesExecutedPendingIntent(intent, run.capturedIntent);
  const checkFilesystemAccess = createFileAccessCheck(host, access);
  // The batch stays the same only while the ticket is the identical object, the workspace path is
  // unchanged and the pending intent has the same id. Having no intent both times counts as the
  // same.
  function check(checked: readonly AssessedFileTarget[]): void {
    const session = host.sessions.get(run.sessionId);
    const isSameBatch =
      fileTicketOf(host, run.sessionId) === ticket &&
      session?.workspacePath === workspacePath &&
      ownsIntent &&
      session.pendingIntent?.id === intent?.id;
    if (!isSameBatch) throw new Error("Approved project file batch ownership or input changed before native access.");
    checkFilesystemAccess(checked);
  }

  // With 300 files of one target each, this makes 300 target checks before, one for each file and
  // 300 after: 900 in all. Checking every target before each file would take 90,000.
  return {
    beforeAccess: () => check(targets),
    beforeOperationAccess(plan) {
      const own = targetsByPlan.get(plan);
      if (!own) throw new Error("The filesystem operation is not part of the approved project batch.");
      check(own);
    },
    afterBatch: () => check(targets),
    ...createOverwriteChecks(host, run, ticket),
    stopOnFailure: true,
  };
}

/**
 * The outer part records the state at authorization, the inner one compares it with the present at
 * each access. Any difference throws, so the access doesn't take place.
 */
function createFileAccessCheck(host: CorvantaBackendHost, { run, plans }: FileAccess) {
  const { sessionId, turnMessageId } = run;
  const stillHolds = watchAuthority(host, sessionId);
  const ticket = fileTicketOf(host, sessionId);
  const isRoutine = routineTaskContext.getStore() !== undefined;

  return (targets: readonly AssessedFileTarget[], operations = plans): void => {
    // A write creates the folders on its way, and would build a workspace that was moved or deleted anew.
    const workspacePath = host.sessions.get(sessionId)?.workspacePath;
    if (workspacePath && !existsSync(workspacePath)) {
      throw new Error(`The workspace folder is gone, so no file was changed. No such folder: ${workspacePath}`);
    }
    if (isRoutine && !host.routineTaskFullAccess(sessionId)) {
      throw new Error("Routine task full access changed before native access.");
    }
    // With a file permission, the session's current ticket must still hold the identical
    // permission object, and that must cover the targets. If the approval is gone, the lookup
    // gives undefined, which differs, and the access is refused. Without one, the canonical paths
    // alone are compared.
    const targetsHold = ticket?.filePermission
      ? fileTicketOf(host, sessionId)?.filePermission === ticket.filePermission &&
        filePermissionCovers(host, ticket, targets)
      : canonicalSecurityTargetsMatch(targets);
    if (!stillHolds() || !targetsHold) {
      throw new Error("File authority or canonical targets changed before native access.");
    }
    // Only tickets with a scoped file authority are held to their own outputs. It comes last, when
    // authority and targets are known to hold.
    if (ticket && host.scopedFileAuthorityRevisions.has(ticket))
      assertOwnOutputs(host, sessionId, turnMessageId, operations);
  };
}

/** A grant to write generated files covers new files and the task's own, never one that somebody else has changed. */
function assertOwnOutputs(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
  plans: readonly FilesystemActionPlan[],
): void {
  const owner = host.permissionOwner(sessionId, turnMessageId);
  if (host.permissionAccess.isFullAccess(owner)) return;
  // Only writes can be foreign, and only if both tests fail: the target isn't accepted as a
  // generated one, and the file doesn't match what the plan's outputs should be now. One such plan
  // refuses all that were passed in.
  const isForeign = (plan: FilesystemActionPlan) =>
    plan.kind === "write_file" &&
    !host.permissionAccess.generatedTargetIsSafe(owner, plan.destinationPath) &&
    !filesystemPlansMatchCurrentOutputs([plan]);
  if (plans.some(isForeign)) {
    throw new Error(
      "The generated output changed outside this task before native access; approve the current file again.",
    );
  }
}
