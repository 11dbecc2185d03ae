// The library's drawings of toys, animals and faces.
import {
  at,
  box,
  chance,
  disc,
  drawing,
  faint,
  ground,
  group,
  line,
  outline,
  oval,
  shape,
  sky,
  times,
} from "./shapes.ts";

/**
 * Has to stay above faces and extras, which build their markup as the module loads. The larger
 * drawings below spell out their own dark tones.
 */
const INK = "#4a3328";

/**
 * Follows the array, so a new entry in moods makes the compiler demand a matching face, while
 * extras, a Partial, may go without one.
 */
type Mood = (typeof moods)[number];
/**
 * The order is the layout of the sticker sheet: index % 3 picks the column, index / 3 rounded down
 * the row, so "sleepy", index 3, lands at x 180, y 475. A seventh mood would be centred at y 775,
 * below the sheet's 640. Without "as const" the moods would widen to string and faces would no
 * longer be checked for gaps.
 */
const moods = ["happy", "sad", "angry", "sleepy", "loving", "curious"] as const;

/**
 * Markup in the kitten's own coordinates, with the eyes around x -34 and 34. Highlights follow
 * their dark disc and shift the same way in both eyes. Mapped pairs are joined first, because
 * adding an array to a string would put commas into the markup.
 */
const faces: Record<Mood, string> = {
  happy: line("M-46 2q12-16 24 0M22 2q12-16 24 0", INK, 6) + shape("M-14 20Q0 46 14 20Z", "#d6604a"),
  sad:
    [-34, 34].map((x) => disc(x, 4, 9, INK) + disc(x + 3, 1, 3, "#fff")).join("") +
    line("M-10 32Q0 22 10 32", INK, 5) +
    shape("M44 16Q58 40 44 46Q30 40 44 16Z", "#7cc3ea"),
  angry:
    line("M-50-12L-22 0M50-12L22 0", INK, 7) +
    [-34, 34].map((x) => disc(x, 10, 7, INK)).join("") +
    line("M-14 32q7-8 14 0t14 0", INK, 5),
  sleepy: line("M-46 4q12 9 24 0M22 4q12 9 24 0", INK, 6) + oval(0, 30, 12, 15, "#8d3f38"),
  loving:
    [-34, 34].map((x) => shape("M0 14C-26-4-14-20 0-8C14-20 26-4 0 14Z", "#e5484d", at(x, 2))).join("") +
    line("M-12 24Q0 36 12 24", INK, 5),
  curious: [-34, 34].map((x) => disc(x, 2, 13, INK) + disc(x + 4, -3, 5, "#fff")).join("") + oval(0, 28, 6, 7, INK),
};

/**
 * Returns layers around the origin and leaves position and scale to the surrounding group. The
 * mood changes just the face here; the sheet adds the extras after this list, so they lie on top.
 */
const kitten = (mood: Mood) => {
  // Mirrored about x 0, so a point moved on one side needs its twin moved too. It closes with Z,
  // and the body opens with an absolute M, so the two strings join into one valid path.
  const head = "M-82-30L-74-98Q-70-104-62-98L-34-74Q0-84 34-74L62-98Q70-104 74-98L82-30Q104 60 0 66Q-104 60-82-30Z";
  // T reflects the previous control point about 0 112, turning -62 112 into 62 112, so the right
  // side mirrors the left. The flat top edge at y 50 disappears behind the head, whose chin
  // reaches y 66.
  const body = "M-54 50Q-62 112 0 112T54 50Z";
  // Painted back to front. The joined shape gets a 30-wide white stroke, half of it outside the
  // path: 15 units, less the 3 that the ink line covers, leave a 12-unit sticker border. Painted
  // later, that white would cover the ink. The head follows the body to hide its top edge.
  return [
    shape(head + body, "#fff", outline("#fff", 30)),
    shape(body, "#fbe9cd", outline(INK, 6)),
    shape(head, "#fdf0da", outline(INK, 6)),
    shape("M-68-80L-46-66L-66-48ZM68-80L46-66L66-48Z", "#f2b8a2"),
    [-60, 60].map((x) => oval(x, 24, 13, 8, "#f5a39a", faint(0.7))),
    faces[mood],
  ];
};

