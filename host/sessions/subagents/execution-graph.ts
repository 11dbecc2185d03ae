/*
 * Holds main agents, their sub-agents and the receipts that end them in one shared state of three
 * maps. A main agent has to be registered before its sub-agents, and a sub-agent before its
 * status, transcript or completion can change. Registrations and changes run in the same order:
 * check the input, hand an event to the log writer, then alter the maps or the node, so an error
 * in the first two steps leaves that state as it was. A graph starts empty, from a stored
 * snapshot, or from logged events laid over one.
 */
import { randomUUID } from "node:crypto";
import { nowIso } from "../../core/clock.ts";
import {
  admittedMainAgent,
  admittedResource,
  artifactsStayWithinWorkspace,
  type LiveSessions,
  requiredText,
} from "./graph-checks.ts";
import {
  type AgentIdentity,
  type GraphState,
  isTerminal,
  type MainAgentRegistration,
  type SubagentGraphSnapshot,
  type SubagentNode,
  type SubagentResource,
  snapshotOf,
} from "./graph-records.ts";
import { replayedState } from "./graph-replay.ts";
import { emptyState, restoredState } from "./graph-restore.ts";
import {
  isValidTerminalFields,
  receiptFingerprint,
  statusAfter,
  TerminalFields,
  type TerminalReceipt,
} from "./terminal-receipt.ts";

/**
 * The replay matches these exact strings, and `#setStatus` builds the queued, running and paused
 * ones from the status, so after a renaming the events already logged would no longer take effect.
 */
export type SubagentGraphEventType =
  | "subagent.main-registered"
  | "subagent.registered"
  | "subagent.queued"
  | "subagent.running"
  | "subagent.paused"
  | "subagent.transcript"
  | "subagent.completed";

/**
 * `eventId` lets the replay drop an append that was repeated, and `executionId` leads it back to
 * the node.
 */
export type SubagentGraphEventPayload = Record<string, unknown> & { eventId: string; executionId: string };

export interface SubagentGraphOptions {
  /** A fresh unique id at each call. */
  createId?: () => string;
  /** The time of a completion. */
  now?: () => string;
  /** Writes a change into the log of its session; when it throws, the change does not happen. */
  appendEvent?: (sessionId: string, type: SubagentGraphEventType, payload: SubagentGraphEventPayload) => void;
  /** The sessions that may take part; all may when it is not given. */
  liveSessionIds?: ReadonlySet<string>;
  /** The workspace of each live session. */
  liveSessionWorkspaces?: ReadonlyMap<string, string>;
  /** The same, asked at every use. */
  getLiveSessionWorkspaces?: () => ReadonlyMap<string, string>;
}

export interface SubagentRegistrationRequest {
  mainAgentExecutionId: string;
  parentSessionId: string;
  subagentSessionId: string;
  /**
   * Searched at every depth, arrays included: a key such as `token` in a nested object refuses the
   * whole registration.
   */
  contextPacket: Record<string, unknown>;
  resource: SubagentResource;
  edge: { edgeId: string };
  requestedModelId: string | null;
}

export type CompletionOutcome =
  | { status: "recorded" | "duplicate"; receipt: TerminalReceipt }
  | { status: "conflict"; reason: "terminal_receipt_conflict"; existingReceipt: TerminalReceipt };

/**
 * The agents at work: the main agent of every turn and the sub-agents that it spawned into sessions of their own. A
 * change is written to the session's log first, so the log never lacks what the graph holds.
 */
export class SubagentExecutionGraph {
  readonly #options: SubagentGraphOptions;
  readonly #state: GraphState;
  /**
   * Starts at 0 in each graph, a restored one too, so across restarts the `#createId` part keeps
   * event ids apart, not this number.
   */
  #eventCount = 0;

  /**
   * Takes the state without a check or a copy; `restore` and `replayEvents` hand in one that was
   * built and checked for them.
   */
  constructor(options: SubagentGraphOptions = {}, state = emptyState()) {
    this.#options = options;
    this.#state = state;
  }

  /**
   * Null throws, as does a snapshot whose schema version is not 1; the constructor alone gives an
   * empty graph.
   */
  static restore(snapshot: SubagentGraphSnapshot | null, options: SubagentGraphOptions = {}): SubagentExecutionGraph {
    return new SubagentExecutionGraph(options, restoredState(snapshot, liveSessions(options)));
  }

