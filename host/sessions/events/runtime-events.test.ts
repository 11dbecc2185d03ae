/*
 * Drives a real host through its event methods and checks what comes out at the page, in the
 * session's record and in the list of saves. Most tests begin with startTurn, act on session "s"
 * and read the events that were sent. They cover numbering, queue prompts, tool actions, task
 * chains and the results of generators that finish outside a turn.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { startTurn } from "./running-turn.fixture.ts";
import { createRuntimeStep } from "./steps/runtime-step.ts";

// Spies on the console would otherwise carry over into the next test.
afterEach(() => {
  vi.restoreAllMocks();
});

test("the numbers of a session's events only rise, also where the session's log has its own", () => {
  const { host, sent } = startTurn();
  const push = (more: { eventId?: string; sequence?: number }) =>
    host.pushRuntimeEvent({
      type: "runtime_step",
      sessionId: "s",
      runtimeSummary: createRuntimeSummary("executing"),
      step: createRuntimeStep("runtime", "Step", "", "done"),
      ...more,
    });
  // With no number of its own the first event gets 1. The second brings 40, which beats the
  // expected 2. The third follows with 41. The fourth brings 12, below the expected 42, so it
  // keeps its id but takes 42.
  push({});
  push({ eventId: "logged-1", sequence: 40 });
  push({});
  push({ eventId: "logged-2", sequence: 12 });
  expect(sent.map(({ sequence }) => sequence)).toEqual([1, 40, 41, 42]);
  expect(sent.map(({ sessionProjection }) => sessionProjection?.revision)).toEqual([1, 40, 41, 42]);
  expect([sent[1]?.eventId, sent[3]?.eventId]).toEqual(["logged-1", "logged-2"]);
  // The two events without an id must have been given different ones.
  expect(new Set(sent.map(({ eventId }) => eventId)).size).toBe(4);
});

test("the prompts of a queue travel to the page once for each of its revisions", () => {
  const { host, sent } = startTurn();
  const pasted = "pasted ".repeat(100);
  const enqueue = (prompt: string) =>
    host.getSessionInbox("s").enqueue({ mutationId: prompt, prompt, attachments: [] }).snapshot;
  const push = (queue?: SessionQueueSnapshot) =>
    host.pushRuntimeEvent({
      type: "runtime_step",
      sessionId: "s",
      runtimeSummary: createRuntimeSummary("executing"),
      step: createRuntimeStep("runtime", "Step", "", "done"),
      ...(queue && { queue }),
    });
  // The projection carries the prompts on the first push, as the revision is new. The push without
  // a change has the same revision and gets empty texts, and the next enqueue raises the revision,
  // so both prompts travel.
  push(enqueue(pasted));
  push();
  push(enqueue("next"));
  const promptsOf = (queue?: SessionQueueSnapshot) => queue?.items.map(({ prompt }) => prompt);
  expect(sent.map(({ sessionProjection }) => promptsOf(sessionProjection?.queue))).toEqual([
    [pasted],
    [""],
    [pasted, "next"],
  ]);
  // The event's own queue has its prompts blanked each time, even when the revision is new,
  // because the projection beside it already carries them.
  expect(sent.map(({ queue }) => promptsOf(queue))).toEqual([[""], undefined, ["", ""]]);
});

/**
 * A finished read action; tests override only the fields that matter to them.
 */
function readReport(more: Partial<ToolActionResult> = {}): ToolActionResult {
  return {
    actionId: "action",
    adapterId: "filesystem.node",
    actionKind: "read",
    status: "succeeded",
    taskId: null,
    turnMessageId: "turn",
    commandExecutionId: null,
    approvalId: null,
    summary: "Read it",
    startedAt: "2026-01-01T00:00:00.000Z",
    finishedAt: null,
    command: null,
    artifacts: [],
    approval: null,
    error: null,
    metadata: {},
    ...more,
  };
}

test("a tool action reaches the runtime, the record, the timeline and the page", () => {
  const { host, session, runtime, sent, saves, inSession } = startTurn();
  // Called outside inSession, so there is no session to record for and the step is dropped without
  // an event.
  host.pushRuntimeStep("runtime", "Outside any session", "", "done");
  expect(sent).toEqual([]);

  const report = readReport();
  // Both reports share the actionId "action". That makes them one timeline entry, which reaches
  // revision 2, and one stored result, though they are two separate steps.
  inSession(() => host.pushToolActionStep("tool_started", readReport({ status: "running" }), "Reading", ""));
  inSession(() => host.pushToolActionStep("tool_completed", report, "Read", ""));
  expect(sent.map(({ type, eventName, step }) => [type, eventName, step.status])).toEqual([
    ["tool_action", "tool_started", "active"],
    ["tool_action", "tool_completed", "done"],
  ]);
  expect(sent[1]).toMatchObject({
    turnMessageId: "turn",
    submissionId: null,
    step: { kind: "command", groupId: "group" },
    actionResult: { groupId: "group" },
    timelineEntry: { id: "tool:action", status: "completed", revision: 2 },
  });
  // The first step was sent as active, yet it stands as done in the runtime once the second has
  // been added.
  expect(runtime.getRuntimeSteps().map(({ status }) => status)).toEqual(["done", "done"]);
  // The later result has replaced the running one, and its missing groupId was filled in from the
  // turn context.
  expect(session.toolActionResults).toEqual([{ ...report, groupId: "group" }]);
  expect(session.taskTimeline).toHaveLength(1);
  // Each report changed the timeline, so each asked for a deferred save; neither saved at once.
  expect(saves).toEqual(["soon", "soon"]);
});

