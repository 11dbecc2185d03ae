/** The "@" or "/" word at whose end the caret stands. */
export interface MentionContext {
  trigger: "@" | "/";
  query: string;
  start: number;
  end: number;
}

/** After an opening quote the word may hold blanks. */
const mention = /(?<=^|\s)([@/])(?:"([^"]*)|'([^']*)|(\S*))$/;

export function findMentionContext(text: string, caret: number): MentionContext | null {
  const match = mention.exec(text.slice(0, caret));
  if (!match) return null;
  const [, trigger, doubleQuoted, singleQuoted, bare = ""] = match;
  const query = doubleQuoted ?? singleQuoted ?? bare.replace(/^["']/, "");
  return { trigger: trigger as MentionContext["trigger"], query, start: match.index, end: caret };
}

/** The form in which the host finds a file's path in a prompt. */
export function fileReference(path: string): string {
  return path.includes('"') ? `@'${path}' ` : `@"${path}" `;
}
