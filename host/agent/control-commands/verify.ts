/*
 * Finds a command that checks the workspace, puts it first among the thread's suggestions and runs
 * it by its id. The newest execution record then tells the outcome, which becomes a verdict with
 * the end of the output. A build counts as a verification, while another command that succeeds is
 * reported as having only listed changes.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { Session } from "../../../shared/session/session.ts";
import { isBuildVerificationSuggestion } from "../../actions/outline/suggested-commands.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { suggestFirst } from "../../permissions/approvals/thread-updates.ts";
import { rescanWorkspace, verificationCommand } from "../automation/verification.ts";
import { code, codeBlock, paragraphs } from "./markdown.ts";
import { textsOf } from "./texts.ts";
import { unfinishedWork } from "./thread-controls.ts";

const SHOWN_LINES = 20;

/** Runs the workspace's verification like any suggested command: it may stop at an approval, and then returns null. */
export async function verifyThread(host: CorvantaBackendHost, session: Session): Promise<string | null> {
  const t = textsOf(host);
  const obstacle = unfinishedWork(host, session);
  if (obstacle) return obstacle;
  host.openSessionRuntime(session);
  const suggestion = session.workspacePath && (await executionContext.run(session.id, stageVerification, host));
  // A session without a workspace ends here too, as nothing is staged for it.
  if (!suggestion) return t("nothingToVerify");

  const response = await host.runCommandForPage({ sessionId: session.id, commandId: suggestion.id });
  const [record] = response.session.executionHistory;
  // `session` stands for the time before the run: if the newest execution id is still the same,
  // the command has not run yet and there is no result to tell.
  if (!record || record.executionId === session.executionHistory[0]?.executionId) return null;
  const passed = isBuildVerificationSuggestion(suggestion) ? "verified" : "onlyChanges";
  // Errors follow the normal output, so when the text is cut to its last 20 lines, they are what
  // remains.
  const output = `${record.stdout}\n${record.stderr}`.trim().split("\n").slice(-SHOWN_LINES).join("\n");
  return paragraphs(
    t(record.status === "completed" ? passed : "notVerified", { command: code(suggestion.command) }),
    output && codeBlock(output),
  );
}

async function stageVerification(host: CorvantaBackendHost): Promise<CommandSuggestion | null> {
  await rescanWorkspace(host);
  const suggestion = verificationCommand(host);
  // The outline's last resort only prints a line, which must not pass for a verification.
  if (!suggestion || suggestion.id === "verify-workspace-scan") return null;
  // The run is requested by id alone, so the suggestion has to be in the thread before that.
  suggestFirst(host, suggestion);
  return suggestion;
}
