import { existsSync, renameSync } from "node:fs";
import { isRecord, isText } from "../../../shared/rules.ts";
import { uniqueMoment } from "../clock.ts";
import { readPart } from "./file-lines.ts";
import type { SessionEvent } from "./session-event.ts";
import { createSessionEventLog, type SessionEventLog } from "./session-event-log.ts";
import { logIdentifier, sessionLogPath } from "./session-log-names.ts";

export const checkpointEventType = "tool_loop.checkpoint";

/** What a turn needs to go on repeats itself. What is said and done stands whole. */
const sharing = [checkpointEventType, "context.", "queue."];

/** The lasting log of a session, named without its title, which changes. */
export function openDurableSessionLog(sessionEventRoot: string, sessionId: string): SessionEventLog {
  return createSessionEventLog(sessionLogPath(sessionEventRoot, logIdentifier(sessionId)), {
    recordKey,
    sharing,
  });
}

/** Whether there is a log at the path. One that can't be read is set aside: it would keep the workbench from opening. */
export function hasReadableLog(path: string): boolean {
  if (!existsSync(path)) return false;
  try {
    readPart(path, 0, 1);
    return true;
  } catch (error) {
    const aside = `${path}.unreadable-${uniqueMoment()}`;
    renameSync(path, aside);
    console.warn(`The log of a thread could not be read. It lies now at ${aside}.`, error);
    return false;
  }
}

/** Names the part of a session whose state an event carries, so that a save writes only what the log lacks. */
export function recordKey({ type, payload }: Pick<SessionEvent, "type" | "payload">): string | undefined {
  const identity = recordIdentity(type, payload);
  return isText(identity) ? `${type}:${identity}` : undefined;
}

function recordIdentity(type: string, { messageId, record, receipt }: Record<string, unknown>): unknown {
  if (type.startsWith("message.")) return messageId;
  if (type === "execution.completed") return isRecord(record) && record.executionId;
  if (type === "receipt.upsert") return isRecord(receipt) && receipt.receiptId;
  return type === "runtime.steps" && "projection";
}
