const token =
  /(\/\/.*)|(["'`])|\b(\d+(?:\.\d+)?)\b|\b(import|export|const|let|var|function|return|if|else|for|while|await|async|type|interface|class|extends|from|new|try|catch|throw)\b/g;
const tokenClasses = ["syntax-comment", "syntax-string", "syntax-number", "syntax-keyword"];

/** Code as markup: escaped, with its comments, strings, numbers and keywords marked the same way in every language. */
export function highlightCodeHtml(code: string): string {
  let markup = "";
  let written = 0;
  const unclosed = new Set<string>();
  token.lastIndex = 0;
  for (let match = token.exec(code); match; match = token.exec(code)) {
    const quote = match[2];
    if (quote !== undefined) {
      // Once a quote finds no partner, later ones of its kind find none either; not looking keeps this linear.
      const end = unclosed.has(quote) ? -1 : endOfString(code, match.index);
      if (end === -1) {
        unclosed.add(quote);
        continue;
      }
      token.lastIndex = end;
    }
    const kind = tokenClasses[match.findIndex((part, group) => group > 0 && part !== undefined) - 1];
    const end = token.lastIndex;
    markup += `${escapeMarkup(code.slice(written, match.index))}<span class="${kind}">${escapeMarkup(code.slice(match.index, end))}</span>`;
    written = end;
  }
  return markup + escapeMarkup(code.slice(written));
}

function endOfString(code: string, start: number): number {
  const quote = code[start];
  for (let at = start + 1; at < code.length; at++) {
    if (code[at] === "\\") at++;
    else if (code[at] === quote) return at + 1;
  }
  return -1;
}

/** Quotes stay as they are, since the text becomes content and never an attribute. */
function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
