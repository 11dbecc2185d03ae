import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { Session } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import { createSessionEventLog, type SessionEventLog } from "../../core/session-log/session-event-log.ts";
import type { SubagentExecutionGraph } from "./execution-graph.ts";
import { listSubagentStatuses, registerMainAgentOfTurn, restoreSubagentGraph } from "./host-graph.ts";

/** Three threads with real logs; the last has no workspace. */
function hostWithLogs() {
  const folder = mkdtempSync(path.join(tmpdir(), "subagents-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const thread = (id: string, workspacePath = folder) => ({ id, workspacePath }) as Session;
  const logs = new Map<string, SessionEventLog>();
  const host = {
    sessions: new Map([thread("main"), thread("helper"), thread("loose", "")].map((session) => [session.id, session])),
    subagentExecutionGraph: undefined as unknown as SubagentExecutionGraph,
    sessionEventCursors: new Map<string, number>(),
    getSessionEventLog(sessionId: string) {
      const log = logs.get(sessionId) ?? createSessionEventLog(path.join(folder, `${sessionId}.jsonl`));
      logs.set(sessionId, log);
      return log;
    },
    appendSessionEvent(sessionId: string, type: string, mutationId: string, payload: Record<string, unknown>) {
      const event = { eventId: `event-${mutationId}`, mutationId, sessionId, type, at: nowIso(), payload };
      return host.getSessionEventLog(sessionId).append(event);
    },
  };
  host.subagentExecutionGraph = restoreSubagentGraph(host);
  return { host, folder };
}

test("a main agent sees its own sub-agents, also after a restart that lost the last save", async () => {
  const { host, folder } = hostWithLogs();
  for (const session of host.sessions.values()) registerMainAgentOfTurn(host, session, `turn-${session.id}`);
  const stored = host.subagentExecutionGraph.snapshot();
  for (const id of host.sessions.keys()) host.sessionEventCursors.set(id, host.getSessionEventLog(id).lastSequence());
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
  host.subagentExecutionGraph = restoreSubagentGraph(host, stored);

  const seenBy = (requesterSessionId: string) =>
    listSubagentStatuses(host, { requesterSessionId, requesterMainExecutionId: "turn-main" });
  expect(await seenBy("main")).toMatchObject([{ executionId, sessionId: "helper", status: "paused" }]);
  expect(await seenBy("helper")).toEqual([]);
});
