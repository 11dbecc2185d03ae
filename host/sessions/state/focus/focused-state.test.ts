/*
 * Checks that the host's members, read and written without naming a session, belong to the session
 * in whose context the code runs. A test builds a host with threads "a" and "b", acts inside
 * executionContext.run or executionOwnerContext.run, and then looks again from the other thread or
 * from outside. The first two tests run once for each entry of one table of sample values, so a
 * member added there is covered by both. The later ones follow single paths: folders, summaries,
 * turns and prompts.
 */
import { expect, test } from "vitest";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { createEmptyWorkspaceContext } from "../../../context/workspace/workspace-context.ts";
import { executionContext, executionOwnerContext } from "../../../core/call-contexts.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { addTestSession, createTestHost } from "../../../test-host.fixture.ts";
import { setRuntimeSummary } from "../runtime-summary.ts";
import type { FocusedState } from "./focused-state.ts";

/** Threads "a" and "b" in folders of their own. */
function hostWithTwoSessions() {
  // The threads' folders "/a" and "/b" must differ, because state found in the ambient folder is
  // shown to a session of the same folder. No session is active yet; tests that need one set it
  // themselves.
  const host = createTestHost();
  for (const id of ["a", "b"]) addTestSession(host, id, `/${id}`);
  return host;
}

const approval = (sessionId: string) =>
  ({ id: `approval-${sessionId}`, sessionId, kind: "command" }) as ApprovalRequest;

const step = { id: "step", title: "", detail: "", timestampLabel: "", kind: "runtime", status: "done" } as const;

/**
 * A sample has to differ from what a fresh host gives, or the checks that others still see the old
 * value would prove nothing.
 */
const values: Partial<FocusedState> = {
  activeProject: { name: "other", path: "/other" },
  workspaceContext: { ...createEmptyWorkspaceContext(), fileCount: 7 },
  executionOutline: { mode: "plan", objective: "a's own", suggestedCommands: [], targetFiles: [], checkpoints: [] },
  executionHistory: [{ executionId: "run" } as FocusedState["executionHistory"][number]],
  runtimeSteps: [step],
  pendingApproval: approval("a"),
  signals: [{ title: "Checkpoints", value: "1 saved" }],
  activeRuntimeTurnMessageId: "turn",
  activeToolGroupId: "group",
};

test.each(Object.entries(values))("%s belongs to the session in whose context it is set", (name, value) => {
  const host = hostWithTwoSessions();
  // Reflect.get runs the getter anew at each call, so the same function gives another answer in
  // another context.
  const read = () => Reflect.get(host, name);
  // Taken before the write, since a session without a value of its own may show an ambient one.
  const before = { b: executionContext.run("b", read), ambient: read() };

  executionContext.run("a", () => Reflect.set(host, name, value));

  expect(executionContext.run("a", read)).toEqual(value);
  expect(executionContext.run("b", read)).toEqual(before.b);
  expect(read()).toEqual(before.ambient);
});

test.each(Object.entries(values))("%s of a deleted session is lost", (name, value) => {
  const host = hostWithTwoSessions();
  // Setters write through the runtime or the record, so both have to go before a write can count
  // as late.
  host.sessions.delete("a");
  host.sessionRuntimeRegistry.delete("a");
  const before = Reflect.get(host, name);
  executionContext.run("a", () => Reflect.set(host, name, value));
  expect(Reflect.get(host, name)).toEqual(before);
  // The approval's setter files it under the approval's own session id, so it must give up before
  // that step when the session is gone.
  expect(host.pendingApprovalBySession.size).toBe(0);
});

test("what was found in the ambient folder is not shown for a session of another one", () => {
  const host = hostWithTwoSessions();
  host.activeProject = { name: "a", path: "/a" };
  host.workspaceContext = { ...createEmptyWorkspaceContext(), fileCount: 7 };
  // The ambient folder is "/a", so "a" sees the 7 files counted there, while "b" in "/b" gets an
  // empty context with 0.
  expect(executionContext.run("a", () => host.workspaceContext.fileCount)).toBe(7);
  expect(executionContext.run("b", () => host.workspaceContext.fileCount)).toBe(0);
});

test("a summary waits behind a pending approval and reaches the record, and the workbench of the active session", () => {
  const host = hostWithTwoSessions();
  host.activeSessionId = "a";
  executionContext.run("a", () => {
    host.pendingApproval = approval("a");
    // The result is read back from the host, so it shows the waiting state and not the "completed"
    // that was passed in.
    expect(setRuntimeSummary(host, "completed").state).toBe("awaiting_approval");
  });
  expect(host.sessions.get("a")?.lifecycleState).toBe("awaiting_approval");
  expect(host.runtimeSummary.state).toBe("awaiting_approval");

  // "b" is not the active session: its summary reaches its own record, and the workbench goes on
  // showing that of "a".
  executionContext.run("b", () => setRuntimeSummary(host, "executing"));
  expect(host.sessions.get("b")?.lifecycleState).toBe("active");
  expect(host.runtimeSummary.state).toBe("awaiting_approval");
});

test("outside any session's context a turn is written only by the work that owns it", () => {
  const host = hostWithTwoSessions();
  const turnOfA = () => host.sessionRuntimeRegistry.require("a").getTurnContext().turnMessageId;
  // Owners are compared by identity, so an empty object is enough and another empty object is
  // another owner.
  const owner = {};
  executionOwnerContext.run(owner, () => {
    // Setting the session also notes the running work as its owner, which is why it comes before
    // the turn.
    host.activeRuntimeSessionId = "a";
    host.activeRuntimeTurnMessageId = "turn";
  });
  expect(turnOfA()).toBe("turn");

  executionOwnerContext.run({}, () => {
    host.activeRuntimeTurnMessageId = "foreign";
    expect(host.activeRuntimeTurnMessageId).toBeNull();
  });
  expect(turnOfA()).toBe("turn");
  executionOwnerContext.run(owner, () => {
    host.activeRuntimeTurnMessageId = null;
  });
  expect(turnOfA()).toBeNull();
});

test("the latest prompt is that of the session in whose name the code acts", () => {
  const host = hostWithTwoSessions();
  for (const { id, messages } of host.sessions.values()) messages.push(createMessage("user", "You", `prompt ${id}`));
  // Without a context and without an active session there is no thread to take a prompt from.
  expect(host.getLatestPromptSummary()).toBe("");
  host.activeSessionId = "a";
  expect(host.getLatestPromptSummary()).toBe("prompt a");
  expect(executionContext.run("b", () => host.getLatestPromptSummary())).toBe("prompt b");
});