/**
 * Sad has no entry, and the sheet turns that gap into an empty string. The curious one's box spans
 * y 58 to 124, hiding the body's lower end at y 112, so the kitten seems to sit inside it.
 */
const extras: Partial<Record<Mood, string>> = {
  happy: [-1, 1].map((side) => oval(side * 72, 64, 17, 22, "#fdf0da", outline(INK, 6))).join(""),
  loving: shape("M0 108C-52 74-30 40 0 62C30 40 52 74 0 108Z", "#e5484d", outline(INK, 6)),
  curious: box(-92, 58, 184, 66, "#d9a866", 6, outline(INK, 6)) + line("M-92 78H92", INK, 4, faint(0.4)),
  angry: line("M64-112l18-16M80-100l22-6M58-122l2-22", "#e5484d", 6),
  sleepy: line("M78-118h22l-22 24h22M110-150h14l-14 16h14", "#7d8ec7", 5),
};

/** Twelve pixels wide; each letter is a colour. */
const ARCHER = {
  front: [
    "...gggggg...",
    "..gGGGGGGg..",
    ".gGssssssGg.",
    ".gGsksskssg.",
    ".gGssssssGg.",
    "..gGssssGg..",
    "..gGGGGGGg..",
    ".gGGyGGGGGg.",
    ".gGGGyGGGGg.",
    "..gGGGyGGg..",
    "...bbbbbb...",
  ],
  side: [
    "...gggggg...",
    "..gGGGGGGg..",
    "..sssssGGGg.",
    "..sksssGGGg.",
    "..sssssGGg..",
    "...sssGGGg..",
    "..gGGGGGGg..",
    "..gGGGGGGGy.",
    "..gGGGGGGGy.",
    "...gGGGGGg..",
    "...bbbbbb...",
  ],
  back: [
    "...gggggg...",
    "..gGGGGGGg..",
    ".gGGGGGGGGg.",
    ".gGGGGGGGGg.",
    ".gGGGGGGGGg.",
    "..gGGGGGGg..",
    "..gGyGGGGg..",
    ".gGGGyGGGGg.",
    ".gGGGyGGGGg.",
    "..gGyGGGGg..",
    "...bbbbbb...",
  ],
};
/**
 * Case matters: g and G are two colours. The dot needs no entry because archer skips it before the
 * lookup. A sprite letter absent here would still compile, as the keys are plain strings, but its
 * fill would read "undefined".
 */
const PAINT: Record<string, string> = {
  g: "#1f4a3a",
  G: "#3f8f63",
  s: "#f1c9a5",
  k: "#2a2228",
  y: "#c9903f",
  b: "#6b4330",
};
/** Left foot, both, right foot. */
const FEET = ["..bbb..bb...", "...bb..bb...", "...bb..bbb.."];

/**
 * Builds one frame from the eleven rows of a view plus one row of feet, so the frames of a view
 * differ in the feet alone. The 12 by 12 grid is centred on the origin, which lets the sheet
 * mirror its third row with a scale of -12 without moving the sprite sideways.
 */
function archer(view: keyof typeof ARCHER, frame: number): string[] {
  // Front and back share FEET, while the side view has its own strides. The frame has to be 0, 1
  // or 2: another index gives undefined, which the exclamation mark hides from the compiler, and
  // spreading it throws.
  const steps = view === "side" ? [".bbb...bb...", "....bbbb....", "...bb..bbb.."] : FEET;
  // The first g of the front view, in row 0 and column 3, becomes a square at x -3, y -6. Squares
  // measure 1.03 instead of 1, so that neighbours overlap a little and no hairlines show between
  // them.
  return [...ARCHER[view], steps[frame]!].flatMap((row, y) =>
    [...row].map((letter, x) =>
      letter === "." ? "" : `<rect x="${x - 6}" y="${y - 6}" width="1.03" height="1.03" fill="${PAINT[letter]}"/>`,
    ),
  );
}

/**
 * x and width describe the top, which starts at y -10 to keep its end off the sheet. The foot
 * flares to 1.45 times the width: with x 60 and width 34 the top runs from 60 to 94, the foot from
 * 53.2 to 102.5. Ground shapes painted later overlap the flat foot.
 */
const trunk = (x: number, width: number, opacity: number) =>
  shape(
    `M${x} -10Q${x + width * 0.3} 300 ${x - width * 0.2} 560H${x + width * 1.25}Q${x + width * 0.8} 300 ${x + width} -10Z`,
    "#8a5f4a",
    faint(opacity),
  );

