// Whether a text is still readable in its place: the scenes shrink what is too wide.

export interface TextBound {
  maxCharacters: number | null;
  /** The widest text that is still readable, in units of its height. */
  room?: number | undefined;
}

/** The narrowest that `widthOf` takes a character for. */
export const NARROWEST = 0.6;

const WIDE = /[\p{Lu}mwжмфшщыюд%@]/u;
const segmenter = new Intl.Segmenter();

/** The rough width of a text in units of its height, as the scenes reckon it. */
export function widthOf(text: string): number {
  let width = 0;
  for (const { segment } of segmenter.segment(text))
    width += segment > "\u2E7F" ? 1 : WIDE.test(segment) ? 0.76 : NARROWEST;
  return width;
}

export const isTooLong = (text: string, { maxCharacters, room = Infinity }: TextBound): boolean =>
  text.length > (maxCharacters ?? Infinity) || widthOf(text) > room;

/** About how many characters like these have room: of Chinese ones fewer than of Latin ones. */
export function charactersWithRoom(
  texts: string | readonly string[],
  { maxCharacters, room }: TextBound,
): number | null {
  const text = [texts].flat().join("");
  if (room === undefined || text === "") return maxCharacters;
  return Math.min(maxCharacters ?? Infinity, Math.floor((room * text.length) / widthOf(text)));
}
