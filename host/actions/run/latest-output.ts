/*
 * Collects what a running command prints and sends its last lines to the page at a fixed pace.
 * Chunks only update a buffer; a timer reduces it with latestLines and calls tellPage if the
 * result has changed. The timer stops when the program closes.
 */
import { stripVTControlCharacters } from "node:util";
import type { RunningProgram } from "../../core/programs/start-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildToolActionResultFromSuggestion } from "../results/tool-action-result.ts";
import type { CommandRun } from "./command-run.ts";

const SHOWN_EVERY_MS = 1_000;
const SHOWN_LINES = 4;
const KEPT_CHARACTERS = 4_000;

/** Shows the page how a command gets on. No log keeps these lines: the command's result has them all. */
export function showLatestOutput(host: CorvantaBackendHost, run: CommandRun, program: RunningProgram): void {
  let output = "";
  let shown = "";
  const read = (chunk: string) => {
    // Only the tail is kept, so a command that prints without end doesn't fill the memory.
    output = (output + chunk).slice(-KEPT_CHARACTERS);
  };
  for (const stream of [program.child.stdout, program.child.stderr]) stream?.on("data", read);

  const timer = setInterval(() => {
    const lines = latestLines(output);
    // A silent command sends no event, since both texts start empty.
    if (lines === shown) return;
    shown = lines;
    tellPage(host, run, lines);
  }, SHOWN_EVERY_MS);
  void program.closed.then(() => clearInterval(timer));
}

/** As a terminal would show them: a line that was written over counts with its last text. */
export function latestLines(output: string): string {
  // The line end is trimmed before the split, or the carriage return of "done\r" would leave an
  // empty last part. " 10%\r 60%\r100%" gives "100%".
  const lines = stripVTControlCharacters(output)
    .split("\n")
    .map((line) => line.trimEnd().split("\r").at(-1) ?? "");
  return lines
    .filter((line) => line.trim())
    .slice(-SHOWN_LINES)
    .join("\n");
}

function tellPage(host: CorvantaBackendHost, run: CommandRun, stdout: string): void {
  const { sessionId, suggestion, executionId, turnMessageId, startedAt } = run;
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const runtimeSteps = runtime?.getRuntimeSteps();
  // The event needs a current step, so nothing is sent for a session without a runtime or steps.
  if (!runtime || !runtimeSteps?.[0]) return;
  const started = buildToolActionResultFromSuggestion(suggestion, executionId, "running", turnMessageId, startedAt);
  host.pushRuntimeEvent({
    type: "tool_action",
    eventName: "tool_progress",
    sessionId,
    operationId: host.operationIdBySession.get(sessionId),
    submissionId: host.submissionIdBySession.get(sessionId) ?? null,
    turnMessageId,
    runtimeSummary: runtime.getRuntimeSummary(),
    step: runtimeSteps[0],
    runtimeSteps,
    actionResult: { ...started, command: started.command && { ...started.command, stdout } },
  });
}
