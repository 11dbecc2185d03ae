import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { recordedTurns } from "../recorded-turns.fixture.ts";
import { moment, turnMessageId } from "../session-records.fixture.ts";
import { messageTimeLabel } from "../time-labels.ts";
import { projectTurnTaskResult } from "./task-result.ts";
import {
  action,
  approvalBlock,
  approvalRequest,
  artifact,
  message,
  run,
  step,
  summaryOf,
  turn,
} from "./turn-records.fixture.ts";
import { progressFor } from "./turn-result.ts";
import type { TurnRecords } from "./types.ts";

const question = message(turnMessageId, 0, { role: "user" });
const answer = (second: number) => message("answer", second);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(moment(0)).getTime() + 3_600_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

it("adds up what several runs did to a file, which each run's action tells once more", () => {
  const edit = (id: string, added: number, removed: number) => {
    const artifacts = [artifact("/p/a.ts", { added, removed })];
    return [run({ executionId: id, artifacts }), action({ actionId: id, commandExecutionId: id, artifacts })] as const;
  };
  const edits = [edit("run-1", 5, 1), edit("run-2", 2, 3)];
  const { evidence } = projectTurnTaskResult(
    turn({ history: edits.map(([record]) => record), toolActions: edits.map(([, result]) => result) }),
  );
  expect(evidence.artifacts).toMatchObject([{ path: "/p/a.ts", added: 7, removed: 4 }]);
});

it("shows a command with its approval, run, actions and steps as one operation", () => {
  const groupId = "group";
  const presentation = projectTurnTaskResult(
    turn({
      messages: [question, message("request", 1, { blocks: [approvalBlock("approved")] }), answer(10)],
      history: [run()],
      toolActions: [
        action({ actionId: "run-1", commandExecutionId: "run-1", groupId }),
        // The decision is known from the answer alone.
        action({
          actionId: "asked",
          actionKind: "approval",
          approvalId: "approval-1",
          status: "awaiting_approval",
          groupId,
        }),
      ],
      runtimeSteps: [
        step(9, { groupId, commandExecutionIds: ["run-1"] }),
        step(3, { groupId, commandExecutionIds: ["run-1"] }),
        step(2, { groupId, kind: "approval", title: "Run npm test approved" }),
        // The host leaves the request's own step as it was.
        step(1, { groupId, kind: "approval", status: "pending" }),
      ],
    }),
  );
  expect(presentation.process.steps).toMatchObject([
    { id: "operation:group:group", kind: "action", status: "done", title: "Run npm test", commandExecutionId: "run-1" },
  ]);
  expect(presentation.evidence.approvals).toEqual([
    { id: "approval-1", decision: "approved", title: "Run npm test", detail: "npm test" },
  ]);
  expect(presentation.process.elapsedMs).toBe(10_000);
});

it("stops the clock of a recorded turn that left a step pending", () => {
  const { runtimeSteps, queue } = recordedTurns.at(-1)!.sessionProjection!;
  const { createdAt, updatedAt } = queue.items[0]!;
  vi.setSystemTime(Date.parse(updatedAt) + 3_600_000);
  const { process } = projectTurnTaskResult(
    turn({
      runtimeSteps,
      messages: [
        { ...question, timestampLabel: messageTimeLabel(createdAt) },
        { ...answer(0), timestampLabel: messageTimeLabel(updatedAt) },
      ],
    }),
  );
  expect(process.steps.some(({ status }) => status === "pending")).toBe(true);
  expect(process.elapsedMs).toBeLessThan(60_000);
});

describe("the elapsed time", () => {
  const live = [step(5, { status: "active" })];
  const hour = 3_600_000;
  it.each<[string, number, Partial<TurnRecords>]>([
    [
      "ends with the answer, whatever step was left live",
      5_000,
      { runtimeSteps: live, messages: [question, answer(5)] },
    ],
    [
      "ends with an interruption",
      7_000,
      {
        runtimeSteps: live,
        interruptions: [{ turnMessageId, reason: "user_cancelled", at: moment(7) }],
      },
    ],
    ["ends with the last step that isn't live", 2_000, { runtimeSteps: [...live, step(2)] }],
    ["runs on in the active turn", hour, { isActiveTurn: true, messages: [question, answer(5)] }],
    ["runs on while the user is asked", hour, { pendingApproval: approvalRequest(), messages: [question, answer(5)] }],
    ["never falls below what the caller knows", 50_000, { elapsedMs: 50_000, history: [run()] }],
    [
      "doesn't grow when the computer moves to another time zone",
      9_000,
      {
        history: [run()],
        messages: [
          { ...question, timestampLabel: messageTimeLabel(moment(-8 * 3600)) },
          message(`message-${Date.parse(moment(5))}`, 5 - 8 * 3600),
        ],
      },
    ],
    [
      "is the caller's without a start",
      30,
      {
        elapsedMs: 30,
        history: [run()],
        messages: [{ ...question, timestampLabel: "09:00" }],
      },
    ],
  ])("%s", (_, elapsedMs, records) => {
    expect(projectTurnTaskResult(turn(records)).process.elapsedMs).toBe(elapsedMs);
  });
});