test("a task chain that has ended takes its permissions and its skill task along", () => {
  const { host, sent } = startTurn();
  const chain: TaskChain = {
    chainId: "chain",
    kind: "website-cloner",
    rootTurnMessageId: "turn",
    turnMessageIds: ["turn"],
    phase: "build",
    progress: { percent: 88 },
    state: "active",
    version: 3,
    updatedAt: "2026-01-01T00:00:00.000Z",
  };
  const settled: unknown[] = [];
  // Both calls that settle a task write to the same array, so the test also proves their order:
  // permissions first, then the skill task.
  Object.assign(host, {
    taskChains: { getChain: () => chain, lastEventName: () => "chain_progress" },
    permissionAccess: { completeTask: (...task: unknown[]) => settled.push(task) },
    settleSkillTask: (...task: unknown[]) => settled.push(task),
  });
  host.emitChainEvent("s");
  expect(settled).toEqual([]);
  expect(sent[0]?.step).toMatchObject({
    title: "Task chain chain_progress",
    detail: "website-cloner chain phase build (active, 88%).",
    status: "active",
  });

  // The host gets this very object from getChain, so changing its state is enough for the next
  // event to see a chain that has ended.
  chain.state = "failed";
  host.cancelledSessions.add("s");
  host.emitChainEvent("s");
  expect(settled).toEqual([
    ["s", "turn"],
    ["s", "turn", "failed", "cancelled"],
  ]);
  // The step of an ended chain is done, even though the chain itself failed.
  expect(sent[1]?.step.status).toBe("done");
});

function finishedImage(): SessionMessage {
  const items = [{ id: "1", path: "/1.png", status: "completed" as const }];
  return createMessage("assistant", "Images", "", [{ kind: "image_gallery", galleryId: "image-single-1", items }]);
}

test("an idle session takes the result of a generator once", () => {
  const { host, session, sent, saves } = startTurn();
  session.messages.push(finishedImage());
  const observe = () => host.observeSpecialRouteLifecycle("s", "figma_image", undefined);

  // An operation held for the session is enough to make it busy, so the first observation is
  // refused and leaves nothing behind that could block the later ones.
  host.operationIdBySession.set("s", "operation");
  expect(observe()).toBe(false);
  host.operationIdBySession.clear();
  // The second call finds the step's id already in the runtime and is turned down, which is why
  // one event and one save remain.
  expect([observe(), observe()]).toEqual([true, false]);
  expect(sent).toHaveLength(1);
  expect(sent[0]).toMatchObject({ type: "runtime_step", execution: { sessionId: "s" } });
  expect(saves).toEqual(["soon"]);
});

test("a generator never hears of a failure, but whether its result was taken", () => {
  const { host, session } = startTurn();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  session.messages.push(finishedImage());
  // Saving comes after the runtime and the session have been updated, so this throw must not turn
  // the answer into false. The warning names the TypeError but leaves out "disk full".
  host.schedulePersist = () => {
    throw new TypeError("disk full");
  };
  expect(host.observeSpecialRouteLifecycle("s", "figma_image", undefined)).toBe(true);
  expect(warn).toHaveBeenCalledWith("[plugin-lifecycle] Status observation failed for session s.", "TypeError");
});

// The two rows differ only in the turn of the paused submission. The approval names a submission,
// so its operation and turn must both match before the image is taken.
test.each([
  ["turn", true],
  ["another turn", false],
])("an approved image for a prompt paused in %s is taken: %s", (turnMessageId, isTaken) => {
  const { host, session, sent } = startTurn();
  session.messages.push(finishedImage());
  const owner = { submissionId: "submission", operationId: "operation", turnMessageId: "turn" };
  const approval = { id: "approval", kind: "image_gen", sessionId: "s", ...owner } as ApprovalRequest;
  // Holds just the fields that the pause check compares, hence the cast.
  const paused = { ...owner, turnMessageId, status: "paused" } as SessionSubmissionSnapshot;
  // The spy sits on one inbox object, so it works only as long as the host hands out the same
  // inbox when the observation asks for it.
  vi.spyOn(host.getSessionInbox("s"), "get").mockReturnValue(paused);
  expect(host.observeImageGenLifecycle(approval, session)).toBe(isTaken);
  expect(sent).toHaveLength(isTaken ? 1 : 0);
});
