import type { DrawingName } from "./drawings.ts";

/** A part of a drawing: x, y, width and height. */
export type View = readonly [number, number, number, number];

/** What a film shows of its drawing, so that it doesn't repeat the image case beside it. */
export const FILM_VIEWS: Partial<Record<DrawingName, View>> = {
  "whale-depths": [110, 70, 736, 414],
  "coast-roadster": [150, 190, 560, 315],
  "rooftop-stargazer": [150, 90, 640, 360],
  "aurora-camp": [190, 150, 608, 342],
  "seaside-couple": [290, 214, 400, 300],
  "lakeside-house": [200, 130, 560, 315],
  "desert-balloons": [540, 0, 304, 540],
  "lighthouse-dusk": [620, 40, 304, 500],
  "night-train": [500, 90, 400, 400],
  "ringed-planet": [355, 10, 530, 530],
  "watercolour-canal": [300, 200, 380, 300],
  "window-portrait": [120, 90, 380, 475],
  "perfume-still-life": [170, 190, 360, 450],
  "sneaker-main-image": [60, 160, 580, 386],
  "ramen-top-view": [165, 90, 340, 580],
  "ink-koi": [80, 180, 440, 660],
  "glossy-spheres": [400, 130, 520, 390],
  "clay-robot": [130, 50, 440, 440],
};
