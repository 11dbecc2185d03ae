/*
 * Starts a real host on a fresh folder for each test and reads back the JSONL files it writes, so
 * that both the choice of file and the content of a record are checked. createHost gives the host
 * a `logs` folder and one titled session, and records parses what was written there. The tests go
 * from the two log switches and the drama log through context inspection and provider traces to
 * refused WeCom calls.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import type { HostOptions } from "../host-options.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import type { ProviderTrace } from "./provider-trace.ts";

/**
 * Set anew before each test. createHost and records read it when they are called, so both belong
 * inside a test.
 */
let folder: string;

beforeEach(() => {
  folder = createTestFolder();
});
// Takes the silent console.warn spy away again, which would otherwise hide the warnings of later
// tests.
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * The options come last, so a test can replace the log root too. Without options both logs stay
 * off, as createDiagnosticsState defaults them to false.
 */
function createHost(options: HostOptions = {}) {
  const host = new CorvantaBackendHost(join(folder, "state"), undefined, {
    debugLogRoot: join(folder, "logs"),
    ...options,
  });
  // The title becomes part of the file name, here `session-s-A-thread.jsonl`. The knowledge base
  // has no session and so no title, which leaves its id alone in the name.
  host.sessions.set("s", { ...host.buildWelcomeSession(), id: "s", title: "A thread" });
  // Only `drama-1` has a path. The same kind of record under `s` therefore isn't taken as a drama
  // record and depends on the log switches.
  host.getDramaGenerationLogPath = (id) => (id === "drama-1" ? join(folder, "drama.jsonl") : undefined);
  return host;
}

/**
 * The trim drops the last newline, which would otherwise leave an empty line that JSON.parse
 * throws on. A missing file throws as well, so a read also proves that the file was written.
 */
const records = (...path: string[]) =>
  readFileSync(join(folder, ...path), "utf8")
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));

test("nothing is written while both logs are off, but for a drama's paid generations", () => {
  const host = createHost();
  host.logDebugEvent("runtime_step", "s", { title: "Step" });
  host.logDebugEvent("prompt_corvanta_video", "s", { jobId: "job-1" });
  // Two members are there to be dropped: `elapsedMs` must be a finite number but is a string, and
  // `prompt` is in neither list of kept members.
  const generation = {
    jobId: "job-1",
    status: "succeeded",
    elapsedMs: "soon",
    prompt: "a secret plan",
    outputMimeType: "video/mp4",
    providerRequests: [{ providerId: "seedance", phase: "poll", requestId: "request-1", prompt: "a secret plan" }],
  };
  host.logDebugEvent("prompt_corvanta_video", "drama-1", generation);
  // There is no `logs` folder: the step met two logs that are off, and so did the video record of
  // `s`, which has no drama path.
  expect(readdirSync(folder)).toEqual(["drama.jsonl", "state"]);
  expect(records("drama.jsonl")).toMatchObject([
    { sessionId: "drama-1", payload: { jobId: "job-1", status: "succeeded", outputMimeType: "video/mp4" } },
  ]);
  const { payload } = records("drama.jsonl")[0];
  // The order counts here. Identifier members come first, in the order of their list, then number
  // members, then providerRequests.
  expect(Object.keys(payload)).toEqual(["jobId", "status", "outputMimeType", "providerRequests"]);
  // Each request is reduced too: its prompt is gone, and the members it lacked are filled in as an
  // empty list and null.
  expect(payload.providerRequests).toEqual([
    { providerId: "seedance", phase: "poll", requestId: "request-1", requestIds: [], httpStatus: null },
  ]);
});

test("the evaluation log takes whole records, but none of the knowledge base", () => {
  const host = createHost({ evaluationLogEnabled: true });
  // This call returns at once, since it asks for the task log itself and only the evaluation log
  // is on.
  host.logLlmWikiDebug("search", { phase: "done" });
  host.logDebugEvent("tool_args_delta", "s", { totalArgsLength: 3 });
  expect(readdirSync(join(folder, "logs"))).toEqual(["evaluation"]);
  expect(records("logs", "evaluation", "session-s-A-thread.jsonl")).toMatchObject([
    { type: "debug.tool_args_delta", payload: { totalArgsLength: 3 } },
  ]);
});

