/*
 * Checks how a session's runtime guards its work and what it shows of it, through the public
 * methods and mostly through `snapshot()`. The cases go from the claim of an operation and the
 * queue of exclusive work to the interplay of phase, summary and pending approval, and end with a
 * restore from a stored snapshot. The clock stands still during a test unless the test moves it,
 * so time stamps can be compared exactly.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeSnapshot } from "../../../shared/session/queue/execution.ts";
import { SessionExecutionRuntimeRegistry } from "./runtime-registry.ts";

const owner = { workspacePath: "/w", projectPath: "/w", project: { name: "w", path: "/w" } };
/**
 * Each call makes its own registry, so two calls give two separate runtimes for the same session
 * id; the restart test depends on that.
 */
const open = () => new SessionExecutionRuntimeRegistry().open({ sessionId: "thread", ...owner });
const approval = (change: Partial<ApprovalRequest> = {}): ApprovalRequest => ({
  sessionId: "thread",
  id: "approval",
  kind: "command",
  title: "Build",
  detail: "npm run build",
  permissionLabel: "Run",
  ...change,
});

beforeEach(() => {
  // Only `Date` is faked: promises and real timers go on as usual, so the asynchronous tests need
  // no manual ticking.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-01-01T08:00:00.000Z") });
  // Vitest runs the returned function after the test, which gives the real clock back.
  return () => vi.useRealTimers();
});

test("the registry keeps one runtime for each session", () => {
  const registry = new SessionExecutionRuntimeRegistry();
  const runtime = registry.open({ sessionId: "thread", ...owner });
  expect(registry.open({ sessionId: "thread", ...owner, workspacePath: "/other" })).toBe(runtime);
  expect(runtime.workspacePath).toBe("/w");
  registry.delete("thread");
  expect(() => registry.require("thread")).toThrow('No session execution runtime found for session "thread"');
});

test("one operation at a time holds the session", () => {
  const runtime = open();
  expect(runtime.claimOperation("one")).toEqual({ accepted: true });
  expect(runtime.claimOperation("one")).toEqual({ accepted: false, conflictOperationId: "one" });
  // A release by an id that doesn't hold the session changes nothing, so a late release can't free
  // another operation's claim.
  runtime.releaseOperation("two");
  expect(runtime.snapshot()).toMatchObject({ operationId: "one", activeSlot: true });
  runtime.releaseOperation("one");
  expect(runtime.snapshot()).toMatchObject({ operationId: null, activeSlot: false });
  expect(() => runtime.claimOperation(" ")).toThrow("operationId must be a non-empty string");
});

test("exclusive work takes turns; a failure reaches its own caller alone", async () => {
  const runtime = open();
  const events: string[] = [];
  const work = (name: string) => async () => {
    events.push(`${name} begins`);
    // Giving up the turn in mid-work lets the other works cut in if they weren't queued; without
    // it the order of events would prove little.
    await Promise.resolve();
    events.push(`${name} ends`);
    if (name === "two") throw new Error("Two failed");
    return name;
  };
  const results = ["one", "two", "three"].map((name) => runtime.runExclusive(work(name)));
  // Even the first work doesn't begin within the call that asks for it.
  expect(events).toEqual([]);
  expect(await Promise.allSettled(results)).toMatchObject([
    { value: "one" },
    { reason: new Error("Two failed") },
    { value: "three" },
  ]);
  expect(events).toEqual(["one begins", "one ends", "two begins", "two ends", "three begins", "three ends"]);
});

test("a pending approval covers what the session shows until it is settled", () => {
  const runtime = open();
  runtime.setPhase("planning");
  runtime.setPendingApproval(approval());
  // With an approval pending, the new phase goes into what is kept for later and the visible state
  // stays as it is.
  runtime.setPhase("executing");
  expect(runtime.snapshot()).toMatchObject({
    state: "awaiting_approval",
    pendingApprovalId: "approval",
    runtimeSummary: { currentPhase: "Awaiting approval", blockingReason: "npm run build" },
  });
  // The summary's own text gets through, but its state is forced back to "awaiting_approval".
  runtime.setRuntimeSummary({ ...runtime.getRuntimeSummary(), state: "completed", currentPhase: "Early" });
  expect(runtime.snapshot()).toMatchObject({
    state: "awaiting_approval",
    runtimeSummary: { state: "awaiting_approval", currentPhase: "Early" },
  });
  // What comes back is the phase set during the approval: "executing", neither the "planning" from
  // before it nor the "Early" of the covered summary.
  runtime.setPendingApproval(null);
  expect(runtime.snapshot()).toMatchObject({
    state: "executing",
    pendingApproval: null,
    runtimeSummary: { state: "executing", currentPhase: "executing" },
  });
});

