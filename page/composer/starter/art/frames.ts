// What a task makes: a page, a slide, an app. Each frame is centred on (128, 96) and has a place for a motif.
import { block, disc, each, type Paint, pill, turned } from "./shapes.ts";

/** Draws the motif with its top left corner at (x, y). */
type PlaceMotif = (x: number, y: number, size: number) => string;

/**
 * One bar for each width, ten units apart and four high: [60, 52, 32] from y 93 gives bars at 93,
 * 103 and 113. Uneven widths make them read as text.
 */
const lines = (x: number, y: number, widths: number[], paint: Paint = "faint") =>
  each(widths, (width, row) => pill(paint, x, y + row * 10, width, 4));

const heading = (x: number, y: number, width: number) => pill("ink", x, y, width, 7);

/**
 * The shapes are painted in the order of the list, so later ones cover earlier ones: backgrounds
 * come first and the motif after what it lies on. `satisfies` checks the signatures yet keeps the
 * exact keys, from which `Drawing` takes its frame names.
 */
export const frames = {
  // Three tracks with a bar on each, as in a schedule. The bars start further right row by row, at
  // 124, 138 and 164, and must end within the track at 208; the last reaches 164 + 34 = 198.
  board: (motif) => [
    block("paper", 36, 42, 184, 108, 9),
    motif(48, 64, 64),
    each(
      [44, 60, 34],
      (width, row) =>
        pill("faint", 124, 64 + row * 26, 84, 12) +
        pill(row === 1 ? "second" : "soft", 124 + row * 20 - (row === 1 ? 6 : 0), 64 + row * 26, width, 12),
    ),
  ],
  // The four handles are centred on the sheet's corners: 62 + 4 = 66 and 170 + 4 = 174, which is
  // 66 + 108. Move them along with the sheet.
  canvas: (motif) => [
    block("paper", 66, 42, 108, 108, 4),
    motif(82, 58, 76),
    each([62, 170], (x) => each([38, 146], (y) => block("main", x, y, 8, 8, 2))),
    disc("main", 196, 72, 8),
    disc("second", 196, 96, 8),
    disc("paper", 196, 120, 8),
  ],
  // Two cards tilted opposite ways. Everything on the front one sits in a single `turned`, so that
  // the motif and text tilt with the paper.
  card: (motif) => [
    turned(6, 128, 96, block("soft", 50, 48, 160, 96, 9)),
    turned(
      -3,
      128,
      96,
      block("paper", 46, 48, 164, 96, 9),
      motif(58, 63, 66),
      heading(136, 76, 46),
      lines(136, 93, [60, 52, 32]),
    ),
  ],
  // The outer pictures run off the view box on both sides, so the strip seems to go on. Thirteen
  // holes at steps of 20 span x 2 to 254, in one row above the pictures and one below.
  film: (motif) => [
    each([-42, 194], (x) => block("soft", x, 56, 104, 80, 6)),
    block("paper", 70, 56, 116, 80, 6),
    each([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12], (hole) =>
      each([42, 143], (y) => block("soft", 2 + hole * 20, y, 12, 7, 2)),
    ),
    motif(96, 64, 64),
  ],
  // The larger disc leaves a rim of four units that sets the motif's badge off from the page. Both
  // discs and the motif share the centre (168, 106). From the third line on, the text ends by 78 +
  // 44 = 122, short of the rim at 124.
  page: (motif) => [
    turned(-8, 100, 100, block("soft", 52, 48, 80, 98, 7)),
    block("paper", 66, 41, 90, 110, 7),
    heading(78, 56, 40),
    lines(78, 74, [66, 58, 44, 40, 42, 36, 28]),
    disc("ground", 168, 106, 44),
    disc("paper", 168, 106, 40),
    motif(141, 79, 54),
  ],
  // The index shifts the right bubble 28 units down from the left one. Each keeps a gap of six to
  // the phone, which spans x 94 to 162.
  phone: (motif) => [
    each(
      [36, 168],
      (x, side) => block("soft", x, 62 + side * 28, 52, 40, 8) + lines(x + 9, 75 + side * 28, [34, 22], "paper"),
    ),
    block("paper", 94, 38, 68, 116, 13),
    pill("faint", 118, 44, 20, 4),
    motif(102, 58, 52),
    lines(106, 118, [44]),
    pill("main", 106, 131, 44, 11),
  ],
  // The second button is eight narrower, and its label shrinks by as much, so both labels keep ten
  // units of space at either end.
  post: (motif) => [
    block("paper", 62, 40, 104, 112, 9),
    motif(83, 50, 62),
    disc("second", 80, 132, 8),
    lines(94, 125, [58, 36]),
    each(
      [62, 96],
      (y, row) => pill(row ? "soft" : "main", 174, y, 46 - row * 8, 24) + pill("paper", 184, y + 10, 26 - row * 8, 4),
    ),
  ],
  // Each sheet behind turns about its own centre, (76, 100) or (180, 100), and the two lean
  // outwards in mirror image. The poster hides their inner edges.
  poster: (motif) => [
    each([-1, 1], (side) => turned(side * 9, 128 + side * 52, 100, block("soft", 96 + side * 52, 56, 64, 88, 4))),
    block("paper", 86, 38, 84, 116, 4),
    motif(96, 48, 64),
    heading(96, 122, 48),
    lines(96, 137, [64]),
  ],
  screen: (motif) => [
    block("paper", 48, 42, 160, 98, 9),
    pill("soft", 34, 144, 188, 7),
    motif(92, 55, 72),
    pill("faint", 58, 52, 22, 6),
    each([182, 194], (x) => disc("soft", x, 55, 3.5)),
  ],
  // Three columns, each a header and four cells 17 units apart, end at x 128 and so leave the
  // right side to the motif.
  sheet: (motif) => [
    block("paper", 36, 42, 184, 108, 9),
    each(
      [48, 76, 104],
      (x) => block("soft", x, 57, 24, 11, 3) + each([74, 91, 108, 125], (y) => block("faint", x, y, 24, 11, 3)),
    ),
    motif(140, 62, 68),
  ],
  // Only the first thumbnail has the main colour, which makes it look like the chosen slide.
  slide: (motif) => [
    each([44, 80, 116], (y, row) => block(row ? "soft" : "main", 28, y, 36, 30, 4)),
    block("paper", 72, 44, 156, 102, 7),
    heading(84, 72, 50),
    lines(84, 90, [54, 44, 30]),
    motif(150, 62, 66),
  ],
  web: (motif) => [
    block("paper", 36, 42, 184, 108, 9),
    each([48, 57, 66], (x) => disc("soft", x, 53, 3)),
    pill("faint", 96, 50, 64, 6),
    heading(50, 78, 58),
    lines(50, 94, [68, 48]),
    pill("main", 50, 120, 36, 13),
    motif(136, 68, 70),
  ],
} satisfies Record<string, (motif: PlaceMotif) => string[]>;
