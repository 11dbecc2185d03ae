/*
 * Checks the rules that decide whether a turn, a session or the timed operation is still at work,
 * mostly through tables of cases that each vary a quiet or valid record in one respect. Steps are
 * listed newest first, as the rules expect. The last tests cover finished galleries and the
 * identity by which a turn's end is known again.
 */
import { describe, expect, it } from "vitest";
import type { GalleryItem } from "../../shared/session/message-block.ts";
import type { RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../shared/session/progress/runtime-step.ts";
import { event as runtimeEvent, summary } from "./session-records.fixture.ts";
import {
  imageGalleryDeltaIsTerminal,
  rememberTerminalRuntimeIdentity,
  runtimeActivityKeepsTurnActive,
  runtimeEventKeepsSessionRunning,
  shouldSettleOperationOnRuntimeEvent,
  terminalRuntimeEventIdentity,
} from "./settlement.ts";

/**
 * Every step is of the provider kind, so its title alone decides whether a finished one counts as
 * the model's answer.
 */
const step = (status: TaskRuntimeStep["status"], title = "", turnMessageId = "turn-a"): TaskRuntimeStep => ({
  id: title,
  title,
  detail: "",
  timestampLabel: "",
  kind: "provider",
  status,
  turnMessageId,
});

describe("runtimeActivityKeepsTurnActive", () => {
  // The second and third cases differ only in the title: after an answer the older pending step no
  // longer counts, after another finished step it does.
  it.each<[string, boolean, TaskRuntimeStep[]]>([
    ["a live latest step", true, [step("pending"), step("done")]],
    ["a step left live before the model answered", false, [step("done", "Provider responded"), step("pending")]],
    ["a live step before another finished one", true, [step("done", "Files read"), step("pending")]],
    ["live steps of another turn only", false, [step("active", "", "turn-b")]],
  ])("judges %s", (_, active, steps) => {
    expect(runtimeActivityKeepsTurnActive(steps, "turn-a")).toBe(active);
  });
});

describe("runtimeEventKeepsSessionRunning", () => {
  const working = runtimeEvent(1);
  // The casts let these records hold just the members that the rule reads.
  const paused = { userPaused: true } as RuntimeEvent["sessionProjection"];
  const waiting = { approval: { approvalId: "approval-1", decision: "pending" } } as RuntimeEvent["actionResult"];
  // Planning isn't among the states that keep a turn active, so nothing here speaks for running,
  // and a case that adds one sign tests that sign alone.
  const quiet: RuntimeEvent = { ...working, step: step("done"), runtimeSteps: [], runtimeSummary: summary("planning") };

  // The order of the checks matters: a pause outweighs the active step, and a failed summary
  // outweighs the approval request.
  it.each<[string, boolean, RuntimeEvent]>([
    ["an active step", true, working],
    ["the user's pause", false, { ...working, sessionProjection: paused }],
    [
      "a request after the end",
      false,
      { ...quiet, eventName: "approval_requested", runtimeSummary: summary("failed") },
    ],
    ["a request", true, { ...quiet, eventName: "approval_requested" }],
    ["an action that waits for its approval", true, { ...quiet, actionResult: waiting }],
    ["steps of its turn", true, { ...quiet, runtimeSteps: [step("done"), step("pending")] }],
    ["nothing live", false, quiet],
    ["a summary at work", true, { ...quiet, runtimeSummary: summary("verifying") }],
  ])("judges %s", (_, running, event) => {
    expect(runtimeEventKeepsSessionRunning(event)).toBe(running);
  });
});

// An event without a session id may settle the operation; only two known ids that differ prevent
// it.
it("settles the timed operation only by its own session and with nothing in flight", () => {
  const operation = {
    summary: summary("failed"),
    operationStartedAt: 1,
    operationTurnMessageId: "turn-a",
    hasInFlightOperation: false,
    eventSessionId: null,
    operationSessionId: "session-1",
  };
  expect(shouldSettleOperationOnRuntimeEvent(operation)).toBe(true);
  expect(shouldSettleOperationOnRuntimeEvent({ ...operation, eventSessionId: "session-2" })).toBe(false);
  expect(shouldSettleOperationOnRuntimeEvent({ ...operation, hasInFlightOperation: true })).toBe(false);
  expect(shouldSettleOperationOnRuntimeEvent({ ...operation, operationStartedAt: null })).toBe(false);
});

// The empty gallery needs its own case, since a check of every item would hold for no items at
// all.
it("ends a gallery when each of its pictures is made or has failed", () => {
  const isTerminal = (...statuses: GalleryItem["status"][]) =>
    imageGalleryDeltaIsTerminal({ items: statuses.map((status) => ({ id: "1", path: "1.png", status })) });
  expect([isTerminal(), isTerminal("failed"), isTerminal("completed", "generating")]).toEqual([false, true, false]);
  expect(isTerminal("completed", "queued")).toBe(false);
});

// A turn id takes precedence over the operation id, which serves only when there is no turn.
it("knows the end of a turn again, also by its operation", () => {
  const event = { accepted: true, runtimeState: "completed", turnMessageId: "a", operationId: "1" } as const;
  expect(terminalRuntimeEventIdentity({ ...event, submissionStatus: "running" })).toBeNull();
  expect(terminalRuntimeEventIdentity({ ...event, submissionStatus: "hidden" })).toBe("turn:a");
  expect(terminalRuntimeEventIdentity({ ...event, turnMessageId: null })).toBe("operation:1");
  // The turn is new here but its operation is known, so the end isn't new. Both names go to the
  // front, and the operation's old entry is dropped as a duplicate.
  expect(rememberTerminalRuntimeIdentity(["turn:b", "operation:1"], "turn:a", "operation:1")).toEqual({
    recentIdentities: ["turn:a", "operation:1", "turn:b"],
    isNew: false,
  });
});