test("a second approval doesn't cover up what stood before the first", () => {
  const runtime = open();
  runtime.setPhase("completed");
  const before = runtime.getRuntimeSummary();
  runtime.setPendingApproval(approval());
  // Only the first approval saves what stood before. If the second saved too, "awaiting_approval"
  // would come back once it is settled.
  runtime.setPendingApproval(approval({ id: "second", kind: "wecom_authorization" }));
  expect(runtime.getRuntimeSummary()).toMatchObject({
    currentPhase: "等待用户授权",
    nextStep: "请完成企业微信授权，生效后自动继续当前任务。",
  });
  // A minute passes so that the restored summary shows which part is new: its content is the old
  // one, but each change stamps its own `updatedAt`.
  vi.setSystemTime(Date.parse("2026-01-01T08:01:00.000Z"));
  runtime.setPendingApproval(null);
  expect(runtime.getRuntimeSummary()).toEqual({ ...before, updatedAt: "2026-01-01T08:01:00.000Z" });
});

// With nothing saved to return to, the active slot decides: a claimed operation gives "executing",
// none gives "paused" under a "draft" summary. The earlier "failed" is lost in both cases.
test.each([
  [true, { state: "executing", currentPhase: "Executing", verificationStatus: "pending" }],
  [false, { state: "draft", currentPhase: "Ready", verificationStatus: "idle" }],
])("clearing an approval that wasn't there tells whether work goes on: %s", (isActive, summary) => {
  const runtime = open();
  runtime.setPhase("failed");
  if (isActive) runtime.claimOperation("one");
  runtime.setPendingApproval(null);
  expect(runtime.getRuntimeSummary()).toMatchObject(summary);
});

// A summary state that already fits the execution state leaves it alone: "queued" reads as
// "planning", so it stays "queued". Otherwise the summary's state is taken over, and "draft",
// which is no execution state, becomes "paused".
test.each([
  ["queued", "planning", "queued"],
  ["compacting", "verifying", "compacting"],
  ["queued", "executing", "executing"],
  ["executing", "draft", "paused"],
] as const)("from %s, a summary that says %s leads to %s", (phase, state, expected) => {
  const runtime = open();
  runtime.setPhase(phase);
  runtime.setRuntimeSummary({ ...runtime.getRuntimeSummary(), state });
  expect(runtime.getState()).toBe(expected);
});

test("a restart pauses what was in flight and keeps what had ended", () => {
  const before = open();
  before.claimOperation("one");
  before.setTurnContext({ turnMessageId: "turn", toolGroupId: "group" });
  before.setPhase("executing");
  before.setRuntimeSummary({ ...before.getRuntimeSummary(), nextStep: "Wait", blockingReason: "Slow" });
  before.setPauseReason("provider_continuation_failed", { operationId: "one", canRestartPrompt: true });
  // The trip through JSON gives plain data, as a snapshot read back from storage would be.
  const stored: RuntimeSnapshot = JSON.parse(JSON.stringify(before.snapshot()));

  const runtime = open();
  runtime.restore(stored);
  // The reason for the pause and the summary's `nextStep` and `blockingReason` survive; whatever
  // tied the session to its operation and turn is cleared.
  expect(runtime.snapshot()).toEqual({
    ...stored,
    state: "paused",
    operationId: null,
    activeSlot: false,
    turnMessageId: null,
    toolGroupId: null,
    runtimeSummary: { ...stored.runtimeSummary, state: "draft", currentPhase: "paused", verificationStatus: "idle" },
  });
  expect(runtime.claimOperation("two")).toEqual({ accepted: true });

  // The snapshot holds the approval but not the "completed" that it covers. Restoring first turns
  // "awaiting_approval" into "paused", then sets the approval again, so "paused" is what comes
  // back when it is cleared.
  before.setPhase("completed");
  before.setPendingApproval(approval());
  runtime.restore(before.snapshot());
  expect(runtime.snapshot()).toMatchObject({ state: "awaiting_approval", pendingApprovalId: "approval" });
  runtime.setPendingApproval(null);
  expect(runtime.getState()).toBe("paused");
  expect(() => runtime.restore({ ...stored, sessionId: "other" })).toThrow(
    "Runtime snapshot session does not match its owner.",
  );
});
