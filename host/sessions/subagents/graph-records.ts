import type { ResourceLease } from "../scheduler/resource-leases.ts";
import type { TerminalReceipt } from "./terminal-receipt.ts";

/** One agent execution; `executionId` is its key in the graph. */
export interface AgentIdentity {
  readonly agentId: string;
  readonly kind: "main_agent" | "subagent";
  readonly sessionId: string;
  readonly executionId: string;
  readonly operationId: string;
}

/** A turn's own agent; never changed once it is registered. */
export interface MainAgentRegistration {
  readonly identity: AgentIdentity;
  readonly workspacePath: string;
}

/** What a sub-agent may touch; only the host's own policy may declare another workspace than the main agent's. */
export interface SubagentResource extends ResourceLease {
  declaredBy: string;
}

export type SubagentStatus = "registered" | "queued" | "running" | "paused" | "completed" | "failed" | "cancelled";

export interface SubagentNode {
  identity: AgentIdentity;
  lineage: {
    /** The execution of the main agent that spawned it. */
    parentExecutionId: string;
    /** The caller's name for the spawning. */
    edgeId: string;
  };
  contextPacket: Record<string, unknown>;
  resource: SubagentResource;
  requestedModelId: string | null;
  status: SubagentStatus;
  /** Set exactly while the status is a terminal one. */
  terminalReceiptId: string | null;
  transcript: Record<string, unknown>[];
}

export interface ReceiptEntry {
  executionId: string;
  receipt: TerminalReceipt;
  /** Tells whether a second completion says the same. */
  fingerprint: string;
}

/** The graph as the workbench state stores it. */
export interface SubagentGraphSnapshot {
  schemaVersion: 1;
  mains: MainAgentRegistration[];
  nodes: SubagentNode[];
  receipts: ReceiptEntry[];
}

/** The graph in memory, each part keyed by execution id. */
export interface GraphState {
  readonly mains: Map<string, MainAgentRegistration>;
  readonly nodes: Map<string, SubagentNode>;
  readonly receipts: Map<string, ReceiptEntry>;
}

export function snapshotOf({ mains, nodes, receipts }: GraphState): SubagentGraphSnapshot {
  return {
    schemaVersion: 1,
    // Every turn adds a registration, and none ever changes: the many of a long thread need no copy.
    mains: [...mains.values()],
    nodes: structuredClone([...nodes.values()]),
    receipts: structuredClone([...receipts.values()]),
  };
}

export function isTerminal({ status }: SubagentNode): boolean {
  return status === "completed" || status === "failed" || status === "cancelled";
}
