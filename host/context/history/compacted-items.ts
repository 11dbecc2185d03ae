import type {
  ContextItem,
  ContextMessage,
  ContextMessageKind,
  ContextPart,
} from "../../../shared/context/context-item.ts";
import { estimateTokenCount } from "./token-estimates.ts";
import { truncateToolOutputText } from "./truncate-output.ts";

export const COMPACT_USER_MESSAGE_MAX_TOKENS = 20_000;
export const COMPACTION_SUMMARY_PREFIX = "The conversation up to this point was compacted. Its summary:";

/** User messages that the host wrote; it writes again what is still needed. */
const hostKinds: readonly (ContextMessageKind | undefined)[] = [
  "compaction_summary",
  "host_action",
  "host_prompt",
  "context_update",
  "skill",
];

/** A history that ends with such an item has just been compacted. */
export function isCompactionSummaryItem(item: ContextItem | undefined): boolean {
  return item?.type === "message" && item.role === "user" && item.kind === "compaction_summary";
}

export function isCompactable(items: readonly ContextItem[]): boolean {
  return items.length >= 2 && !isCompactionSummaryItem(items.at(-1));
}

/** What takes the place of a history: the user's latest messages, as many as fit, and the summary of it all. */
export function buildCompactedItems(
  items: readonly ContextItem[],
  summary: string,
  newId: () => string,
  keptTokens = COMPACT_USER_MESSAGE_MAX_TOKENS,
): ContextMessage[] {
  const kept: ContextMessage[] = [];
  let remaining = keptTokens;
  for (const message of items.filter(isOfUser).reverse()) {
    if (remaining <= 0) break;
    const text = contentText(message.content);
    const tokens = estimateTokenCount(text);
    // A steer is known by its id.
    const id = message.kind === "steering" ? message.id : newId();
    kept.unshift({
      ...userMessage(id, message.kind ?? "user_input", truncateToolOutputText(text, remaining)),
      ...(message.turnId === undefined ? {} : { turnId: message.turnId }),
    });
    remaining -= tokens;
  }
  return [...kept, userMessage(newId(), "compaction_summary", `${COMPACTION_SUMMARY_PREFIX}\n${summary}`)];
}

export function isOfUser(item: ContextItem): item is ContextMessage {
  return item.type === "message" && item.role === "user" && !hostKinds.includes(item.kind);
}

/** Images leave no trace: the line before each names its file. */
export function contentText(content: readonly ContextPart[]): string {
  return content.flatMap((part) => (part.type === "text" ? [part.text] : [])).join("\n");
}

function userMessage(id: string, kind: ContextMessageKind, text: string): ContextMessage {
  return { id, type: "message", role: "user", content: [{ type: "text", text }], kind };
}