  /**
   * Here a missing or null seed means an empty start, unlike in `restore`.
   */
  static replayEvents(
    events: readonly unknown[],
    options: SubagentGraphOptions = {},
    seed?: SubagentGraphSnapshot | null,
  ): SubagentExecutionGraph {
    return new SubagentExecutionGraph(options, replayedState(events, liveSessions(options), seed));
  }

  registerMainAgent(registration: MainAgentRegistration): AgentIdentity {
    const main = admittedMainAgent(structuredClone(registration), liveSessions(this.#options));
    const { executionId, sessionId } = main.identity;
    // The event id comes from the execution id, so a repeated registration in the same session
    // carries the same id and the replay takes it for one event.
    this.#append(sessionId, "subagent.main-registered", {
      eventId: `main-agent:${executionId}`,
      executionId,
      registration: main,
    });
    this.#state.mains.set(executionId, main);
    return main.identity;
  }

  registerSubagent(request: SubagentRegistrationRequest): SubagentNode {
    const main = this.#state.mains.get(request.mainAgentExecutionId);
    if (!main) throw new Error("Main Agent execution is not registered");
    const parentSessionId = requiredText(request.parentSessionId, "parentSessionId");
    const sessionId = requiredText(request.subagentSessionId, "subagentSessionId");
    if (parentSessionId !== main.identity.sessionId) throw new Error("parent session does not match Main Agent");
    // The clone cuts the node off from the caller's objects, which may change after this call.
    const { contextPacket, resource, requestedModelId } = structuredClone(request);
    const admitted = admittedResource({ sessionId, contextPacket, resource }, main, liveSessions(this.#options));
    const edgeId = requiredText(request.edge.edgeId, "edge.edgeId");

    // Ids are drawn only after the checks have passed, in the order execution, agent, operation,
    // event; an injected `createId` with a fixed sequence depends on that order.
    const executionId = this.#createId();
    const node: SubagentNode = {
      identity: { agentId: this.#createId(), kind: "subagent", sessionId, executionId, operationId: this.#createId() },
      lineage: { parentExecutionId: main.identity.executionId, edgeId },
      contextPacket,
      resource: admitted,
      requestedModelId,
      status: "registered",
      terminalReceiptId: null,
      transcript: [],
    };
    this.#appendOf(node, "subagent.registered", { node });
    this.#state.nodes.set(executionId, node);
    // The caller gets the stored node itself, so its status and transcript go on changing with
    // later calls.
    return node;
  }

  markQueued(executionId: string): SubagentNode {
    return this.#setStatus(executionId, "queued");
  }

  markRunning(executionId: string): SubagentNode {
    return this.#setStatus(executionId, "running");
  }

  /**
   * `recoveryRequired` and `reason` go into the event alone; the node just shows `paused`.
   */
  pauseForRecovery(executionId: string, reason: string): SubagentNode {
    return this.#setStatus(executionId, "paused", { recoveryRequired: true, reason });
  }

  /** Ends a sub-agent once; a second end is answered with the first receipt. */
  complete(executionId: string, fields: TerminalFields): CompletionOutcome {
    const node = this.#requiredNode(executionId);
    if (!isValidTerminalFields(fields)) throw new TypeError("terminal fields are invalid");
    const end = TerminalFields.parse(fields);
    if (!artifactsStayWithinWorkspace(end.artifacts, node.resource.workspacePath)) {
      throw new TypeError("terminal artifact must stay within workspace");
    }
    // Taken before an id and a time are added, so the same fields sent again can match. A first
    // end with fields A is recorded, A again is a duplicate, and a differing B is a conflict that
    // returns the receipt of A.
    const fingerprint = receiptFingerprint(end);
    const earlier = this.#state.receipts.get(executionId);
    if (earlier?.fingerprint === fingerprint) return { status: "duplicate", receipt: earlier.receipt };
    if (earlier) {
      return { status: "conflict", reason: "terminal_receipt_conflict", existingReceipt: earlier.receipt };
    }
    const receipt: TerminalReceipt = {
      terminalReceiptId: this.#createId(),
      executionId,
      parentExecutionId: node.lineage.parentExecutionId,
      ...structuredClone(end),
      completedAt: (this.#options.now ?? nowIso)(),
    };
    // Receipt, receipt id and status change only after the append; a writer that throws leaves the
    // node open, and the completion can be tried again.
    this.#appendOf(node, "subagent.completed", { receipt });
    this.#state.receipts.set(executionId, { executionId, receipt, fingerprint });
    node.terminalReceiptId = receipt.terminalReceiptId;
    node.status = statusAfter(receipt);
    return { status: "recorded", receipt };
  }

  appendTranscript(executionId: string, entry: Record<string, unknown>): void {
    const node = this.#requiredNode(executionId);
    // The index is the length before the push: with two entries stored the event says 2. The
    // replay uses it to tell an entry it already holds from the next one.
    this.#appendOf(node, "subagent.transcript", { transcriptIndex: node.transcript.length, entry });
    node.transcript.push(structuredClone(entry));
  }

  get(executionId: string): SubagentNode | null {
    return this.#state.nodes.get(executionId) ?? null;
  }

  mainAgent(executionId: string): MainAgentRegistration | null {
    return this.#state.mains.get(executionId) ?? null;
  }

  /**
   * Null both for an unknown sub-agent and for one that has not ended.
   */
  getResult(executionId: string) {
    const node = this.#state.nodes.get(executionId);
    const entry = this.#state.receipts.get(executionId);
    if (!node || !entry) return null;
    return {
      mainAgentExecutionId: node.lineage.parentExecutionId,
      subagentExecutionId: executionId,
      receipt: entry.receipt,
      transcriptAvailable: node.transcript.length > 0,
    };
  }

  listChildren(mainAgentExecutionId: string): SubagentNode[] {
    return [...this.#state.nodes.values()].filter((node) => node.lineage.parentExecutionId === mainAgentExecutionId);
  }

  /** Only the main agent that spawned a sub-agent may read what it did. */
  getTranscript(executionId: string, requesterMainExecutionId: string): Record<string, unknown>[] | null {
    const node = this.#state.nodes.get(executionId);
    // An unknown sub-agent and a wrong requester both give null; an empty array tells the right
    // requester that no entry has come yet.
    return node?.lineage.parentExecutionId === requesterMainExecutionId ? structuredClone(node.transcript) : null;
  }

  /** Forgets the agents of the session and the sub-agents that it spawned elsewhere; returns how many sub-agents went. */
  removeSession(sessionId: string): number {
    const { mains, nodes, receipts } = this.#state;
    // Collected before the main agents are deleted, since the test looks up each parent among
    // them. If a main agent in session A spawned one sub-agent into B, removing A takes both and
    // returns 1, while removing B takes the sub-agent alone and also returns 1.
    const removed = [...nodes.values()].filter(
      ({ identity, lineage }) =>
        identity.sessionId === sessionId || mains.get(lineage.parentExecutionId)?.identity.sessionId === sessionId,
    );
    for (const { identity } of removed) {
      nodes.delete(identity.executionId);
      receipts.delete(identity.executionId);
    }
    for (const [executionId, main] of mains) if (main.identity.sessionId === sessionId) mains.delete(executionId);
    return removed.length;
  }

  snapshot(): SubagentGraphSnapshot {
    return snapshotOf(this.#state);
  }

  #setStatus(executionId: string, status: "queued" | "running" | "paused", details = {}): SubagentNode {
    const node = this.#requiredNode(executionId);
    // A late signal after the end changes nothing and logs nothing. Between open statuses no order
    // is enforced, so a paused node may run again.
    if (isTerminal(node)) return node;
    this.#appendOf(node, `subagent.${status}`, details);
    node.status = status;
    return node;
  }

  #requiredNode(executionId: string): SubagentNode {
    const node = this.#state.nodes.get(executionId);
    if (!node) throw new Error("Subagent execution is not registered");
    return node;
  }

  #appendOf({ identity }: SubagentNode, type: SubagentGraphEventType, details: Record<string, unknown>): void {
    const eventId = `${this.#createId()}:event:${++this.#eventCount}`;
    this.#append(identity.sessionId, type, { eventId, executionId: identity.executionId, ...details });
  }

  #append(sessionId: string, type: SubagentGraphEventType, payload: SubagentGraphEventPayload): void {
    // Cloned because the payload may hold the live node: a writer that keeps the object would
    // otherwise see `registered` turn into `running`.
    this.#options.appendEvent?.(sessionId, type, structuredClone(payload));
  }

  #createId(): string {
    // Called without a receiver, so an injected `createId` cannot rely on `this`.
    return (this.#options.createId ?? randomUUID)();
  }
}

function liveSessions({
  liveSessionIds,
  liveSessionWorkspaces,
  getLiveSessionWorkspaces,
}: SubagentGraphOptions): LiveSessions {
  // Built anew for each check, so the getter, which wins over the fixed map, can report sessions
  // opened since the last one.
  return { ids: liveSessionIds, workspaces: getLiveSessionWorkspaces?.() ?? liveSessionWorkspaces };
}
