export interface Replacement {
  content: string;
  matchCount: number;
}

/**
 * Replaces every occurrence. Models write "\n" whatever the file has, so both texts take the file's line ending; an old
 * text with a "\r" of its own is about the endings, and is taken literally.
 */
export function replaceText(content: string, oldText: string, newText: string): Replacement {
  if (oldText === "") return { content, matchCount: 0 };
  const literal = (text: string) => text;
  const crlf = (text: string) => text.replace(/\r?\n/g, "\r\n");
  // A file with mixed endings is tried in both, its usual one first.
  const spellings = oldText.includes("\r") ? [literal] : isMostlyCrlf(content) ? [crlf, literal] : [literal, crlf];
  for (const spell of spellings) {
    // Split and join count without overlaps and insert literally, where `replace` would expand "$&".
    const pieces = content.split(spell(oldText));
    if (pieces.length > 1) return { content: pieces.join(spell(newText)), matchCount: pieces.length - 1 };
  }
  return { content, matchCount: 0 };
}

export function isMostlyCrlf(content: string): boolean {
  const count = (ending: string) => content.split(ending).length - 1;
  return content.includes("\r\n") && count("\r\n") * 2 >= count("\n");
}
