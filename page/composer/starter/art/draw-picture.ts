// Draws a preset's picture as an SVG image that follows the page between light and dark.
import { frames } from "./frames.ts";
import { motifs, type Tint } from "./motifs.ts";
import { block, type Paint } from "./shapes.ts";

/** A frame and the motif in it, such as "phone cup". */
export type Drawing = `${keyof typeof frames} ${keyof typeof motifs}`;

/** Reaches past the view box, so that it fills a card of any shape. */
const ground = block("ground", -256, -192, 768, 576, 0);

export const pictureSize = { width: 1024, height: 768 };

const companions: Record<Tint, Tint> = {
  blue: "amber",
  green: "amber",
  amber: "blue",
  coral: "amber",
  violet: "coral",
};

const addresses = new Map<Drawing, string>();

export function pictureAddress(drawing: Drawing): string {
  if (!addresses.has(drawing)) addresses.set(drawing, `data:image/svg+xml,${encodeURIComponent(drawPicture(drawing))}`);
  return addresses.get(drawing)!;
}

function drawPicture(drawing: Drawing): string {
  const [frame, motif] = drawing.split(" ") as [keyof typeof frames, keyof typeof motifs];
  const { tint, markup } = motifs[motif];
  const shapes = frames[frame](
    (x, y, size) => `<g transform="translate(${x} ${y}) scale(${size / 100})">${markup}</g>`,
  );
  const { width, height } = pictureSize;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 14 256 164">
    <style>${styleSheet(tint)}</style>${ground}${shapes.join("")}</svg>`;
}

/** An image can't see the page's tokens, so their values are copied in. It does inherit the colour scheme. */
function styleSheet(tint: Tint): string {
  const tokens = getComputedStyle(document.documentElement);
  const token = (name: string) => tokens.getPropertyValue(`--art-${name}`);
  const thinned = (colour: string, percent: number, base: string) =>
    `color-mix(in oklab, ${token(colour)} ${percent}%, ${token(base)})`;
  const paints: Record<Paint, string> = {
    main: token(tint),
    second: token(companions[tint]),
    soft: thinned(tint, 42, "ground"),
    ground: thinned(tint, 17, "ground"),
    paper: token("paper"),
    faint: thinned("ink", 14, "paper"),
    ink: token("ink"),
  };
  return `:root { color-scheme: light dark; stroke-linecap: round; stroke-linejoin: round }
    ${Object.entries(paints)
      .map(([paint, colour]) => `.${paint} { color: ${colour}; fill: currentColor }`)
      .join("")}
    .softened { stroke: currentColor; stroke-width: 5 }
    .outline { stroke: currentColor; fill: none }`;
}
