// The characters' portraits, drawn as the catalog describes them.
import { at, disc, drawing, fade, faint, ground, group, line, outline, oval, shape, times } from "./shapes.ts";

/**
 * Taken from the keys of the fringes, so a style added there can be used in a look at once. Being
 * a type only, it may refer to a constant declared further down.
 */
type Hair = keyof typeof FRINGES;
type Wear = keyof typeof WEARS;
/**
 * A name here draws nothing by itself: `drawPortrait` has to ask for it with `has`.
 */
type Extra = "glasses" | "beard" | "stubble" | "wrinkles" | "freckles" | "earrings";
/**
 * The order matters, because `drawPortrait` unpacks these by position. Hair colour, clothes and
 * backdrop are plain strings, so swapping two of them still compiles. The hair colour must be
 * written as `#rrggbb`, since `mix` cuts it into pairs of digits.
 */
type Look = [
  skin: Skin,
  hair: Hair,
  hairColour: string,
  wear: Wear,
  clothes: string,
  backdrop: string,
  extras?: Extra[],
];

/** Where the light falls, in between, and in the shade. */
type Skin = [string, string, string];
/**
 * The third tone also goes through `mix`, so it needs all six digits.
 */
const FAIR: Skin = ["#fde5d3", "#f3c8ab", "#cf967b"];
const LIGHT: Skin = ["#fbdabb", "#eebb92", "#c48761"];
const TAN: Skin = ["#edbd92", "#d39a6c", "#9c6541"];
const BROWN: Skin = ["#ca8f66", "#a66e47", "#6d4229"];
const DARK: Skin = ["#9d6947", "#7a4b30", "#45281a"];
const [BLACK, UMBER, SILVER] = ["#2b2730", "#553627", "#d4d3d8"];

/** By the number in a character's id. */
export const LOOKS: Record<number, Look> = {
  1: [LIGHT, "bob", BLACK, "knit", "#dda032", "#cfe3df", ["freckles"]],
  2: [LIGHT, "short", BLACK, "turtleneck", "#454952", "#e6dccb", ["glasses"]],
  3: [FAIR, "bun", BLACK, "scrubs", "#8cc5ab", "#e4e9f2"],
  4: [TAN, "crop", SILVER, "chef", "#34497a", "#ecd9bd", ["beard", "wrinkles"]],
  5: [FAIR, "long", UMBER, "hoodie", "#7db4e6", "#d8d2ee"],
  6: [TAN, "short", BLACK, "coat", "#b98d56", "#c5ccd3", ["stubble"]],
  7: [LIGHT, "bun", SILVER, "shirt", "#8f2f3c", "#d9c9ae", ["glasses", "wrinkles"]],
  8: [TAN, "crop", BLACK, "jersey", "#ee7a36", "#cfe0ee"],
  9: [FAIR, "bob", "#7b4a2f", "apron", "#97ad8a", "#f3dcdc"],
  10: [FAIR, "curls", "#b79a6e", "knit", "#2f2f37", "#c9c4dc"],
  11: [DARK, "afro", BLACK, "shirt", "#f5c431", "#bfdedb", ["earrings"]],
  12: [TAN, "curls", UMBER, "chef", "#f7f4ee", "#b9d3c2", ["beard"]],
  13: [BROWN, "long", BLACK, "scrubs", "#a23a78", "#f2dcb3", ["glasses"]],
  14: [FAIR, "short", "#b4b6bb", "turtleneck", "#22345a", "#c4dbe6", ["beard", "wrinkles"]],
  15: [TAN, "bun", UMBER, "scrubs", "#cf2f35", "#f4e0c3", ["earrings"]],
  16: [BROWN, "crop", BLACK, "scrubs", "#2f9a9c", "#ece2cf", ["stubble"]],
  17: [FAIR, "curls", "#a8502b", "coat", "#245442", "#dfe3d0", ["freckles"]],
  18: [DARK, "crop", BLACK, "shirt", "#b5523a", "#ead8b8", ["glasses"]],
  19: [LIGHT, "bob", BLACK, "suit", "#24365e", "#e3d9e4"],
  20: [TAN, "crop", "#85858a", "coat", "#66703c", "#d5e2cb", ["stubble", "wrinkles"]],
  21: [FAIR, "bun", "#e0c07a", "suit", "#1e3f78", "#bcd6ea"],
  39: [BROWN, "curls", BLACK, "hoodie", "#8fd8bd", "#f3d2b8"],
  975: [FAIR, "long", BLACK, "wrap", "#f2f5f3", "#b9d2c0"],
  998: [FAIR, "curls", "#f0f0f2", "shirt", "#7a5238", "#c6b699", ["glasses", "wrinkles"]],
};

