/*
 * Checks how process steps are turned into timeline rows and merged with the entries a turn
 * already has. Small builders make a finished step and its evidence, and each test overrides just
 * the fields that decide its case. The first group looks at one step at a time: whether it becomes
 * a row, and with what text, time and tool reference. The later tests merge steps into existing
 * entries and look at the places they get and at which steps an entry already covers.
 */
import { describe, expect, it, test } from "vitest";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import { moment, turnMessageId } from "../session-records.fixture.ts";
import type { StepEvidence, TurnProcessStep } from "../turn/types.ts";
import { legacyToolTimelineEntries, mergeLegacyToolTimelineEntries } from "./legacy-entries.ts";
import { toolEntry } from "./timeline-records.fixture.ts";

/**
 * The changes are spread last, so a test can replace any default. The default id matters too: the
 * part after "operation:action:" becomes the action id of the row.
 */
const step = (changes: Partial<TurnProcessStep>): TurnProcessStep => ({
  id: "operation:action:action-1",
  kind: "action",
  status: "done",
  title: "Sum the invoices",
  detail: "",
  artifactPaths: [],
  evidence: [],
  ...changes,
});

/**
 * One second serves as start and finish; the start is what gives a step its time in the timeline.
 */
const run = (second: number, changes: Partial<Extract<StepEvidence, { kind: "command" }>> = {}): StepEvidence => ({
  kind: "command",
  executionId: "execution-1",
  label: "Sum",
  command: "python3 totals.py",
  status: "completed",
  exitCode: 0,
  stdout: "8,120.50",
  stderr: "",
  summary: "",
  startedAt: moment(second),
  finishedAt: moment(second),
  ...changes,
});

/**
 * The changes go into the inner step, not the evidence around it. The default label is a bare
 * clock time without a date.
 */
const runtime = (changes: Partial<TaskRuntimeStep>): StepEvidence => ({
  kind: "runtime",
  step: { id: "step-1", title: "", detail: "", timestampLabel: "09:00", kind: "command", status: "done", ...changes },
});

describe("a step without an entry", () => {
  it("shows what its evidence tells", () => {
    // The amount due stands both in the step's detail and in its runtime evidence, yet the
    // expected text has it once, because equal texts are merged. The empty stderr leaves no blank
    // line between the output and the exit code.
    const steps = [step({ detail: "8,120.50 due", evidence: [run(3), runtime({ detail: "8,120.50 due" })] })];
    expect(legacyToolTimelineEntries(turnMessageId, steps)).toMatchObject([
      {
        id: "legacy:operation:action:action-1",
        kind: "tool_event",
        status: "completed",
        createdAt: moment(3),
        detail: "8,120.50 due\n\npython3 totals.py\n8,120.50\nexit 0",
        toolRef: { actionId: "action-1", actionKind: "shell", target: "python3 totals.py" },
        legacyProjection: true,
      },
    ]);
  });

  it("takes its time from the id of a step with a bare clock time", () => {
    // The label "09:00" names no day, so the milliseconds in the id are the source of the expected
    // time.
    const steps = [step({ evidence: [runtime({ id: `step-${Date.parse(moment(7))}` })] })];
    expect(legacyToolTimelineEntries(turnMessageId, steps)[0]?.createdAt).toBe(moment(7));
  });

  it("names the skill that it read", () => {
    // There is no evidence to name a target, so the step's detail is used, without the spaces
    // around it.
    const steps = [step({ title: "skills_read", detail: " invoice-check " })];
    expect(legacyToolTimelineEntries(turnMessageId, steps)[0]?.toolRef).toMatchObject({
      actionKind: "read",
      label: "读取技能",
      target: "invoice-check",
    });
  });

  // The settled submission is of kind "action", which would otherwise be enough for a row, so it
  // shows that the activity check comes first. The stream has the same title as the accepted "work
  // by its title" case, so its id alone rules it out. "grep_searching" fails because the pattern
  // wants a word boundary after "grep_search".
  it.each([
    [
      "an approval",
      { evidence: [{ kind: "approval", approvalId: "a", decision: "pending", title: "", detail: "" }] },
      true,
    ],
    ["a command's step", { evidence: [runtime({ kind: "command" })] }, true],
    ["a step of the model", { evidence: [runtime({ kind: "provider" })] }, false],
    ["bookkeeping", { kind: "action", title: "Submission settled" }, false],
    ["work by its title", { title: "正在读取附件" }, true],
    ["a connected service by its title", { title: "等待企业微信回复" }, true],
    ["a title that only begins like a tool's name", { title: "grep_searching" }, false],
    ["the model's own stream", { id: "operation:runtime:provider-stream-1", title: "正在读取附件" }, false],
    ["an interruption", { kind: "interruption", title: "user_cancelled" }, false],
  ] satisfies [string, Partial<TurnProcessStep>, boolean][])("for %s is a row or not", (_, changes, isRow) => {
    // The base is a runtime step without evidence, which leaves the decision to what the case
    // changes; a case may also replace the id or kind given here.
    const steps = [step({ id: "operation:runtime:step-1", kind: "runtime", ...changes })];
    expect(legacyToolTimelineEntries(turnMessageId, steps)).toHaveLength(isRow ? 1 : 0);
  });
});

