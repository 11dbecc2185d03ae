/*
 * Drives the diagnostics functions against a small hand-made host and reads back what they leave
 * on disk or pass to its callbacks. Each test gets a temporary folder of its own, under which the
 * state, the logs and the drama log all lie, so a folder listing proves what was written and what
 * wasn't. The log switches are given to `createHost`, and `records` parses the resulting JSON
 * lines. The last two tests write no files: they use hosts with just the members that the call
 * needs.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Session } from "../../../shared/session/session.ts";
import { inspectContextForSession } from "./context-records.ts";
import { logDebugEvent, logLlmWikiDebug } from "./debug-records.ts";
import { createDiagnosticsState, type DiagnosticsOptions } from "./diagnostics-state.ts";
import { emitProviderTrace, type ProviderTrace } from "./provider-trace.ts";
import { logWecomPolicyRejection } from "./wecom-rejection.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "diagnostics-"));
});
afterEach(() => {
  rmSync(folder, { recursive: true });
  // Gives `console.warn` back after the test that silences it, so that later tests print warnings
  // again.
  vi.restoreAllMocks();
});

/**
 * With no argument neither log is switched on. Options are spread last, so a test can also
 * override the log folder.
 */
function createHost(logs: DiagnosticsOptions = {}) {
  const { sessionLog } = createDiagnosticsState(join(folder, "state"), { debugLogRoot: join(folder, "logs"), ...logs });
  // Only the title is filled in, since it becomes part of the log's file name: "A thread" of
  // session "s" gives `session-s-A-thread.jsonl`.
  const sessions = new Map([["s", { title: "A thread" } as Session]]);
  const dramaLog = join(folder, "drama.jsonl");
  return {
    sessionLog,
    sessions,
    operationIdBySession: new Map<string, string>(),
    submissionIdBySession: new Map<string, string>(),
    // Only "drama-1" has a drama log. The same event for "s" gets no path here, which is how the
    // first test tells the two apart.
    getDramaGenerationLogPath: (id: string) => (id === "drama-1" ? dramaLog : undefined),
  };
}

/**
 * Reads synchronously straight after the call, so a record must be on disk by the time the logging
 * function returns. A missing file throws.
 */
const records = (...path: string[]) =>
  readFileSync(join(folder, ...path), "utf8")
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));

test("nothing is written while both logs are off, but for a drama's paid generations", () => {
  const host = createHost();
  logDebugEvent(host, "runtime_step", "s", { title: "Step" });
  logDebugEvent(host, "prompt_corvanta_video", "s", { jobId: "job-1" });
  // Mixes fields to be kept with two to be dropped: an elapsed time that isn't a number, and the
  // prompt, which must not reach the log.
  const generation = {
    jobId: "job-1",
    status: "succeeded",
    elapsedMs: "soon",
    prompt: "a secret plan",
    outputMimeType: "video/mp4",
  };
  logDebugEvent(host, "prompt_corvanta_video", "drama-1", generation);
  // The listing is of the whole temporary folder, so it also shows that neither the state folder
  // nor the log folder was created.
  expect(readdirSync(folder)).toEqual(["drama.jsonl"]);
  expect(records("drama.jsonl")).toMatchObject([
    { sessionId: "drama-1", payload: { jobId: "job-1", status: "succeeded", outputMimeType: "video/mp4" } },
  ]);
  // `toMatchObject` lets extra fields pass, so the keys are compared exactly to prove that
  // `elapsedMs` and `prompt` are gone.
  expect(Object.keys(records("drama.jsonl")[0].payload)).toEqual(["jobId", "status", "outputMimeType"]);
});

test("the evaluation log takes whole records, but none of the knowledge base", () => {
  const host = createHost({ evaluationLogEnabled: true });
  // Comes first and must leave no trace: the listing below finds just the evaluation folder, and
  // its file holds one record, that of the second call.
  logLlmWikiDebug(host, "search", { phase: "done" });
  logDebugEvent(host, "tool_args_delta", "s", { totalArgsLength: 3 });
  expect(readdirSync(join(folder, "logs"))).toEqual(["evaluation"]);
  expect(records("logs", "evaluation", "session-s-A-thread.jsonl")).toMatchObject([
    { type: "debug.tool_args_delta", payload: { totalArgsLength: 3 } },
  ]);
});

