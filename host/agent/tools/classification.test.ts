/*
 * Sorts sample calls with the two class predicates and checks the role that a call is shown with.
 */
import { expect, test } from "vitest";
import { agentRoleForInformationalToolCall, isInformationalToolCall, isSideEffectToolCall } from "./classification.ts";

// Plain objects inherit `constructor`, so this row would fail if the tools were looked up as
// object keys.
test.each([
  ["read_file", {}, "informational", "file"],
  ["propose_memory", {}, "informational", null],
  ["feishu_source", { operation: "fetch" }, "informational", "browser"],
  ["feishu_source", { operation: "search" }, "informational", "search"],
  ["run_command", { command: "ls" }, "informational", "computer"],
  ["run_command", { command: "rm" }, "side effect", null],
  ["wecom_write", {}, "side effect", null],
  ["edit_file", {}, "neither", null],
  ["constructor", {}, "neither", null],
])("%s with %o is %s", (name, input, expected, role) => {
  const call = { id: "call", name, input };
  // Both predicates are asked: a call in two classes would give "informational,side effect" and
  // match no row.
  const classes = [isInformationalToolCall(call) && "informational", isSideEffectToolCall(call) && "side effect"];
  expect(classes.filter(Boolean).join() || "neither").toBe(expected);
  expect(agentRoleForInformationalToolCall(call)).toBe(role);
});
