/*
 * Installs the dependencies, checks the project's data contract, runs the build and acts on its
 * result. Each step goes on only while the continuation is current, since a command can outlast
 * the loop that started it. A broken contract or a failed build goes to the repair through the
 * host, which later calls back into the verification here. A build that needs its own approval is
 * kept for later, and success requires the exported page on disk as well as a completed command.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { websitePhases } from "../../../../shared/website-cloner/website-phases.ts";
import { recordAssistantAnswer } from "../../../context/recording/continuation.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { approvedCommandId } from "../../../permissions/approvals/pending-approval.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { endCloneTask } from "../end-task.ts";
import { validateWebsiteClonerProjectDataContract } from "../site-data/site-data-contract.ts";
import {
  awaitApproval,
  forgetBuildContinuations,
  isCurrent,
  projectOf,
  type WebsiteClonerBuildContinuation,
} from "./continuations.ts";
import { failVerification, runLoopCommand, setChainWaiting } from "./loop-steps.ts";

const builtText = {
  "zh-CN": "网站已经重建好。点“预览”查看，点“发布”放到网上。",
  "en-US": "The site is rebuilt. Preview shows it, and Publish puts it online.",
};

export const REPAIR_VERIFICATION_STEP = "Repair build verification running";

export async function installAndVerify(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  install: CommandSuggestion,
  build: CommandSuggestion,
): Promise<void> {
  const record = await runLoopCommand(host, continuation, install);
  // No record means that the install didn't run, as when it asked for an approval, so there is no
  // result to act on.
  if (!record || !isCurrent(host, continuation)) return;
  // A failed install ends the task without a repair round.
  if (record.status === "completed") await verifyWebsiteClonerBuildAfterRepair(host, continuation, build);
  else endCloneTask(host, continuation.sessionId, "dependency-install-failed");
}

/** Checks the data contract, builds, and acts on the result. Also serves the first build. */
export async function verifyWebsiteClonerBuildAfterRepair(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  stepId?: string,
): Promise<void> {
  if (!isCurrent(host, continuation)) return;
  const { directory, readFile } = projectOf(host, continuation);
  // Runs before the build, so a broken contract costs no build. It does cost a repair round, just
  // as a failed build does.
  const failure = validateWebsiteClonerProjectDataContract(directory, readFile);
  if (!failure) return runBuild(host, continuation, build, stepId);
  // Settles the step that the caller opened, since runBuild, which would otherwise do it, isn't
  // reached.
  if (stepId)
    host.pushRuntimeStepWithId(stepId, "verification", "Repair data contract preflight failed", failure, "failed");
  await host.queueWebsiteClonerBuildRepairAfterFailure(continuation, build, failure, failure);
}

export async function runBuild(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  stepId?: string,
): Promise<void> {
  const record = await runLoopCommand(host, continuation, build);
  if (!isCurrent(host, continuation)) return;
  // Must come before the result is settled: a build that asked for an approval has no record
  // either, and would be reported as a failed verification.
  if (pendingApprovalOf(host, continuation.sessionId))
    retainWebsiteClonerBuildApproval(host, continuation, build, stepId);
  else await settleWebsiteClonerBuildResult(host, continuation, build, record, stepId);
}

/** A rule asks for the build command itself. */
function retainWebsiteClonerBuildApproval(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  repairVerifyStepId?: string,
): void {
  // The caller has just seen this approval, with no await in between, so it can't be missing.
  const approval = pendingApprovalOf(host, continuation.sessionId)!;
  // The loop is stored only under an approval for this very build. It is kept as the approved
  // build, unlike after a file approval, where the build is still to be resumed.
  if (approvedCommandId(approval) === build.id) {
    awaitApproval(host, continuation, approval, { approvedBuildSuggestion: build, repairVerifyStepId });
  }
  setChainWaiting(host, continuation.sessionId, true);
}

/**
 * Turns the build's record into one of these ends: unmatched, refused, sent to repair, export
 * missing, or delivered. Only the repair continues the loop.
 */
async function settleWebsiteClonerBuildResult(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  build: CommandSuggestion,
  record: ExecutionRecord | undefined,
  stepId?: string,
): Promise<void> {
  const { sessionId, projectDirectory, turnMessageId } = continuation;
  host.setRuntimeTurnMessageId(turnMessageId);
  if (stepId)
    host.pushRuntimeStepWithId(stepId, "verification", REPAIR_VERIFICATION_STEP, "构建验证命令已执行完毕。", "done");
  if (!record)
    return failVerification(host, "The build verification result could not be matched to the executed command.");
  if (record.status !== "completed") {
    // A build that a rule refused has no errors that a model could repair.
    if (host.commandPermission(host.sessions.get(sessionId)!, build)?.decision === "deny")
      return endCloneTask(host, sessionId, "command-denied");
    // Empty streams are dropped, so a build that wrote only to stderr gives that text without a
    // leading blank line.
    const output = [record.stdout, record.stderr].filter(Boolean).join("\n");
    return host.queueWebsiteClonerBuildRepairAfterFailure(continuation, build, record.summary, output);
  }

  // A completed command isn't enough, because publishing needs the static export. No repair round
  // is started for this; the task ends as "export-missing".
  if (!existsSync(join(projectDirectory, "out", "index.html"))) {
    const detail = "npm run build 退出码为 0，但项目目录下没有 out/index.html，static export 未产出。";
    host.pushRuntimeStep("verification", "Build exited 0 but out/index.html is missing", detail, "failed");
    failVerification(
      host,
      "npm run build succeeded but the out/ static export was not generated.",
      '检查 next.config 的 output: "export" 配置后在项目目录手动运行 npm run build 复现。',
    );
    return endCloneTask(host, sessionId, "export-missing");
  }

  host.pushRuntimeStep(
    "verification",
    "Build passed (static export ready)",
    "npm run build passed and out/ was generated.",
    "done",
  );
  const text = builtText[host.preferences.language];
  changeThread(host, sessionId, {}, createMessage("assistant", "Corvanta", text));
  // The message above is shown in any case; the answer is recorded only if there is a turn to
  // attach it to.
  if (turnMessageId) recordAssistantAnswer(host, sessionId, turnMessageId, text);
  host.setRuntimeSummary("completed", {
    currentPhase: websitePhases.buildPassed,
    nextStep: "Publish the generated out/ directory with Cloudflare Delivery.",
    blockingReason: null,
    verificationStatus: "passed",
  });
  // Once these are gone, runLoop can't take the finished loop for a waiting one.
  forgetBuildContinuations(host, sessionId);
  if (host.taskChains.endChain(sessionId, "completed", "delivered")) host.emitChainEvent(sessionId);
}
