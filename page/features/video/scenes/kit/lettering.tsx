// Text that shrinks to the room it has, since the user's words are seldom as long as the sample's.
import type { CSSProperties } from "react";
import { useClip } from "./clip.tsx";
import { ease, inkOn } from "./motion.ts";
import { each, type Place, placed } from "./shapes.tsx";

const SEGMENTER = new Intl.Segmenter();

/** The letters as a reader counts them: an accent or the parts of an emoji stay with theirs. */
export const lettersOf = (text: string) => Array.from(SEGMENTER.segment(text), ({ segment }) => segment);

const WIDE = /[\p{Lu}mwжмфшщыюд%@]/u;

/** The rough width of a text, in units of its size. */
export const ems = (text: string) =>
  lettersOf(text).reduce((sum, letter) => sum + (letter > "\u2E7F" ? 1 : WIDE.test(letter) ? 0.76 : 0.6), 0);

export const fitted = (text: string, size: number, room: number) => Math.min(size, room / ems(text));

export interface TextProps extends Place {
  children: string;
  size?: number;
  /** The most it may be wide. */
  room?: number;
  color?: string;
  weight?: number;
  font?: string;
  /** `x` is its left edge instead of its centre. */
  left?: boolean;
  /** How much of it is typed, from 0 to 1. */
  typed?: number;
  /** The style of each letter; `share` is its place from 0 to 1. */
  letter?: (share: number, index: number) => CSSProperties;
}

export function Text({
  children,
  size = 160,
  room = 1640,
  color,
  weight = 800,
  font,
  left,
  typed = 1,
  letter,
  ...place
}: TextProps) {
  const letters = lettersOf(children);
  const count = Math.ceil(letters.length * typed);
  const type = { fontSize: fitted(children, size, room), fontWeight: weight, fontFamily: font, color, lineHeight: 1.2 };
  return (
    <div
      style={{ ...type, whiteSpace: "pre", transformOrigin: left ? "left" : "center", ...placed(place, left ? 0 : 50) }}
    >
      {letter
        ? each(letters, (one, i) => (
            <span style={{ display: "inline-block", ...letter(i / letters.length, i) }}>{one}</span>
          ))
        : letters.slice(0, count).join("")}
      {typed < 1 && (
        <span style={{ color: "transparent", boxShadow: typed > 0 ? `-0.08em 0 ${color ?? "#888888"}` : "none" }}>
          {letters.slice(count).join("")}
        </span>
      )}
    </div>
  );
}

/** A text that rises into place at the moment `at`. */
export function Rise({ at, y = 0, ...text }: TextProps & { at: number }) {
  const shown = ease(useClip().t, at, at + 0.18);
  return <Text y={y + (1 - shown) * 60} opacity={shown} {...text} />;
}

export function Pill({ fill, css, ...text }: TextProps & { fill?: string }) {
  const { accent } = useClip().c;
  const look = { background: fill ?? accent, padding: "0.3em 0.75em", borderRadius: 999, ...css };
  return <Text size={60} room={460} weight={700} color={inkOn(fill ?? accent)} css={look} {...text} />;
}

/** The letters are filled with the ground: theirs are made of shapes that overlap, whose lines would show. */
export const outlined = (color: string, ground: string, width = 3): CSSProperties => ({
  color: ground,
  WebkitTextStroke: `${width * 2}px ${color}`,
  paintOrder: "stroke fill",
});

export const painted = (backgroundImage: string): CSSProperties => ({
  color: "transparent",
  backgroundImage,
  backgroundClip: "text",
});

export const extruded = (color: string, depth: number): CSSProperties => ({
  textShadow: Array.from({ length: 16 }, (_, i) => `${(depth * i) / 15}px ${(depth * i) / 15}px ${color}`).join(),
});
