/*
 * Tests the rules that tie tool calls to their results, at three depths: bare lists, a
 * continuation, and a whole checkpoint with its resume state. The small builders make minimal
 * valid calls and results. The checkpoint cases start from one checkpoint made by the host's own
 * factory and replace or drop parts of it through spread copies, so the shared value is never
 * changed between cases.
 */
import { expect, test } from "vitest";
import {
  createProviderContinuationCheckpoint,
  turnOfPrompt,
} from "../../host/agent/checkpoints/continuation-checkpoint.ts";
import { isPairedToolEvidence, isStrictContinuation, isToolLoopCheckpoint } from "./tool-records.ts";

/**
 * The default name counts as a file-reading tool, on which the last two checkpoint cases rely.
 */
const call = (id: string, name = "read_file") => ({ id, name, input: {} });
const result = (id: string) => ({ tool_use_id: id, content: "" });

// Equal lengths are not enough: calls a and b answered by a and a are two against two, yet b has
// no answer. Two calls with id a fail earlier, as their set of ids has size 1.
test.each([
  ["results in another order", [call("a"), call("b")], [result("b"), result("a")], true],
  ["nothing at all", [], [], true],
  ["a result for each call, one twice", [call("a"), call("b")], [result("a"), result("a")], false],
  ["a result of an unknown call", [call("a")], [result("b")], false],
  ["two calls of one id", [call("a"), call("a")], [result("a"), result("a")], false],
  ["a missing result", [call("a"), call("b")], [result("a")], false],
  ["a result without a call", [], [result("a")], false],
  ["an input that is a list", [{ ...call("a"), input: [] }], [result("a")], false],
])("pairs calls and results: %s", (_, calls, results, paired) => {
  expect(isPairedToolEvidence(calls, results)).toBe(paired);
});

test("only a continuation without calls may carry results that answer none", () => {
  // The result names no call, which passes only while the call list is empty. With call a added
  // the counts match, one and one, but a stays unanswered.
  const nudge = { previousAssistantContent: "", previousToolCalls: [], toolResults: [result("forced-final-nudge")] };
  expect(isStrictContinuation(nudge)).toBe(true);
  expect(isStrictContinuation({ ...nudge, previousToolCalls: [call("a")] })).toBe(false);
});

/**
 * The session and turn ids must equal those of the checkpoint below, or its resume state would
 * belong to another turn.
 */
const evidence = {
  schemaVersion: 1 as const,
  sessionId: "session",
  turnMessageId: "turn",
  workspaceResourceRef: "workspace",
  resources: [],
  observations: [],
  resultSets: [],
  selections: [],
  terminalEvidenceRefs: [],
  createdAt: "2026-01-01T00:00:00.000Z",
  updatedAt: "2026-01-01T00:00:00.000Z",
};

const checkpoint = createProviderContinuationCheckpoint({
  sessionId: "session",
  submissionId: "submission",
  operationId: "operation",
  turnMessageId: "turn",
  turn: turnOfPrompt(""),
  workspacePath: "",
  frozenRoute: null,
  requestPrompt: "",
  continuation: {
    previousAssistantContent: "",
    previousToolCalls: [call("a"), call("b", "kb_search")],
    toolResults: [result("a"), result("b")],
  },
  createdAt: "2026-01-01T00:00:00.000Z",
  evidenceSnapshot: evidence,
});
const state = checkpoint.resumeState!;
/**
 * The members are removed, not set to null, because null is a valid value for both and only their
 * absence is refused.
 */
const { frozenRoute: _route, ...withoutRoute } = checkpoint;
const { evidenceSnapshot: _evidence, ...withoutEvidence } = state;
/**
 * The merge is shallow: a given member replaces the old one whole, so a case that alters the frame
 * must spread the old frame itself.
 */
const inState = (members: object) => ({ ...checkpoint, resumeState: { ...state, ...members } });
const cached = (calls: unknown[], results: unknown[]) =>
  inState({ toolCallSuccessCalls: calls, toolCallSuccessCache: results });

/**
 * The reader needs id a to match the cached result; then its tool name alone decides the outcome.
 */
function withFilesBehind(reader: object) {
  return inState({
    toolCallSuccessCalls: [["key", reader]],
    toolCallSuccessCache: [["key", result("a")]],
    toolCallFileTargets: [["key", [{ path: "/a", canonicalPath: "/a" }]]],
  });
}

// Each invalid row keeps the other rules intact. The 101 searches have distinct ids 0 to 100 and
// matching results, so only the limit of 100 refuses them.
test.each<[string, unknown, boolean]>([
  ["as it was made", checkpoint, true],
  ["without a resume state", { ...checkpoint, resumeState: undefined }, true],
  ["with an unknown member", { ...checkpoint, more: 1 }, false],
  ["without calls", { ...checkpoint, previousToolCalls: [], toolResults: [], completedToolCallIds: [] }, false],
  ["without a route member", withoutRoute, false],
  ["with a call not completed", { ...checkpoint, completedToolCallIds: ["a", "a"] }, false],
  ["without an evidence member", { ...checkpoint, resumeState: withoutEvidence }, false],
  ["with another turn's evidence", inState({ evidenceSnapshot: { ...evidence, turnMessageId: "other" } }), false],
  [
    "with another turn's frame",
    inState({ frame: { ...state.frame, internalTurn: { turnMessageId: "other" } } }),
    false,
  ],
  [
    "with 101 wiki searches",
    inState({
      wikiSearchEvidence: Array.from({ length: 101 }, (_, index) => ({
        call: call(`${index}`, "kb_search"),
        result: result(`${index}`),
      })),
    }),
    false,
  ],
  ["with a cached result", cached([["key", call("a")]], [["key", result("a")]]), true],
  ["with a cached error", cached([["key", call("a")]], [["key", { ...result("a"), is_error: true }]]), false],
  [
    "with the cached results in another order",
    cached(
      [
        ["1", call("a")],
        ["2", call("b")],
      ],
      [
        ["2", result("b")],
        ["1", result("a")],
      ],
    ),
    false,
  ],
  ["with files behind a call that reads them", withFilesBehind(call("a")), true],
  ["with files behind a call that reads none", withFilesBehind(call("a", "kb_search")), false],
])("judges a checkpoint %s", (_, value, valid) => {
  expect(isToolLoopCheckpoint(value)).toBe(valid);
});
