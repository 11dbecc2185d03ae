/*
 * Composes SVG scenes of scenery and skies into one object, keyed by case name, which is built
 * once as the module loads. An entry gives its size and then its layers from back to front, so the
 * order of the arguments decides what hides what. Layers may be nested lists, which is how the
 * loops add whole towers or signs at once. The pine and balloon helpers supply motifs that are
 * placed and scaled per use. Scattered details come from an index fed to chance, with shifted
 * seeds to keep position, size and colour apart.
 */
import {
  at,
  box,
  chance,
  disc,
  drawing,
  fade,
  faint,
  ground,
  group,
  line,
  outline,
  oval,
  ridge,
  shape,
  sky,
  stars,
  times,
  words,
} from "./shapes.ts";

/**
 * The tip is at y -100 and the trunk ends at 30, so y is not the ground line. On the travel poster
 * a pine at y 638 with scale 1 ends at 668, just inside the picture's lower edge at 670; a larger
 * scale there would need a smaller y.
 */
const pine = (x: number, y: number, scale: number, fill: string) =>
  shape("M0-100L22-55H11L32-20H17L40 15H5V30H-5V15H-40L-17-20H-32L-11-55H-22Z", fill, at(x, y, scale));

/**
 * The origin lies inside the envelope, not at the basket. Local y runs from -100 to 111, so the
 * largest balloon, at y 190 with scale 1.25, reaches from 65 down to about 329.
 */
function balloon(x: number, y: number, scale: number, first: string, second: string): string {
  // The width is the offset of the curve's control points, not the drawn width. The side bulges to
  // roughly 0.77 of it, so 120 gives about 92 to either side, and the mouth narrows to a seventh,
  // about 17.
  const gore = (width: number, fill: string) =>
    shape(`M0-100C${width}-100 ${width} 0 ${width / 7} 70H${-width / 7}C${-width} 0 ${-width}-100 0-100Z`, fill);
  // Widest panel first: the narrower ones leave its edges showing, and alternating the two colours
  // turns the three layers into stripes. The ropes end at y 95, one unit below the basket's top,
  // so the basket covers their ends.
  return group(
    at(x, y, scale),
    gore(120, first),
    gore(78, second),
    gore(30, first),
    line("M-15 70L-9 95M15 70L9 95", "#5b3a2c", 2),
    box(-12, 94, 24, 17, "#5b3a2c", 3),
  );
}

/**
 * Gradients made with fade are used by name, so "glow" and url(#glow) must change together. The
 * aurora's 160 strips, 6 wide, exactly fill its 960. The platformer is drawn in 48 by 27 units and
 * scaled by 20. Five entries have a crop in FILM_VIEWS in the drawing's own units, so moving a
 * subject can push it out of view: the ringed planet's crop spans x 355 to 885.
 */