/**
 * The fill refers to a gradient that `drawPortrait` defines for each look, so one path serves
 * every hair colour, but only inside such a drawing.
 */
const hair = (path: string) => shape(path, "url(#hair)");
/**
 * Long hair and the bun share this front; what tells them apart is drawn behind the head.
 */
const PARTED =
  "M190 330C160 150 234 96 312 100C398 102 430 180 414 322Q402 210 346 168Q294 250 206 268Q194 296 190 330Z";
const CAP = "M186 290C180 170 238 122 302 122S424 170 416 290Q400 216 366 196Q300 178 238 196Q204 218 186 290Z";
/** Curls along an arc around the head. */
const curls = (count: number, width: number, height: number, size: number) =>
  times(count, (curl) => {
    // Runs from π to 2π, which on a downward y axis goes from the left side over the top to the
    // right. With 9 curls and a width of 106, the first sits at x 196, the fifth straight above
    // the centre and the last at x 408. The count must be at least 2, or the division gives NaN.
    // Odd curls are 5 smaller, to break up the edge.
    const angle = Math.PI * (1 + curl / (count - 1));
    return disc(302 + width * Math.cos(angle), 262 + height * Math.sin(angle), size - (curl % 2) * 5, "url(#hair)");
  });

/**
 * Painted before the neck, clothes and face, which then cover the middle of it. A style without an
 * entry, such as `short`, simply has nothing behind the head.
 */
const BEHIND: Partial<Record<Hair, () => string[]>> = {
  bob: () => [hair("M170 330C130 110 240 66 304 68C380 68 470 120 434 330L450 482Q300 530 156 482Z")],
  long: () => [
    hair("M170 330C124 120 224 66 306 72C410 78 448 170 432 320C426 440 484 560 460 690H154C134 560 188 440 170 330Z"),
  ],
  bun: () => [disc(304, 74, 56, "url(#hair)"), oval(302, 230, 122, 136, "url(#hair)")],
  curls: () => [...curls(9, 106, 122, 46), oval(302, 250, 118, 110, "url(#hair)")],
  afro: () => [...curls(13, 138, 160, 54), oval(302, 230, 160, 160, "url(#hair)")],
};

/**
 * Painted over the face and brows but under the glasses. Unlike the hair behind, every style needs
 * an entry, because the call has no fallback.
 */
const FRINGES = {
  short: () => [
    hair(
      "M190 292C160 180 206 108 290 104C390 86 440 160 412 294Q404 246 392 214Q330 226 262 196Q214 204 206 232Q196 256 190 292Z",
    ),
  ],
  crop: () => [
    hair("M192 274C176 140 250 110 302 110C358 110 424 140 408 274Q402 220 384 190Q300 168 218 192Q200 222 192 274Z"),
  ],
  bob: () => [
    hair("M188 326C170 150 240 96 304 96C380 96 430 160 412 326Q410 262 392 236Q300 252 214 236Q194 266 188 326Z"),
  ],
  long: () => [hair(PARTED)],
  bun: () => [hair(PARTED)],
  curls: () => [hair(CAP), ...curls(8, 96, 96, 33)],
  afro: () => [hair(CAP)],
};

/**
 * Moves the head down by 44, so eyes written at y 308 land at 352. The hair behind and the face
 * are separate groups and must share this shift to stay aligned; neck and body don't use it.
 */
const HEAD = at(0, 44);
/**
 * Used both as the filled face and as the clip for stubble, so the two edges always agree.
 */
const FACE =
  "M196 290C190 170 244 130 304 132C378 134 410 190 402 296C396 390 350 462 300 464C244 462 200 390 196 290Z";
const BODY = "M34 800C44 652 140 602 232 560H374C466 602 552 652 562 800Z";
/**
 * Shared by coat and suit. The translucent white lightens whatever colour the clothes have. Being
 * a list within a list, it relies on the flattening in `drawPortrait`.
 */
const lapels = [
  shape("M244 556L302 700L362 556L340 540H264Z", "#fffdf8"),
  shape(
    "M228 560L196 634L240 650L302 800V706L246 552ZM378 560L410 634L366 650L302 800V706L360 552Z",
    "#fff",
    faint(0.16),
  ),
  line("M228 560L196 634L240 650L302 800M378 560L410 634L366 650L302 800", "#000", 4, faint(0.22)),
];

