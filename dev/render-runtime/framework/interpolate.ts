/*
 * Finds the piece of the input range that a value falls in, turns its place there into progress,
 * settles what happens outside the range, and applies the easing within that one piece.
 */
import type { Curve } from "./easing.ts";

type Extrapolation = "extend" | "clamp" | "identity" | "wrap";

export interface InterpolateOptions {
  easing?: Curve;
  extrapolateLeft?: Extrapolation;
  extrapolateRight?: Extrapolation;
}

/** Maps a value through the straight pieces between the points of two ranges. */
export function interpolate(
  input: number,
  inputRange: readonly number[],
  outputRange: readonly number[],
  { easing = (t) => t, extrapolateLeft = "extend", extrapolateRight = "extend" }: InterpolateOptions = {},
): number {
  if (inputRange.length !== outputRange.length || inputRange.length < 2) {
    throw new Error("interpolate needs two ranges of the same length, with at least two points.");
  }
  // Equal neighbours are allowed. The first point is compared with undefined, which is never true.
  if (inputRange.some((point, index) => point < inputRange[index - 1]!)) {
    throw new Error(`The input range of interpolate must rise: ${inputRange.join(", ")}`);
  }
  // Stops at the last piece, so the outer pieces also serve values beyond the ends.
  let piece = 0;
  while (piece < inputRange.length - 2 && input > inputRange[piece + 1]!) piece++;
  const [start, end] = inputRange.slice(piece) as [number, number];
  const [from, to] = outputRange.slice(piece) as [number, number];
  // Computed ranges often collapse to a point; that is a step.
  if (start === end) return input < start ? from : to;

  let progress = (input - start) / (end - start);
  const beyond = progress < 0 ? extrapolateLeft : progress > 1 ? extrapolateRight : "extend";
  if (beyond === "identity") return input;
  if (beyond === "clamp") progress = progress < 0 ? 0 : 1;
  // Keeps the fractional part: 1.25 becomes 0.25, and -0.25 becomes 0.75.
  if (beyond === "wrap") progress -= Math.floor(progress);
  return from + (to - from) * easing(progress);
}
