/*
 * Chooses the next execution outline from how a command ended and what kind it was.
 * resolveExecutionOutlineAfterCommand first sorts the command into verification, read or other,
 * then nextOutline takes the first case that fits, and small builders fill in the outline. The two
 * kinds are returned along with the outline, so that a caller needn't work them out again. Nothing
 * here runs a command or changes the workspace.
 */
import type { ExecutionOutline } from "../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { checkpoints, deriveExecutionOutline } from "./outline.ts";
import {
  buildRecoveryCommands,
  buildVerificationCommands,
  isVerificationCommand,
  onlyListsChanges,
} from "./suggested-commands.ts";
import { deriveTargetFiles } from "./target-files.ts";

export interface FinishedCommand {
  record: ExecutionRecord;
  suggestionId: string;
  suggestionLabel: string;
  suggestionCommand: string;
  activeProject: ProjectSummary;
  /** As collected after the command. */
  workspaceContext: WorkspaceContext;
  latestPrompt: string;
}

export interface OutlineAfterCommand {
  outline: ExecutionOutline;
  verificationCommand: boolean;
  readActionCommand: boolean;
}

/**
 * Only the start must fit, so an id with a suffix, such as "read-file-7", counts as well. Labels
 * must be equal as a whole.
 */
const READ_ACTION_ID = /^(read-file|read-web|search-web|inspect-image)/;
const READ_ACTION_LABELS = ["Read file contents", "Fetch URL contents", "Search web results", "Inspect image metadata"];

/**
 * A command is a read if its id or its label says so; either is enough.
 */
export function resolveExecutionOutlineAfterCommand(finished: FinishedCommand): OutlineAfterCommand {
  const { record, suggestionId: id, suggestionLabel: label, suggestionCommand: command, workspaceContext } = finished;
  const verificationCommand = isVerificationCommand({ id, label, command });
  const readActionCommand = READ_ACTION_ID.test(id) || READ_ACTION_LABELS.includes(label);

  function nextOutline(): ExecutionOutline {
    const completed = record.status === "completed";
    // Must come before the verification case: a listing that counts as verification would
    // otherwise be reported as passed. A listing that didn't complete goes on to the cases below.
    if (completed && onlyListsChanges(id)) return changesListed(record, workspaceContext);
    // Anything but "completed" counts as a failed verification here, not just the status "failed".
    if (verificationCommand) return (completed ? verificationPassed : verificationFailed)(record, workspaceContext);
    // Another command that completed may have changed files, so verification is suggested next.
    if (!readActionCommand && completed) return verificationPass(record, workspaceContext);
    if (!readActionCommand && record.status === "failed") return recoveryLoop(record, workspaceContext);
    // Left for reads, whether they completed or failed, and for other commands that neither
    // completed nor failed. The outline is then derived from the latest prompt, as the command
    // gives no reason for a verification or recovery step.
    return deriveExecutionOutline(finished.activeProject, workspaceContext, finished.latestPrompt);
  }
  return { outline: nextOutline(), verificationCommand, readActionCommand };
}

function verificationPass({ label, command }: ExecutionRecord, context: WorkspaceContext): ExecutionOutline {
  return {
    mode: "review",
    objective: `Verification pass after ${label}: inspect output, validate repo state, and decide whether to proceed.`,
    suggestedCommands: buildVerificationCommands(context),
    targetFiles: deriveTargetFiles(context, `${label} ${command}`),
    checkpoints: checkpoints({
      "Inspect command output": "Confirm whether the previous command outcome matches the task intent.",
      "Validate workspace state": "Review changed files and branch state before selecting the next action.",
      "Choose next loop step": "Continue execution, rewind, or prepare commit based on verification findings.",
    }),
  };
}

/**
 * The error output joins the label and command as text for finding target files, so a file named
 * only in stderr can count too.
 */
function recoveryLoop({ label, command, stderr }: ExecutionRecord, context: WorkspaceContext): ExecutionOutline {
  return {
    mode: "debug",
    objective: `Recovery loop after ${label}: inspect the failure, validate repository state, and retry safely.`,
    suggestedCommands: buildRecoveryCommands(context),
    targetFiles: deriveTargetFiles(context, `${label} ${command} ${stderr}`),
    checkpoints: checkpoints({
      "Inspect failure output": "Read stdout and stderr before deciding on the next command.",
      "Validate workspace state": "Check repository or file state before retrying the loop.",
      "Retry safely": "Use recovery commands or a safer follow-up action before resuming the main task.",
    }),
  };
}

/**
 * The empty list of commands ends the loop: after a pass, no further check is suggested.
 */
function verificationPassed({ label, command }: ExecutionRecord, context: WorkspaceContext): ExecutionOutline {
  return {
    mode: "review",
    objective: "Verification passed. Review the result and choose the next work item.",
    suggestedCommands: [],
    targetFiles: deriveTargetFiles(context, `${label} ${command}`),
    checkpoints: checkpoints({
      "Capture verified outcome": "Document the successful verification result in the thread.",
      "Choose next task": "Open a new thread or continue with the next planned slice.",
    }),
  };
}

/**
 * The outline of verificationPass with two fields replaced, which works only because they stand
 * after the spread. The filter drops commands that merely list changes; otherwise the listing just
 * done could be suggested again and lead back here.
 */
function changesListed(record: ExecutionRecord, context: WorkspaceContext): ExecutionOutline {
  return {
    ...verificationPass(record, context),
    objective: "Run the project build or typecheck to actually verify the workspace.",
    suggestedCommands: buildVerificationCommands(context).filter(({ id }) => !onlyListsChanges(id)),
  };
}

/**
 * Suggests the verification commands once more, while recoveryLoop offers recovery commands.
 * Target files come from the label and command alone, without the error output.
 */
function verificationFailed({ label, command }: ExecutionRecord, context: WorkspaceContext): ExecutionOutline {
  return {
    mode: "debug",
    objective: "Verification failed. Inspect the result and recover before continuing.",
    suggestedCommands: buildVerificationCommands(context),
    targetFiles: deriveTargetFiles(context, `${label} ${command}`),
    checkpoints: checkpoints({
      "Inspect failing verification": "Read command output and identify the blocking issue.",
      "Recover and retry": "Use recovery actions or another loop step before continuing.",
    }),
  };
}
