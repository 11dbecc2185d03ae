// The library's drawings of rooms, streets and set tables.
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
  shape,
  sky,
  stars,
  times,
} from "./shapes.ts";
import { block } from "./still-lifes.ts";

/** A leaf of a monstera, its stalk at the origin. */
const monstera = (degrees: number, scale: number, fill: string) =>
  group(
    at(0, 0, scale, degrees),
    line("M0 0V-70", "#4f6b4a", 5),
    shape(
      "M0-60C-60-70-78-130-50-170L-36-150L-40-182Q-22-205 0-212Q22-205 40-182L36-150L50-170C78-130 60-70 0-60Z",
      fill,
    ),
    line("M0-64V-196M0-90L-38-112M0-90L38-112M0-122L-40-146M0-122L40-146", "#e8efe0", 2, faint(0.5)),
  );

/**
 * The point given is the plate's centre, and the pieces are painted from the shadow upwards, so a
 * piece moved earlier in the list vanishes under a later one. The berries follow an arc in
 * radians. With `berry` at 0 the angle is 3.4, which puts one about 60 left of the centre and 15
 * above it; later ones run over the top to the lower right, because y grows downwards. The second
 * run repeats the same angles to put a small highlight on each berry, moved 3 left and 3 up, so a
 * change to the arc must be made in both runs.
 */
const pancakes = (x: number, y: number) => [
  disc(x + 6, y + 12, 128, "#5b4632", faint(0.18)),
  disc(x, y, 126, "#f7f3ec"),
  disc(x, y, 100, "#ece5d9"),
  disc(x + 6, y + 5, 82, "#b9743a"),
  disc(x, y, 80, "#d99a55"),
  disc(x - 3, y - 4, 66, "#e8b571"),
  shape(`M${x - 40} ${y + 8}q20 30 50 22t38 30q-6 30-34 18t-52-16t-22-54Z`, "#a85a1f", faint(0.55)),
  box(x - 22, y - 26, 36, 32, "#ffe9a8", 6),
  times(6, (berry) =>
    disc(x + 62 * Math.cos(berry * 0.75 + 3.4), y + 58 * Math.sin(berry * 0.75 + 3.4), 12, "#3d4677"),
  ),
  times(6, (berry) =>
    disc(x + 62 * Math.cos(berry * 0.75 + 3.4) - 3, y + 58 * Math.sin(berry * 0.75 + 3.4) - 3, 4, "#7d87b8"),
  ),
];

/**
 * The point is where the trunk meets the ground, and everything else is measured up from it. For
 * `tree(150, 356)` the trunk runs from 312 down to 358 and the crown is centred at 278 with a
 * radius of 40, so it reaches down to 318 and hides the top of the trunk; a shorter trunk would
 * leave a gap. The shadow comes first so that the trunk stands on it. The street calls this inside
 * a moved and scaled group, so the numbers are in that group's coordinates and not in those of the
 * whole drawing.
 */
const tree = (x: number, y: number) => [
  oval(x + 10, y + 4, 34, 12, "#203", faint(0.14)),
  box(x - 5, y - 44, 10, 46, "#8a5f41", 3),
  disc(x, y - 78, 40, "#5da27c"),
  disc(x - 10, y - 90, 24, "#7dbb95"),
];

/**
 * The point is on the ground between the feet, and the figure rises 50 above it. For `walker(330,
 * 520, …)` the legs go from 520 up to 506, the coat covers 484 to 509 and the head is centred at
 * 477. The coat overlaps the legs by 3, and the head, with a radius of 7, just touches the coat's
 * top edge, so a change to one height needs the others checked. Nothing sorts figures by depth:
 * whoever is drawn later stands in front, which is why the street puts its walkers after the trees
 * and tables.
 */
const walker = (x: number, y: number, coat: string) => [
  oval(x + 5, y, 12, 5, "#203", faint(0.18)),
  line(`M${x - 3} ${y}v-14M${x + 4} ${y}v-14`, "#2c2c3d", 5),
  box(x - 8, y - 36, 16, 25, coat, 7),
  disc(x, y - 43, 7, "#e9b892"),
];

/**
 * Each entry is built once, when the module loads, and its parts are painted in the order listed,
 * so order is depth. Positions often depend on each other. In the street, each block starts at the
 * height where the one below ends: 14 plus 96 gives 110, and 110 plus 84 gives 194, so changing
 * one height means moving everything above it. In the drive, the bars cut the sun into stripes and
 * the ground box then hides what hangs below the horizon. Its rows lie at 330 plus 3.2 times the
 * row squared, so row 8 falls at 534.8, just inside the height of 540.
 */
