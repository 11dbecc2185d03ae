/*
 * Chooses what the runtime summary says after a command has ended. `showSummaryAfterRun` matches
 * the run to a pair of endings, and `show` writes the half that fits its status to the host. A
 * completed command of no special kind is left as "verifying", for a later step to end. Where no
 * turn goes on from it, `endUnverifiedRun` turns that state into "completed".
 */
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { RuntimeState } from "../../../shared/session/progress/runtime-summary.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { RuntimeSummaryOverrides } from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { isResumeSchoolRankingCommandSuggestion } from "../local/command-kinds.ts";
import type { OutlineAfterCommand } from "../outline/after-command.ts";
import { onlyListsChanges } from "../outline/suggested-commands.ts";

/**
 * Only a success may name its own state, and without one it counts as "completed". A failure is
 * always shown as "failed".
 */
interface Endings {
  done: RuntimeSummaryOverrides & { state?: RuntimeState };
  failed: RuntimeSummaryOverrides;
}

const ranking: Endings = {
  done: { currentPhase: "Ranking report completed", nextStep: "Review the ranked CSV and its evidence files." },
  failed: {
    currentPhase: "Ranking report failed",
    nextStep: "Inspect the ranking error and retry after correcting the source or output path.",
  },
};

const verification: Endings = {
  done: {
    currentPhase: "Verification passed",
    nextStep: "Verification is complete. Continue with a follow-up task or open a new thread.",
  },
  failed: {
    currentPhase: "Verification failed",
    nextStep: "Verification failed. Inspect the error and retry after recovery.",
  },
};

/**
 * Listing changes proves nothing about the build, so a success leaves the verification "pending".
 * A failure reads like that of any verification.
 */
const changesListed: Endings = {
  ...verification,
  done: {
    currentPhase: "Change summary checked (no build run)",
    nextStep: "Run the project build or typecheck to actually verify the workspace.",
    verificationStatus: "pending",
  },
};

/**
 * A read that succeeds also leaves the verification "pending", since it has checked nothing.
 */
const reading: Endings = {
  done: {
    currentPhase: "Read completed",
    nextStep: "Review the printed file contents and decide on the next task.",
    verificationStatus: "pending",
  },
  failed: {
    currentPhase: "Read failed",
    nextStep: "Inspect the read error and check the referenced path before retrying.",
  },
};

export function showSummaryAfterRun(
  host: CorvantaBackendHost,
  record: ExecutionRecord,
  { verificationCommand, readActionCommand }: OutlineAfterCommand,
): void {
  const nextStep = host.nextStepFromOutline("Inspect the result and decide whether to continue.");
  const anyOther: Endings = {
    done: { state: "verifying", currentPhase: "Verifying command result", nextStep },
    failed: { currentPhase: "Command failed", nextStep: "Inspect the error and choose a recovery action." },
  };
  // The first match wins. A ranking command is told as a ranking even if it also counts as a
  // verification, and a verification goes before a read.
  const endings =
    (isResumeSchoolRankingCommandSuggestion(record) && ranking) ||
    (verificationCommand && (onlyListsChanges(record.commandId) ? changesListed : verification)) ||
    (readActionCommand && reading);
  show(host, record, endings || anyOther);
}

/** For a command that no turn goes on from: nothing would end its "verifying". A queued verification tells its own result. */
export function endUnverifiedRun(host: CorvantaBackendHost, response: SessionResponse): SessionResponse {
  const { state, nextStep } = response.runtimeSummary;
  if (state !== "verifying") return response;
  // The next step is kept from the old summary. The verification stays "pending", because the
  // command ended without one.
  host.setRuntimeSummary("completed", { nextStep, verificationStatus: "pending" });
  return currentResponse(host, response.session.id);
}

function show(host: CorvantaBackendHost, { status, summary }: ExecutionRecord, { done, failed }: Endings): void {
  // Any status but "completed" is told as a failure, with the record's summary as the reason that
  // blocks.
  if (status === "completed") host.setRuntimeSummary(done.state ?? "completed", done);
  else host.setRuntimeSummary("failed", { ...failed, blockingReason: summary });
}
