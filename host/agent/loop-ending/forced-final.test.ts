/*
 * Checks when a tool loop is cut short and what the model is then sent. Each row of the table
 * changes one base state, so a row shows just what tips the decision.
 */
import { expect, test } from "vitest";
import { splitHostNudge } from "../../context/recording/host-nudge.ts";
import {
  buildForcedFinalToolResults,
  shouldForceFinalAnswerAfterToolLoop,
  type ToolLoopProgress,
} from "./forced-final.ts";

const toolCalls = [{ id: "call", name: "read_file", input: {} }];
/**
 * The model calls a tool with one of two loops used, so nothing is forced until a row changes
 * that.
 */
const calling: ToolLoopProgress = {
  fallbackAttempted: false,
  providerCompletion: { mode: "tool_use", content: "", toolCalls },
  toolLoopCount: 1,
  maxToolLoops: 2,
  noProgressExhausted: false,
  lastExecutedToolCalls: toolCalls,
};
/**
 * The spread is shallow: this replaces the whole completion, its tool calls included. The blank
 * content must count as no answer.
 */
const silent = { providerCompletion: { mode: "provider", content: " " } } as const;

test.each([
  [{}, null],
  [{ toolLoopCount: 2 }, "budget"],
  [{ noProgressExhausted: true }, "budget"],
  [{ toolLoopCount: 2, fallbackAttempted: true }, null],
  [{ toolLoopCount: 2, localActionIntent: {} }, null],
  [silent, "empty_provider"],
  [{ ...silent, toolLoopCount: 0 }, null],
])("with %o the answer is forced for %s", (change, reason) => {
  expect(shouldForceFinalAnswerAfterToolLoop({ ...calling, ...change })).toBe(reason);
});

test("after silence the results keep their ids, and the history can take the nudge off again", () => {
  const results = ["a", "b"].map((id) => ({ tool_use_id: id, content: `text of ${id}` }));
  const [first, last] = buildForcedFinalToolResults("empty_provider", results);
  // Only the last result carries the nudge; the first stays as it was.
  expect([first, last?.tool_use_id]).toEqual([results[0], "b"]);
  expect(splitHostNudge(last?.content ?? "")).toEqual({
    text: "text of b",
    nudge: expect.stringContaining("final answer"),
  });
});
