// What the user has read of an answer that was interrupted.

import { oneLine } from "../../../../shared/text/one-line.ts";
import { recordAssistantAnswer } from "../../../context/recording/continuation.ts";
import { canRecord } from "../../../context/recording/history-loading.ts";
import { firstText, textPart, userItem } from "../../../context/recording/items.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

interface PartialAnswer {
  streamId: string;
  text: string;
}

export interface UnfinishedAnswer extends PartialAnswer {
  /** Stood behind the text, and stays there when nothing new comes. */
  lastWord: string;
}

/** The last thing that the turn has shown, if it is the part of an answer that the history doesn't hold. */
function partialAnswerOf(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): PartialAnswer | null {
  if (!canRecord(host, sessionId)) return null;
  const { entries } = host.taskTimelineStoreForSession(sessionId);
  // A compaction changes nothing of what was said.
  const last = entries.findLast(
    ({ id, turnMessageId: turn }) => turn === turnMessageId && !id.startsWith("compaction:"),
  );
  const text = last?.text ?? "";
  // A message is whole, and may be the host's own.
  if (last?.kind !== "assistant_segment" || !text.trim() || last.messageId || last.status === "cancelled") return null;

  const isRecorded = host.contextManager
    .turnItems(sessionId, turnMessageId)
    .some((item) => item.type === "message" && oneLine(firstText(item) ?? "").startsWith(oneLine(text)));
  return isRecorded ? null : { streamId: last.id.replace("assistant:", ""), text };
}

const words = new Intl.Segmenter(undefined, { granularity: "word" });

/**
 * What a resumed turn had written when it was interrupted, without its last word, which may be cut, and what follows it: so
 * the rest joins it without a seam.
 */
export function answerToGoOnWith(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: { sessionId: string; turnMessageId: string },
): UnfinishedAnswer | null {
  const partial = partialAnswerOf(host, sessionId, turnMessageId);
  if (!partial) return null;
  const lastLine = partial.text.trimEnd().lastIndexOf("\n") + 1;
  const lastWord = [...words.segment(partial.text.slice(lastLine))].findLast(({ isWordLike }) => isWordLike);
  const length = lastLine + (lastWord?.index ?? 0);
  const text = partial.text.slice(0, length);
  return text.trim() ? { ...partial, text, lastWord: partial.text.slice(length) } : null;
}

const note =
  "Your last answer was interrupted, and the user has read it as far as it goes. If they ask you to continue, go on from where it ends.";

/** The part of an unfinished answer stays in the thread and the user may speak of it, so the model has to know it too. */
export function recordPartialAnswer(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): void {
  const partial = partialAnswerOf(host, sessionId, turnMessageId);
  if (!partial) return;
  recordAssistantAnswer(host, sessionId, turnMessageId, partial.text);
  const notice = textPart(`<host_notice>\n${note}\n</host_notice>`);
  host.contextManager.append(sessionId, [userItem(turnMessageId, "host_action", notice)]);
}
