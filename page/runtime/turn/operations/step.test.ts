import { describe, expect, it } from "vitest";
import {
  action,
  approvalBlock,
  approvalRequest,
  artifact,
  message,
  run,
  step,
  summaryOf,
} from "../turn-records.fixture.ts";
import { sourceEvidence } from "./artifacts.ts";
import {
  actionCandidate,
  approvalCandidate,
  approvalMessageCandidates,
  type OperationCandidate,
  recordCandidate,
  runtimeCandidate,
} from "./candidates.ts";
import { stepFor } from "./step.ts";

const blockCandidates = (...blocks: Parameters<typeof approvalBlock>[]) =>
  approvalMessageCandidates(
    [
      message("turn-1", 0, { role: "user" }),
      message("answer", 2, { blocks: blocks.map((block) => approvalBlock(...block)) }),
    ],
    "turn-1",
  );

describe("stepFor", () => {
  it.each<[string, string, OperationCandidate[]]>([
    [
      "a finished run before a newer action",
      "failed",
      [actionCandidate(action({ status: "running" })), recordCandidate(run({ status: "timeout" }))],
    ],
    [
      "what is newer than a run at work",
      "pending",
      [actionCandidate(action({ status: "queued" })), recordCandidate(run({ status: "running" }))],
    ],
    ["a decision in a message", "failed", blockCandidates(["rejected"])],
  ])("takes its status from %s", (_, status, members) => {
    expect(stepFor(members).status).toBe(status);
  });

  it("shows a request that waits", () => {
    const request = approvalRequest({ title: " Install skill staged" });
    expect(stepFor([approvalCandidate(request)])).toMatchObject({
      id: "operation:approval:approval-1",
      kind: "runtime",
      status: "pending",
      title: "Install skill",
      detail: "",
      approvalId: "approval-1",
      actionKind: "approval",
      evidence: [{ kind: "approval", approvalId: "approval-1", decision: "pending" }],
    });
  });

  it("tells of an approval once, with the words of its message and the decision", () => {
    const waiting = action({
      actionKind: "approval",
      status: "awaiting_approval",
      approvalId: "approval-1",
      summary: "Short",
    });
    const { evidence } = stepFor([
      ...blockCandidates(["approved", { title: "Run the tests?", detail: "npm test" }]),
      actionCandidate(waiting),
    ]);
    expect(evidence).toEqual([
      { kind: "approval", approvalId: "approval-1", decision: "approved", title: "Run the tests?", detail: "npm test" },
    ]);
  });

  it("names a lone action by its id, which the tool timeline reads back", () => {
    expect(stepFor([actionCandidate(action({ artifacts: [artifact("a.md")] }))])).toMatchObject({
      id: "operation:action:action-1",
      kind: "action",
      artifactPaths: ["a.md"],
    });
  });

  it("keeps an empty label, and prefers an approval title of the task's own", () => {
    const titles = ["PPT Corvanta outline staged", "Choose a palette approved"];
    const steps = titles.map((title, second) => runtimeCandidate(step(second, { title, kind: "approval" })));
    expect(stepFor(steps).title).toBe("Choose a palette");
    expect(stepFor([...steps, recordCandidate(run({ label: "" }))]).title).toBe("");
  });
});

it("lists each web page once, with the first title that is known", () => {
  const summaries = [
    summaryOf("a", { sources: [{ url: "https://user:secret@example.com/a", title: " " }] }),
    null,
    summaryOf("b", { sources: [{ url: "https://example.com/a", title: "Page A" }] }),
  ];
  const read = (path: string) => artifact(path, { kind: "read", label: " Read " });
  expect(sourceEvidence(summaries, [read("https://example.com"), read("C:\\notes.md"), read("/notes.md")])).toEqual([
    { url: "https://example.com/a", title: "Page A" },
    { url: "https://example.com/", title: "Read" },
  ]);
});
