import { shorten, textEnd } from "../../../core/cut-text.ts";
import { headingOf } from "../index/chunk-text.ts";

const sentenceEnd = /^[\s\S]*(?:[。！？\n]|[.!?] )/;

/** The start of a text, unless the terms are better met further on: a section without blanks is one chunk at any length. */
export function excerptOf(text: string, terms: readonly string[], length: number): string {
  if (text.length <= length) return text;
  const passage = Math.ceil(length / 2);
  const termsIn = (start: number, size: number) => {
    const piece = text.slice(start, start + size).toLowerCase();
    return terms.filter((term) => piece.includes(term)).length;
  };
  let best = { start: 0, count: termsIn(0, length) };
  for (let start = passage; start < text.length && best.count < terms.length; start += Math.ceil(passage / 2)) {
    const count = termsIn(start, passage);
    if (count > best.count) best = { start, count };
  }
  if (best.start === 0) return shorten(text, length);
  const leadStart = best.start - Math.floor(passage / 2);
  const start = leadStart + (sentenceEnd.exec(text.slice(leadStart, best.start))?.[0].length ?? 0);
  return `${headingOf(text)}…${shorten(textEnd(text, text.length - start), length)}`;
}