test("the task log names what the knowledge base did, and whether it failed", () => {
  logLlmWikiDebug(createHost({ debugLogEnabled: true }), "embedding", { phase: "failed", inputCount: 2 });
  expect(records("logs", "session-doz-ariz-diagnostics.jsonl")).toMatchObject([
    { payload: { level: "warn", title: "DOZ Ariz embedding diagnostics", status: "failed", inputCount: 2 } },
  ]);
});

test("a look at the context never changes the model call", async () => {
  const host = createHost({ evaluationLogEnabled: true });
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const item = { type: "message", role: "user", content: [{ type: "text", text: "Hello" }] };
  // The last argument stands for the model call. Its answer must come back whatever shape the
  // context has.
  const inspect = (context: unknown) => inspectContextForSession(host, "s", "turn", { context }, async () => "answer");

  expect(await inspect({ items: [item, item], instructionFacts: [] })).toBe("answer");
  // A bare array is accepted without a warning, but adds no record. Only a context whose `items`
  // can't be read warns.
  expect(await inspect([item])).toBe("answer");
  expect(warn).not.toHaveBeenCalled();
  expect(await inspect({ items: "not a list" })).toBe("answer");
  expect(warn).toHaveBeenCalledWith("[session-log] context pipeline observation unavailable");

  const written = records("logs", "evaluation", "session-s-A-thread.jsonl");
  // An array pattern must match in length too, so three looks leave exactly one record, that of
  // the well-formed context. Its two user items are counted under "message.user".
  expect(written).toMatchObject([
    { type: "context.prompt.assembled", payload: { purpose: "turn", itemCounts: { "message.user": 2 }, images: 0 } },
  ]);
  expect(written[0].payload.prompt).toContain("Hello");
});

test("a trace tells of commands by their kind only, and its observer may fail", async () => {
  const traces: ProviderTrace[] = [];
  const appended: string[] = [];
  const host = {
    options: {
      // Being async, it stores the trace at once and then returns a rejected promise instead of
      // throwing into the caller. The emitter has to take care of that rejection.
      async providerTraceObserver(trace: ProviderTrace) {
        traces.push(trace);
        throw new Error("observer");
      },
    },
    appendSessionEvent: (_sessionId: string, type: string) => appended.push(type),
  };
  // The operation doubles as the call's id, and the input carries a command that the trace should
  // reduce to its kind.
  const run = (operation: string) => ({ id: operation, name: "run_command", input: { operation, command: "rm" } });
  emitProviderTrace(host, "s", "first", {
    mode: "tool_use",
    routeKind: "reasoning",
    healthy: true,
    reason: "live",
    toolCalls: [run("copy_file"), run("rename_file"), { id: "1", name: "read_file", input: { operation: "command" } }],
  });
  // Lets the observer's rejection be handled before the checks.
  await Promise.resolve();
  expect(appended).toEqual(["provider.trace"]);
  // An operation is passed on only for a kind that the trace knows: "copy_file" stays, while
  // "rename_file" and the operation of a tool other than `run_command` become null.
  expect(traces[0]?.toolCalls.map(({ operation }) => operation)).toEqual(["copy_file", null, null]);
});

// Both cases pass in WECOM_INVALID_INPUT. When the description calls the input valid, the logged
// code must change to WECOM_POLICY_REJECTED, since the input can't have been the reason.
test.each([
  [true, "WECOM_POLICY_REJECTED"],
  [false, "WECOM_INVALID_INPUT"],
])("a refused WeCom call with valid input %s is logged as %s", (isValid, errorCode) => {
  const logDebug = vi.fn();
  const description = {
    toolCorrelation: "c",
    operation: "send",
    inputShape: { fields: {}, missingRequired: [] },
    isValid,
  };
  const host = { describeWecomCall: () => description, logDebugEvent: logDebug };
  logWecomPolicyRejection(
    host,
    "s",
    { id: "1", name: "wecom_write", input: { text: "private" } },
    "WECOM_INVALID_INPUT",
  );
  expect(logDebug).toHaveBeenCalledWith("runtime_step", "s", expect.objectContaining({ effect: "write", errorCode }));
});
