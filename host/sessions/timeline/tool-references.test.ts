/*
 * Checks both ways to a tool reference: from a model's tool call and from the result of an action.
 * The cases are chosen so that several candidates for the target compete, and the expected value
 * shows which one wins.
 */
import { expect, test } from "vitest";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import { actionResultTimelineRef, providerToolTimelineRef } from "./tool-references.ts";

// The move names a command, a source and a destination, and the destination "b" wins. For the
// WeCom call the nested parameters are searched before the outer input: the blank subject is
// skipped and "Minutes" is found before the outer title is considered. The unknown tool has no
// action kind and so gets no target, despite its path.
test.each([
  ["read_file", { path: " notes.md " }, { actionKind: "read", target: "notes.md" }],
  [
    "run_command",
    { operation: "move_file", command: "mv", source_path: "a", destination_path: "b" },
    { actionKind: "shell", operation: "move_file", label: "移动文件", target: "b" },
  ],
  ["feishu_source", { operation: "search", query: "plan" }, { actionKind: "search", source: "feishu", target: "plan" }],
  [
    "wecom_write",
    { operation: "doc.create", title: "outer", parameters: { subject: " ", url: "u", name: "Minutes" } },
    { actionKind: "write", source: "wecom", label: "<doc.create>", target: "Minutes" },
  ],
  ["video_corvanta_render", {}, { actionKind: "artifact", source: "video", label: "渲染视频", target: undefined }],
  ["unknown", { path: "x" }, { actionKind: undefined, target: undefined }],
])("refers to a call of %s", (name, input, expected) => {
  const reference = providerToolTimelineRef({ id: "call", name, input }, (operation) => `<${operation}>`);
  expect(reference).toMatchObject({ toolId: "call", name, ...expected });
});

test("a result's target is the nearest thing to what it acted on", () => {
  const result = {
    actionId: "action",
    adapterId: "command.wecom",
    actionKind: "shell",
    command: { command: "ls" },
    artifacts: [{ path: "made.txt" }],
    metadata: { actionPlan: { destinationPath: "planned.txt" } },
  } as unknown as ToolActionResult;
  // Each call takes one candidate away or disables it: the named target, then the planned
  // destination, then the command of a shell action, then the first artifact. With the kind
  // "write" the command "ls" is ignored and the artifact wins.
  const target = (members: object) => actionResultTimelineRef({ ...result, ...members }).target;
  expect(actionResultTimelineRef(result)).toMatchObject({ source: "wecom", target: "planned.txt" });
  expect(target({ metadata: { target: "named" } })).toBe("named");
  expect(target({ metadata: {}, actionKind: "write" })).toBe("made.txt");
  expect(target({ metadata: {} })).toBe("ls");
  expect(target({ metadata: {}, artifacts: [], actionKind: "read" })).toBeUndefined();
});
