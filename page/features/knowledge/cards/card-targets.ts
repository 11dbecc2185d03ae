import type { MotionValues } from "./spring.ts";

/** How many cards fan out on each side of the current one. */
export const VISIBLE_REACH = 2;

export interface CardPlace {
  distance: number;
  /** 0 while the card isn't laid out. */
  width: number;
  narrow: boolean;
  dragOffset?: number;
}

export function cardTarget({ distance, width, narrow, dragOffset = 0 }: CardPlace): MotionValues {
  const away = Math.abs(distance);
  const spacing = Math.round(narrow ? (width || 168) * 0.58 : (width || 224) * 0.56);
  if (distance === 0) {
    return {
      x: dragOffset,
      y: narrow ? -3 : -18,
      z: 0,
      rotateZ: 0.025 * dragOffset,
      rotateX: 0,
      scale: 1.04,
      opacity: 1,
    };
  }
  return {
    x: distance * spacing,
    y: 12 * away,
    z: -100 * away,
    rotateZ: 4.5 * distance,
    rotateX: 7,
    scale: Math.max(0.82, 0.92 - 0.025 * away),
    opacity: away <= VISIBLE_REACH ? 1 : 0,
  };
}
