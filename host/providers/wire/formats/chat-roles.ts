// Chat templates such as Mistral's demand that user and assistant take turns, and that the assistant speaks after a
// tool result. A history has no such order: context blocks, steering and stopped turns put user messages anywhere.
import { type ProviderItem, type ProviderMessage, partsText, userTextItem } from "../provider-items.ts";

/** Sets apart the texts of messages that had to become one. */
export const mergedMessageBreak = "\n\n\n\n";

const acknowledgement: ProviderMessage = {
  type: "message",
  role: "assistant",
  content: [{ type: "text", text: "(Tool results received.)" }],
};

/**
 * Notes of the host join the result that they follow. The user's own words never do, since a model must not obey what
 * it reads in a result; they, and images, follow an acknowledgement.
 */
export function withAlternatingRoles(items: readonly ProviderItem[]): ProviderItem[] {
  const merged = withNeighboursMerged(items);
  const [first] = merged;
  // A history that was cut to fit the window can begin anywhere.
  const lacksOpening = first && (first.type !== "message" || first.role !== "user");
  const ordered: ProviderItem[] = lacksOpening ? [userTextItem("(Earlier messages are left out.)")] : [];
  for (const item of merged) {
    const last = ordered.at(-1);
    if (item.type !== "message" || item.role !== "user" || last?.type !== "function_call_output") ordered.push(item);
    else if (!item.isNote) ordered.push(acknowledgement, item);
    else {
      const text = `${partsText(last.content)}\n\n${partsText(item.content)}`;
      ordered.splice(-1, 1, { ...last, content: [{ type: "text", text }] });
    }
  }
  return ordered;
}

function withNeighboursMerged(items: readonly ProviderItem[]): ProviderItem[] {
  const merged: ProviderItem[] = [];
  for (const item of items) {
    const last = merged.at(-1);
    if (item.type !== "message") merged.push(item);
    else if (item.role === "assistant" && !partsText(item.content).trim()) continue;
    else if (last?.type === "message" && last.role === item.role) merged.splice(-1, 1, joined(last, item));
    else merged.push(item);
  }
  return merged;
}

function joined(first: ProviderMessage, second: ProviderMessage): ProviderMessage {
  const [end, start] = [first.content.at(-1), second.content[0]];
  const content =
    end?.type === "text" && start?.type === "text"
      ? [
          ...first.content.with(-1, { ...end, text: end.text + mergedMessageBreak + start.text }),
          ...second.content.slice(1),
        ]
      : [...first.content, ...second.content];
  return { ...first, content, isNote: first.isNote && second.isNote };
}
