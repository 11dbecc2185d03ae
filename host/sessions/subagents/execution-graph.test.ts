/*
 * Exercises the graph of main agents and their sub-agents: who may register, how a sub-agent ends,
 * who reads its transcript, and how the graph is rebuilt. Each test starts from graphWithLog,
 * whose options push every logged event into an array. The same options are handed to restore and
 * replayEvents, so a rebuilt graph sees the same live workspaces as the first. Ids are counted and
 * the clock stands still, which lets whole snapshots be compared.
 */
import path from "node:path";
import { expect, test } from "vitest";
import {
  SubagentExecutionGraph,
  type SubagentGraphOptions,
  type SubagentRegistrationRequest,
} from "./execution-graph.ts";
import type { TerminalFields } from "./terminal-receipt.ts";

/**
 * An event with the number that a log would give it, in the shape that replayEvents reads.
 */
interface LoggedEvent {
  sessionId: string;
  type: string;
  payload: Record<string, unknown>;
  sequence: number;
}

const workspace = path.resolve("/projects/project");

/**
 * Valid as it stands, so a test changes just the member it is about. Members are replaced whole,
 * not merged: a partial resource would lose its other fields.
 */
const request = (members: Partial<SubagentRegistrationRequest> = {}): SubagentRegistrationRequest => ({
  mainAgentExecutionId: "turn-1",
  parentSessionId: "main",
  subagentSessionId: "helper",
  contextPacket: { task: "Read" },
  resource: { jobId: "job", workspacePath: workspace, ownedPaths: ["src"], access: "write", declaredBy: "main_agent" },
  edge: { edgeId: "edge" },
  requestedModelId: null,
  ...members,
});

/**
 * The payload has two keys so that a test can swap their order, and the artifact path is relative
 * to the workspace.
 */
const succeeded: TerminalFields = {
  status: "succeeded",
  summary: "Done",
  typedPayload: { count: 1, kind: "notes" },
  artifacts: [{ path: "src/a.ts", kind: "created", requiredForFollowUp: true }],
  evidenceRefs: ["execution-1"],
};

/** A graph with one main agent, and everything that it logged. */
function graphWithLog(
  workspaces = new Map([
    ["main", workspace],
    ["helper", workspace],
    ["other", workspace],
  ]),
) {
  const log: LoggedEvent[] = [];
  let ids = 0;
  const options: SubagentGraphOptions = {
    createId: () => `id-${++ids}`,
    now: () => "2026-01-01T00:00:00.000Z",
    // Hands out the map itself, so a thread moved or deleted by a test later on counts at once.
    getLiveSessionWorkspaces: () => workspaces,
    // The length is read before the push, so numbers start at 1.
    appendEvent: (sessionId, type, payload) => log.push({ sessionId, type, payload, sequence: log.length + 1 }),
  };
  const graph = new SubagentExecutionGraph(options);
  // This logs the first event, which tests that count the log must allow for.
  graph.registerMainAgent({ identity: mainIdentity("main", "turn-1"), workspacePath: workspace });
  return { graph, log, options, workspaces };
}

function mainIdentity(sessionId: string, executionId: string) {
  return {
    agentId: `main-agent:${sessionId}`,
    kind: "main_agent",
    sessionId,
    executionId,
    operationId: executionId,
  } as const;
}

/**
 * Merges into the default resource, because request replaces that member as a whole.
 */
const resource = (members = {}) => ({ resource: { ...request().resource, ...members } });

// Each row spoils one member of a valid request. The text need only occur within the error's
// message.
test.each([
  ["an unknown main agent", { mainAgentExecutionId: "none" }, "Main Agent execution is not registered"],
  ["another thread's main agent", { parentSessionId: "other" }, "parent session does not match Main Agent"],
  ["the main agent's own thread", { subagentSessionId: "main" }, "Subagent session must differ from parent session"],
  [
    "a secret deep in its context",
    { contextPacket: { a: [{ apiKey: "k" }] } },
    "context packet contains forbidden field",
  ],
  ["a thread that is gone", { subagentSessionId: "gone" }, "Subagent workspace does not match live Session"],
  ["a path outside", resource({ ownedPaths: ["src", "../x"] }), "owned path must stay within workspace"],
  ["a blank edge", { edge: { edgeId: " " } }, "edge.edgeId is required"],
])("a sub-agent with %s is refused and not logged", (_, members, message) => {
  const { graph, log } = graphWithLog();
  expect(() => graph.registerSubagent(request(members))).toThrow(message);
  // The one event is the main agent's registration; the refusal added none.
  expect(log).toHaveLength(1);
  expect(graph.listChildren("turn-1")).toEqual([]);
});

