// An outline that the model didn't get to finish, and the turns that go on with it when the user asks for that.
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";

const GO_ON =
  /^\W*(?:(?:please|ok|okay|yes)\W+)?(?:continue|go on|go ahead|carry on|keep going|resume|finish)\b|(?<![不别勿][要用必再]?)(?:继续|接着|往下写|写完|补完)/i;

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

const beginsItem =
  /^\s*(?:#|\*\*|[-*|>]\s|[-*_]{3}|\d+[.)、]|(?:slide|page)\s*\d|第\s*[\d一二三四五六七八九十]+\s*[页章部])/i;

/** A stopped turn may also have written no more than what it was about to do. */
function stoppedOutline(entries: readonly TaskTimelineEntry[], turnMessageId: string): string {
  const last = entries.findLast((entry) => entry.turnMessageId === turnMessageId);
  const text = last?.kind === "assistant_segment" && !last.messageId ? (last.text ?? "") : "";
  return text.split("\n").some((line) => beginsItem.test(line)) ? text : "";
}

const mostIntroduction = 5;
const mostRepeated = 100;

/**
 * Models repeat the line that was cut, as they are told, or an earlier one, or start anew, or go on within the line. Some
 * introduce that first.
 */
export function withRest(part: string, rest: string): string {
  if (!part.trim()) return rest;
  const lines = part.trim().split("\n");
  const next = rest.trim().split("\n");
  const item = firstItem(next);
  for (const [index, line] of next.slice(0, item < 0 ? mostIntroduction : item + 1).entries()) {
    const repeated = line.trim() === "" ? -1 : repeatedFrom(lines, next.slice(index));
    if (repeated >= 0) return [...lines.slice(0, repeated), ...next.slice(index)].join("\n");
  }
  const head = sharedHead(lines, next);
  if (head.length > 0) {
    const again = next.slice(Math.max(0, item));
    if (startsAnew(lines, again)) return again.join("\n");
    const start = again.findIndex((line) => line.trim() !== "" && !head.includes(line.trim()));
    return [...lines, ...(start < 0 ? [] : again.slice(start))].join("\n");
  }
  const isIntroduced = item > 0 && /[:：]\s*$/.test(next.slice(0, item).join("\n"));
  if (isIntroduced) next.splice(0, item);
  return lines.join("\n") + (isIntroduced || beginsItem.test(next[0]!) ? "\n" : "") + next.join("\n");
}

const firstItem = (lines: readonly string[]): number =>
  lines.findIndex((line) => beginsItem.test(line) && /[\p{L}\p{N}]/u.test(line));
const filled = (lines: readonly string[]): string[] => lines.map((line) => line.trim()).filter((line) => line !== "");

const numberOf = (line = ""): string | undefined =>
  /^[\s#*|>-]*(?:slide|page|第)?\s*(\d{1,3}(?!\d)|[一二三四五六七八九十]+)/i.exec(line)?.[1];
const isNumberedHeading = (line: string): boolean =>
  /^\s*(?:#|\*\*|slide|page|第)/i.test(line) && numberOf(line) !== undefined;

/**
 * Where the lines begin that the rest repeats, up to the cut one. Slides have many lines in common, such as their layout:
 * a single one tells nothing unless it is the heading of a slide.
 */
function repeatedFrom(lines: readonly string[], rest: readonly string[]): number {
  const again = filled(rest.slice(0, 2 * mostRepeated));
  return lines.findLastIndex((line, at) => {
    if (isNumberedHeading(line) && line.trim() === again[0]) return true;
    if (line.trim() === "" || at < lines.length - mostRepeated) return false;
    const cut = filled(lines.slice(at));
    const last = cut.pop()!;
    return cut.every((known, index) => again[index] === known) && again[cut.length]?.startsWith(last);
  });
}

/** The title, or the head of a table, with which both parts begin. */
function sharedHead(lines: readonly string[], next: readonly string[]): string[] {
  const [before, again] = [lines, next].map((part) => filled(part.slice(Math.max(0, firstItem(part)))));
  return before!.slice(
    0,
    before!.findIndex((line, index) => line !== again![index]),
  );
}

/** Behind the same title a new outline begins with the same number, and the rest of one with a later number. */
function startsAnew(lines: readonly string[], again: readonly string[]): boolean {
  const [number, other] = [lines, again].map((part) => part.map(numberOf).find((found) => found !== undefined));
  return number === undefined && other === undefined ? again.length >= lines.length : number === other;
}
