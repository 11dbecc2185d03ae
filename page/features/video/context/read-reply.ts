// What a short reply such as "B" or "好的" agrees to.
import { text } from "./envelope.ts";

const letter = /^[abc]$/i;
const agreement = /^(?:yes|ok|okay|好的|符合)$/i;
const letteredOption = /(?<=^|[\s;])([abc])\.\s*(.*?)(?=[\s;]\s*[abc]\.|$)/gis;

/** Stands in the context for a short reply that agrees to nothing certain. */
export const UNCLEAR_REPLY = "Clarify the short confirmation.";

export const isShortReply = (reply: string): boolean => letter.test(reply) || agreement.test(reply);

/** The part of the assistant's message that the reply confirms; nothing when that is unclear. */
export function confirmedProposal(assistantMessage: string, reply: string): string | undefined {
  if (letter.test(reply)) return option(assistantMessage, reply);
  return agreement.test(reply) && conciseProposal(assistantMessage) ? assistantMessage : undefined;
}

function option(message: string, chosen: string): string | undefined {
  const options = [...message.matchAll(letteredOption)].filter(
    ([, name]) => name?.toLowerCase() === chosen.toLowerCase(),
  );
  return (options.length === 1 && text(options[0]?.[2])) || undefined;
}

/** One sentence, and no list. */
function conciseProposal(message: string): boolean {
  const proposal = text(message);
  const sentences = proposal.split(/[。.!?]/).filter((piece) => piece.trim() !== "");
  return proposal !== "" && sentences.length <= 1 && !/^\s*(?:[-*]|[ABC]\.)/m.test(message);
}