test("the task log names what the knowledge base did, and whether it failed", () => {
  // The phase `failed` becomes the status. The level isn't part of what logLlmWikiDebug passes on;
  // it is added on the way to the file.
  createHost({ debugLogEnabled: true }).logLlmWikiDebug("embedding", { phase: "failed", inputCount: 2 });
  expect(records("logs", "session-doz-ariz-diagnostics.jsonl")).toMatchObject([
    { payload: { level: "warn", title: "DOZ Ariz embedding diagnostics", status: "failed", inputCount: 2 } },
  ]);
});

test("a look at the context never changes the model call", async () => {
  const host = createHost({ evaluationLogEnabled: true });
  // Keeps the output quiet, and its calls tell which contexts could not be observed.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const item = { type: "message", role: "user", content: [{ type: "text", text: "Hello" }] };
  // The callback stands for the model call, so its answer has to come back whatever the context
  // looks like.
  const inspect = (context: unknown) => host.inspectContextForSession("s", "turn", { context }, async () => "answer");

  expect(await inspect({ items: [item, item], instructionFacts: [] })).toBe("answer");
  expect(await inspect([item])).toBe("answer");
  expect(warn).not.toHaveBeenCalled();
  expect(await inspect({ items: "not a list" })).toBe("answer");
  expect(warn).toHaveBeenCalledWith("[session-log] context pipeline observation unavailable");

  const written = records("logs", "evaluation", "session-s-A-thread.jsonl");
  // The lists must match in length too, so the three inspections left one record: that of the
  // first, with its two user messages.
  expect(written).toMatchObject([
    { type: "context.prompt.assembled", payload: { purpose: "turn", itemCounts: { "message.user": 2 }, images: 0 } },
  ]);
  expect(written[0].payload.prompt).toContain("Hello");
});

test("a trace tells of commands by their kind only, and its observer may fail", async () => {
  const traces: ProviderTrace[] = [];
  const host = createHost({
    async providerTraceObserver(trace) {
      traces.push(trace);
      throw new Error("observer");
    },
  });
  // The operation doubles as the id, which keeps the calls apart.
  const run = (operation: string) => ({ id: operation, name: "run_command", input: { operation, command: "rm" } });
  host.emitProviderTrace("s", "first", {
    mode: "tool_use",
    routeKind: "reasoning",
    healthy: true,
    reason: "live",
    toolCalls: [run("copy_file"), run("rename_file"), { id: "1", name: "read_file", input: { operation: "command" } }],
  });
  // The observer has already been called by now, as it starts within emitProviderTrace. The pause
  // gives its rejection a chance to surface.
  await Promise.resolve();
  // `copy_file` is a listed operation and `rename_file` isn't. The third call names a listed one,
  // but its tool isn't run_command, so it gets null as well.
  expect(traces[0]?.toolCalls.map(({ operation }) => operation)).toEqual(["copy_file", null, null]);
  // The event is appended before the observer runs, so the observer's failure can't cost the
  // record.
  expect(host.getSessionEventLog("s").readAll()).toMatchObject([{ type: "provider.trace", source: "model" }]);
});

test.each([
  [true, "WECOM_POLICY_REJECTED"],
  [false, "WECOM_INVALID_INPUT"],
])("a refused WeCom call with valid input %s is logged as %s", (isValid, errorCode) => {
  const host = createHost({ evaluationLogEnabled: true });
  const inputShape = { fields: { text: "string" }, missingRequired: [] };
  // Replaces the connector's own judgement, so the row of the table decides whether the input
  // counts as valid.
  host.describeWecomCall = () => ({ toolCorrelation: "call", operation: "send", inputShape, isValid });
  const call = { id: "1", name: "wecom_write", input: { text: "private" } };
  // Both rows pass the same error code; only isValid makes the logged one differ.
  host.logWecomPolicyRejection("s", call, "WECOM_INVALID_INPUT");
  expect(records("logs", "evaluation", "session-s-A-thread.jsonl")).toMatchObject([
    { type: "debug.runtime_step", payload: { effect: "write", operation: "send", errorCode, inputShape } },
  ]);
});
