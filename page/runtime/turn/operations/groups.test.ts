import { describe, expect, it } from "vitest";
import { action, approvalBlock, approvalRequest, artifact, message, run, step } from "../turn-records.fixture.ts";
import {
  actionCandidate,
  approvalCandidate,
  approvalMessageCandidates,
  type OperationCandidate,
  recordCandidate,
  runtimeCandidate,
} from "./candidates.ts";
import { groupedCandidates } from "./groups.ts";

const groups = (...candidates: OperationCandidate[]) =>
  groupedCandidates(candidates).map((members) => members.map(({ id }) => id));

describe("groupedCandidates", () => {
  it("joins what two candidates share through a third", () => {
    const grouped = groups(
      recordCandidate(run({ executionId: "a" })),
      actionCandidate(action({ actionId: "b", groupId: " group " })),
      runtimeCandidate(step(1, { id: "c", groupId: "group", commandExecutionIds: ["a"] })),
    );
    expect(grouped).toEqual([["record:a", "action:b", "runtime:c"]]);
  });

  it("knows an approval by its id, and its steps by their words", () => {
    const messages = [
      message("turn-1", 0, { role: "user" }),
      message("answer", 2, { blocks: [approvalBlock("approved", { title: "Allow the tests?" })] }),
      message("turn-2", 3, { role: "user" }),
      message("later", 4, { blocks: [approvalBlock("pending", { approvalId: "approval-2" })] }),
    ];
    const grouped = groups(
      runtimeCandidate(step(5, { id: "other", kind: "approval", title: "Open a file approved" })),
      runtimeCandidate(step(4, { id: "decision", kind: "approval", title: "Run  npm test approved" })),
      approvalCandidate(approvalRequest()),
      ...approvalMessageCandidates(messages, "turn-1"),
    );
    expect(grouped).toEqual([
      ["runtime:decision", "message-approval:answer:approval-1", "approval:approval-1"],
      ["runtime:other"],
    ]);
  });

  it("knows the stages of a presentation by their words", () => {
    const grouped = groups(
      runtimeCandidate(step(1, { id: "outline", title: "PPT Corvanta outline staged" })),
      runtimeCandidate(step(2, { id: "style", title: "PPT Corvanta style staged" })),
      approvalCandidate(approvalRequest({ id: "request", title: "确认 Deck 大纲" })),
    );
    expect(grouped).toEqual([["runtime:outline", "approval:request"], ["runtime:style"]]);
  });

  it("puts an action without a name of its own to the one run with the same file", () => {
    const [one, two] = ["one", "two"].map((id) =>
      recordCandidate(run({ executionId: id, artifacts: [artifact(`${id}.md`), artifact("both.md")] })),
    );
    const writes = (path: string) => actionCandidate(action({ actionId: path, artifacts: [artifact(` ${path}`)] }));
    expect(groups(one!, two!, writes("one.md"), writes("both.md"))).toEqual([
      ["action:both.md"],
      ["record:one", "action:one.md"],
      ["record:two"],
    ]);
  });

  it("orders operations by their first record, those without a time before all", () => {
    const grouped = groups(
      runtimeCandidate(step(2, { id: "d" })),
      runtimeCandidate(step(0, { id: "c", groupId: "g" })),
      runtimeCandidate(step(5, { id: "b", groupId: "g" })),
      runtimeCandidate(step(9, { id: "a", timestampLabel: "09:00" })),
    );
    expect(grouped).toEqual([["runtime:a"], ["runtime:b", "runtime:c"], ["runtime:d"]]);
  });
});
