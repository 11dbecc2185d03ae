import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { type RetainedToolResultRequest, readRetainedToolResult } from "../replay/tool-loop-replay.ts";
import { SubagentExecutionGraph, type SubagentGraphOptions } from "./execution-graph.ts";
import type { SubagentGraphSnapshot, SubagentStatus } from "./graph-records.ts";

/** The main agent that asks, in whose name only its own sub-agents are shown. */
export interface MainAgentInspection {
  requesterSessionId: string;
  requesterMainExecutionId: string;
}

export interface SubagentStatusRow {
  executionId: string;
  sessionId: string;
  operationId: string;
  status: SubagentStatus;
  terminalReceiptId: string | null;
}

/**
 * The graph after a restart: the stored snapshot with what the logs of the sessions that are left hold beyond it. They can
 * be very long, and are read whole only where there is no snapshot.
 */
export function restoreSubagentGraph(
  host: CorvantaBackendHost,
  stored?: SubagentGraphSnapshot | null,
): SubagentExecutionGraph {
  const events = [...host.sessions.keys()].flatMap((sessionId) => {
    const log = host.getSessionEventLog(sessionId);
    const known = stored ? host.sessionEventCursors.get(sessionId) : undefined;
    const candidates = known === undefined ? log.readTypes("subagent.") : log.readAfter(known);
    return candidates.filter((event) => event.sessionId === sessionId && event.type.startsWith("subagent."));
  });
  return SubagentExecutionGraph.replayEvents(events, graphOptions(host), stored);
}

/** To be called as a turn starts; a session without a workspace has no main agent. */
export function registerMainAgentOfTurn(
  host: CorvantaBackendHost,
  { id, workspacePath }: Session,
  operationId: string,
): void {
  if (!isNonBlank(workspacePath)) return;
  host.subagentExecutionGraph.registerMainAgent({
    identity: {
      agentId: `main-agent:${id}`,
      kind: "main_agent",
      sessionId: id,
      executionId: operationId,
      operationId,
    },
    workspacePath,
  });
}

export function ownsMainAgentInspection(host: CorvantaBackendHost, request: MainAgentInspection): boolean {
  const main = host.subagentExecutionGraph.mainAgent(request.requesterMainExecutionId);
  return host.sessions.has(request.requesterSessionId) && main?.identity.sessionId === request.requesterSessionId;
}

export async function listSubagentStatuses(
  host: CorvantaBackendHost,
  request: MainAgentInspection,
): Promise<SubagentStatusRow[]> {
  if (!ownsMainAgentInspection(host, request)) return [];
  return host.subagentExecutionGraph
    .listChildren(request.requesterMainExecutionId)
    .map(({ identity: { executionId, sessionId, operationId }, status, terminalReceiptId }) => ({
      executionId,
      sessionId,
      operationId,
      status,
      terminalReceiptId,
    }));
}

/** What a tool call of an earlier turn answered, as the thread's log still holds it. */
export async function getRetainedToolResult(
  host: CorvantaBackendHost,
  request: RetainedToolResultRequest,
): Promise<ToolCallResult | null> {
  const session = host.sessions.get(request.sessionId);
  if (!session) return null;
  const checkpoints = host.getSessionEventLog(session.id).readTypes("tool_loop.checkpoint");
  return readRetainedToolResult(checkpoints, request, session.workspacePath);
}

function graphOptions(host: CorvantaBackendHost): SubagentGraphOptions {
  return {
    getLiveSessionWorkspaces: () => new Map([...host.sessions].map(([id, session]) => [id, session.workspacePath])),
    appendEvent: (sessionId, type, payload) => {
      host.appendSessionEvent(sessionId, type, `subagent:${type}:${payload.eventId}`, payload);
    },
  };
}
