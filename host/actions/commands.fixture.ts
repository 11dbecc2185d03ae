/*
 * Builds inputs for tests: shell commands, records of their runs, and small PDF and ZIP files. The
 * commands and records have fixed ids, platform and start time, so that results can be compared
 * exactly, and a caller overrides only what its test is about. The PDF is put together as plain
 * text, while the ZIP comes from a `python3` process, which must be installed and blocks until it
 * ends.
 */
import { execFileSync } from "node:child_process";
import type { CommandSuggestion } from "../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../shared/agent/execution-record.ts";
import { buildShellInvocation } from "./platform/platform-runtime.ts";
import { type RunOutcome, recordOfRun } from "./results/run-record.ts";

export function shellCommand(command: string, more: Partial<CommandSuggestion> = {}): CommandSuggestion {
  // The platform is fixed, so the invocation doesn't depend on the machine that runs the test.
  // What is in `more` comes last and wins, even over the invocation.
  const invocation = buildShellInvocation("darwin", command);
  return { id: "command-1", label: "Run", command, ...invocation, reason: "", permissionLevel: "safe", ...more };
}

/** A failed run, unless the outcome says otherwise. */
export function recordOf(suggestion: CommandSuggestion, outcome: Partial<RunOutcome> = {}): ExecutionRecord {
  const run = { suggestion, executionId: "exec-1", startedAt: "2026-01-01T00:00:00.000Z" };
  // Each field is overridden on its own: an outcome with only another status keeps exit code 1.
  return recordOfRun(run, { status: "failed", summary: "It ended.", exitCode: 1, ...outcome });
}

/** A PDF of one page with these lines of ASCII text. */
export function pdfOf(...lines: string[]): string {
  // Each line is drawn and then moves the position down by 14 points, from a start at 50, 750. The
  // text is inserted unescaped, so it must have no backslash or unpaired bracket.
  const content = `BT /F1 12 Tf 14 TL 50 750 Td ${lines.map((line) => `(${line}) Tj T*`).join(" ")} ET`;
  // The order is fixed: the first entry becomes object 1, and references such as `4 0 R` count on
  // that.
  const objects = [
    "<< /Type /Catalog /Pages 2 0 R >>",
    "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
    "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>",
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
  ];
  let body = "%PDF-1.4\n";
  let table = "xref\n0 6\n0000000000 65535 f \n";
  for (const [index, object] of objects.entries()) {
    // The offset is taken before the object is added. The header has 9 characters, so the first
    // entry reads `0000000009`. Characters equal bytes here only because the text is ASCII.
    table += `${String(body.length).padStart(10, "0")} 00000 n \n`;
    body += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  // The table follows the body directly, so the body's length is where the table starts.
  return `${body}${table}trailer\n<< /Size 6 /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`;
}

export function zipOf(parts: Record<string, string>): Buffer {
  const program = `
import io, json, sys, zipfile
data = io.BytesIO()
with zipfile.ZipFile(data, "w") as archive:
    for name, text in json.load(sys.stdin.buffer).items():
        archive.writestr(name, text)
sys.stdout.buffer.write(data.getvalue())`;
  // The parts go in as JSON on standard input, so names and texts need no quoting for the program.
  // With no encoding given, the output comes back as a Buffer.
  return execFileSync("python3", ["-c", program], { input: JSON.stringify(parts) });
}
