// An outline that the model didn't get to finish, and the turns that go on with it when the user asks for that.
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";

const GO_ON =
  /^\W*(?:(?:please|ok|okay|yes)\W+)?(?:continue|go on|go ahead|carry on|keep going|resume|finish)\b|继续|接着|往下写|写完|补完/i;

/** True for a short prompt that only asks for more of the same. */
export const asksToGoOn = (prompt: string): boolean => prompt.length <= 80 && GO_ON.test(prompt.trim());

/** The id of the user's message before the turn's own, which may not be among the messages yet. */
export function turnBefore(messages: readonly SessionMessage[], turnMessageId: string): string | undefined {
  const own = messages.findIndex(({ id }) => id === turnMessageId);
  return messages.slice(0, own < 0 ? undefined : own).findLast(({ role }) => role === "user")?.id;
}

/** What earlier turns have written of the outline with which this one goes on; empty for a turn that begins one. */
export function outlineSoFar(thread: WrittenThread, turnMessageId: string | null): string {
  const { messages, entries } = thread;
  const own = messages.findIndex(({ id }) => id === turnMessageId);
  if (own < 0 || !asksToGoOn(messages[own]!.content)) return "";
  const before = messages.slice(0, own);
  const start = before.findLastIndex(({ role }) => role === "user");
  if (start < 0) return "";
  const { id } = before[start]!;
  const earlier = outlineSoFar({ messages: before, entries }, id);
  const part = before.slice(start + 1).findLast(wasCut)?.content ?? stoppedOutline(entries, id);
  return part ? withRest(earlier, part) : earlier;
}

export interface WrittenThread {
  messages: readonly SessionMessage[];
  /** Of the thread's timeline, which also holds what had arrived of an answer when it was stopped. */
  entries: readonly TaskTimelineEntry[];
}

const wasCut = ({ blocks }: SessionMessage): boolean =>
  blocks?.some((block) => block.kind === "failure" && block.code === "output_limit") ?? false;

const beginsItem = /^\s*(?:#|[-*|>]\s|\d+[.)、]|(?:slide|page)\s*\d|第\s*[\d一二三四五六七八九十]+\s*[页章部])/i;

/** A stopped turn may also have written no more than what it was about to do. */
function stoppedOutline(entries: readonly TaskTimelineEntry[], turnMessageId: string): string {
  const last = entries.findLast((entry) => entry.turnMessageId === turnMessageId);
  const text = last?.kind === "assistant_segment" && !last.messageId ? (last.text ?? "") : "";
  return text.split("\n").some((line) => beginsItem.test(line)) ? text : "";
}

const mostIntroduction = 5;

/**
 * Models repeat the line that was cut, as they are told, or an earlier one, or start anew, or go on within the line. Some
 * introduce that first.
 */
export function withRest(part: string, rest: string): string {
  if (!part.trim()) return rest;
  const lines = part.trim().split("\n");
  const next = rest.trim().split("\n");
  for (const [index, line] of next.slice(0, mostIntroduction).entries()) {
    const repeated = lines.findLastIndex((known, at) => {
      const isCut = at === lines.length - 1;
      return known.trim() !== "" && (isCut ? line.trim().startsWith(known.trim()) : line.trim() === known.trim());
    });
    if (repeated >= 0) return [...lines.slice(0, repeated), ...next.slice(index)].join("\n");
  }
  const item = next.findIndex((line) => beginsItem.test(line));
  const isIntroduced = item > 0 && /[:：]\s*$/.test(next.slice(0, item).join("\n"));
  if (isIntroduced) next.splice(0, item);
  return lines.join("\n") + (isIntroduced || item === 0 ? "\n" : "") + next.join("\n");
}
