import { randomUUID } from "node:crypto";

/**
 * An id for a tool call that came without one, such as "tc-1767225600000-0-5f2c91ab". The history knows a call by its
 * id within a turn, so one that came up twice would cost the later call and its result.
 */
export function inventToolCallId(stem: string): string {
  return `${stem}-${randomUUID().slice(0, 8)}`;
}
