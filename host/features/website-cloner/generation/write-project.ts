// The project's approval came before its files were known. It stands for new files in the workspace, and for no others.

import { mkdir, writeFile } from "node:fs/promises";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { buildGeneratedContentBatchWriteApproval } from "../../../agent/plans/write-approvals.ts";
import { isInside } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { nameObject } from "../../../permissions/approvals/interrupted-actions.ts";
import { changeThread, suggestFirst } from "../../../permissions/approvals/thread-updates.ts";
import { fileApprovalTicketContext } from "../../../permissions/gate/call-contexts.ts";
import { assessFileTargets } from "../../../permissions/security/assess-file-targets.ts";
import { canonicalSecurityPath } from "../../../permissions/security/canonical-path.ts";
import { fileRulesOf } from "../../../permissions/security/file-rules.ts";
import { routineTaskContext } from "../../../permissions/staging/routine-context.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { decodeWebsiteClonerBinaryEvidence } from "../evidence/evidence-files.ts";
import { isTextFile, pathOfFile } from "../project/path-key.ts";
import { batchWriteIntent } from "../project/write-intent.ts";
import { isTaken, type ProjectTask } from "../project-task.ts";
import type { ApprovalCopy } from "./approval-copies.ts";
import { projectDirectoryFromWritePlan } from "./project-root.ts";

/**
 * The keys are also the permitted values of `ProjectWrite.scope`, so a new kind of project needs
 * an entry here first.
 */
const INTENT_PREFIXES = {
  game_live_demo_project: "pending-game-live-demo-write-batch",
  node_project: "pending-node-project-write-batch",
};

export interface ProjectWrite {
  approval: ApprovalRequest;
  scope: keyof typeof INTENT_PREFIXES;
  files: GeneratedFile[];
  copy: ApprovalCopy;
}

/** `isWritten` is false if the write has failed, was stopped or waits for the user. */
export async function writeProject(
  host: CorvantaBackendHost,
  task: ProjectTask,
  write: ProjectWrite,
): Promise<{ response: SessionResponse; isWritten: boolean }> {
  const { sessionId, turnMessageId } = task;
  // Comes before anything is staged or written, so an interrupted routine task leaves neither
  // files nor a new request behind.
  const interrupted = host.interruptedRoutineTask(requireSession(host, sessionId));
  if (interrupted) return { response: interrupted, isWritten: false };

  // All binary files are decoded before the first one is written, so content that makes decoding
  // throw leaves no partial set of pictures on disk.
  const binaries = new Map(
    write.files.filter((file) => !isTextFile(file)).map((file) => [file, decodeWebsiteClonerBinaryEvidence(file)]),
  );
  const { decision } = assessFileTargets(
    write.files.map((file) => ({ path: pathOfFile(file) })),
    fileRulesOf(host),
  );
  const unapproved = unapprovedPaths(task, write.files);
  // Permission by the file rules is not enough: with three allowed files of which one already
  // exists, the user is asked. A decision other than these two goes on to the execution below, but
  // without the binary files being written here.
  if (decision === "ask" || (decision === "allow" && unapproved.length > 0)) {
    return { response: await askForWrite(host, task, write, unapproved), isWritten: false };
  }

  const folder = projectDirectoryFromWritePlan(write.files);
  if (decision === "allow" && folder) nameObject(host, sessionId, folder);
  // A batch travels in the thread and is saved with it, which the pictures would make heavy.
  if (decision === "allow") await writeNewFiles(binaries);
  const files = write.files.filter(isTextFile);
  const { suggestion, pendingIntent } = stageWrite(host, task, { ...write, files });
  changeThread(host, sessionId, { pendingIntent, summary: write.copy.title });
  // Read again after the thread change, so that the execution works with the session that holds
  // the staged intent.
  const session = requireSession(host, sessionId);
  const plan = { type: "write_files", files, approvalScope: write.scope } as const;
  // Without overwrites, the ticket refuses a file that has appeared since the check.
  const ticket = { ...write.approval, filePermission: undefined, overwrites: [] };
  // A routine task runs the plan under its own scope. Otherwise the project's approval serves as
  // the ticket, valid only for what runs inside this callback.
  const response = routineTaskContext.getStore()
    ? await host.executeScopedGeneratedPlan(session, plan, suggestion, turnMessageId)
    : await fileApprovalTicketContext.run(ticket, () =>
        host.executeSuggestedCommandInternal(session, suggestion, { turnMessageId, projectFileBatch: true }),
      );
  // No response means that the write needs the user after all. Only the text files are asked for:
  // after an allowed decision the pictures are already on disk and would now count as existing
  // files.
  if (!response) return { response: await askForWrite(host, task, { ...write, files }, []), isWritten: false };
  const [newest] = response.executionHistory;
  // The first history entry is taken as the newest. Its id must match too, or an earlier completed
  // command could pass for this write.
  return { response, isWritten: newest?.commandId === suggestion.id && newest.status === "completed" };
}