/**
 * Each number gives its own id and title, so that one action is never taken for another by its
 * title.
 */
const action = (number: number, evidence: StepEvidence[] = []) =>
  step({ id: `operation:action:action-${number}`, title: `Action ${number}`, evidence });

// A place is the base plus a share of the gap up to the next entry. Three steps between 4 and 5
// divide it by four: 4.25, 4.5 and 4.75. The step at second 9 follows the steering message sent at
// 8, whose base is 6, and one step in the gap up to 7 lands on 6.5. A step without a time goes
// into the gap before the first entry, from 3 to 4, hence 3.5.
test.each([
  ["share a gap", [4, 5], [action(1, [run(4)]), action(2, [run(4)]), action(3, [run(4)])], [], [4, 4.25, 4.5, 4.75, 5]],
  ["stand alone", [], [action(1), action(2), action(3)], [], [0.25, 0.5, 0.75]],
  [
    "follow the steering message before them",
    [],
    [action(1, [run(9)])],
    [
      { afterSequence: 2, submittedAt: moment(3) },
      { afterSequence: 6, submittedAt: moment(8) },
    ],
    [6.5],
  ],
  ["without a time come first", [4, 5], [action(1)], [], [3.5, 4, 5]],
  ["come last after the last entry", [4], [action(1, [run(9)])], [], [4, 4.5]],
])("missing entries %s", (_, sequences, steps, boundaries, expected) => {
  const entries = sequences.map((sequence) => toolEntry({ sequence }));
  const merged = mergeLegacyToolTimelineEntries(entries, turnMessageId, steps, boundaries);
  expect(merged.map(({ sequence }) => sequence)).toEqual(expected);
});

// Each case offers one trait by which an entry may match the step, whose evidence is a command and
// a runtime step. "action-1" must not match "action-12", and an answer doesn't count even with the
// same title.
test.each([
  ["its action", { toolRef: { actionId: "action-12" } }, true],
  ["another action whose id begins alike", { toolRef: { actionId: "action-1" } }, false],
  ["its execution", { toolRef: { operationId: "execution-1" } }, true],
  ["its command", { toolRef: { target: "python3 totals.py" } }, true],
  ["its runtime step", { id: "tool:step-1" }, true],
  ["its request to a service", { id: "tool:execution-1" }, true],
  ["its title", { title: "Action 12" }, true],
  ["its title in an answer", { kind: "assistant_segment", title: "Action 12" }, false],
] as const)("an entry with %s stands for a step or not", (_, changes, stands) => {
  const steps = [action(12, [run(1), runtime({})])];
  // One entry means that the step was recognized and added no row; two mean that its own row was
  // added beside the given entry.
  expect(mergeLegacyToolTimelineEntries([toolEntry(changes)], turnMessageId, steps)).toHaveLength(stands ? 1 : 2);
});

test("a run leaves no second row while its turn works and its record is still to come", () => {
  // The titles differ and the step has no evidence, so the execution id is what links the two.
  const done = step({ title: "Run command finished successfully.", commandExecutionId: "execution-1" });
  const entry = toolEntry({ title: "Run command", toolRef: { operationId: "execution-1" } });
  expect(mergeLegacyToolTimelineEntries([entry], turnMessageId, [done])).toEqual([entry]);
});

test("the step that announced an approval leaves no row beside the decision", () => {
  const announced = step({ title: "Project approval", evidence: [runtime({ kind: "approval" })] });
  // Both entries are decided approvals. Either covers the step, but the one with the "notice:" id
  // is then dropped from the result, which leaves the second.
  const entries = ["notice:step-1", "approval:1"].map((id) => ({
    ...toolEntry(),
    id,
    kind: "approval" as const,
    status: "approved" as const,
  }));
  expect(mergeLegacyToolTimelineEntries(entries, turnMessageId, [announced])).toEqual([entries[1]]);
});

test("the step that asked for an approval leaves no row beside its decision, whatever that is called", () => {
  // The titles differ and no approval id is given, so the match rests on both sides being
  // approvals.
  const asked = step({ title: "Authorize reading", status: "pending", evidence: [runtime({ kind: "approval" })] });
  const decided = { ...toolEntry({ title: "Authorized" }), kind: "approval" as const, status: "approved" as const };
  expect(mergeLegacyToolTimelineEntries([decided], turnMessageId, [asked])).toEqual([decided]);
});
