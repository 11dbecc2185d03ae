// A history that is too long for one request is summed up in parts, each together with the summary of those before it.
import type { ContextItem, ContextMessage } from "../../../shared/context/context-item.ts";
import { contentText, isOfUser } from "../history/compacted-items.ts";
import {
  estimateContextItemsTokens,
  estimateContextItemTokens,
  estimateTokenCount,
  itemOverheadTokens,
  startOfText,
} from "../history/token-estimates.ts";
import { truncateToolOutputText } from "../history/truncate-output.ts";

/** More would keep the user waiting for minutes, so a longer history is shortened first. */
const MOST_PARTS = 6;
const SHORTEST_TEXT_TOKENS = 100;

/** All of it in order, each part within that many tokens. Only texts that are too long for them all lose their middle. */
export function divideHistory(items: readonly ContextItem[], partTokens: number): ContextMessage[][] {
  const parts: ContextMessage[][] = [];
  let free = 0;
  for (const message of shortenedTo(items.flatMap(asMessage), MOST_PARTS * partTokens)) {
    let rest = contentText(message.content);
    while (rest) {
      if (free < Math.min(itemOverheadTokens + estimateTokenCount(rest), partTokens / 2)) {
        parts.push([]);
        free = partTokens;
      }
      const text = startOfText(rest, free - itemOverheadTokens);
      parts.at(-1)?.push(withText(message, text));
      free -= itemOverheadTokens + estimateTokenCount(text);
      rest = rest.slice(text.length);
    }
  }
  return parts;
}

/** A call and its result may come into different parts, which no server takes unless both are told as text. */
function asMessage(item: ContextItem): ContextMessage[] {
  // What the application says of the folder and the skills is told anew after the compaction.
  if (item.type === "reasoning" || (item.type === "message" && item.kind === "context_update")) return [];
  if (item.type === "message") return [withText(item, contentText(item.content))];
  const text =
    item.type === "function_call"
      ? `[Tool call: ${item.name}] ${JSON.stringify(item.arguments)}`
      : `[Tool ${item.isError ? "error" : "result"}]\n${contentText(item.content)}`;
  return [withText({ id: item.id, type: "message", role: "user", content: [], kind: "host_action" }, text)];
}

/** Tool work goes first: the files that it read are still there. What the user said is never left out. */
function shortenedTo(messages: readonly ContextMessage[], room: number): ContextMessage[] {
  const sizes = messages.map(estimateContextItemTokens);
  for (const isShortened of [isToolWork, () => true]) {
    for (let limit = room; limit >= SHORTEST_TEXT_TOKENS; limit = Math.floor(limit * 0.8)) {
      const limited = messages.map((message, index) => isShortened(message) && sizes[index]! > limit);
      const total = sizes.reduce((sum, size, index) => sum + (limited[index] ? limit : size), 0);
      if (total <= room) return messages.map((message, index) => (limited[index] ? cutTo(message, limit) : message));
    }
  }
  const shortest = messages.map((message) => cutTo(message, SHORTEST_TEXT_TOKENS));
  let excess = estimateContextItemsTokens(shortest) - room;
  return shortest.filter((message) => {
    if (excess <= 0 || isOfUser(message)) return true;
    excess -= estimateContextItemTokens(message);
    return false;
  });
}

const isToolWork = ({ kind }: ContextMessage) => kind === "host_action";

const cutTo = (message: ContextMessage, tokens: number) =>
  withText(message, truncateToolOutputText(contentText(message.content), tokens));

function withText(message: ContextMessage, text: string): ContextMessage {
  return { ...message, content: [{ type: "text", text }] };
}
