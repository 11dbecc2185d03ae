/*
 * Turns the user's changes into splices and writes the new source from them, so that whatever lies
 * outside a splice stays character for character. The places come from the numbered source and
 * count in the unchanged text.
 */
import type { NumberedSource, SourceChanges, Splice } from "./source-records.ts";

export function applySplices(source: string, splices: readonly Splice[]): string {
  let result = "";
  let position = 0;
  for (const { start, end, text } of splices.toSorted(
    (left, right) => left.start - right.start || left.end - right.end,
  )) {
    result += source.slice(position, start) + text;
    // A splice that lies within an earlier one must not move the position back, or replaced
    // characters would return.
    position = Math.max(position, end);
  }
  return result + source.slice(position);
}

/** The live page is never saved: its scripts have added to it, and would add the same again at the next load. */
export function splicesFor({ texts, pictures, declaresUtf8 }: NumberedSource, changes: SourceChanges): Splice[] {
  const named: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", "\u00a0": "&nbsp;" };
  // Without declared UTF-8, "é" is written as &#233;. The "u" flag keeps a surrogate pair together
  // as one sign.
  const special = declaresUtf8 ? /[&<>\u00a0]/g : /[&<>]|\P{ASCII}/gu;
  const escaped = (text: string) => text.replace(special, (sign) => named[sign] ?? `&#${sign.codePointAt(0)};`);
  return [
    ...[...changes.texts].map(([index, text]) => ({ ...texts[index]!, text: escaped(text) })),
    ...[...changes.pictures].flatMap(([index, address]) => [
      ...pictures[index]!.addresses.map((place) => ({ ...place, text: `${place.text}="${address}"` })),
      ...pictures[index]!.removals,
    ]),
  ];
}
