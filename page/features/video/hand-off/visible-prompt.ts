// The sentence with which a confirmed selection waits in the composer, and how a later opening reads it in the chat.
import { oneLine } from "../../../../shared/text/one-line.ts";
import type { VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import {
  isExplicitVideoCorvantaPrompt,
  preparedSentence,
  preparedSentences,
} from "../../../../shared/video/skill-prompt.ts";

const ELLIPSIS = "...";

export const cut = (words: string, most: number): string =>
  words.length > most ? `${words.slice(0, most - ELLIPSIS.length).trimEnd()}${ELLIPSIS}` : words;

export function buildVideoReelmarkVisibleContinuationPrompt(
  intent: string,
  { key, card: { title = key } }: VideoReelmarkStyle,
  locale = "en-US",
): string {
  const { before, after, goal } = preparedSentences[locale.toLowerCase().startsWith("zh") ? "chinese" : "english"];
  const shown = cut(oneLine(intent), 96);
  return cut(`${before}${title}${after}${shown && goal + shown}`, 180);
}

/**
 * What the user wants, without the call of the skill and the sentence about the style of an earlier video. `objective`
 * is that video's, of which the sentence shows only the beginning when it is long.
 */
export function wishIn(message: string, objective = ""): string {
  if (!isExplicitVideoCorvantaPrompt(message)) return message;
  const wish = message.replace(/^\s*\/\S+\s*/, "").replace(preparedSentence, "");
  let same = 0;
  while (same < objective.length && wish[same] === objective[same]) same++;
  const end = wish.lastIndexOf(ELLIPSIS, same) + ELLIPSIS.length;
  const isCut = same < objective.length && same <= end && end >= ELLIPSIS.length;
  return isCut ? objective + wish.slice(end) : wish;
}