function unapprovedPaths({ workspacePath }: ProjectTask, files: readonly GeneratedFile[]): string[] {
  const workspace = canonicalSecurityPath(workspacePath);
  // Both sides are made canonical, so two spellings of one folder compare as equal. In workspace
  // `/w`, a new `/w/app/a.ts` passes, while an existing `/w/app/b.ts` or a new `/x/c.ts` is
  // returned.
  return files.map(pathOfFile).filter((path) => isTaken(path) || !isInside(canonicalSecurityPath(path), workspace));
}

async function writeNewFiles(contents: ReadonlyMap<GeneratedFile, Buffer>): Promise<void> {
  for (const [file, bytes] of contents) {
    await mkdir(file.destinationDirectory, { recursive: true });
    // The `wx` flag makes the write fail if the file exists, which covers one that has appeared
    // since `unapprovedPaths` looked. An error stops the remaining files as well.
    await writeFile(pathOfFile(file), bytes, { flag: "wx" });
  }
}

function askForWrite(
  host: CorvantaBackendHost,
  task: ProjectTask,
  write: ProjectWrite,
  unapproved: readonly string[],
): Promise<SessionResponse> {
  // Staged afresh with exactly the files passed in, so the first request includes the pictures and
  // one made after a missing response does not.
  const { approvalRequest, pendingIntent } = stageWrite(host, task, write);
  const listed = (heading: string, paths: readonly string[]) => (paths.length > 0 ? [heading, ...paths] : []);
  // Each path appears under one heading at most: an existing file outside the workspace is listed
  // as a replacement. Empty groups lose their heading too.
  const detail = [
    ...listed("将替换这些已有的文件：", unapproved.filter(isTaken)),
    ...listed(
      "这些文件在工作区之外：",
      unapproved.filter((path) => !isTaken(path)),
    ),
    approvalRequest.detail,
  ].join("\n");
  // The chain event is sent only if the call reports true.
  if (host.taskChains.setAwaitingApproval(task.sessionId, true)) host.emitChainEvent(task.sessionId);
  host.setRuntimeSummary("awaiting_approval", { nextStep: "Review the files before they are written." });
  return host.requestApproval({ ...approvalRequest, detail }, { pendingIntent, summary: write.copy.title });
}

/**
 * Turns the files into a suggestion, an approval request and a pending intent that belong
 * together. It also changes the thread through `suggestFirst`, for a direct write as well as for a
 * request.
 */
function stageWrite(host: CorvantaBackendHost, task: ProjectTask, { files, scope, copy }: ProjectWrite) {
  const { sessionId, turnMessageId } = task;
  const { title, detail, command, reason } = copy;
  const batch = buildGeneratedContentBatchWriteApproval(sessionId, turnMessageId, files);
  // The batch's own id is kept under the project's texts, and `writeProject` later finds its
  // result in the history by that id.
  const suggestion = { ...batch.suggestion, label: title, command, reason };
  suggestFirst(host, suggestion);
  const write = { suggestion, approvalRequest: { ...batch.approvalRequest, title, detail } };
  const intent = batchWriteIntent(INTENT_PREFIXES[scope], write, turnMessageId, files);
  return { ...write, pendingIntent: { ...intent, approvalScope: scope } };
}
