// Finds what a session's records say of one turn. A turn has the id of the user message that started it.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { labelTime } from "../time-labels.ts";
import type { TurnRecords } from "./types.ts";

export function ofTurn<Item extends { turnMessageId?: string | null }>(
  items: readonly Item[],
  turnMessageId: string,
): Item[] {
  return items.filter((item) => item.turnMessageId === turnMessageId);
}

/** The messages after the turn's own, up to the next prompt. */
export function turnReplies(messages: readonly SessionMessage[], turnMessageId: string): SessionMessage[] {
  const start = messages.findIndex(({ id }) => id === turnMessageId);
  if (start < 0) return [];
  const later = messages.slice(start + 1);
  const next = later.findIndex(({ role }) => role === "user");
  return next < 0 ? later : later.slice(0, next);
}

export function pendingTurnApproval({
  pendingApproval,
  turnMessageId,
}: Pick<TurnRecords, "pendingApproval" | "turnMessageId">): ApprovalRequest | null {
  return pendingApproval?.turnMessageId === turnMessageId ? pendingApproval : null;
}

/** The time of a command run or a tool action: its end, or its start while it has none. */
export function workTime({ finishedAt, startedAt }: { finishedAt: string | null; startedAt: string }): number {
  return labelTime(finishedAt || startedAt);
}

/** What has no readable time comes last, and equal times keep their order. */
export function newestFirst<Item>(items: readonly Item[], timeOf: (item: Item) => number): Item[] {
  return items.toSorted((left, right) => timeOf(right) - timeOf(left));
}

export function trimmedText(value: unknown): string | undefined {
  return (typeof value === "string" && value.trim()) || undefined;
}
