/*
 * Starts the verification of a freshly written project: it decides whether npm install and npm run
 * build may run at once, must be approved, or are denied. The whole decision runs inside runLoop,
 * which closes the task when nothing is left waiting. With both commands allowed under full
 * access, control goes straight to installAndVerify; otherwise one approval covers both commands
 * and the loop waits under its id. A missing npm ends the task before anything is asked.
 */
import { websiteSteps } from "../../../../shared/website-cloner/website-phases.ts";
import {
  buildPrerequisiteGuidance,
  prerequisiteExecutableName,
} from "../../../actions/dependencies/prerequisite-guidance.ts";
import { isExecutableOnPath } from "../../../agent/artifact-runs/preflight.ts";
import { hostPlatform } from "../../../core/platform.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { routineTaskContext } from "../../../permissions/staging/routine-context.ts";
import { createRoutineTask } from "../../../permissions/staging/routine-tasks.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { endCloneTask } from "../end-task.ts";
import { enterClonePhase } from "../project-task.ts";
import { buildWebsiteClonerBuildVerificationApproval, invokeNpmPlainly } from "./build-commands.ts";
import { awaitApproval, newLoop, type WebsiteClonerBuildContinuation } from "./continuations.ts";
import { runLoop, wasStopped } from "./loop-steps.ts";
import { installAndVerify } from "./verify-build.ts";

/** Follows the write of a cloned project: asks to install and build it, or does so at once under full access. */
export function stageWebsiteClonerBuildVerification(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
  projectLabel: string,
  projectDirectory: string,
  summaryPhase: string,
): Promise<void> {
  const loop = newLoop(sessionId, turnMessageId, projectDirectory);
  return runLoop(host, sessionId, () => stage(host, loop, projectLabel, summaryPhase));
}

async function stage(
  host: CorvantaBackendHost,
  loop: WebsiteClonerBuildContinuation,
  projectLabel: string,
  summaryPhase: string,
): Promise<void> {
  const { sessionId, turnMessageId, projectDirectory } = loop;
  // Phase tracking needs an id that isn't null, so the session's id stands in for a missing
  // message id. The loop itself keeps the null.
  const clone = { sessionId, turnMessageId: turnMessageId ?? sessionId };
  const session = host.getLiveContinuationOwner(sessionId)?.session;
  // Returns without a report. runLoop then ends the task, unless the session has both a pending
  // approval and a stored continuation.
  if (!session || pendingApprovalOf(host, sessionId) || host.cancelledSessions.has(sessionId) || wasStopped()) return;
  host.setRuntimeTurnMessageId(turnMessageId);
  // Looked up before the approval is built, so that the user isn't asked to approve commands that
  // can't start.
  if (!isExecutableOnPath(prerequisiteExecutableName("npm"))) return reportMissingNpm(host, loop);

  const hasFullAccess = host.routineTaskFullAccess(sessionId);
  const { request, installSuggestion, buildSuggestion } = buildWebsiteClonerBuildVerificationApproval(
    sessionId,
    turnMessageId,
    projectLabel,
    projectDirectory,
    hostPlatform(),
    hasFullAccess ? invokeNpmPlainly : undefined,
  );
  // Without full access both entries are false, which matches neither "deny" nor "allow" and so
  // leads to the approval below.
  const decisions = [installSuggestion, buildSuggestion].map(
    (command) => hasFullAccess && host.commandPermission(session, command)?.decision,
  );
  // One refusal is enough: with install allowed and build denied, nothing is installed for a build
  // that may not run.
  if (decisions.includes("deny")) {
    const reason = "Command access denied by Security Center.";
    await host.finalizeCommandFailure(session, request.id, request.title, "npm install / npm run build", reason);
    return endCloneTask(host, sessionId, "command-denied");
  }

  // Registered for both ways below. The direct run goes on with the continuation returned here,
  // not with the loop passed in.
  const continuation = awaitApproval(host, loop, request);
  // Both must be allowed. If just one is, the user is asked for the pair.
  if (decisions.every((decision) => decision === "allow")) {
    enterClonePhase(host, clone, "build", 88);
    // If full access is withdrawn meanwhile, the task's approval is asked: this one, not the project's again.
    const task = { ...(routineTaskContext.getStore() ?? createRoutineTask(host, session, request)), approval: request };
    // A task that already surrounds this call is reused with its approval replaced; otherwise a
    // new one is created. Running inside the context lets the awaited commands find it.
    return routineTaskContext.run(task, () => installAndVerify(host, continuation, installSuggestion, buildSuggestion));
  }

  enterClonePhase(host, clone, "build-approval", 88, "awaiting_approval");
  host.setRuntimeSummary("awaiting_approval", {
    currentPhase: summaryPhase,
    nextStep: "Approve build verification to run npm install and npm run build.",
    blockingReason:
      "Build verification approval is required before the Website Cloner project is considered publishable.",
    verificationStatus: "pending",
  });
  const detail = "批准后将依次执行 npm install 与 npm run build（独立于代码生成阶段）。";
  host.pushRuntimeStep("approval", websiteSteps.buildApproval, detail, "pending");
  // Comes last, so that the phase, the summary and the step already show the waiting state when
  // the request goes out.
  await host.requestApproval(request);
}

/**
 * Reports that the files are written but unverified, and ends the task with a reason of its own,
 * so that a missing runtime doesn't count as a failed build or use up a repair round.
 */
function reportMissingNpm(
  host: CorvantaBackendHost,
  { sessionId, projectDirectory }: WebsiteClonerBuildContinuation,
): void {
  const title = "Node.js runtime missing";
  const guidance = buildPrerequisiteGuidance("npm") ?? "本机未检测到 npm，请先安装 Node.js LTS。";
  const state = `项目文件已写入 ${projectDirectory}，当前处于"已写入未验证"状态，安装 Node.js 后重新发起构建验证即可继续。`;
  host.pushRuntimeStep("verification", title, `${guidance}\n${state}`, "failed");
  host.setRuntimeSummary("failed", {
    currentPhase: title,
    nextStep: "安装 Node.js LTS 后重新发起构建验证。",
    blockingReason: "本机未检测到 npm，无法执行 npm install / npm run build。",
    verificationStatus: "failed",
  });
  endCloneTask(host, sessionId, "runtime-missing");
}
