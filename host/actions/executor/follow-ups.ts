// What a finished run may lead the host to ask the user. Each returns null when there is nothing to ask.

import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { buildRunnableArtifactPreflight } from "../../agent/artifact-runs/preflight.ts";
import { buildRunnableArtifactFollowUpApproval } from "../../agent/artifact-runs/run-plan.ts";
import { timedId } from "../../core/clock.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread, suggestFirst } from "../../permissions/approvals/thread-updates.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { detectDependencyRepairPlan } from "../dependencies/repair-plan.ts";
import { isReadFileCommandSuggestion } from "../local/command-kinds.ts";
import { buildGeneratedArtifactRunPlanPhases } from "../outline/plan-phases.ts";
import { offerPaperResourceDownload } from "../papers/offer-download.ts";
import { refreshPanels } from "./execution-history.ts";
import type { PreparedRun } from "./prepare-run.ts";

/** Installs what the command missed, and then runs it again. */
export async function offerDependencyRepair(
  host: CorvantaBackendHost,
  { sessionId, unboundSuggestion, turnMessageId }: PreparedRun,
  record: ExecutionRecord,
): Promise<SessionResponse | null> {
  // The interpreter and the package folder are the host's own, so the plan is worked out for the
  // Python that it manages.
  const { managedPythonRuntime, pythonPackagesRoot } = host;
  const { path } = host.activeProject;
  // The suggestion goes in as it was before binding. The file reader already has the active
  // project's path as its first argument, so the detector supplies only what comes after it.
  const plan = detectDependencyRepairPlan(
    record,
    unboundSuggestion,
    sessionId,
    managedPythonRuntime,
    pythonPackagesRoot,
    path,
    host.readProjectFileSync.bind(null, path),
  );
  if (!plan) return null;
  // The install command travels apart from the question, as `directSuggestion`. `question` still
  // holds the title and detail, because line-by-line destructuring leaves `plan` itself whole.
  const { installSuggestion: directSuggestion, ...question } = plan;
  const { title, detail } = plan;
  suggestFirst(host, directSuggestion);
  // This replaces the whole activity list with one entry. Its id is built from the execution id,
  // so the repairs of two runs don't share one.
  host.activity = [{ id: `${record.executionId}-dependency-repair`, title, detail, status: "queued" }];
  refreshPanels(host, sessionId);
  // The fields after the spread win over any of the same name in the plan, so the approval has a
  // fresh id and the turn of the failed run.
  return host.requestApproval(
    { ...question, id: timedId("approval"), kind: "command", turnMessageId, directSuggestion },
    {
      text: `${detail}\n\nApproved command: ${directSuggestion.command}`,
      summary: `${title} is waiting for approval.`,
    },
  );
}

/** Runs a script that the run has written, repairs one whose run has failed, or fetches a paper's resources. */
export async function offerFollowUp(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: PreparedRun,
  record: ExecutionRecord,
): Promise<SessionResponse | null> {
  const { commandId, status, artifacts, executionId } = record;
  const isFollowUp = commandId.startsWith("followup-run-");
  // A failed follow-up is repaired only when a turn is known. Without one it falls through to the
  // next check and gives null.
  if (isFollowUp && status !== "completed" && turnMessageId) {
    return host.stageGeneratedPyRunRepairIfNeeded(requireSession(host, sessionId), record, turnMessageId);
  }
  // A follow-up that completed stops here too, so a script started as `followup-run-…` never leads
  // to the offer of another script.
  if (isFollowUp || status !== "completed") return null;
  // A completed read ends here whatever the answer: if there is nothing to download, its artifacts
  // aren't searched for a script.
  if (isReadFileCommandSuggestion(record)) {
    return offerPaperResourceDownload(host, requireSession(host, sessionId), record);
  }
  const followUp = buildRunnableArtifactFollowUpApproval({
    sessionId,
    turnMessageId,
    artifacts,
    pythonRuntime: host.managedPythonRuntime,
    sourceActionId: executionId,
  });
  if (!followUp) return null;
  const missing = buildRunnableArtifactPreflight(followUp.suggestion);
  // A script that can't run yet is not offered. The thread gets the guidance as a system message,
  // and null lets `settleRun` save and respond as usual.
  if (missing) {
    changeThread(host, sessionId, {}, createMessage("system", followUp.request.title, missing.guidance));
    return null;
  }
  suggestFirst(host, followUp.suggestion);
  // `settleRun` has just set the phases of the finished run, and these take their place while the
  // script waits for an answer.
  host.planPhases = buildGeneratedArtifactRunPlanPhases("staged");
  return host.requestApproval(followUp.request);
}
