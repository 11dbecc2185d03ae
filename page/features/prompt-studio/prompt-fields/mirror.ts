// The text below a prompt's text field, which shows through it: the same letters, unseen, with the fields marked.
import { html, nothing, render } from "lit-html";
import type { FieldToken } from "./find-fields.ts";

export function buildMirror(
  mirror: HTMLElement,
  value: string,
  tokens: readonly FieldToken[],
  activeGroupId: string | undefined,
): void {
  const plain = (from: number, to: number) => value.slice(from, to);
  const marks = tokens.map(({ id, start, end, kind, confidence, groupId }, index) => {
    const before = plain(tokens[index - 1]?.end ?? 0, start);
    return html`${before}<span data-prompt-customization-token=${id} data-kind=${kind} data-confidence=${confidence} ?data-active=${groupId === activeGroupId}>${plain(start, end)}</span>`;
  });
  // A text field has a line after its last break; a block of text doesn't.
  const lastLine = value.endsWith("\n") ? "\n" : nothing;
  render(html`${marks}${plain(tokens.at(-1)?.end ?? 0, value.length)}${lastLine}`, mirror);
}

/** Moves the tokens along with one edit, until the text is read again. */
export function followEdit(tokens: readonly FieldToken[], before: string, after: string): FieldToken[] {
  const shortest = Math.min(before.length, after.length);
  let same = 0;
  while (same < shortest && before[same] === after[same]) same++;
  let sameEnd = 0;
  while (sameEnd < shortest - same && before.at(-1 - sameEnd) === after.at(-1 - sameEnd)) sameEnd++;
  const grown = after.length - before.length;
  const editEnd = before.length - sameEnd;
  return tokens.flatMap((token) => {
    if (token.end <= same) return [token];
    if (token.start >= editEnd) return [{ ...token, start: token.start + grown, end: token.end + grown }];
    return token.start <= same && token.end >= editEnd ? [{ ...token, end: token.end + grown }] : [];
  });
}