test("only the host's policy gives a sub-agent another workspace than its main agent's", () => {
  const elsewhere = path.resolve("/elsewhere");
  const { graph, workspaces } = graphWithLog();
  // The live workspace moves along with the requested one, so that the difference from the main
  // agent's is all that is left to refuse.
  workspaces.set("helper", elsewhere);
  expect(() => graph.registerSubagent(request(resource({ workspacePath: elsewhere })))).toThrow(
    "resource workspace must match Main Agent workspace",
  );
  // The owned path "." stands for the workspace itself and comes back as its absolute path.
  const allowed = resource({ workspacePath: elsewhere, declaredBy: "host_policy", ownedPaths: ["."] });
  expect(graph.registerSubagent(request(allowed)).resource.ownedPaths).toEqual([elsewhere]);
});

test("a sub-agent ends once: the same end again is a duplicate, another one a conflict", () => {
  const { graph, log } = graphWithLog();
  const { executionId } = graph.registerSubagent(request()).identity;
  // A refused end must leave the sub-agent open: the next call still records its end as the first.
  const outside = { ...succeeded, artifacts: [{ ...succeeded.artifacts[0]!, path: "../a.ts" }] };
  expect(() => graph.complete(executionId, outside)).toThrow("terminal artifact must stay within workspace");

  const first = graph.complete(executionId, succeeded);
  expect(first).toMatchObject({ status: "recorded", receipt: { summary: "Done", parentExecutionId: "turn-1" } });
  expect(graph.get(executionId)?.status).toBe("completed");
  const logged = log.length;
  // Equal values in another key order are the same end, so the comparison can't rest on the order
  // of keys.
  const reordered = { ...succeeded, typedPayload: { kind: "notes", count: 1 } };
  expect(graph.complete(executionId, reordered)).toEqual({ ...first, status: "duplicate" });
  expect(graph.complete(executionId, { ...succeeded, summary: "Other" }).status).toBe("conflict");
  // Work that reports late doesn't reopen an ended sub-agent, and neither this nor the two
  // repeated ends add to the log.
  expect(graph.markRunning(executionId).status).toBe("completed");
  expect(log).toHaveLength(logged);
});

test("a change that cannot be logged does not happen", () => {
  const { graph, options } = graphWithLog();
  const { executionId } = graph.registerSubagent(request()).identity;
  // Replaced only after the registration, which has to be logged. The graph must call appendEvent
  // through this options object for the change to reach it.
  options.appendEvent = () => {
    throw new Error("disk full");
  };
  expect(() => graph.markRunning(executionId)).toThrow("disk full");
  expect(() => graph.complete(executionId, succeeded)).toThrow("disk full");
  expect(() => graph.appendTranscript(executionId, { text: "a" })).toThrow("disk full");
  // All three changes were refused by the log, so the state is still that of the registration.
  // Changing the graph before logging would break this.
  expect(graph.get(executionId)).toMatchObject({ status: "registered", terminalReceiptId: null, transcript: [] });
});

test("a transcript is shown to the main agent that spawned the sub-agent, and as a copy", () => {
  const { graph } = graphWithLog();
  const { executionId } = graph.registerSubagent(request()).identity;
  graph.appendTranscript(executionId, { text: "a" });
  // Another execution gets null, not an empty transcript.
  expect(graph.getTranscript(executionId, "turn-2")).toBeNull();
  // Pushing to the returned array must not reach the graph's own entries.
  graph.getTranscript(executionId, "turn-1")!.push({ text: "b" });
  expect(graph.getTranscript(executionId, "turn-1")).toEqual([{ text: "a" }]);
});

test("a deleted thread takes the sub-agents along that it spawned elsewhere", () => {
  const { graph } = graphWithLog();
  graph.registerMainAgent({ identity: mainIdentity("other", "turn-2"), workspacePath: workspace });
  const { executionId } = graph.registerSubagent(request()).identity;
  // Both main agents spawn into the thread "helper", so the removal has to go by the parent and
  // not by where the sub-agent runs.
  const kept = request({ mainAgentExecutionId: "turn-2", parentSessionId: "other" });
  graph.registerSubagent(kept);
  graph.complete(executionId, succeeded);
  expect(graph.removeSession("main")).toBe(1);
  const { mains, nodes, receipts } = graph.snapshot();
  // What remains is the second main agent with its one sub-agent. The receipt went with the
  // sub-agent that had ended.
  expect([mains.length, nodes.length, receipts.length]).toEqual([1, 1, 0]);
});

