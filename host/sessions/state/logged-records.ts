// How the records of a session stand in its log.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import type { SessionEvent } from "../../core/session-log/session-event.ts";

/** The runtime steps are logged as one list. */
export type LoggedRecord = SessionMessage | ExecutionRecord | StructuredMemoryReceipt | readonly TaskRuntimeStep[];

/**
 * The kind of a record is told by the members it has, checked in a fixed order. A list of steps
 * has none of the three, so it comes last, and an empty list is logged as well.
 */
export function recordEvent(
  host: object,
  sessionId: string,
  record: LoggedRecord,
): Pick<SessionEvent, "type" | "payload"> {
  if ("role" in record) {
    // The role becomes part of the type: a prompt with role "user" is logged as "message.user".
    return { type: `message.${record.role}`, payload: sessionEventMessagePayload(host, sessionId, record) };
  }
  if ("executionId" in record) return { type: "execution.completed", payload: { record } };
  if ("receiptId" in record) return { type: "receipt.upsert", payload: { receipt: record } };
  return { type: "runtime.steps", payload: { runtimeSteps: record } };
}

/** The texts of the media and image-to-UI threads stay out of the log. */
export function sessionEventMessagePayload(
  _host: object,
  sessionId: string,
  { id: messageId, role, title, content, timestampLabel, expertContext, blocks = [] }: SessionMessage,
): Record<string, unknown> {
  // The pattern is bound to the start of the id: "ui-corvanta-job" matches, "my-ui-corvanta-job"
  // does not.
  if (/^(?:prompt|ui)-corvanta-/.test(sessionId)) {
    // Kinds are listed once: two markdown blocks with the content "secret" leave ["markdown"] and
    // a length of 6. The title is still logged.
    const blockKinds = [...new Set(blocks.map(({ kind }) => kind))];
    const redacted = { redacted: true, contentLength: content?.length ?? 0, blockKinds };
    return { messageId, role, title, content: "", timestampLabel, blocks: [], ...redacted };
  }
  // An undefined context leaves the key out of the payload altogether.
  const expert = expertContext === undefined ? {} : { expertContext };
  return { messageId, role, title, content, timestampLabel, ...expert, blocks };
}
