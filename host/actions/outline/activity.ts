/*
 * Builds the short activity lists that go with an execution outline, one for a new prompt and one
 * for a finished command. Both pass entries without ids to numberedActivity, which numbers them
 * from 1. The statuses after a prompt are fixed text for display; those after a command follow its
 * record.
 */
import type { ActivityEntry } from "../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ProjectSummary } from "../../../shared/workspace/workspace-context.ts";
import { timedId } from "../../core/clock.ts";
import { textStart } from "../../core/cut-text.ts";
import { onlyListsChanges } from "./suggested-commands.ts";

type Entry = Omit<ActivityEntry, "id">;

/** The entries with ids that count up from a common stem. */
export const numberedActivity = (stem: string, entries: Entry[]): ActivityEntry[] =>
  entries.map((entry, index) => ({ id: `${stem}-${index + 1}`, ...entry }));

export function deriveActivity(project: ProjectSummary, prompt: string): ActivityEntry[] {
  // A prompt of 56 characters stands whole; from 57 on, its start is followed by three dots.
  const topic = prompt.length > 56 ? `${textStart(prompt, 56)}...` : prompt;
  return numberedActivity(timedId("activity"), [
    {
      title: "Interpret request",
      detail: `Parsed the latest prompt for ${project.name || "the current workspace"}.`,
      status: "done",
    },
    {
      title: "Refresh execution plan",
      detail: `Reframed the next engineering steps around "${topic}".`,
      status: "running",
    },
    {
      title: "Prepare GUI output",
      detail: "Ready to surface updated plan, signals, and conversation history in the shell.",
      status: "queued",
    },
  ]);
}

export function deriveActivityAfterCommand(
  record: ExecutionRecord,
  verificationCommand: boolean,
  readActionCommand: boolean,
): ActivityEntry[] {
  const completed = record.status === "completed";
  // A command that only lists changes can count as verification elsewhere, but it proves nothing
  // about the code. Here it gets the closing entry of a read or of any other command, so a clean
  // listing isn't announced as a passed verification.
  const hasVerified = verificationCommand && !onlyListsChanges(record.commandId);
  const closing = hasVerified ? afterVerification(completed) : readActionCommand ? afterRead : afterOther;
  // The execution id is the stem, so the same record gives the same ids again: "exec-1" leads to
  // exec-1-1, exec-1-2 and exec-1-3.
  return numberedActivity(record.executionId, [
    { title: record.label, detail: record.command, status: completed ? "done" : "running" },
    { title: "Capture command output", detail: record.summary, status: completed ? "done" : "queued" },
    { ...closing, status: "done" },
  ]);
}

/**
 * A function, unlike its two neighbours, because its text depends on the result.
 */
const afterVerification = (passed: boolean) => ({
  title: "Verification feedback loop",
  detail: passed
    ? "Verification completed successfully and the thread is ready for the next task."
    : "Verification failed; recovery and retry are required before continuing.",
});

const afterRead = {
  title: "Print local read result",
  detail: "Captured grounded read or web route output without triggering repository verification.",
};

const afterOther = {
  title: "Refresh workspace context",
  detail: "Updated files, git status, and execution guidance after the command finished.",
};
