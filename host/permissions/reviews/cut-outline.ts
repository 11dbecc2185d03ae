// An outline that the model didn't get to finish, and the turns that go on with it when the user asks for that.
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
export function outlineSoFar(messages: readonly SessionMessage[], turnMessageId: string | null): string {
  const own = messages.findIndex(({ id }) => id === turnMessageId);
  if (own < 0 || !asksToGoOn(messages[own]!.content)) return "";
  const before = messages.slice(0, own);
  const start = before.findLastIndex(({ role }) => role === "user");
  const earlier = start < 0 ? "" : outlineSoFar(before, before[start]!.id);
  const part = before.slice(start + 1).findLast(wasCut);
  return part ? withRest(earlier, part.content) : earlier;
}

const wasCut = ({ blocks }: SessionMessage): boolean =>
  blocks?.some((block) => block.kind === "failure" && block.code === "output_limit") ?? false;

/** Models repeat the line that was cut, as they are told, or start anew, or go on within the line. */
export function withRest(part: string, rest: string): string {
  const lines = part.trim().split("\n");
  const next = rest.trimStart();
  if (next.startsWith(lines[0]!)) return rest;
  if (next.startsWith(lines.at(-1)!.trim())) return [...lines.slice(0, -1), next].join("\n");
  const startsLine = /^(?:#|[-*|>] |\d+[.)、])/.test(next);
  return lines.join("\n") + (startsLine ? "\n" : "") + rest;
}