export const places = {
  "living-room": drawing(
    960,
    640,
    sky("#f3ece0", "#e8dccb"),
    box(0, 500, 960, 140, "#c79a6b"),
    times(24, (plank) => line(`M${plank * 44 - 40} 500l22 34l-22 34l22 34l-22 38`, "#a97c50", 2, faint(0.45))),
    group(faint(0.55), shape("M500 90L690 60V250L500 300ZM706 58L880 30V202L706 246Z", "#fff6dc")),
    box(330, 92, 150, 190, "#fffdf8", 2, outline("#8a6a4b", 5)),
    disc(385, 190, 44, "#cf7247"),
    shape("M345 270V225Q400 180 465 240V270Z", "#6d8a7b"),
    oval(470, 556, 320, 20, "#3b2614", faint(0.22)),
    [225, 690].map((x) => line(`M${x} 520L${x < 400 ? x - 10 : x + 10} 556`, "#6e472b", 11)),
    box(190, 330, 560, 150, "#dccdb2", 44),
    [0, 1, 2].map((seat) => box(236 + seat * 156, 352, 154, 104, "#e9dcc4", 22)),
    box(222, 436, 500, 84, "#e5d7bd", 20),
    line("M390 440V512M548 440V512", "#c9b796", 3),
    box(168, 390, 78, 132, "#d6c6a9", 34),
    box(696, 390, 78, 132, "#d6c6a9", 34),
    shape("M610 338H690Q700 420 706 470L688 540L650 546L622 538Q628 430 610 338Z", "#d9a02f"),
    line("M622 538v14M634 542v14M648 545v14M662 544v14M676 541v14", "#d9a02f", 3),
    box(280, 384, 84, 74, "#b5573a", 18, at(0, 0, 1, -3)),
    line("M120 548V190Q120 70 250 70H268", "#3d3a3c", 6),
    shape("M222 128a48 48 0 0 1 96 0Z", "#3d3a3c", at(0, -24)),
    shape("M226 104L150 330H390L314 104Z", "#fff1c4", faint(0.22)),
    oval(120, 550, 40, 9, "#3d3a3c"),
    group(
      at(866, 470),
      [-52, -24, 4, 30, 56].map((degrees, leaf) =>
        monstera(degrees, 0.9 + (leaf % 2) * 0.22, leaf % 2 ? "#4f7a58" : "#6b9a72"),
      ),
    ),
    shape("M826 462H906L894 556H838Z", "#f7f3ea"),
    box(786, 486, 6, 70, "#6e472b"),
    oval(789, 484, 44, 11, "#8a5f3d"),
    shape("M766 478l22 5l22-5v-7l-22 5l-22-5Z", "#fffdf6"),
  ),

  "isometric-street": drawing(
    700,
    700,
    ground("#e7e2f5"),
    group(
      at(28, 88, 0.92),
      block(-190, -190, -34, [400, 400, 34], "#b98b64"),
      block(-190, -190, 0, [400, 400, 8], "#c9ccd6"),
      block(-120, -120, 8, [330, 330, 6], "#efe7d6"),
      block(-100, -100, 14, [190, 190, 96], "#f5e4c8"),
      block(-100, -100, 110, [190, 190, 84], "#f0d3ae"),
      block(-108, -108, 194, [206, 206, 12], "#b5573a"),
      block(-60, -60, 206, [46, 46, 30], "#cfd3da"),
    ),
    group(
      at(28, 88, 0.92),
      // The left wall runs down to the right, the right one up.
      [0, 1, 2].map((pane) =>
        shape("M0 0l36 21v44l-36-21Z", "#ffe08a", `transform="translate(${209 + pane * 48} ${224 + pane * 28})"`),
      ),
      [0, 1, 2].map((pane) =>
        shape("M0 0l36-21v44l-36 21Z", "#ffd36b", `transform="translate(${366 + pane * 48} ${309 - pane * 28})"`),
      ),
      shape("M202 309l60 35v62l-60-35Z", "#4b6d74"),
      shape("M276 352l28 16v68l-28-16Z", "#7a4a2f"),
      shape("M366 406l112-65v56l-112 65Z", "#4b6d74"),
      shape("M372 409l100-58v42l-100 58Z", "#bfe0df"),
      times(8, (stripe) =>
        shape(
          "M0 0l15 9l-16 26l-15-9Z",
          stripe % 2 ? "#fffaf0" : "#3f8f72",
          `transform="translate(${198 + stripe * 15} ${294 + stripe * 8.7})"`,
        ),
      ),
      times(8, (stripe) =>
        shape(
          "M0 0l15-9l16 26l-15 9Z",
          stripe % 2 ? "#fffaf0" : "#3f8f72",
          `transform="translate(${360 + stripe * 15} ${388 - stripe * 8.7})"`,
        ),
      ),
      tree(150, 356),
      tree(566, 330),
      [
        [430, 486],
        [500, 446],
      ].map(([x, y]) => [
        oval(x! + 4, y! + 20, 22, 8, "#203", faint(0.14)),
        line(`M${x} ${y}v20`, "#6b4a36", 4),
        oval(x!, y!, 22, 11, "#fffaf0"),
        disc(x! + 4, y! - 4, 4, "#b5573a"),
      ]),
      line("M258 470v-92q0-14 14-14", "#3d3a4a", 5),
      disc(276, 368, 8, "#fff1b8"),
      walker(330, 520, "#e2665c"),
      walker(224, 440, "#5a74c7"),
      walker(560, 436, "#dda032"),
    ),
  ),

  "synthwave-drive": drawing(
    960,
    540,
    sky("#160b33", "#3d1560", "#9b2a7d", "#ff7e5f", "#1a0a33"),
    stars(90, 960, 200),
    fade("sun", "#ffe45e", "#ff9a3c", "#ff3d81"),
    disc(480, 230, 150, "url(#sun)"),
    times(7, (bar) => box(320, 226 + bar * 20, 320, 3 + bar * 1.6, bar < 4 ? "#9b2a7d" : "#c4476f")),
    shape(
      "M0 330L70 250L120 290L190 215L260 300L320 262L380 330ZM960 330L890 244L830 292L770 210L700 300L640 268L580 330Z",
      "#2b1150",
    ),
    line(
      "M0 330L70 250L120 290L190 215L260 300L320 262L380 330M70 250L96 330M190 215L170 330M190 215L236 330M320 262L300 330M960 330L890 244L830 292L770 210L700 300L640 268L580 330M890 244L866 330M770 210L790 330M770 210L724 330M640 268L660 330",
      "#e04fd0",
      1.6,
    ),
    box(0, 328, 960, 212, "#1a0a33"),
    times(25, (ray) => line(`M${480 + (ray - 12) * 22} 330L${480 + (ray - 12) * 150} 540`, "#c44fe0", 1.6, faint(0.8))),
    times(9, (row) => line(`M0 ${330 + row * row * 3.2}H960`, "#c44fe0", 1.6, faint(0.8))),
    shape("M462 330H498L690 540H270Z", "#120726"),
    times(5, (dash) =>
      shape(`M${479 - dash} ${342 + dash * dash * 9}h${2 + dash * 2}l2 ${8 + dash * 7}h${-6 - dash * 2}Z`, "#ffd7f3"),
    ),
    [110, 850].map((x, side) =>
      group(
        `transform="translate(${x} 420) scale(${side ? -1 : 1} 1)"`,
        line("M0 90Q14-40 40-150", "#0d0520", 13),
        [-150, -112, -70, -30, 12, 46].map((degrees) =>
          shape("M0 0Q46-30 96 6Q44-6 0 12Z", "#0d0520", at(40, -150, 1, degrees)),
        ),
      ),
    ),
    oval(480, 498, 132, 12, "#ff3d81", faint(0.35)),
    shape("M356 486V448L384 432L414 398H546L576 432L604 448V486Z", "#0d0a1c"),
    shape("M402 430L422 405H538L558 430Z", "#5a2a86"),
    box(366, 450, 228, 10, "#ff2f5e", 4),
    box(392, 453, 176, 4, "#ffc2cf", 2),
    [362, 556].map((x) => box(x, 478, 42, 22, "#07040f", 6)),
  ),

  "breakfast-table": drawing(
    700,
    875,
    ground("#e8e0d2"),
    times(34, (thread) => line(`M0 ${thread * 27}H700M${thread * 27} 0V875`, "#fff", 1, faint(0.35))),
    line("M0 210Q220 260 420 180T700 190M0 690Q260 640 700 760", "#cdbfa8", 7, faint(0.6)),
    pancakes(230, 330),
    pancakes(500, 640),
    disc(536, 268, 92, "#5b4632", faint(0.16)),
    disc(530, 258, 90, "#f2a23c"),
    disc(530, 258, 82, "#fbe3c0"),
    times(10, (segment) => shape("M0-8L-20-62Q0-82 20-62Z", "#ee6a56", at(530, 258, 1, segment * 36))),
    disc(186, 660, 106, "#5b4632", faint(0.16)),
    disc(180, 648, 104, "#f7f3ec"),
    disc(180, 648, 72, "#fffdf8"),
    line("M246 610l34-22", "#fffdf8", 17),
    disc(180, 648, 61, "#9b643c"),
    shape("M180 602C142 618 142 660 180 696C218 660 218 618 180 602Z", "#f6e6d2"),
    line("M180 612V690M180 640l-18-12M180 640l18-12M180 664l-16-12M180 664l16-12", "#9b643c", 4),
    group(
      at(372, 480, 1, 24),
      line("M0 30V150", "#b9b4aa", 10),
      shape("M-18-40V4Q-18 34 0 34T18 4V-40", "none", outline("#b9b4aa", 7)),
      line("M-6-40V10M6-40V10", "#b9b4aa", 6),
    ),
    group(faint(0.3), shape("M0 0H120L700 620V760ZM250 0H360L700 360V480Z", "#fff8df")),
    times(5, (crumb) => disc(350 + chance(crumb) * 70, 370 + chance(crumb + 9) * 60, 3, "#b9743a")),
  ),
};