describe("the result", () => {
  const summarized = action({ resultSummary: summaryOf("Papers", { primaryArtifactPath: " a.pdf " }) });

  it.each<[string, object | null, Partial<TurnRecords>]>([
    ["an action's summary", { title: "Papers", primaryArtifactPath: "a.pdf" }, { toolActions: [summarized] }],
    [
      "a finished run without one before it",
      { kind: "generic", status: "failed", title: "Run npm test" },
      {
        toolActions: [summarized],
        history: [run({ exitCode: 1 })],
      },
    ],
    [
      "the answer",
      { status: "succeeded", title: "Corvanta", detail: "The text of answer" },
      {
        messages: [question, answer(1), message("note", 2, { role: "system" }), message("blank", 3, { content: " " })],
      },
    ],
    ["nothing while a run is at work", null, { history: [run({ status: "running" })] }],
  ])("is %s", (_, result, records) => {
    const presented = projectTurnTaskResult(turn(records)).result;
    if (result) expect(presented).toMatchObject(result);
    else expect(presented).toBeNull();
  });

  it("counts the files that were made, each once with all that is known of it", () => {
    const { result, evidence } = projectTurnTaskResult(
      turn({
        history: [run({ artifacts: [artifact("in.md", { kind: "read" }), artifact("out.md")] })],
        toolActions: [action({ artifacts: [artifact("out.md ", { kind: "updated", added: 5, removed: 0 })] })],
      }),
    );
    expect(result).toMatchObject({ primaryArtifactPath: "out.md", metrics: [{ key: "artifact_count", value: "1" }] });
    expect(evidence.artifacts).toMatchObject([{ path: "in.md" }, { path: "out.md", kind: "created", added: 5 }]);
  });
});

describe("steps that the host left live", () => {
  const early = step(2, { id: "early", status: "active" });
  const late = step(20, { id: "late", status: "pending" });
  it.each<[string, string[], Partial<TurnRecords>]>([
    ["end with the turn's last success", ["active to done", "pending"], {}],
    ["fail with the turn", ["active to failed", "pending to failed"], { terminalFailure: true }],
    ["stay while the turn is active", ["active", "pending"], { isActiveTurn: true, terminalFailure: true }],
    [
      "stay while the user is asked",
      ["active", "pending"],
      { pendingApproval: approvalRequest(), terminalFailure: true },
    ],
  ])("%s", (_, outcome, records) => {
    const { steps } = projectTurnTaskResult(
      turn({ history: [run()], runtimeSteps: [late, early], ...records }),
    ).process;
    const statusOf = (id: string) => steps.find((shown) => shown.id === `operation:runtime:${id}`)?.status;
    expect([statusOf("early"), statusOf("late")]).toEqual(outcome.map((change) => change.split(" to ").at(-1)));
  });

  it("settle their approvals with them", () => {
    const asked = action({
      approvalId: "approval-1",
      status: "awaiting_approval",
      startedAt: moment(1),
      finishedAt: null,
    });
    const { steps } = projectTurnTaskResult(turn({ history: [run()], toolActions: [asked] })).process;
    const step = steps.find(({ approvalId }) => approvalId === "approval-1");
    expect(step).toMatchObject({ status: "done", evidence: [{ kind: "approval", decision: "approved" }] });
  });
});

it.each([
  ["12", "10", { completed: 10, total: 10, percent: 100 }],
  ["2", "3", { completed: 2, total: 3, percent: 67 }],
  ["some", "3", null],
  ["1", "0", null],
  ["1", undefined, null],
])("reads the progress %s of %s", (completed, total, progress) => {
  const metrics = Object.entries({ completed, total }).flatMap(([key, value]) =>
    value === undefined ? [] : [{ key, label: key, value }],
  );
  expect(progressFor(metrics)).toEqual(progress);
});

it("takes a run that the user stopped for no failure", () => {
  const history = [run({ status: "failed", exitCode: null })];
  const resultAfter = (status: "failed" | "cancelled") => {
    const toolActions = [action({ commandExecutionId: history[0]!.executionId, status })];
    return projectTurnTaskResult(turn({ messages: [question], history, toolActions })).result?.status;
  };
  expect([resultAfter("failed"), resultAfter("cancelled")]).toEqual(["failed", undefined]);
});
