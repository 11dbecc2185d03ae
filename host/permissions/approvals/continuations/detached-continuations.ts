// Continuations that go on after the page has its response, and so have to tell of a failure themselves.
import type { ApprovalKind, ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { failTaskChain } from "../thread-updates.ts";

/**
 * The wording and labels for one kind of approval. The title is a function because it may need the
 * approval, as with a project's label.
 */
interface FailureReport {
  chainPhase: string;
  title(approval: ApprovalRequest): string;
  nextStep: string;
  stepKind: TaskRuntimeStep["kind"];
  logTag: string;
}

/**
 * Being listed here has two effects: it makes runsDetached true for the kind, and it gives
 * reportDetachedFailure its texts. A kind added here therefore has to be one whose caller may stop
 * waiting for it.
 */
const failureReports: Partial<Record<ApprovalKind, FailureReport>> = {
  command: {
    chainPhase: "command-continuation-failed",
    title: ({ title }) => `${title} failed`,
    nextStep: "Review the command continuation error before retrying the approval.",
    stepKind: "command",
    logTag: "[command-approval]",
  },
  website_cloner_evidence: {
    chainPhase: "website-cloner-evidence-continuation-failed",
    title: () => "Website Cloner target evidence collection failed",
    nextStep: "Review the target evidence error before retrying the Website Cloner task.",
    stepKind: "provider",
    logTag: "[website-cloner-evidence]",
  },
  node_project: {
    chainPhase: "node-project-continuation-failed",
    title: ({ nodeProject }) => `${nodeProject?.projectLabel ?? "Node Project"} project generation failed`,
    nextStep: "Review the generation error before retrying the project approval.",
    stepKind: "provider",
    logTag: "[node-project]",
  },
};

export const runsDetached = ({ kind }: ApprovalRequest): boolean => kind in failureReports;

/**
 * Shows the failure on the thread in place of the response that has already gone out. It stays
 * silent for a kind without a report, for a thread that is gone and for a failure already told.
 */
export function reportDetachedFailure(host: CorvantaBackendHost, approval: ApprovalRequest, error: unknown): void {
  const { sessionId, kind, turnMessageId = null } = approval;
  const report = failureReports[kind];
  if (!report || !host.getLiveContinuationOwner(sessionId)) return;
  const chain = host.taskChains.getChain(sessionId);
  // A failed chain counts as told just when it contains this approval's turn. If an earlier turn
  // failed and this one is not among its messages, the report is still made.
  const hasToldItself = chain?.state === "failed" && chain.turnMessageIds.includes(turnMessageId ?? "");
  if (hasToldItself) return;

  const title = report.title(approval);
  const reason = errorMessage(error);
  try {
    // Comes first, so that the summary and the step that follow are set with this approval's turn
    // as the current one.
    host.setRuntimeTurnMessageId(turnMessageId);
    failTaskChain(host, sessionId, report.chainPhase);
    host.setRuntimeSummary("failed", { currentPhase: title, nextStep: report.nextStep, blockingReason: reason });
    host.pushRuntimeStep(report.stepKind, title, reason, "failed");
  } catch (failure) {
    // The prompt must still be settled.
    console.error(`${report.logTag} Failed to settle detached approval continuation:`, errorMessage(failure));
  }
}
