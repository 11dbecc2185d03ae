// The count that Windows lays over the application's taskbar button.
import { words } from "../../../shared/text/words.ts";
import { encodePng } from "./png.ts";

const SIZE = 32;
/**
 * The middle of 32 pixels numbered 0 to 31 lies between 15 and 16. With the radius of 11.5 the
 * disc reaches from pixel 4 to pixel 27 on both axes.
 */
const CENTRE = 15.5;
const RADIUS = 11.5;
const GLYPH_COLUMNS = 5;
const GLYPH_ROWS = 7;

const palettes = {
  light: { fill: [196, 43, 28, 255], text: [255, 255, 255, 255] },
  dark: { fill: [255, 153, 164, 255], text: [24, 24, 24, 255] },
  "high-contrast": { fill: [255, 255, 0, 255], text: [0, 0, 0, 255] },
};
export type BadgePalette = keyof typeof palettes;

/**
 * Seven rows from top to bottom, each of five columns; a 1 is painted and a 0 leaves the disc
 * showing.
 */
const glyphs: Record<string, string> = {
  0: "01110 10001 10001 10001 10001 10001 01110",
  1: "00100 01100 00100 00100 00100 00100 01110",
  2: "01110 10001 00001 00010 00100 01000 11111",
  3: "11110 00001 00001 01110 00001 00001 11110",
  4: "00010 00110 01010 10010 11111 00010 00010",
  5: "11111 10000 11110 00001 00001 10001 01110",
  6: "00110 01000 10000 11110 10001 10001 01110",
  7: "11111 00001 00010 00100 01000 01000 01000",
  8: "01110 10001 10001 01110 10001 10001 01110",
  9: "01110 10001 10001 01111 00001 00010 01100",
  "+": "00000 00100 00100 11111 00100 00100 00000",
};

/** Returns a PNG as a data URL. A label that isn't one digit is drawn as "9+". */
export function taskAttentionBadgeOverlay(label: string, palette: BadgePalette): string {
  const { fill, text } = palettes[palette];
  // The buffer starts as zeros, so pixels that nothing paints stay fully transparent.
  const pixels = Buffer.alloc(SIZE * SIZE * 4);

  function paint(colour: number[], covers: (x: number, y: number) => boolean): void {
    for (let pixel = 0; pixel < SIZE * SIZE; pixel++) {
      if (covers(pixel % SIZE, Math.floor(pixel / SIZE))) pixels.set(colour, pixel * 4);
    }
  }

  function drawGlyph(character: string, left: number, scale: number): void {
    const rows = words(glyphs[character]!);
    const top = centred(GLYPH_ROWS * scale);
    // Positions outside the glyph index past its rows or columns, give undefined and aren't
    // painted. For "7" at scale 2, left is 11 and top is 9, so pixel (20, 10) falls in row 0,
    // column 4, which is a 1.
    paint(text, (x, y) => rows[Math.floor((y - top) / scale)]?.[Math.floor((x - left) / scale)] === "1");
  }

  // The disc comes first because later painting overwrites earlier pixels.
  paint(fill, (x, y) => Math.hypot(x - CENTRE, y - CENTRE) <= RADIUS);
  if (/^\d$/.test(label)) {
    drawGlyph(label, centred(GLYPH_COLUMNS * 2), 2);
  } else {
    const left = centred(GLYPH_COLUMNS + 1);
    drawGlyph("9", left, 1);
    drawGlyph("+", left + 6, 1);
  }
  return `data:image/png;base64,${encodePng(pixels, SIZE).toString("base64")}`;
}

const centred = (extent: number) => Math.floor((SIZE - extent) / 2);