/** What lies over the body, whose colour shows through. */
const WEARS = {
  knit: [
    line("M238 560Q302 632 368 558", "#000", 20, faint(0.13)),
    times(13, (rib) =>
      line(`M${84 + rib * 36} 800Q${150 + rib * 25} 690 ${214 + rib * 15} 590`, "#000", 4, faint(0.08)),
    ),
  ],
  turtleneck: [
    shape("M250 500Q304 526 358 498L374 576Q304 612 232 576Z", "currentColor"),
    line("M248 500Q304 528 360 498M242 536Q304 566 366 534", "#000", 4, faint(0.25)),
  ],
  scrubs: [
    shape("M242 556L302 660L364 556L340 540H264Z", "url(#skin)"),
    line("M238 556L302 668L370 556", "#000", 9, faint(0.16)),
  ],
  chef: [
    shape("M242 532Q302 590 364 532L372 572L310 620L236 574Z", "#fff", faint(0.24)),
    line("M310 620Q286 700 290 800M242 534L236 574L310 620L372 572L364 532", "#000", 4, faint(0.25)),
    times(6, (button) => disc(256 + (button % 2) * 96, 660 + Math.floor(button / 2) * 54, 8, "#000", faint(0.3))),
  ],
  hoodie: [
    shape(
      "M226 548Q150 560 158 620Q240 560 302 640Q366 560 446 620Q454 560 380 546Q302 640 226 548Z",
      "#000",
      faint(0.14),
    ),
    line("M272 628V712M334 628V706", "#fff", 7),
  ],
  coat: [lapels, times(2, (button) => disc(302, 744 + button * 44, 9, "#000", faint(0.35)))],
  suit: [lapels, shape("M286 604H320L326 628L318 760L302 786L288 760L280 628Z", "#000", faint(0.62))],
  shirt: [
    shape("M244 540L226 580L278 632L302 594L328 632L380 580L362 540L302 594Z", "#fff", faint(0.25)),
    line("M244 540L226 580L278 632L302 594L328 632L380 580L362 540M302 594V800", "#000", 4, faint(0.22)),
    times(3, (button) => disc(302, 664 + button * 52, 6, "#fff", faint(0.85))),
  ],
  jersey: [
    line("M238 560Q302 632 368 558", "#fff", 15),
    shape("M84 800L196 586L216 578L118 800ZM512 800L404 586L384 578L480 800Z", "#fff", faint(0.85)),
  ],
  apron: [
    line("M240 560Q302 630 366 558", "#fffdf8", 12),
    shape("M206 660H398L424 800H180Z", "#5d6f5a"),
    line("M212 662L238 562M392 662L368 560", "#5d6f5a", 13),
  ],
  wrap: [
    shape("M238 548L340 800H300L206 566ZM366 548L262 706L250 676L342 540Z", "#7f9c8e"),
    line("M120 800Q150 690 196 640M486 800Q452 690 410 640", "#000", 4, faint(0.12)),
  ],
} as const;

