import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { ofTurn } from "../turn-records.ts";
import { type TurnTimelineInput, type TurnTimelineItem, timelineItemsForTurn } from "./timeline-items.ts";

type StepStatus = TaskRuntimeStep["status"];

export type WaterfallNode =
  | { kind: "item"; item: TurnTimelineItem }
  | { kind: "tool_group"; id: string; groupId: string; status: StepStatus; items: TurnTimelineItem[] }
  | {
      kind: "tool_loop_summary";
      id: string;
      status: StepStatus;
      /** How many nodes it stands for, and how many tool calls they hold. */
      roundCount: number;
      toolCallCount: number;
      children: WaterfallNode[];
    }
  | { kind: "interruption"; id: string; turnMessageId: string; at: string };

/** The turn's timeline with the items of a tool group together, and its tool calls folded into one node. */
export function waterfallNodesForTurn(input: TurnTimelineInput): WaterfallNode[] {
  const { turnMessageId, interruptions = [] } = input;
  const groups = Map.groupBy(timelineItemsForTurn(input), (item) => item.groupId?.trim() || item);
  const nodes = [...groups].map(([group, items]): WaterfallNode => {
    if (typeof group !== "string") return { kind: "item", item: group };
    const statuses = items.map(({ status }) => status);
    const status = statuses.length > 1 ? combinedStatus(statuses) : statuses[0]!;
    return { kind: "tool_group", id: `${turnMessageId}:group:${group}`, groupId: group, status, items };
  });
  const ends = ofTurn(interruptions, turnMessageId).map(
    ({ at }): WaterfallNode => ({ kind: "interruption", id: `${turnMessageId}:interruption:${at}`, turnMessageId, at }),
  );
  return foldToolLoopNodes(turnMessageId, [...nodes, ...ends]);
}

/** Two or more tool nodes become one summary where the first of them stood. */
export function foldToolLoopNodes(turnMessageId: string, nodes: readonly WaterfallNode[]): WaterfallNode[] {
  const children = nodes.filter((node) => toolCallCount(turnMessageId, node) > 0);
  if (children.length < 2) return [...nodes];
  const summary: WaterfallNode = {
    kind: "tool_loop_summary",
    id: `${turnMessageId}:tool-loop-summary`,
    status: statusForWaterfallNodes(children),
    roundCount: children.length,
    toolCallCount: children.reduce((sum, node) => sum + toolCallCount(turnMessageId, node), 0),
    children,
  };
  return nodes.flatMap((node) => (node === children[0] ? summary : children.includes(node) ? [] : node));
}

const MAX_FLAT_ITEMS = 100;

/** The first items of the nodes, depth first; a node that is listed twice counts once. */
export function flattenWaterfallNodes(nodes: readonly WaterfallNode[]): TurnTimelineItem[] {
  const visited = new Set<WaterfallNode>();
  const itemsOf = (node: WaterfallNode): TurnTimelineItem[] => {
    if (node.kind === "interruption" || visited.has(node)) return [];
    visited.add(node);
    if (node.kind === "tool_loop_summary") return node.children.flatMap(itemsOf);
    return node.kind === "item" ? [node.item] : node.items;
  };
  return nodes.flatMap(itemsOf).slice(0, MAX_FLAT_ITEMS);
}

export function statusForWaterfallNodes(nodes: readonly WaterfallNode[]): StepStatus {
  return combinedStatus(
    nodes.map((node) => {
      if (node.kind === "interruption") return "failed";
      return node.kind === "item" ? node.item.status : node.status;
    }),
  );
}

function combinedStatus(statuses: readonly StepStatus[]): StepStatus {
  if (statuses.includes("failed")) return "failed";
  return statuses.includes("active") || statuses.includes("pending") ? "active" : "done";
}

/** 0 for a node that is no tool call of the turn. A group without actions is one call, told by its steps alone. */
function toolCallCount(turnMessageId: string, node: WaterfallNode): number {
  const isCall = ({ id }: TurnTimelineItem) => id.startsWith(`${turnMessageId}:tool:`);
  if (node.kind === "item") return isCall(node.item) ? 1 : 0;
  if (node.kind !== "tool_group" || !node.id.startsWith(`${turnMessageId}:group:`)) return 0;
  return Math.max(1, node.items.filter(isCall).length);
}
