// The few SVG elements that the library's drawings are made of. `more` holds further attributes.

type Shapes = (string | Shapes)[];

/**
 * Helpers may return strings, arrays or arrays of arrays, and nine levels of nesting are flattened
 * here; anything deeper would come out with commas in it. A part that is left out must be an empty
 * string, since `false` would be printed as a word.
 */
const join = (shapes: Shapes): string => (shapes as unknown[]).flat(9).join("");

export function drawing(width: number, height: number, ...shapes: Shapes): string {
  // Shortens computed coordinates, so 18.571428 becomes 18.57. The pattern runs over the whole
  // body, handwritten attributes included: a 0.035 typed into a filter is written as 0.04.
  const body = join(shapes).replace(/\d+\.\d{3,}/g, (number) => Number(number).toFixed(2));
  const size = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`;
  // The round caps are inherited by the strokes inside, and dotted lines with very short dashes
  // rely on them.
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size} stroke-linecap="round" stroke-linejoin="round">${body}</svg>\n`;
}

export const box = (x: number, y: number, width: number, height: number, fill: string, radius = 0, more = "") =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}" ${more}/>`;
export const oval = (x: number, y: number, rx: number, ry: number, fill: string, more = "") =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}" ${more}/>`;
export const disc = (x: number, y: number, radius: number, fill: string, more = "") =>
  oval(x, y, radius, radius, fill, more);
export const shape = (path: string, fill: string, more = "") => `<path d="${path}" fill="${fill}" ${more}/>`;
/**
 * The path is stroked and never filled, even where it closes.
 */
export const line = (path: string, colour: string, width: number, more = "") =>
  shape(path, "none", `${outline(colour, width)} ${more}`);
/**
 * `y` is the baseline and `x` the middle of the text. The text is not escaped, so & and < must
 * arrive as entities. Weight and anchor are changed through a `style` in `more`, because an
 * attribute may not occur twice.
 */
export const words = (x: number, y: number, size: number, fill: string, text: string, more = "") =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${fill}" font-family="Inter,'PingFang SC','Microsoft YaHei','Noto Sans CJK SC',sans-serif" font-weight="600" text-anchor="middle" ${more}>${text}</text>`;
export const group = (more: string, ...shapes: Shapes) => `<g ${more}>${join(shapes)}</g>`;

export const outline = (colour: string, width: number) => `stroke="${colour}" stroke-width="${width}"`;
export const faint = (opacity: number) => `opacity="${opacity}"`;
/**
 * SVG applies these from right to left: scale, then turn, then move. The shape therefore has to be
 * drawn round its own origin.
 */
export const at = (x: number, y: number, scale = 1, degrees = 0) =>
  `transform="translate(${x} ${y}) rotate(${degrees}) scale(${scale})"`;

/** Defines a gradient from top to bottom, for a fill of `url(#id)`. */
export function fade(id: string, ...colours: string[]): string {
  // Three colours land on 0, 0.5 and 1. It takes at least two, as one would divide 0 by 0.
  const stops = colours.map(
    (colour, index) => `<stop offset="${index / (colours.length - 1)}" stop-color="${colour}"/>`,
  );
  return `<linearGradient id="${id}" x2="0" y2="1">${stops.join("")}</linearGradient>`;
}

/**
 * The id is fixed, so a drawing can hold one sky, placed before the shapes it must not cover.
 */
export const sky = (...colours: string[]) =>
  `${fade("sky", ...colours)}<rect width="100%" height="100%" fill="url(#sky)"/>`;
export const ground = (colour: string) => `<rect width="100%" height="100%" fill="${colour}"/>`;

export const times = <Item>(count: number, draw: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => draw(index));

/** A number from 0 to 1 that looks random and is the same at every run. */
export const chance = (seed: number) => Math.abs(Math.sin(seed * 127.1 + 3.7) * 43758.5453) % 1;

/** A range of hills across the picture, filled down to its lower edge. */
export function ridge(level: number, height: number, seed: number, fill: string, more = ""): string {
  // Stays between -1.65 and 1.65, the sum of the three amplitudes, so a height of 22 moves the
  // crest at most 36.3 from `level`.
  const wave = (x: number) =>
    Math.sin(x / 130 + seed) + 0.5 * Math.sin(x / 57 + seed * 2.3) + 0.15 * Math.sin(x / 19 + seed);
  // 121 points, 8 apart, reach x 960, and the base at 1200 lies below the pictures that use it.
  return shape(
    `M0 1200${times(121, (step) => `L${step * 8} ${level - height * wave(step * 8)}`).join("")}V1200Z`,
    fill,
    more,
  );
}

export const stars = (count: number, width: number, height: number) =>
  times(count, (index) =>
    disc(chance(index) * width, chance(index + 500) * height, 0.6 + chance(index + 900) * 1.5, "#fff", faint(0.8)),
  );