export const landscapes = {
  "ink-mountains": drawing(
    600,
    900,
    ground("#f2ecdd"),
    fade("ink", "#3c4448", "#f2ecdd", "#f2ecdd"),
    disc(430, 190, 48, "#c8493a"),
    [0.3, 0.55, 0.9].map((opacity, index) =>
      ridge(340 + index * 135, 85 - index * 12, index * 2.1 + 1, "url(#ink)", faint(opacity)),
    ),
    shape("M230 800Q290 822 360 796L345 815Q290 830 245 816Z", "#2b3033"),
    shape("M280 808L290 778L300 808ZM276 780L290 768L304 780Z", "#2b3033"),
    line("M298 790L372 760M210 836H320M290 850H390", "#2b3033", 1.5),
    times(4, (index) => line("M-9 0Q-4-6 0 0Q4-6 9 0", "#2b3033", 2, at(130 + index * 32, 150 + chance(index) * 60))),
    box(60, 790, 30, 30, "#c8493a", 3),
  ),

  "aurora-camp": drawing(
    960,
    540,
    sky("#070d26", "#12385a"),
    stars(110, 960, 340),
    fade("glow", "#6b5cff00", "#46f0b0", "#46f0b000"),
    times(160, (index) =>
      box(
        index * 6,
        50 + 55 * Math.sin(index / 19) + chance(index) * 16,
        6,
        220,
        "url(#glow)",
        0,
        faint(0.3 + 0.2 * Math.sin(index / 7)),
      ),
    ),
    ridge(360, 42, 2, "#1a3352"),
    ridge(455, 12, 5, "#7f9fc2"),
    times(9, (index) => pine(40 + index * 42 + (index > 4 ? 520 : 0), 440, 0.7 + chance(index) * 0.7, "#0a1a2c")),
    oval(500, 486, 130, 16, "#ffc46b", faint(0.4)),
    shape("M420 484L495 390L580 484Z", "#ff9d42"),
    shape("M472 484L495 410L520 484Z", "#ffe9b0"),
  ),

  "desert-balloons": drawing(
    960,
    540,
    sky("#8fb4d9", "#f9d5b0", "#f7a978"),
    disc(250, 350, 64, "#fff3d6"),
    ["#e09a78", "#c4745f", "#8f4f4d"].map((fill, index) => ridge(385 + index * 55, 22, index * 1.7, fill)),
    balloon(620, 190, 1.25, "#d8483f", "#fbe7c6"),
    balloon(380, 150, 0.6, "#2f7f8f", "#f7d06b"),
    balloon(820, 270, 0.45, "#f0a13c", "#fff1dc"),
    balloon(150, 210, 0.3, "#7a5c9e", "#fbe7c6"),
  ),

  "neon-city": drawing(
    960,
    540,
    sky("#0b0722", "#2a1058", "#6a1f7e"),
    disc(642, 170, 108, "#f7d9ff", faint(0.16)),
    disc(642, 170, 84, "#f4d3f6"),
    [disc(612, 148, 15, "#dcaee6"), disc(672, 196, 21, "#dcaee6"), disc(648, 120, 8, "#dcaee6")],
    [
      [22, 46, "#3a1a6b", 0.45, 190],
      [16, 64, "#23104a", 0.8, 120],
    ].map(([towers, width, colour, dark, top]) =>
      times(towers as number, (tower) => {
        // Starts 10 units off the left edge so that the row fills the sheet: 22 towers of 46 put
        // the last at 956, and 16 of 64 put it at 950, both running past 960.
        const x = tower * (width as number) - 10;
        // A larger y means a lower tower. Those whose left edge lies between 430 and 690 drop by
        // 70 more, opening the skyline above the street: tower 10 of the back row has x 450, so a
        // chance of 0.5 gives 190 + 75 + 70 = 335. Adding the width to the seed gives the two rows
        // different outlines.
        const roof = (top as number) + chance(tower + (width as number)) * 150 + (Math.abs(x - 560) < 130 ? 70 : 0);
        // Chosen once per tower, so that its windows and mast share a colour. The width is not
        // part of this seed, so equal tower numbers in both rows use the same one.
        const light = chance(tower * 3.1) > 0.5 ? "#3ff0ff" : "#ff4fc0";
        // Wall, then windows, then mast, because the wall would cover windows painted before it.
        // The wall is 5 narrower than the spacing, which leaves a gap between neighbours. A tower
        // without a mast adds an empty string.
        return [
          box(x, roof, (width as number) - 5, 420, colour as string, 0, faint(dark as number)),
          times(26, (pane) => {
            // The factor 7.7 sets the seeds of neighbouring windows well apart. A dark window
            // draws nothing and lets the wall show.
            const isLit = chance(pane * 7.7 + tower) > 0.45;
            // Four columns, a fifth of the spacing apart, so the last still fits: with 46 it ends
            // at 7 + 27.6 + 6 = 40.6 on a wall 41 wide. The 26 windows fill six rows and two
            // places of a seventh; pane 25 is in column 1, row 6, at roof + 128.
            return isLit
              ? box(
                  x + 7 + (pane % 4) * ((width as number) / 5),
                  roof + 14 + Math.floor(pane / 4) * 19,
                  6,
                  8,
                  light,
                  0,
                  faint(0.75),
                )
              : "";
          }),
          chance(tower + 31) > 0.6 ? line(`M${x + 20} ${roof}v-34`, light, 2) : "",
        ];
      }),
    ),
    box(0, 392, 960, 148, "#0a0620"),
    shape("M470 392H650L960 540H150Z", "#150b36"),
    times(70, (glint) => {
      // Position, height and length use the seeds glint, glint + 9 and glint + 3; a single shared
      // seed would line the reflections up along a diagonal.
      const x = chance(glint) * 960;
      // With chance between 0 and 1, y stays from 398 to 536, inside the street that starts at 392
      // and ends with the sheet at 540. Odd and even glints alternate between the two neon
      // colours. They follow the street, which would otherwise cover them, and precede the signs
      // and the walker.
      return box(
        x,
        398 + chance(glint + 9) * 138,
        14 + chance(glint + 3) * 60,
        2.5,
        glint % 2 ? "#3ff0ff" : "#ff4fc0",
        1,
        faint(0.5),
      );
    }),
    shape("M540 400H580L640 540H490Z", "#f4d3f6", faint(0.2)),
    // Blank signs over the street.
    [
      [318, 250, 26, 112, "#ff4fc0"],
      [372, 300, 20, 74, "#3ff0ff"],
      [792, 236, 28, 120, "#3ff0ff"],
      [744, 312, 18, 66, "#ffd23e"],
    ].map(([x, y, width, height, colour]) => [
      box(
        (x as number) - 7,
        (y as number) - 7,
        (width as number) + 14,
        (height as number) + 14,
        colour as string,
        8,
        faint(0.18),
      ),
      box(x as number, y as number, width as number, height as number, "#150b36", 4, outline(colour as string, 3.5)),
      times(3, (mark) =>
        box(
          (x as number) + 6,
          (y as number) + 12 + mark * ((height as number) / 3.4),
          (width as number) - 12,
          10,
          colour as string,
          2,
        ),
      ),
    ]),
    line("M40 96Q420 150 940 60M0 150Q300 190 520 120", "#ffe9b0", 1.8, faint(0.6)),
    oval(562, 486, 24, 5, "#000", faint(0.5)),
    line("M556 446V484M568 446V484", "#07040f", 6),
    shape("M550 410H574L578 454H546Z", "#07040f"),
    disc(562, 402, 8, "#07040f"),
    line("M572 424V374", "#cfe9ff", 2),
    shape(
      "M526 388Q530 356 566 352T606 388Q586 380 566 386Q546 380 526 388Z",
      "#cfe9ff",
      `${outline("#e9f7ff", 2)} opacity="0.55"`,
    ),
    times(80, (drop) => line(`M${chance(drop) * 980} ${chance(drop + 90) * 540}l-5 20`, "#cfe0ff", 1, faint(0.35))),
  ),

  "lighthouse-dusk": drawing(
    960,
    540,
    sky("#27356b", "#c9748b", "#fbc88f"),
    stars(30, 960, 130),
    box(0, 370, 960, 170, "#2f4a7c"),
    times(26, (index) =>
      box(200 - chance(index) * 90, 376 + index * 6, 40 + chance(index + 3) * 150, 2, "#fbc88f", 1, faint(0.7)),
    ),
    shape("M170 370a55 55 0 0 1 110 0Z", "#ffe6b3"),
    shape("M720 142L60 70V210Z", "#fff3c9", faint(0.22)),
    shape("M540 540L610 420L670 385H800L880 430L960 450V540Z", "#1b2342"),
    shape("M684 388L700 165H740L756 388Z", "#f6ede2"),
    shape("M695 230H745L748 270H692ZM689 315H751L754 355H686Z", "#cf4a45"),
    box(704, 126, 32, 34, "#ffe9a0"),
    box(690, 158, 60, 9, "#1b2342"),
    shape("M696 127L720 100L744 127Z", "#1b2342"),
  ),

  "whale-depths": drawing(
    960,
    540,
    sky("#49b7d1", "#12588f", "#071f45"),
    times(6, (index) => shape(`M${250 + index * 90} 0h36L${80 + index * 170} 540h-90Z`, "#fff", faint(0.06))),
    shape(
      "M190 270C200 180 400 180 540 240C640 282 720 270 770 215Q760 170 790 140Q812 178 800 205Q840 190 872 210Q835 240 792 236C720 360 520 385 370 365C260 350 186 325 190 270Z",
      "#0c2c55",
    ),
    shape("M192 288C300 318 420 300 560 358C430 385 215 368 192 288Z", "#9cc9de"),
    shape("M400 320Q440 420 520 440Q490 370 470 322Z", "#0a2447"),
    disc(300, 280, 5, "#cfeaf5"),
    times(34, (index) =>
      shape(
        "M0 0Q9-6 18 0Q9 6 0 0M17 0L24-4V4Z",
        "#d7f3f7",
        `${at(60 + chance(index) * 260, 400 + chance(index + 50) * 100, 0.8)} ${faint(0.6)}`,
      ),
    ),
    times(14, (index) =>
      disc(260 + chance(index) * 50, 30 + index * 12, 2 + chance(index + 8) * 5, "#fff", faint(0.35)),
    ),
  ),

  "ringed-planet": drawing(
    960,
    540,
    sky("#080a1f", "#2a1a4a"),
    stars(160, 960, 460),
    fade("planet", "#f8c98c", "#d1655a", "#3a1f4d"),
    group(
      at(620, 210, 1, -18),
      line("M-250 0A250 52 0 0 1 250 0", "#e8c9a8", 16, `stroke-linecap="butt" ${faint(0.6)}`),
      disc(0, 0, 135, "url(#planet)"),
      line("M-250 0A250 52 0 0 0 250 0", "#e8c9a8", 16, `stroke-linecap="butt" ${faint(0.85)}`),
    ),
    disc(210, 120, 22, "#b8c2e6"),
    ridge(450, 24, 4, "#3f2b5e"),
    ridge(500, 10, 1, "#17122e"),
    group(
      at(250, 462),
      box(-19, -32, 14, 28, "#aab", 4),
      box(-10, -36, 22, 38, "#eef", 8),
      line("M-4 0V22M7 0V22", "#eef", 8),
      disc(1, -46, 13, "#eef"),
      oval(6, -46, 7, 6, "#e8964e"),
    ),
  ),

  "retro-travel-poster": drawing(
    600,
    850,
    ground("#f4e7cb"),
    box(30, 30, 540, 640, "#f2b45c"),
    times(5, (index) => disc(300, 330, 250 - index * 42, "#fbe3a4", faint(0.25))),
    shape("M30 560L170 350L235 425L340 235L570 560Z", "#2e6170"),
    shape("M340 235L410 335L370 320L345 360L318 318L285 335Z", "#f9f1de"),
    box(30, 550, 540, 120, "#4f9a9a"),
    times(6, (index) => box(220 + chance(index) * 90, 570 + index * 16, 90, 4, "#f9f1de", 2)),
    [75, 130, 480, 530].map((x, index) => pine(x, 638, 1 + (index % 2) * -0.15, "#1d3c45")),
    words(300, 760, 68, "#c2492f", "去山里", 'letter-spacing="14"'),
    words(300, 805, 19, "#1d3c45", "INTO THE MOUNTAINS", 'letter-spacing="7"'),
  ),

  "mid-autumn-poster": drawing(
    600,
    850,
    sky("#101c48", "#2c4683"),
    stars(60, 600, 500),
    disc(300, 330, 215, "#ffe7a8", faint(0.12)),
    disc(300, 330, 175, "#ffe2a0"),
    group(
      at(300, 420),
      oval(0, 20, 62, 48, "#fff"),
      disc(52, -22, 32, "#fff"),
      oval(0, 0, 11, 42, "#fff", at(30, -78, 1, -18)),
      oval(0, 0, 11, 42, "#fff", at(56, -82, 1, 6)),
      disc(-64, 34, 15, "#fff"),
      disc(64, -26, 4, "#c8493a"),
    ),
    [
      [60, 470, 260],
      [130, 500, 330],
      [330, 478, 220],
    ].map(([x, y, width]) => box(x!, y!, width!, 34, "#7f9bd6", 17)),
    [80, 520].map((x) => [
      line(`M${x} 0V190`, "#e9b85c", 2),
      oval(x, 125, 34, 28, "#e0513c"),
      box(x - 14, 94, 28, 7, "#e9b85c"),
      box(x - 14, 150, 28, 7, "#e9b85c"),
    ]),
    words(300, 690, 76, "#ffe2a0", "月满中秋", 'letter-spacing="10"'),
    words(300, 750, 22, "#b9c8ee", "今夜 · 与你共此时", 'letter-spacing="6"'),
  ),

  "pixel-platformer": drawing(
    960,
    540,
    ground("#7ecbf0"),
    group(
      'transform="scale(20)" shape-rendering="crispEdges"',
      times(48, (x) => box(x, 15 - Math.round(3 * Math.sin(x / 4)), 1, 12, "#5fb0b8")),
      [
        [4, 4],
        [22, 2],
        [37, 6],
      ].map(([x, y]) => shape(`M${x} ${y! + 1}h1v-1h4v1h2v2h-7Z`, "#fff")),
      [
        [0, 22, 18],
        [23, 22, 25],
        [14, 16, 6],
        [26, 12, 7],
      ].map(([x, y, width]) => [box(x!, y!, width!, y! > 20 ? 5 : 2, "#8a5a3a"), box(x!, y!, width!, 1, "#58bd4c")]),
      [15, 18, 27, 29, 31].map((x) => box(x, x < 20 ? 13 : 9, 1, 1.5, "#ffd23e")),
      box(7, 17, 3, 1, "#6a3fb5"),
      box(7, 18, 3, 1.5, "#ffd9b0"),
      box(9, 18.3, 0.5, 0.5, "#222"),
      box(7, 19.5, 3, 1.5, "#6a3fb5"),
      shape("M7 21h1v1h-1ZM9 21h1v1h-1Z", "#333"),
      box(41, 17, 1, 5, "#6b4226"),
      shape("M38 17v-3h1v-2h5v2h1v3Z", "#2f8f45"),
      box(18, 25, 5, 2, "#2f7fd0"),
    ),
  ),
};
