import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { backtickFence } from "../../../shared/text/backtick-fence.ts";
import { trimOutput } from "../../core/cut-text.ts";
import { withoutReportLines } from "../../providers/web/grounded/grounded-markdown.ts";
import { isReadFileCommandSuggestion, isWebCommand, scansPdfFolder } from "./command-kinds.ts";

const MAX_PRINTED_LENGTH = 16_000;

/** The answer to a prompt that only asked to read, fetch or scan; null for the record of any other command. */
export function buildPrintedResultMessage(record: ExecutionRecord): string | null {
  if (!isReadFileCommandSuggestion(record) && !isWebCommand(record) && !scansPdfFolder(record)) return null;
  const { status, summary, stdout, stderr } = record;
  if (status !== "completed") return stderr.trim() ? `${summary}\n\n${fenced(stderr)}` : summary;
  if (isWebCommand(record)) return trimOutput(withoutReportLines(stdout), MAX_PRINTED_LENGTH) || summary;
  // The line of evidence matters to a user only when it has a warning.
  return fenced(stdout.replace(/^DocumentEvidence: .*"warnings":\[\]\}\n\n/, ""));
}

/** In a fence longer than any that the text contains. */
function fenced(output: string): string {
  const text = trimOutput(output.trimEnd(), MAX_PRINTED_LENGTH);
  const fence = backtickFence(text);
  return `${fence}text\n${text}\n${fence}`;
}
