/** The "@" or "/" word at whose end the caret stands. */
export interface MentionContext {
  trigger: "@" | "/";
  query: string;
  start: number;
  end: number;
}

/** After an opening quote the word may hold blanks. */
const mention = /(?<=^|\s)([@/])(?:"([^"]*)|'([^']*)|(\S*))$/;

/** No path is longer, and a search through a whole pasted log would hold up every key. */
const MAX_MENTION = 4_096;

export function findMentionContext(text: string, caret: number): MentionContext | null {
  const from = Math.max(0, caret - MAX_MENTION);
  const match = mention.exec(text.slice(from, caret));
  if (!match || (from > 0 && match.index === 0)) return null;
  const [, trigger, doubleQuoted, singleQuoted, bare = ""] = match;
  const query = doubleQuoted ?? singleQuoted ?? bare.replace(/^["']/, "");
  return { trigger: trigger as MentionContext["trigger"], query, start: from + match.index, end: caret };
}

/** The form in which the host finds a file's path in a prompt. */
export function fileReference(path: string): string {
  return path.includes('"') ? `@'${path}' ` : `@"${path}" `;
}
