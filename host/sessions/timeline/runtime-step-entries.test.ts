/*
 * Checks how a runtime step, alone or with an action result or tool reference, becomes an entry of
 * the session's timeline. The builders `step` and `result` supply working defaults, so a case
 * names just the members that decide its outcome, and `host` supplies a session, a pending
 * approval and a task chain. The tests look at the returned entry, the `changed` flag and what was
 * written to the session's record. Where a test makes two calls against one host, the second call
 * sees the timeline that the first one left.
 */
import { expect, test } from "vitest";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { timelineForRuntimeStep } from "./runtime-step-entries.ts";

const step = (members: Partial<TaskRuntimeStep> = {}): TaskRuntimeStep => ({
  id: "step",
  kind: "command",
  title: "Title",
  detail: "Detail",
  status: "active",
  timestampLabel: "12:00",
  turnMessageId: "turn",
  groupId: "group",
  ...members,
});

const result = (members: Partial<ToolActionResult> = {}) =>
  ({
    actionId: "action",
    adapterId: "command.read",
    actionKind: "read",
    status: "succeeded",
    summary: "Read it",
    approvalId: null,
    approval: null,
    command: null,
    artifacts: [],
    metadata: {},
    ...members,
  }) as ToolActionResult;

function host(chain: Partial<TaskChain> | null = null) {
  const fields = createTestHost();
  const session = addTestSession(fields, "session");
  // The pending approval belongs to "turn", which is also the default turn of `step`, so an
  // approval step without an action result takes its id from here. Tool steps ignore it.
  fields.pendingApproval = { id: "pending", sessionId: "session", turnMessageId: "turn" } as ApprovalRequest;
  Object.assign(fields, { taskChains: { getChain: () => chain } });
  return { fields, session };
}

const approval = { actionKind: "approval", actionId: "approval", approvalId: "approval" } as const;

// The table shows which side wins when step and result differ: a failed step with a cancelled
// result ends as cancelled, because the cancellation is looked at first. A result that merely
// carries an approval id stays a tool event and lends its own action kind, "read", to the approval
// reference.
test.each([
  ["a tool at work", step(), result({ status: "running" }), { id: "tool:action", status: "running" }],
  ["a cancelled tool", step({ status: "failed" }), result({ status: "cancelled" }), { status: "cancelled" }],
  ["a waiting tool", step({ status: "pending" }), result({ status: "queued" }), { status: "pending" }],
  [
    "a tool of an approval",
    step({ status: "done" }),
    result({ approvalId: "approval" }),
    { id: "tool:action", kind: "tool_event", status: "completed", approvalRef: { approvalKind: "read" } },
  ],
  [
    "an answered approval",
    step({ status: "done" }),
    result({
      ...approval,
      approval: { approvalId: "approval", decision: "rejected" },
      metadata: { approvalKind: "commit" },
    }),
    { id: "approval:approval", kind: "approval", status: "rejected", approvalRef: { approvalKind: "commit" } },
  ],
  [
    "the approval in view",
    step({ kind: "approval", status: "pending" }),
    undefined,
    { id: "approval:pending", status: "pending" },
  ],
])("%s has its entry", (_, runtimeStep, actionResult, expected) => {
  const { fields, session } = host();
  const { entry, changed } = timelineForRuntimeStep(fields, "session", runtimeStep, null, actionResult);
  expect(changed).toBe(true);
  expect(entry).toMatchObject({ title: "Title", ...expected });
  expect(session.taskTimeline).toEqual([entry]);
});

test("an approval that is decided on in a later turn ends in its own", () => {
  const { fields, session } = host();
  // Both results carry the approval id "approval" and therefore mean one entry,
  // "approval:approval". The second step comes with the turn "later"; if the stored turn were not
  // taken over, the store would refuse the change and the entry would stay pending.
  const asked = result({ ...approval, status: "awaiting_approval" });
  const decided = result({ ...approval, approval: { approvalId: "approval", decision: "rejected" } });
  timelineForRuntimeStep(fields, "session", step({ status: "pending" }), null, asked);
  timelineForRuntimeStep(fields, "session", step({ status: "done", turnMessageId: "later" }), null, decided);
  expect(session.taskTimeline).toMatchObject([{ turnMessageId: "turn", status: "rejected" }]);
});

test("steps without a turn, and plain ones, have no entry", () => {
  const { fields, session } = host();
  expect(timelineForRuntimeStep(fields, "session", step({ turnMessageId: null }), null, result())).toEqual({
    changed: false,
  });
  // The host's pending approval must not turn a plain command step into an entry. The record stays
  // untouched because both calls return before a store is built.
  expect(timelineForRuntimeStep(fields, "session", step())).toEqual({ changed: false });
  expect(session.taskTimeline).toBeUndefined();
});

test("a tool call of a presentation's turn is shown under its source, unless it names one", () => {
  const { fields } = host({ kind: "ppt-corvanta", rootTurnMessageId: "root", turnMessageIds: ["root", "turn"] });
  const source = (id: string, toolRef: object) =>
    timelineForRuntimeStep(fields, "session", step({ id }), null, null, toolRef).entry?.toolRef;
  // The chain lists "turn", so the reference without a source becomes "ppt"; the group id comes
  // from the step. The two step ids keep the calls in separate entries.
  expect(source("a", { name: "read_file" })).toEqual({ name: "read_file", groupId: "group", source: "ppt" });
  expect(source("b", { source: "feishu" })).toMatchObject({ source: "feishu" });
});

test("the story goes on from the session's record, also from one in its older form", () => {
  const before = host();
  timelineForRuntimeStep(before.fields, "session", step(), null, result());
  const { fields, session } = host();
  // Just the older field `timeline` is filled here, so a sequence of 2 proves that the store was
  // built from it: the earlier entry already holds 1.
  session.timeline = { entries: before.session.taskTimeline! };
  const { entry } = timelineForRuntimeStep(fields, "session", step(), null, result({ actionId: "next" }));
  expect(entry?.sequence).toBe(2);
});
