import { displayNameForPath } from "../paths.ts";
import { preparedSentence } from "../video/skill-prompt.ts";
import type { RecentSessionSummary } from "./recent-session.ts";

/** What stands for a title that would say nothing. */
export interface TitleWords {
  newChat: string;
  localDocument: string;
}

/**
 * The host names a thread by its folder until somebody finds a better title: its first prompt, which may call a skill.
 * The studio's threads are stored under another name than the one by which the user knows it.
 */
export const threadTitle = (
  { title, workspacePath }: Pick<RecentSessionSummary, "title" | "workspacePath">,
  { newChat }: Pick<TitleWords, "newChat">,
): string =>
  title === `New task for ${displayNameForPath(workspacePath)}`
    ? newChat
    : withoutPreparedWords(title).replace(/^Prompt Corvanta(?= · )/, "Corvanta-Vidora");

/** Without the call of a skill, and the sentence with which all prompts for a clip begin. */
function withoutPreparedWords(title: string): string {
  const prompt = title.replace(/^\/[a-z][\w-]*\s+(?=\S)/i, "");
  return prompt.replace(preparedSentence, "").trim() || prompt;
}

/** The title without the phrase of courtesy and the long path with which a first prompt often begins. */
export function compactThreadTitle(title: string, { newChat, localDocument }: TitleWords): string {
  const compact = title
    .replace(/^@?"?[a-z]:\\[^，。,.]{8,}/i, localDocument)
    .replace(/^\s*请?帮我/, "")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/\.{3}$/, "")
    .trim();
  return compact || newChat;
}

/** As lists of threads show it. A name that the user gave stays as it is. */
export const listedThreadTitle = (thread: RecentSessionSummary, words: TitleWords): string =>
  thread.isNamed ? thread.title : compactThreadTitle(threadTitle(thread, words), words);
