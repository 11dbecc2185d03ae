/*
 * Rebuilds the graph from logged session events laid over an optional stored snapshot. The events
 * are sorted and freed of repeats, main agents are replayed first, and a second pass adds
 * sub-agents and applies their transcripts, statuses and receipts. Each helper checks an event
 * against the state built so far and passes over one that does not fit. The result goes through
 * the snapshot restore once more, which is why unfinished sub-agents end up paused.
 */
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { isCount, isRecord, isText } from "../../../shared/rules.ts";
import { artifactsStayWithinWorkspace, isAgentIdentity, type LiveSessions } from "./graph-checks.ts";
import {
  type GraphState,
  isTerminal,
  type MainAgentRegistration,
  type SubagentGraphSnapshot,
  type SubagentNode,
  snapshotOf,
} from "./graph-records.ts";
import { emptyState, restoredMainAgent, restoredNode, restoredState } from "./graph-restore.ts";
import { isValidTerminalReceipt, receiptFingerprint, statusAfter } from "./terminal-receipt.ts";

/** What the replay reads of a logged event. */
interface GraphEvent {
  type?: unknown;
  sessionId: string;
  sequence?: number;
  eventId?: unknown;
  mutationId?: unknown;
  payload: Record<string, unknown>;
}

/**
 * The graph after the events of the session logs, over the one that the workbench state stored. The two overlap: what
 * the snapshot holds already is recognised and left as it is.
 */
export function replayedState(
  events: readonly unknown[],
  live: LiveSessions,
  seed?: SubagentGraphSnapshot | null,
): GraphState {
  const state = seed ? restoredState(seed, live) : emptyState();
  const ordered = distinctEvents(events);
  // A pass of its own, because a node is refused without its main agent and events are sorted by
  // session: a sub-agent in session `a` comes before its main agent in session `b`.
  for (const event of ordered) if (event.type === "subagent.main-registered") replayMainAgent(state, event, live);

  // Where the next transcript entry of a node belongs; a node has no place while its entries are out of step.
  const transcriptPlaces = new Map<SubagentNode, number>();
  // Keeps a repeated registration from setting the place back to 0 after entries have been
  // replayed.
  const registered = new Set<SubagentNode>();
  for (const event of ordered) {
    if (event.type === "subagent.registered") {
      const node = replayedRegistration(state, event, live);
      if (node && !registered.has(node)) {
        registered.add(node);
        transcriptPlaces.set(node, 0);
      }
      continue;
    }
    const node = nodeOf(state, event);
    if (!node) continue;
    if (event.type === "subagent.transcript") replayTranscriptEntry(node, event, transcriptPlaces);
    if (event.type === "subagent.completed") replayReceipt(state, node, event);
    const status = replayedStatuses.get(event.type);
    // A terminal status stays: an older `running` event replayed over a finished seed does not
    // reopen the node.
    if (status && !isTerminal(node)) node.status = status;
  }
  // Turns queued and running into paused, and copies the receipts, which until here are the
  // events' own objects.
  return restoredState(snapshotOf(state), live);
}

const replayedStatuses = new Map<unknown, SubagentNode["status"]>([
  ["subagent.queued", "queued"],
  ["subagent.running", "running"],
  ["subagent.paused", "paused"],
]);

/** The events in their order, each once: an append that was repeated carries one of its earlier ids. */
function distinctEvents(events: readonly unknown[]): GraphEvent[] {
  const seen = new Set<string>();
  return events
    .filter((event): event is GraphEvent => isRecord(event) && isText(event.sessionId) && isRecord(event.payload))
    .sort((a, b) => a.sessionId.localeCompare(b.sessionId) || (a.sequence ?? 0) - (b.sequence ?? 0))
    .filter(({ sessionId, eventId, mutationId, payload }) => {
      // Session and id are paired, so equal ids in two sessions stay apart. One shared id is
      // enough: after `e1` with `m1`, an event with `e2` and `m1` in that session is dropped. An
      // event without ids is kept.
      const ids = [eventId, mutationId, payload.eventId].filter(isText).map((id) => JSON.stringify([sessionId, id]));
      if (ids.some((id) => seen.has(id))) return false;
      for (const id of ids) seen.add(id);
      return true;
    });
}

function replayMainAgent({ mains }: GraphState, { sessionId, payload }: GraphEvent, live: LiveSessions): void {
  const stored = payload.registration as MainAgentRegistration | undefined;
  const identity = stored?.identity;
  // A session's log can register only a main agent of that same session.
  if (!isAgentIdentity(identity, "main_agent") || identity.sessionId !== sessionId) return;
  const main = mains.has(identity.executionId) ? null : restoredMainAgent(stored as MainAgentRegistration, live);
  if (main) mains.set(identity.executionId, main);
}

/** The node that the event registered, added unless the graph holds it; nothing when the two differ. */
function replayedRegistration(state: GraphState, event: GraphEvent, live: LiveSessions): SubagentNode | undefined {
  const stored = event.payload.node as SubagentNode | undefined;
  if (stored === undefined) return nodeOf(state, event);
  // Judged on the stored form, since `restoredNode` turns `registered` into `paused`.
  const isFresh = stored?.status === "registered" && !stored.terminalReceiptId && stored.transcript?.length === 0;
  const node = isFresh ? restoredNode(stored, state, live) : null;
  if (node?.identity.sessionId !== event.sessionId) return undefined;
  const { executionId } = node.identity;
  const known = state.nodes.get(executionId);
  if (!known) state.nodes.set(executionId, node);
  // A known node is returned in place of the fresh one, so the transcript and status from the seed
  // survive.
  return !known || registrationText(known) === registrationText(node) ? (known ?? node) : undefined;
}

/**
 * Leaves out the three fields that change after registration, so a finished seed node still equals
 * its own first event.
 */
function registrationText({ status, terminalReceiptId, transcript, ...registration }: SubagentNode): string {
  return canonicalJson(registration);
}

function nodeOf({ nodes }: GraphState, { sessionId, payload }: GraphEvent): SubagentNode | undefined {
  const node = isText(payload.executionId) ? nodes.get(payload.executionId) : undefined;
  return node?.identity.sessionId === sessionId ? node : undefined;
}

function replayTranscriptEntry(node: SubagentNode, { payload }: GraphEvent, places: Map<SubagentNode, number>): void {
  const { transcript } = node;
  const { entry, transcriptIndex: place = places.get(node) } = payload;
  // With two entries held, places 0 and 1 are compared, 2 is appended, and 3 would leave a gap and
  // is refused.
  if (isRecord(entry) && isCount(place) && place <= transcript.length) {
    if (place === transcript.length) transcript.push(structuredClone(entry));
    if (canonicalJson(transcript[place]) === canonicalJson(entry)) {
      places.set(node, place + 1);
      return;
    }
  }
  // Later entries without an index are then passed over until one with a fitting index sets the
  // place again.
  places.delete(node);
}

function replayReceipt({ receipts }: GraphState, node: SubagentNode, { payload: { receipt } }: GraphEvent): void {
  const { executionId } = node.identity;
  // The first receipt stands, whether it came from the seed or from an earlier event.
  if (receipts.has(executionId) || !isValidTerminalReceipt(receipt)) return;
  if (receipt.executionId !== executionId || receipt.parentExecutionId !== node.lineage.parentExecutionId) return;
  if (!artifactsStayWithinWorkspace(receipt.artifacts, node.resource.workspacePath)) return;
  node.terminalReceiptId = receipt.terminalReceiptId;
  node.status = statusAfter(receipt);
  receipts.set(executionId, { executionId, receipt, fingerprint: receiptFingerprint(receipt) });
}
