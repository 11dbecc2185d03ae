/*
 * Turns stored data back into graph state, admitting an entry only when it passes its checks and
 * agrees with the entries it refers to. `restoredState` goes from main agents to sub-agents to
 * receipts, since each step looks up what the one before let in. The functions for a single agent
 * serve the event replay as well.
 */
import { isRecord } from "../../../shared/rules.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import {
  admittedMainAgent,
  admittedResource,
  artifactsStayWithinWorkspace,
  isAgentIdentity,
  type LiveSessions,
  requiredText,
} from "./graph-checks.ts";
import {
  type GraphState,
  isTerminal,
  type MainAgentRegistration,
  type ReceiptEntry,
  type SubagentGraphSnapshot,
  type SubagentNode,
} from "./graph-records.ts";
import { isValidTerminalReceipt, receiptFingerprint, statusAfter } from "./terminal-receipt.ts";

export function emptyState(): GraphState {
  return { mains: new Map(), nodes: new Map(), receipts: new Map() };
}

/**
 * The graph of a stored snapshot, as far as it still fits the live sessions. Each entry is judged by itself, and one
 * that fails is left out; work that was going on comes back paused.
 */
export function restoredState(snapshot: SubagentGraphSnapshot | null | undefined, live: LiveSessions): GraphState {
  // Null lands here too. This throws for the whole snapshot, whereas an agent that fails its check
  // is just left out.
  if (snapshot?.schemaVersion !== 1) throw new TypeError("Unsupported Subagent execution graph snapshot");
  const state = emptyState();
  for (const stored of snapshot.mains) {
    const main = restoredMainAgent(stored, live);
    // Of two entries with the same execution id, the first admitted one stays.
    if (main && !state.mains.has(main.identity.executionId)) state.mains.set(main.identity.executionId, main);
  }
  for (const stored of snapshot.nodes) {
    const node = restoredNode(stored, state, live);
    if (node && !state.nodes.has(node.identity.executionId)) state.nodes.set(node.identity.executionId, node);
  }
  for (const entry of snapshot.receipts) {
    if (isReceiptOfGraph(entry, state)) state.receipts.set(entry.executionId, structuredClone(entry));
  }
  for (const [executionId, node] of state.nodes) {
    // A finished node whose receipt was refused goes as well, so no terminal status is left
    // without its receipt.
    if (node.terminalReceiptId && !state.receipts.has(executionId)) state.nodes.delete(executionId);
  }
  return state;
}

export function restoredMainAgent(stored: MainAgentRegistration, live: LiveSessions): MainAgentRegistration | null {
  return orNull(() => admittedMainAgent(copyPlainData(stored), live));
}

export function restoredNode(
  stored: SubagentNode,
  { mains }: Pick<GraphState, "mains">,
  live: LiveSessions,
): SubagentNode | null {
  return orNull(() => {
    const node = structuredClone(stored);
    // A node stored without a transcript counts as one with no entries.
    node.transcript ??= [];
    const main = mains.get(requiredText(node.lineage.parentExecutionId, "parentExecutionId"));
    if (!main || !isAgentIdentity(node.identity, "subagent")) return null;
    requiredText(node.lineage.edgeId, "edgeId");
    node.resource = admittedResource({ ...node, sessionId: node.identity.sessionId }, main, live);
    // Has to come before the next check, which lets just paused and terminal nodes through: a
    // stored `running` returns as `paused`.
    if (["registered", "queued", "running"].includes(node.status)) node.status = "paused";
    if (node.status !== "paused" && !isTerminal(node)) return null;
    // Terminal status and receipt id go together: `completed` with null is refused, and so is
    // `paused` with an id.
    return isTerminal(node) === Boolean(node.terminalReceiptId) ? node : null;
  });
}

function isReceiptOfGraph(entry: ReceiptEntry, { nodes }: GraphState): boolean {
  const node = isRecord(entry) ? nodes.get(entry.executionId) : undefined;
  const receipt = entry?.receipt;
  // The order counts: the node must exist and the receipt be valid before their fields are read.
  // The fingerprint is computed again, and a receipt that no longer agrees with the stored one is
  // refused.
  return (
    node !== undefined &&
    isValidTerminalReceipt(receipt) &&
    receiptFingerprint(receipt) === entry.fingerprint &&
    receipt.executionId === entry.executionId &&
    receipt.parentExecutionId === node.lineage.parentExecutionId &&
    receipt.terminalReceiptId === node.terminalReceiptId &&
    statusAfter(receipt) === node.status &&
    artifactsStayWithinWorkspace(receipt.artifacts, node.resource.workspacePath)
  );
}

/** What is stored may have any form: an entry whose check fails counts as one that does not fit. */
function orNull<Value>(check: () => Value | null): Value | null {
  try {
    return check();
  } catch {
    return null;
  }
}
