// What the conversation shows of a finished command.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { trimOutput } from "../../core/cut-text.ts";
import { withoutReportLines } from "../../providers/web/grounded/grounded-markdown.ts";
import { isWebCommand } from "../local/command-kinds.ts";

/**
 * Counts changed paths, not blocks. Each path yields an artifact block and a file block, so up to
 * twelve blocks follow the shell block.
 */
const MAX_SHOWN_ARTIFACTS = 6;

export function buildExecutionSummary(record: ExecutionRecord): string {
  // Returns a list so that a blank stream spreads into nothing and leaves no empty heading between
  // the joined sections.
  const stream = (title: string, text: string) => (text.trim() ? [`${title}\n${trimOutput(text, 800)}`] : []);
  const webNote =
    record.status === "completed" ? ["Grounded web results were captured and rendered into the thread."] : [];
  // The stdout of a web command is left out whatever its status; a completed one gets the note in
  // its place. Stderr is listed for both sorts of command.
  return [
    `Command: ${record.command}\nStatus: ${record.status}\nExit code: ${record.exitCode ?? "n/a"}`,
    ...(isWebCommand(record) ? webNote : stream("Stdout:", record.stdout)),
    ...stream("Stderr:", record.stderr),
  ].join("\n\n");
}

export function buildExecutionBlocks(record: ExecutionRecord): MessageBlock[] {
  // Only a completed web command is shown as rendered markdown. A failed one takes the ordinary
  // command blocks, where its output and failure reason are visible.
  const blocks = record.status === "completed" && isWebCommand(record) ? webBlocks(record) : commandBlocks(record);
  // Independent of the status: a completed command that wrote warnings to stderr gets the callout
  // too.
  if (!record.stderr.trim()) return blocks;
  const detail = trimOutput(record.stderr, 400);
  return [...blocks, { kind: "callout", tone: "warning", title: "Stderr detected", detail }];
}

export const displayStdoutOrPlaceholder = (stdout: string): string => (stdout.trim() ? stdout : "(no output)");

const completedBlock = (next: string): MessageBlock => ({
  kind: "runtime",
  phase: "Command completed",
  next,
  status: "completed",
  blockingReason: null,
});

const failedBlock = (blockingReason: string): MessageBlock => ({
  kind: "runtime",
  phase: "Command failed",
  next: "Inspect stderr and choose a recovery action.",
  status: "failed",
  blockingReason,
});

function webBlocks({ stdout, summary }: ExecutionRecord): MessageBlock[] {
  // If nothing remains of stdout once the report lines are removed, the record's summary becomes
  // the text, so the markdown block does not come out empty for want of output.
  return [
    completedBlock("Review the grounded web result and continue with the next step."),
    { kind: "markdown", text: trimOutput(withoutReportLines(stdout) || summary, 16_000) },
  ];
}

function commandBlocks(record: ExecutionRecord): MessageBlock[] {
  const { label, command, status, exitCode, stdout, stderr, summary } = record;
  const completed = status === "completed";
  // A completed command shows its stdout or the placeholder. Otherwise the first non-empty text of
  // stdout, stderr and summary is taken, so a command that never started still shows its summary
  // as the reason.
  const output = trimOutput(completed ? displayStdoutOrPlaceholder(stdout) : stdout || stderr || summary, 1_600);
  // Reads are dropped before the cut, so they use up none of the places: one read followed by
  // eight created files shows the first six created ones.
  const changed = record.artifacts.filter(({ kind }) => kind !== "read").slice(0, MAX_SHOWN_ARTIFACTS);
  return [
    completed ? completedBlock("Review outputs and continue with the next step.") : failedBlock(summary),
    { kind: "shell", title: label, command, output, status, exitCode },
    ...changed.flatMap(({ path, kind, added, removed }): MessageBlock[] => [
      { kind: "artifact", path, artifactKind: kind, added, removed },
      { kind: "file", path, label: displayNameForPath(path), added, removed },
    ]),
  ];
}
