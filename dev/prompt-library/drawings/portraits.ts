// The characters' portraits, drawn as the catalog describes them.
import { box, disc, drawing, faint, ground, line, outline, oval, shape, times } from "./shapes.ts";

type Hair = "short" | "crop" | "bob" | "long" | "bun" | "curls";
type Look = [skin: string, hair: Hair, hairColour: string, clothes: string, backdrop: string, extras?: string];

const [FAIR, LIGHT, TAN, BROWN, DARK] = ["#f8d9c4", "#f1c9a5", "#d9a277", "#ad7450", "#7b4b32"];
const [BLACK, UMBER, SILVER] = ["#24212a", "#4b3027", "#d9d9de"];

/** By the number in a character's id. */
export const LOOKS: Record<number, Look> = {
  1: [LIGHT, "bob", BLACK, "#dda032", "#cfe3df"],
  2: [LIGHT, "short", BLACK, "#454952", "#e6dccb", "glasses"],
  3: [FAIR, "bun", BLACK, "#8cc5ab", "#e4e9f2"],
  4: [TAN, "crop", SILVER, "#34497a", "#ecd9bd", "beard"],
  5: [FAIR, "long", UMBER, "#7db4e6", "#d8d2ee"],
  6: [TAN, "short", BLACK, "#b98d56", "#c5ccd3", "beard"],
  7: [LIGHT, "bun", SILVER, "#8f2f3c", "#d9c9ae", "glasses"],
  8: [TAN, "crop", BLACK, "#ee7a36", "#cfe0ee"],
  9: [FAIR, "bob", "#7b4a2f", "#97ad8a", "#f3dcdc"],
  10: [FAIR, "curls", "#b79a6e", "#26262c", "#c9c4dc"],
  11: [DARK, "curls", BLACK, "#f5c431", "#bfdedb"],
  12: [TAN, "curls", UMBER, "#f7f4ee", "#b9d3c2", "beard"],
  13: [BROWN, "long", BLACK, "#a23a78", "#f2dcb3", "glasses"],
  14: [FAIR, "short", "#b4b6bb", "#22345a", "#c4dbe6", "beard"],
  15: [TAN, "bun", UMBER, "#cf2f35", "#f4e0c3"],
  16: [BROWN, "crop", BLACK, "#2f9a9c", "#ece2cf", "beard"],
  17: [FAIR, "curls", "#a8502b", "#245442", "#dfe3d0"],
  18: [DARK, "short", BLACK, "#b5523a", "#ead8b8", "glasses"],
  19: [LIGHT, "bob", BLACK, "#24365e", "#e3d9e4"],
  20: [TAN, "crop", "#85858a", "#66703c", "#d5e2cb"],
  21: [FAIR, "bun", "#e5c987", "#1e3f78", "#bcd6ea"],
  39: [BROWN, "curls", BLACK, "#8fd8bd", "#f3d2b8"],
  975: [FAIR, "long", BLACK, "#f2f5f3", "#b9d2c0"],
  998: [FAIR, "curls", "#f0f0f2", "#7a5238", "#c6b699", "glasses"],
};

const BEHIND: Record<Hair, (colour: string) => string[]> = {
  short: () => [],
  crop: () => [],
  bob: (colour) => [shape("M160 300C150 110 450 110 440 300L452 440Q300 490 148 440Z", colour)],
  long: (colour) => [shape("M162 300C150 110 450 110 438 300L470 600Q300 660 130 600Z", colour)],
  bun: (colour) => [disc(300, 140, 62, colour), oval(300, 285, 130, 125, colour)],
  curls: (colour) =>
    times(11, (step) =>
      disc(300 - 118 * Math.cos(step * 0.36 - 0.23), 285 - 112 * Math.sin(step * 0.36 - 0.23), 46, colour),
    ),
};

const PARTED = "M180 320C160 130 440 130 420 320Q390 250 318 212Q270 285 180 320Z";
const FRINGES: Record<Hair, string> = {
  short: "M184 320C150 210 215 150 290 152C400 130 445 220 416 320Q402 280 392 245Q300 262 222 232Q196 270 184 320Z",
  crop: "M186 310C170 135 430 135 414 310Q400 265 386 232Q300 208 214 232Q200 265 186 310Z",
  bob: "M180 300C170 130 430 130 420 300L405 272Q300 256 195 272Z",
  long: PARTED,
  bun: PARTED,
  curls:
    "M184 290C180 140 420 140 416 290Q395 280 388 245Q355 268 330 238Q298 266 268 238Q240 266 212 245Q205 280 184 290Z",
};

export function drawPortrait([skin, hair, hairColour, clothes, backdrop, extras]: Look): string {
  const both = (draw: (x: number) => string) => [draw(254), draw(346)];
  const beard = shape(
    "M187 345Q190 478 300 482Q410 478 413 345Q392 398 350 388Q300 368 250 388Q208 398 187 345Z",
    hairColour,
  );
  const glasses = [
    ...both((x) => disc(x, 322, 35, "none", outline("#3a3238", 5))),
    line("M289 318Q300 310 311 318", "#3a3238", 5),
  ];
  return drawing(
    600,
    800,
    ground(backdrop),
    disc(300, 350, 245, "#fff", faint(0.35)),
    BEHIND[hair](hairColour),
    shape("M60 800C60 600 150 548 255 520H345C450 548 540 600 540 800Z", clothes),
    line("M160 800V690M440 800V690", "#000", 4, faint(0.12)),
    box(256, 420, 88, 150, skin, 44),
    line("M246 524Q250 580 300 580T354 524", "#000", 14, faint(0.14)),
    oval(300, 452, 44, 34, "#000", faint(0.12)),
    [disc(186, 335, 22, skin), disc(414, 335, 22, skin), oval(300, 320, 116, 142, skin)],
    both((x) => oval(x * 1.4 - 120, 368, 22, 13, "#e2665c", faint(0.2))),
    extras === "beard" ? beard : [],
    shape(FRINGES[hair], hairColour),
    both((x) => oval(x, 323, 8, 10, "#2a2228") + disc(x + 3, 319, 2.5, "#fff")),
    both((x) => line(`M${x - 18} 292Q${x} 282 ${x + 18} 292`, hairColour, 6)),
    line("M298 335Q288 364 305 364", "#000", 4, faint(0.22)),
    shape("M272 400Q300 408 328 400Q318 422 300 422T272 400Z", "#b9504e"),
    extras === "glasses" ? glasses : [],
  );
}
