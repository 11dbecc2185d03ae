import { recordAssistantAnswer } from "../../../context/recording/continuation.ts";
import { canRecord } from "../../../context/recording/history-loading.ts";
import { firstText, textPart, userItem } from "../../../context/recording/items.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

const note =
  "Your last answer was interrupted, and the user has read it as far as it goes. If they ask you to continue, go on from where it ends.";

/** The part of an unfinished answer stays in the thread and the user may speak of it, so the model has to know it too. */
export function recordPartialAnswer(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): void {
  if (!canRecord(host, sessionId)) return;
  const { entries } = host.taskTimelineStoreForSession(sessionId);
  const shown = entries.findLast(
    (entry) => entry.turnMessageId === turnMessageId && entry.kind === "assistant_segment",
  );
  const text = shown?.text?.trim();
  // A message is whole, and may be the host's own.
  if (!text || shown?.messageId || shown?.status === "cancelled") return;

  const isRecorded = host.contextManager
    .items(sessionId)
    .some((item) => item.type === "message" && item.turnId === turnMessageId && firstText(item)?.startsWith(text));
  if (isRecorded) return;
  recordAssistantAnswer(host, sessionId, turnMessageId, text);
  const notice = textPart(`<host_notice>\n${note}\n</host_notice>`);
  host.contextManager.append(sessionId, [userItem(turnMessageId, "host_action", notice)]);
}
