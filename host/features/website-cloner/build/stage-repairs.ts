/*
 * Applies a set of repaired files as one write and continues with the build. It first tries to
 * write under an existing grant; if that gives no response, it stages a single approval for the
 * whole set and stores the continuation under it. The staged intent carries the files, so the
 * approval alone holds what is to be written.
 */
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { recordOfCommand } from "../../../actions/executor/execution-history.ts";
import { buildGeneratedContentBatchWriteApproval, type WriteApproval } from "../../../agent/plans/write-approvals.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { suggestFirst } from "../../../permissions/approvals/thread-updates.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { batchWriteIntent } from "../project/write-intent.ts";
import { awaitApproval, type WebsiteClonerBuildContinuation } from "./continuations.ts";
import { setChainWaiting } from "./loop-steps.ts";
import { verifyWebsiteClonerBuildAfterRepair } from "./verify-build.ts";

/** Begins the id of the intent that such an approval carries, by which it is known after a restart. */
export const REPAIR_INTENT = "pending-website-cloner-build-repair";

/** Writes the repaired files and builds again where a grant covers them; otherwise asks for all of them at once. */
export async function stageWebsiteClonerBuildRepairApproval(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  files: GeneratedFile[],
): Promise<void> {
  const { sessionId, turnMessageId } = continuation;
  const session = requireSession(host, sessionId);
  // Asked here and again after the attempted write, because the task can be interrupted during
  // that await and must then neither write nor ask.
  if (host.interruptedRoutineTask(session)) return;
  const noun = files.length === 1 ? "file" : "files";
  const { suggestion, approvalRequest } = repairWrite(continuation, files, noun);
  // A loop without a user message gets a generated id, which the write and the intent then share.
  const turn = turnMessageId ?? timedId("internal-build-repair");

  const written = await host.executeScopedGeneratedPlan(session, { type: "write_files", files }, suggestion, turn);
  if (written) {
    // A response alone doesn't prove the write. The build follows only if no approval is pending
    // and the record of this very suggestion is completed; otherwise it would test files that may
    // not be on disk.
    const isDone = !written.pendingApproval && recordOfCommand(written, suggestion.id)?.status === "completed";
    if (isDone) await verifyWebsiteClonerBuildAfterRepair(host, continuation, build);
    return;
  }
  if (host.interruptedRoutineTask(session)) return;

  // The same suggestion and request that are shown to the user go into the intent, so what is
  // approved and what is written can't differ.
  const intent = batchWriteIntent(REPAIR_INTENT, { suggestion, approvalRequest }, turn, files);
  const pendingIntent = { ...intent, sourceMessageId: turn };
  suggestFirst(host, suggestion);
  // Stored before the request goes out, so that an answer finds the loop it belongs to.
  awaitApproval(host, continuation, approvalRequest, { resumeBuildSuggestion: build });
  host.setRuntimeTurnMessageId(turnMessageId);
  // The verification status stays "failed" while the files wait, since the last check did fail and
  // nothing has been built since.
  host.setRuntimeSummary("awaiting_approval", {
    currentPhase: `Website Cloner build repair ready (${files.length} files)`,
    nextStep: "Approve the collected repair files; build verification will resume automatically.",
    blockingReason: approvalRequest.detail,
    verificationStatus: "failed",
  });
  const collected = `${files.length} repaired ${noun} collected in one approval.`;
  host.pushRuntimeStep("approval", "Website Cloner build repair approval staged", collected, "pending");
  setChainWaiting(host, sessionId, true);
  await host.requestApproval(approvalRequest, { pendingIntent, summary: session.summary });
}

/**
 * Rewords the general batch write approval for a repair. The general values are spread first and
 * only the texts replaced, so the suggestion keeps the id by which the caller finds its execution
 * record. Three files give the title "Repair 3 Website Cloner files", one gives "Repair 1 Website
 * Cloner file".
 */
function repairWrite(
  { sessionId, turnMessageId, projectDirectory }: WebsiteClonerBuildContinuation,
  files: GeneratedFile[],
  noun: string,
): WriteApproval {
  const { suggestion, approvalRequest } = buildGeneratedContentBatchWriteApproval(sessionId, turnMessageId, files);
  const title = `Repair ${files.length} Website Cloner ${noun}`;
  return {
    suggestion: {
      ...suggestion,
      label: title,
      command: `Write ${files.length} repaired Website Cloner ${noun} into ${projectDirectory}`,
      reason: "Apply the collected build repair files, then automatically rerun npm run build.",
    },
    approvalRequest: {
      ...approvalRequest,
      title,
      detail: `Approval required before writing ${files.length} repaired ${noun} into ${projectDirectory}. Build verification resumes automatically after the write.`,
    },
  };
}