/** One sub-agent that has ended, one at work and one waiting. */
function busyGraph() {
  const made = graphWithLog();
  // The same request three times makes three sub-agents, each with its own execution id.
  const [ended, running, waiting] = [0, 1, 2].map(
    () => made.graph.registerSubagent(request()).identity.executionId,
  ) as [string, string, string];
  made.graph.markRunning(running);
  made.graph.appendTranscript(running, { text: "a" });
  // The same text twice on purpose: equal entries are both kept, while a replayed event that was
  // already taken in is not.
  made.graph.appendTranscript(running, { text: "a" });
  made.graph.markQueued(waiting);
  made.graph.complete(ended, succeeded);
  return { ...made, ended, running, waiting };
}

test("after a restart the work that was going on is paused, and what no longer fits is gone", () => {
  const { graph, options, workspaces, ended, running } = busyGraph();
  // The trip through JSON proves that a snapshot survives storage, and gives a copy that can be
  // altered without touching the graph.
  const stored = JSON.parse(JSON.stringify(graph.snapshot()));
  const restored = SubagentExecutionGraph.restore(stored, options);
  // In order of registration: the ended one stays completed, while the running and the queued one
  // are both paused.
  expect(restored.listChildren("turn-1").map(({ status }) => status)).toEqual(["completed", "paused", "paused"]);
  expect(restored.getResult(ended)).toEqual(graph.getResult(ended));

  // An altered receipt costs the ended sub-agent its place, and an unknown thread the running one.
  // Of three children only the waiting one is left.
  stored.receipts[0].receipt.summary = "Forged";
  stored.nodes[1].identity.sessionId = "gone";
  const checked = SubagentExecutionGraph.restore(stored, options);
  expect([checked.get(ended), checked.get(running), checked.listChildren("turn-1").length]).toEqual([null, null, 1]);

  // Without its live workspace the main agent is dropped, and its sub-agents go with it.
  workspaces.delete("main");
  expect(SubagentExecutionGraph.restore(stored, options).snapshot()).toMatchObject({ mains: [], nodes: [] });
  expect(() => SubagentExecutionGraph.restore(null, options)).toThrow("Unsupported Subagent execution graph snapshot");
});

test.each([
  ["nothing", 0],
  ["a snapshot from the middle", 5],
  ["the last snapshot", Number.POSITIVE_INFINITY],
])("the logs complete %s to the same graph", (_, loggedBefore) => {
  const { graph, log, options } = busyGraph();
  // Replaying pauses unfinished work as restoring does, so the expected graph is passed through
  // restore first.
  const expected = SubagentExecutionGraph.restore(graph.snapshot(), options).snapshot();
  // With 0 there is no seed and the log alone must suffice; with infinity the slice takes the
  // whole log, and replaying it again must add nothing.
  const earlier = loggedBefore ? SubagentExecutionGraph.replayEvents(log.slice(0, loggedBefore), options) : null;
  const seed = earlier?.snapshot();
  // Each event comes twice and the newest first, so neither order nor repetition may matter.
  const repeated = [...log, ...log].reverse();
  expect(SubagentExecutionGraph.replayEvents(repeated, options, seed).snapshot()).toEqual(expected);
});

test("a transcript with a gap in the log ends before the gap", () => {
  const { log, options, running } = busyGraph();
  const entries = log.filter(({ type }) => type === "subagent.transcript");
  // An entry whose payload carries no number of its own; the high sequence places it behind the
  // others.
  const older = { ...entries[1]!, sequence: 90, payload: { executionId: running, entry: { text: "unnumbered" } } };
  const withGap = [...log.filter((event) => event !== entries[0]), older];
  // With the first entry missing, neither the second nor the unnumbered one behind it is taken.
  expect(SubagentExecutionGraph.replayEvents(withGap, options).get(running)?.transcript).toEqual([]);
  // Without a gap the two equal entries and the unnumbered one make three.
  expect(SubagentExecutionGraph.replayEvents([...log, older], options).get(running)?.transcript).toHaveLength(3);
});