export function drawPortrait([skin, hairStyle, hairColour, wear, clothes, backdrop, extras = []]: Look): string {
  const has = (extra: Extra) => extras.includes(extra);
  // The middle tone is skipped here and is used only through the skin gradient.
  const [lit, , shade] = skin;
  // Calls `draw` once for each eye centre, 50 either side of x 302, so eyes and glasses line up.
  const both = (draw: (x: number) => string | string[]) => [draw(252), draw(352)];
  // Turns the gradient from `fade` sideways, lit on the left, by swapping its direction in the
  // finished text. The match must be exact: if `fade` wrote those attributes differently,
  // `replace` would change nothing and raise no error.
  const across = (id: string, colours: string[]) => fade(id, ...colours).replace('x2="0" y2="1"', 'x2="1" y2="0.25"');
  // Serves for stubble too, at 0.34 opacity. The shape reaches y 502, below the chin at 464, so
  // stubble is clipped to the face while a full beard may hang over.
  const beard = (opacity: number) =>
    shape(
      "M196 306Q200 344 226 364Q264 380 288 364Q318 364 342 364Q378 380 390 356Q402 340 404 306C410 420 362 500 302 502C240 500 190 420 196 306Z",
      hairColour,
      faint(opacity),
    );
  // The neck is painted twice, the second time over the body to open the collar. Setting `color`
  // on the clothes group is what gives `currentColor` in the turtleneck its value. Beard and
  // stubble come before the nose and mouth, which would otherwise be hidden.
  return drawing(
    600,
    800,
    `<clipPath id="face"><path d="${FACE}"/></clipPath>`,
    across("skin", [...skin]),
    across("hair", [mix(hairColour, "#ffffff", 0.24), hairColour, mix(hairColour, "#000000", 0.42)]),
    ground(backdrop),
    disc(310, 340, 262, "#fff", faint(0.34)),
    shape("M0 0H150L600 560V800H420Z", "#fff", faint(0.13)),
    group(HEAD, BEHIND[hairStyle]?.() ?? []),
    shape("M254 430V556Q304 606 358 552V430Z", "url(#skin)"),
    shape(BODY, clothes),
    shape("M374 560C466 602 552 652 562 800H400Q430 690 374 560Z", "#000", faint(0.09)),
    shape("M254 430V550Q304 606 358 546V430Z", "url(#skin)"),
    shape("M256 452Q306 520 356 448V484Q306 552 256 490Z", shade, faint(0.5)),
    group(`color="${clothes}"`, WEARS[wear].flat(3) as string[]),
    group(
      HEAD,
      [disc(196, 318, 20, lit), disc(406, 318, 20, shade)],
      has("earrings") ? [disc(194, 352, 10, "#e0b040"), disc(408, 352, 10, "#c2922a")] : [],
      shape(FACE, "url(#skin)"),
      [232, 372].map((x) => oval(x, 366, 24, 15, "#e2604f", faint(0.17))),
      has("freckles")
        ? times(13, (spot) => disc(244 + ((spot * 37) % 116), 346 + ((spot * 17) % 24), 2, shade, faint(0.75)))
        : [],
      has("wrinkles")
        ? line(
            "M250 218Q300 208 356 218M262 200Q304 192 344 200M218 330l-12 8M386 330l10 8M250 382Q240 400 246 420M352 382Q362 400 356 420",
            shade,
            3,
            faint(0.6),
          )
        : [],
      has("beard") ? beard(1) : [],
      has("stubble") ? group('clip-path="url(#face)"', beard(0.34)) : [],
      both((x) => [
        shape(`M${x - 24} 308Q${x} 288 ${x + 24} 308Q${x} 323 ${x - 24} 308Z`, "#fffdf9"),
        disc(x, 306, 10.5, "#4a3226"),
        disc(x, 306, 5, "#17131a"),
        disc(x - 4, 302, 3, "#fff"),
        line(`M${x - 25} 307Q${x} 285 ${x + 25} 306`, mix(shade, "#1c1418", 0.6), 4.5),
        line(`M${x - 28} 274Q${x} 259 ${x + 28} 274`, mix(hairColour, "#2b2024", 0.35), 8),
      ]),
      line("M302 304Q294 346 290 358Q298 369 314 363", shade, 4.5),
      shape("M264 404Q288 394 302 400Q318 394 342 402Q326 428 302 428T264 404Z", mix("#c9625a", shade, 0.3)),
      line("M264 404Q302 415 342 402", mix("#8d3f3a", shade, 0.3), 3),
      FRINGES[hairStyle](),
      has("glasses")
        ? [
            both((x) => disc(x, 308, 38, "#fff", `fill-opacity="0.12" ${outline("#3a3238", 5.5)}`)),
            line("M290 304Q302 296 314 304M214 302L192 296M390 302L410 296", "#3a3238", 5.5),
          ]
        : [],
    ),
  );
}

/** `part` of the second colour in the first. */
function mix(first: string, second: string, part: number): string {
  // The starts skip the `#` and pick the red, green and blue pairs. A short form such as `#fff`
  // would give NaN.
  const channels = [1, 3, 5].map((start) => {
    const [from, to] = [first, second].map((colour) => Number.parseInt(colour.slice(start, start + 2), 16));
    // For `#2b2730` mixed 0.42 towards black, red goes from 43 to 24.94, rounds to 25 and becomes
    // `19`. Padding keeps a value below 16 at two digits. `part` should stay between 0 and 1, so
    // that the result stays between the two colours.
    return Math.round(from! + (to! - from!) * part)
      .toString(16)
      .padStart(2, "0");
  });
  return `#${channels.join("")}`;
}