/**
 * After the two sizes come the layers, painted in the order given. Gradients and the filter are
 * raw markup whose ids must match their references, such as ruff and soak. Since drawings spreads
 * this object last, a key repeated from another group would replace that group's drawing without
 * an error.
 */
export const figures = {
  "cat-sticker-set": drawing(
    960,
    640,
    ground("#e6e9ee"),
    moods.map((mood, place) =>
      group(at(180 + (place % 3) * 300, 175 + Math.floor(place / 3) * 300, 1.08), kitten(mood), extras[mood] ?? ""),
    ),
  ),

  "blind-box-figure": drawing(
    700,
    700,
    sky("#d9cff2", "#efe9fb"),
    oval(390, 612, 260, 26, "#4b3a78", faint(0.16)),
    shape("M392 214L600 214L632 190L632 588L600 612H392Z", "#8d78c9"),
    shape("M600 214L632 190V588L600 612Z", "#6f5aae"),
    shape("M392 214L424 190H632L600 214Z", "#a897db"),
    box(418, 250, 156, 250, "#efe9fb", 16),
    group(at(496, 372, 0.44), disc(0, -74, 110, "#c9bcec"), box(-66, 10, 132, 150, "#c9bcec", 56)),
    box(440, 530, 112, 14, "#efe9fb", 7),
    box(462, 556, 68, 10, "#efe9fb", 5, faint(0.6)),
    group(
      at(262, 392),
      [-44, 44].map((x) => [box(x - 36, 150, 72, 62, "#f7f5fb", 28), box(x - 36, 190, 72, 22, "#8d78c9", 11)]),
      box(-92, 36, 184, 150, "#fdfcff", 66),
      box(-30, 154, 60, 12, "#e3ddf2", 6),
      disc(0, -80, 148, "#fdfcff"),
      disc(0, -80, 130, "#3a3360"),
      shape("M-104-74C-104-160 104-160 104-74C104-10 56 28 0 28S-104-10-104-74Z", "#f8d9c4"),
      shape("M-104-80C-100-170 100-170 104-80Q60-118 20-122Q-40-78-104-80Z", "#4a2f25"),
      [-48, 48].map((x) => [
        oval(x, -48, 12, 15, "#2a2228"),
        disc(x + 4, -54, 4.5, "#fff"),
        oval(x * 1.5, -20, 17, 10, "#f08a84", faint(0.5)),
      ]),
      line("M-9-18Q0-10 9-18", "#b8524d", 5),
      disc(0, -80, 140, "#cfe4ff", faint(0.16)),
      shape("M-96-150Q-60-200-6-206Q-62-176-80-134Z", "#fff", faint(0.75)),
      shape("M0 50L17 88L58 92L27 119L36 160L0 138L-36 160L-27 119L-58 92L-17 88Z", "#ffd23e", outline("#f2b01e", 6)),
      shape("M-8 74L2 92L-24 98Z", "#fff", faint(0.7)),
      [-1, 1].map((side) => [
        line(`M${side * 84} 72Q${side * 92} 112 ${side * 44} 122`, "#fdfcff", 34),
        disc(side * 42, 122, 18, "#8d78c9"),
      ]),
    ),
  ),

  "one-line-face": drawing(
    700,
    700,
    ground("#faf5ea"),
    shape(
      "M150 250C180 120 330 90 430 150C520 210 520 340 440 410C350 480 210 470 160 400Q130 330 150 250Z",
      "#e3a186",
    ),
    shape(
      "M330 420C420 360 570 390 610 480C640 570 570 640 460 640C350 640 280 560 290 490Q300 440 330 420Z",
      "#e6cfa4",
    ),
    line(
      "M520 690C500 600 452 560 456 486C460 440 500 424 532 400C584 360 580 276 520 262C462 250 424 300 446 342C468 382 530 366 528 322C526 286 486 280 470 306C452 250 404 196 334 194C262 194 214 238 208 300C204 326 210 338 202 358C192 384 170 404 168 416C168 426 186 426 192 428C192 440 178 444 180 454C182 462 194 460 196 464C186 468 180 476 186 486C192 496 200 494 200 506C196 532 208 552 240 552C286 552 336 520 364 478C380 450 404 430 392 404C378 380 346 396 352 424C356 446 378 450 384 470C392 520 350 560 344 610C338 656 240 660 150 690",
      "#211f24",
      6,
    ),
    line("M214 330C232 316 262 318 276 330M218 352C232 366 256 364 268 350", "#211f24", 6),
    disc(374, 474, 17, "none", outline("#d6604a", 6)),
  ),

  "classic-oil-portrait": drawing(
    600,
    750,
    '<radialGradient id="room" cx="0.3" cy="0.3" r="0.9"><stop stop-color="#6b4c31"/><stop offset="1" stop-color="#17100c"/></radialGradient><linearGradient id="skin" x1="0.1" x2="0.95"><stop stop-color="#f3c9a0"/><stop offset="0.5" stop-color="#d69a6c"/><stop offset="1" stop-color="#4a2c1c"/></linearGradient><linearGradient id="beard" x1="0.1" x2="0.95"><stop stop-color="#e6ddcf"/><stop offset="0.55" stop-color="#a3968a"/><stop offset="1" stop-color="#3b2f28"/></linearGradient><linearGradient id="ruff"><stop stop-color="#fffaf0"/><stop offset="0.6" stop-color="#d8cdbb"/><stop offset="1" stop-color="#5b4c3f"/></linearGradient>',
    ground("url(#room)"),
    shape("M30 750Q60 560 200 530H410Q560 570 590 750Z", "#120e10"),
    line("M110 750Q120 640 190 580M470 580Q540 650 548 750", "#3d3440", 8, faint(0.8)),
    times(6, (button) => disc(300 + button * 4, 610 + button * 28, 6, "#b08a4a")),
    times(19, (fold) => {
      // Spreads 19 folds along the lower half of an ellipse, from 3.6 degrees for fold 0 to about
      // 176 for fold 18. y grows downwards, so a positive sine lies below the centre. Dividing by
      // 18.8 instead of 18 keeps the last fold short of the half turn.
      const angle = Math.PI * (0.02 + fold / 18.8);
      // Drawn at the origin and then placed, so that the rotation turns the fold about its own
      // middle. Taking off 90 degrees points the long axis outwards: fold 9, at about 89.8
      // degrees, hangs nearly upright at the bottom, while the outermost folds lie almost flat.
      return oval(
        0,
        0,
        26,
        62,
        "url(#ruff)",
        `${at(306 + 138 * Math.cos(angle), 486 + 58 * Math.sin(angle), 1, (angle * 180) / Math.PI - 90)} ${outline("#8d7a66", 2)}`,
      );
    }),
    shape("M186 250C170 130 250 78 320 82C420 88 452 170 432 270Z", "#5a4a3e"),
    shape(
      "M196 262C190 170 240 128 310 128C390 130 424 190 414 290C408 390 360 470 300 470C240 468 200 380 196 262Z",
      "url(#skin)",
    ),
    shape(
      "M196 300Q206 330 232 352Q262 372 290 356Q330 372 366 350Q400 326 414 280C424 400 380 540 302 548C222 540 190 400 196 300Z",
      "url(#beard)",
    ),
    shape("M236 372Q290 340 350 370Q326 386 292 378Q262 388 236 372Z", "#c9bdb0"),
    line("M258 394Q292 402 328 392", "#7a3d30", 6),
    shape(
      "M190 262C176 150 250 96 322 100C404 104 440 176 424 272Q414 190 350 160Q250 150 214 190Q196 220 190 262Z",
      "#85766a",
    ),
    [244, 336].map((x, side) => [
      oval(x, 264, 19, 11, side ? "#a98566" : "#f6e6d2"),
      disc(x + 1, 264, 9, "#3b2a20"),
      disc(x - 2, 260, 2.6, "#fff"),
      line(`M${x - 22} 254Q${x} 242 ${x + 22} 256`, "#7a4c30", 4),
      line(`M${x - 28} 236Q${x} 216 ${x + 28} 234`, "#9a8a7c", 10),
      line(`M${x - 18} 284Q${x} 294 ${x + 18} 284`, "#8d5a3a", 3, faint(0.6)),
    ]),
    line("M284 250Q266 318 262 330Q270 348 296 340", "#8d5a3a", 5, faint(0.8)),
    shape("M278 262Q268 312 266 328Q276 320 286 262Z", "#ffe3c2", faint(0.8)),
    times(26, (crack) =>
      line(
        `M${chance(crack) * 600} ${chance(crack + 50) * 750}l${10 + chance(crack + 5) * 24} ${-8 + chance(crack + 6) * 22}l${chance(crack + 7) * 18} 12`,
        "#000",
        0.8,
        faint(0.28),
      ),
    ),
  ),

  "fox-picture-book": drawing(
    960,
    640,
    sky("#fbf3df", "#f3d9ac"),
    '<filter id="soak" x="-10%" y="-10%" width="120%" height="120%"><feTurbulence baseFrequency="0.02" numOctaves="3"/><feDisplacementMap in="SourceGraphic" scale="16"/></filter>',
    disc(760, 300, 190, "#fff8df"),
    group(
      'filter="url(#soak)"',
      [
        [60, 34, 0.25],
        [210, 26, 0.2],
        [420, 30, 0.22],
        [560, 22, 0.16],
        [900, 44, 0.3],
      ].map(([x, width, opacity]) => trunk(x!, width!, opacity!)),
      [
        [-30, 70, 0.6],
        [300, 54, 0.45],
        [650, 46, 0.32],
      ].map(([x, width, opacity]) => trunk(x!, width!, opacity!)),
      shape("M0 540Q200 500 420 540T960 500V640H0Z", "#d9a45c", faint(0.8)),
      shape("M0 590Q300 560 520 600T960 570V640H0Z", "#b9743a", faint(0.7)),
      shape("M380 560Q560 520 640 470T800 420L830 430Q700 500 700 560T820 640H520Z", "#f9e3b4", faint(0.9)),
    ),
    box(110, 508, 450, 40, "#7a5138", 20),
    line("M140 520H420M200 534H520", "#5b3a28", 3, faint(0.6)),
    oval(560, 528, 15, 20, "#c79a6b", outline("#7a5138", 5)),
    group(
      at(290, 430),
      shape("M-92 10C-190 30-206-70-150-96C-150-50-110-40-84-26Z", "#d96a2c"),
      shape("M-150-96C-190-78-196-40-184-18Q-168-50-150-58Z", "#fff6e6"),
      line("M-62 30V78M-34 34V80M36 34V80M62 26L78 76", "#5b3324", 15),
      shape("M-96-6C-90-52-20-44 30-44C74-44 84 0 66 34Q0 54-66 40Q-100 30-96-6Z", "#e07a36"),
      shape("M40-40Q66-10 52 30Q74 26 80-6Z", "#fff6e6"),
      shape("M34-58C30-110 72-132 112-118L178-78Q186-70 174-66L112-38Q58-24 34-58Z", "#e07a36"),
      shape("M92-44Q120-66 178-78Q186-70 174-66L112-38Z", "#fff6e6"),
      shape("M44-106L40-164L84-124ZM80-120L100-170L116-114Z", "#c65a24"),
      disc(110, -86, 6.5, "#2a1c18"),
      disc(180, -74, 7, "#2a1c18"),
      line("M-40-42Q0 0 46 12", "#7a4a2f", 7),
      box(-46, -4, 62, 46, "#8d5a36", 8),
      line("M-46 8H16", "#5b3a28", 3),
      box(140, -66, 64, 42, "#fffdf6", 3, outline("#d9c9ae", 2.5)),
      line("M140-66L172-42L204-66", "#d9c9ae", 2.5),
      disc(172, -42, 8, "#c8362f"),
    ),
    times(34, (leaf) =>
      oval(
        0,
        0,
        12,
        6,
        ["#d96a2c", "#b9743a", "#f2b33d"][leaf % 3]!,
        `${at(chance(leaf) * 960, chance(leaf + 80) ** 0.6 * 630, 1, leaf * 53)} ${faint(0.85)}`,
      ),
    ),
  ),

  "pixel-hero-sheet": drawing(
    600,
    800,
    ground("#cfefea"),
    (["front", "side", "side", "back"] as const).map((view, row) =>
      times(3, (frame) =>
        group(
          `transform="translate(${110 + frame * 190} ${110 + row * 193}) scale(${row === 2 ? -12 : 12} 12)" shape-rendering="crispEdges"`,
          archer(view, frame),
        ),
      ),
    ),
  ),
};
