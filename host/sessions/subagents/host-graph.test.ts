/*
 * Checks that a thread's sub-agents can be rebuilt from an older snapshot plus the events logged
 * after it, and that they are listed only for the main agent that started them. The restart is
 * played on a single host: snapshot and log cursors are taken before the sub-agent is registered,
 * and both are put back afterwards.
 */
import { expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { listSubagentStatuses, registerMainAgentOfTurn, restoreSubagentGraph } from "./host-graph.ts";

/** Three threads with real logs; the last has no workspace. */
function hostWithLogs() {
  const folder = createTestFolder();
  const host = createTestHost();
  addTestSession(host, "main", folder);
  addTestSession(host, "helper", folder);
  addTestSession(host, "loose");
  return { host, folder };
}

test("a main agent sees its own sub-agents, also after a restart that lost the last save", async () => {
  const { host, folder } = hostWithLogs();
  for (const session of host.sessions.values()) registerMainAgentOfTurn(host, session, `turn-${session.id}`);
  const stored = host.subagentExecutionGraph.snapshot();
  const storedCursors = new Map(host.sessionEventCursors);
  // "loose" is missing because registerMainAgentOfTurn returns early for a session without a
  // workspace.
  expect(stored.mains.map(({ identity }) => identity.agentId)).toEqual(["main-agent:main", "main-agent:helper"]);

  const { executionId } = host.subagentExecutionGraph.registerSubagent({
    mainAgentExecutionId: "turn-main",
    parentSessionId: "main",
    subagentSessionId: "helper",
    contextPacket: {},
    resource: { jobId: "job", workspacePath: folder, ownedPaths: [], access: "read", declaredBy: "main_agent" },
    edge: { edgeId: "edge" },
    requestedModelId: null,
  }).identity;
  host.subagentExecutionGraph.markRunning(executionId);
  // Must come before the restore, which reads each log from its cursor on: a cursor past the
  // registration would hide the sub-agent's events.
  for (const [id, cursor] of storedCursors) host.sessionEventCursors.set(id, cursor);
  host.subagentExecutionGraph = restoreSubagentGraph(host, stored);

  const seenBy = (requesterSessionId: string) =>
    listSubagentStatuses(host, { requesterSessionId, requesterMainExecutionId: "turn-main" });
  expect(await seenBy("main")).toMatchObject([{ executionId, sessionId: "helper", status: "paused" }]);
  // "turn-main" belongs to session "main", so "helper" is refused although the sub-agent runs in
  // it.
  expect(await seenBy("helper")).toEqual([]);
});
