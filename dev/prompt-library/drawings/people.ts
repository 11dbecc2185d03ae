// The library's drawings with people and characters in them.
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
  words,
} from "./shapes.ts";

/**
 * The default skin of figure and the face colour of bust, also used for the lookbook's model and
 * the comic hero. The neck in bust has a darker tone of its own, which reads as shadow under the
 * chin, so a change here calls for a matching change there. The window portrait takes its skin
 * from the "lit" gradient instead and won't follow.
 */
const SKIN = "#f6cfb2";
/**
 * Separate from the constant of the same name in figures.ts, which has another value. It is the
 * default for legs, hair and irises and the colour of the comic's outlines. The hair of the
 * lookbook model and of the comic hero spells out the same value as a literal, so changing this
 * constant leaves those two as they are.
 */
const INK = "#231f2b";

/** Stands on the origin and is 300 high. */
const figure = (coat: string, legs = INK, hair = INK, skin = SKIN) => [
  line("M-14-120L-18-6M14-120L24-6", legs, 20),
  line("M-32-218L-46-135M32-218L46-135", coat, 17),
  [-47, 47].map((x) => disc(x, -122, 8, skin)),
  box(-7, -252, 14, 26, skin),
  shape("M-34-228Q0-242 34-228L40-95H-40Z", coat),
  disc(0, -274, 27, hair),
  oval(0, -266, 20, 22, skin),
  shape("M-23-270Q-20-304 24-284L22-272Q0-288-23-270Z", hair),
];
/**
 * All four colours have to be passed, because legs, hair and skin would otherwise fall back to
 * their defaults and show a face and hands. With one colour the face vanishes into the head. On
 * the rooftop the figure stands at y 485 in the colour of the roof, which begins at 480, so the
 * feet merge with it. The red scarf is added after it to stay visible.
 */
const silhouette = (colour: string) => figure(colour, colour, colour, colour);

/** Head and shoulders, with the middle of the face on the origin. */
const bust = (hair: string, shirt: string, eye = 9, iris = INK) => [
  shape("M-128 150C-165-30-110-160 0-160S165-30 128 150Z", hair),
  shape("M-190 360C-190 200-110 170 0 165C110 170 190 200 190 360Z", shirt),
  shape("M-34 90V172Q0 215 34 172V90Z", "#e8b596"),
  shape("M-98-30C-98-140 98-140 98-30C98 60 45 122 0 122S-98 60-98-30Z", SKIN),
  [-44, 44].map((x) => [
    oval(x, 10, eye, eye * 1.3, iris),
    disc(x, 10, eye * 0.55, INK),
    disc(x - eye / 3, 10 - eye / 2, eye / 3, "#fff"),
    oval(x * 1.4, 54, 17, 9, "#f08a84", faint(0.45)),
  ]),
  line("M-18 74Q0 90 18 74", "#b8524d", 5),
  shape("M-110 10C-130-170 130-170 110 10Q70-30 40-85Q-20-20-110-20Z", hair),
];

/**
 * Twenty-four wedges, 15 degrees apart, make a full turn around the origin, so callers move the
 * centre with a group. A wedge opens 45 to either side at a distance of 900, about 5.7 degrees,
 * which leaves gaps of some 9.3 degrees for the background. The length must exceed the way to the
 * farthest corner: on the podcast cover that is about 769 from 720, 270. In the comic the rays
 * overshoot their panel, so the group there is clipped.
 */
const rays = (colour: string) => times(24, (ray) => shape("M0 0L900-45V45Z", colour, at(0, 0, 1, ray * 15)));
/**
 * An ink border for a comic panel, with square corners. Panels with a picture are framed after it
 * with the fill "none", since a solid fill would cover the picture; the shout's panel is filled
 * white and comes before its burst. The numbers have to match the clip rectangles: "night" is 24,
 * 24, 330, 206 in both places. Half of the 5-wide stroke falls inside the panel and tidies the
 * clipped edge. Panels are 16 apart, of which the strokes leave 11 visible.
 */
const frame = (x: number, y: number, width: number, height: number, fill: string) =>
  box(x, y, width, height, fill, 0, outline(INK, 5));

/**
 * Layers run from back to front, and hair often appears twice: once behind the head and again over
 * the forehead, as in bust and the window portrait. Moving the second piece before the face would
 * bare the forehead. The comic's clip paths and dot pattern are raw markup, referred to by id.
 * Four entries have a crop in FILM_VIEWS in the drawing's own units; the seaside one spans x 290
 * to 690 and y 214 to 514, so the couple, whose hands meet at 488, 402, has to stay within it.
 */
export const people = {
  "window-portrait": drawing(
    600,
    750,
    sky("#e9dcc6", "#a58f78"),
    times(16, (spot) =>
      disc(280 + chance(spot) * 330, chance(spot + 40) * 460, 20 + chance(spot + 8) * 34, "#fff3d6", faint(0.22)),
    ),
    [330, 430, 520].map((x, book) =>
      box(x, 300 + book * 14, 54, 300, ["#8f6a52", "#6f7d77", "#a8705a"][book]!, 4, faint(0.25)),
    ),
    box(0, 0, 170, 750, "#fffaf0", 0, faint(0.75)),
    times(5, (fold) =>
      line(`M${18 + fold * 36} 0Q${4 + fold * 40} 380 ${26 + fold * 36} 750`, "#e3d5bc", 7, faint(0.7)),
    ),
    '<linearGradient id="lit"><stop stop-color="#fde2c8"/><stop offset="0.55" stop-color="#f1c19d"/><stop offset="1" stop-color="#c98e6c"/></linearGradient><linearGradient id="hair"><stop stop-color="#8a5a3c"/><stop offset="0.5" stop-color="#553324"/><stop offset="1" stop-color="#2f1c15"/></linearGradient>',
    shape(
      "M196 330C150 120 250 70 332 78C436 82 474 170 458 320C452 440 500 560 476 680H190C170 560 214 440 196 330Z",
      "url(#hair)",
    ),
    shape("M60 750C70 600 170 560 262 534H398C488 560 566 610 576 750Z", "#f6ecda"),
    times(15, (stitch) =>
      line(`M${92 + stitch * 32} 750Q${150 + stitch * 24} 640 ${222 + stitch * 14} 560`, "#ddcfb6", 4, faint(0.8)),
    ),
    shape("M282 430V540Q332 596 388 536V430Z", "#d9a382"),
    shape("M248 538Q330 628 416 532L428 556Q332 660 236 562Z", "#fffaf0"),
    shape(
      "M222 290C216 170 270 130 330 132C404 134 436 190 428 296C422 390 376 462 326 464C270 462 226 390 222 290Z",
      "url(#lit)",
    ),
    [276, 376].map((x) => [
      shape(`M${x - 25} 306Q${x} 284 ${x + 25} 306Q${x} 322 ${x - 25} 306Z`, "#fffdf8"),
      disc(x, 304, 11, "#5a3a28"),
      disc(x, 304, 5, INK),
      box(x - 7, 297, 5, 6, "#fff"),
      line(`M${x - 26} 305Q${x} 281 ${x + 26} 304`, "#3a241b", 5),
      line(`M${x - 28} 270Q${x} 254 ${x + 28} 270`, "#5b3a2a", 7),
    ]),
    line("M326 300Q318 344 314 356Q322 368 338 362", "#c58a68", 4.5),
    shape("M290 404Q312 394 326 400Q342 394 364 402Q348 428 326 428T290 404Z", "#cf6f66"),
    line("M290 404Q326 414 364 402", "#9c4841", 3),
    [256, 398].map((x) => oval(x, 360, 25, 15, "#ee8d78", faint(0.3))),
    times(9, (freckle) =>
      disc(288 + chance(freckle) * 80, 344 + chance(freckle + 12) * 22, 1.8, "#b87a58", faint(0.7)),
    ),
    shape(
      "M216 330C186 150 260 96 338 100C424 102 456 180 440 322Q428 210 372 168Q320 250 232 268Q220 296 216 330Z",
      "url(#hair)",
    ),
    line("M250 210Q300 190 346 132M268 232Q330 206 366 158M398 180Q432 230 436 300", "#b98560", 3, faint(0.6)),
    shape("M0 120L600 520V640L0 300Z", "#fff3d0", faint(0.13)),
  ),

  "anime-avatar": drawing(
    700,
    700,
    sky("#9fd6ff", "#ffe3ef"),
    group(
      at(350, 300, 1.25),
      bust("#5a5fc7", "#fff", 21, "#2fb5c9"),
      shape("M-125 192L0 285L125 192L50 168L0 225L-50 168Z", "#2b3570"),
      shape("M0 275L-55 250V310L55 250V310Z", "#e5484d"),
    ),
    times(22, (petal) =>
      oval(0, 0, 13, 7, "#ff9ec4", at(chance(petal) * 700, chance(petal + 70) * 700, 1, petal * 47)),
    ),
  ),

  "autumn-lookbook": drawing(
    600,
    800,
    sky("#f3ebdd", "#e6dac6"),
    shape("M120 690V310a180 180 0 0 1 360 0V690Z", "#b5573a"),
    shape("M150 690V310a150 150 0 0 1 300 0V690Z", "#a04a30"),
    box(0, 690, 600, 110, "#d8c9b2"),
    shape("M250 742L520 720L560 738L300 760Z", "#8a7357", faint(0.35)),
    line("M284 520L276 724M326 520L342 724", "#211d26", 34),
    shape("M256 716H294V752H238Q238 734 256 716ZM326 716H360Q378 738 378 752H326Z", "#5b3324"),
    shape("M236 262Q300 232 368 262L386 400L410 612Q310 640 206 612L224 400Z", "#d3a162"),
    shape("M300 250L368 262L386 400L410 612Q356 628 312 628Z", "#bf8b4c"),
    shape("M236 262Q214 320 196 430L232 440L256 330Z", "#d9a96c"),
    shape("M368 262Q398 320 398 408L352 452L338 424L362 390L350 320Z", "#c79355"),
    shape("M282 236H326L318 330H296Z", "#f7f1e6"),
    shape("M282 244L250 300L284 318L302 372L262 262ZM326 244L356 300L324 318L302 372L344 262Z", "#e3b67b"),
    box(220, 404, 168, 22, "#8f6433", 4),
    box(288, 400, 28, 30, "none", 4, outline("#5b3d1c", 5)),
    shape("M316 424L350 500L336 506L306 428Z", "#8f6433"),
    [
      [270, 340],
      [336, 340],
      [270, 462],
      [336, 462],
    ].map(([x, y]) => disc(x!, y!, 5, "#5b3d1c")),
    disc(212, 442, 12, SKIN),
    box(288, 196, 30, 50, "#f7f1e6", 10),
    shape("M262 160C258 108 346 104 346 160Q348 214 304 222T262 160Z", SKIN),
    shape(
      "M252 208C238 96 278 84 306 84C344 84 366 110 356 208L338 204Q344 158 322 132Q296 150 268 150L268 204Z",
      "#231f2b",
    ),
    line("M280 166q8-6 16 0M314 166q8-6 16 0", INK, 3.5),
    line("M304 168l-4 18l7 2", "#d59a7c", 3),
    line("M296 200q9 5 18 0", "#b8524d", 4.5),
    words(300, 58, 34, "#5b3626", "AUTUMN", 'letter-spacing="16"'),
  ),

  "seaside-couple": drawing(
    960,
    540,
    sky("#4f4691", "#b5628c", "#f2906f", "#ffd79a"),
    times(7, (cloud) =>
      oval(
        chance(cloud) * 960,
        60 + chance(cloud + 9) * 170,
        90 + chance(cloud + 4) * 130,
        5 + chance(cloud + 2) * 7,
        "#ffd9c0",
        faint(0.4),
      ),
    ),
    disc(480, 318, 128, "#fff3cf"),
    disc(480, 318, 176, "#fff3cf", faint(0.2)),
    fade("sea", "#e58a72", "#8a4a78", "#4a2f63"),
    box(0, 336, 960, 204, "url(#sea)"),
    times(60, (glint) => {
      // Depth on the water, 0 at the horizon and 1 nearest the viewer. Raising a value between 0
      // and 1 to the power of 1.4 makes it smaller, 0.5 becoming about 0.38, so the glints crowd
      // towards the horizon. It is kept in a variable because it sets both the height and the
      // spread of a glint, which have to agree for the path of light to widen.
      const down = chance(glint) ** 1.4;
      // Subtracting 0.5 centres the scatter on x 480, below the sun. The left edge varies by up to
      // 90 to either side at the horizon and by 300 at the near end; for a depth of 0.38 the y is
      // about 384 and the range about 170 either way. y starts at 342, under the sea's upper edge
      // at 336, and the shore painted later covers glints that reach it.
      return box(
        480 + (chance(glint + 70) - 0.5) * (180 + down * 420),
        342 + down * 110,
        16 + chance(glint + 30) * 50,
        2.6,
        "#ffe9b8",
        2,
        faint(0.8),
      );
    }),
    shape("M0 470Q260 438 520 456T960 448V540H0Z", "#3a2450"),
    line("M0 474Q260 442 520 460T960 452", "#ffd9b8", 3, faint(0.7)),
    // He, she, and the two hands that meet in front of the sun.
    group(
      at(0, 0),
      shape("M424 352Q446 342 462 356L466 418L462 486H450L444 428L436 486H424L420 418Q414 380 424 352Z", "#23143a"),
      disc(443, 328, 15, "#23143a"),
      shape("M428 330Q426 308 444 310T459 328Q446 320 428 330Z", "#23143a"),
      line("M460 362Q472 386 488 402", "#23143a", 9),
      shape(
        "M506 362Q520 354 532 364L536 400Q574 430 590 470Q556 468 538 456L536 486H528L524 458L516 486H508L508 452Q500 440 502 402Z",
        "#23143a",
      ),
      disc(519, 340, 13, "#23143a"),
      shape("M506 344Q502 322 521 324Q546 326 566 346Q548 344 536 352T506 344Z", "#23143a"),
      line("M508 370Q498 390 488 402", "#23143a", 7),
    ),
  ),

  "team-banner": drawing(
    960,
    540,
    ground("#eef3ff"),
    oval(480, 560, 520, 130, "#d5e0fb"),
    words(480, 95, 46, "#27346b", "一起做点好东西"),
    ["#f2994a", "#2f80ed", "#eb5757", "#27ae60", "#9b51e0"].map((coat, place) =>
      group(at(220 + place * 130, 490, 1 + (place % 2) * 0.1), figure(coat, "#27346b", place % 2 ? "#7a4a2b" : INK)),
    ),
  ),

  "hero-comic-page": drawing(
    600,
    800,
    ground("#fdf6e6"),
    '<clipPath id="night"><rect x="24" y="24" width="330" height="206"/></clipPath><clipPath id="leap"><rect x="24" y="246" width="552" height="530"/></clipPath><pattern id="dots" width="12" height="12" patternUnits="userSpaceOnUse"><circle cx="6" cy="6" r="3" fill="#e2552b" opacity="0.5"/></pattern>',
    group(
      'clip-path="url(#night)"',
      box(24, 24, 330, 206, "#27346b"),
      disc(286, 74, 30, "#ffeeb8"),
      times(9, (tower) => {
        // Towers stand 38 apart and are 35 wide, so slivers of sky show between them. The ninth
        // starts at 328 and would end at 363, beyond the panel's right edge at 354, and the height
        // of 200 takes the walls below its lower edge at 230. The clip path on the group cuts off
        // both, so the sizes here needn't fit the panel exactly.
        const [x, top] = [24 + tower * 38, 96 + chance(tower) * 70];
        // Twelve windows in three columns and four rows, painted after their wall; pane 11 sits at
        // x + 24, top + 70. Unlit ones are drawn too, in the colour of the night sky, so a new sky
        // colour has to be repeated here. The seed moves on by 3 per tower, one row of windows, so
        // pane 3 of the first tower and pane 0 of the second pass the same number to chance.
        return [
          box(x, top, 35, 200, "#141428"),
          times(12, (pane) =>
            box(
              x + 6 + (pane % 3) * 9,
              top + 10 + Math.floor(pane / 3) * 20,
              5,
              9,
              chance(pane + tower * 3) > 0.6 ? "#ffd23e" : "#27346b",
            ),
          ),
        ];
      }),
    ),
    frame(24, 24, 330, 206, "none"),
    frame(370, 24, 206, 206, "#fff"),
    shape(
      "M392 62L430 44L470 56L516 42L556 66L548 112L562 150L520 176L488 166L470 208L452 170L410 178L388 140L400 104Z",
      "#fff",
      outline(INK, 6),
    ),
    words(474, 130, 52, "#e5302f", "救命!", at(0, 0, 1, 0)),
    group(
      'clip-path="url(#leap)"',
      box(24, 246, 552, 530, "#ffd23e"),
      group(at(330, 440), rays("#ff9d1f")),
      box(24, 520, 552, 256, "url(#dots)"),
    ),
    frame(24, 246, 552, 530, "none"),
    group(
      outline(INK, 6),
      shape("M336 300C470 190 560 260 592 220C600 380 560 520 590 640C520 600 470 620 420 560Z", "#d92f3a"),
      shape("M300 320C200 280 110 330 60 300C90 420 60 520 110 640C180 570 240 580 290 520Z", "#b8242f"),
      shape("M330 540L360 620L430 700L470 680L420 590L404 520Z", "#2450a8"),
      shape("M446 676L500 664L512 712L452 728Z", "#d92f3a"),
      shape("M290 530L262 620L284 730L328 724L322 630L352 550Z", "#2f66d0"),
      shape("M280 716L332 708L340 760L276 764Z", "#d92f3a"),
      shape("M258 340Q336 300 420 342L412 470Q400 560 346 566Q290 562 276 480Z", "#2f6fe4"),
      shape("M352 372L310 446H342L326 508L386 426H352L372 372Z", "#ffd23e"),
      shape("M418 344Q486 372 498 446L456 470Q440 420 404 404Z", "#2f6fe4"),
      shape("M452 452L506 440L520 492L470 506Z", "#d92f3a"),
      shape("M262 340Q196 360 168 424L214 474Q244 430 284 410Z", "#2f6fe4"),
      shape("M104 430Q96 386 140 380Q206 372 226 410Q244 470 212 508Q160 534 120 508Q98 478 104 430Z", "#d92f3a"),
      line("M112 446Q150 432 216 446M114 470Q156 458 220 470M120 494Q160 484 212 494", INK, 5),
      shape("M296 262C290 204 386 200 386 262Q386 326 342 332Q300 326 296 262Z", SKIN),
      shape("M288 262C280 190 324 176 352 182C390 178 402 216 392 262Q380 226 352 224Q312 228 288 262Z", "#231f2b"),
      shape("M292 254Q340 240 390 254L384 282Q362 290 344 276Q326 290 300 282Z", "#1d3f96"),
    ),
    [322, 364].map((x) => shape(`M${x - 11} 268Q${x} 258 ${x + 11} 268Q${x} 276 ${x - 11} 268Z`, "#fff")),
    line("M326 306Q344 318 364 304", INK, 5),
  ),

  "mage-turnaround": drawing(
    960,
    540,
    ground("#f6f1e7"),
    times(5, (level) => line(`M60 ${90 + level * 95}H900`, "#d9d0bf", 1.5)),
    ["#5b4bb7", "#b7434b", "#2c8a6e"].map((robe, place) =>
      group(
        at(220 + place * 260, 470, 1.05),
        figure(robe),
        shape("M-38-130L-62-8H62L38-130Z", robe),
        shape("M-58-282L-24-296L8-372L26-296L58-282Z", robe),
        line("M52-10V-270", "#7a5230", 7),
        disc(52, -284, 15, "#ffd66b"),
        box(-37, -160, 74, 10, "#ffd66b"),
        [-8, 8].map((x) => disc(x, -265, 2.5, INK)),
      ),
    ),
  ),

  "rooftop-stargazer": drawing(
    960,
    540,
    sky("#101a4a", "#3c4fa3", "#f4a9a0"),
    stars(110, 960, 340),
    line("M760 60L560 170", "#fff", 3, faint(0.8)),
    disc(560, 170, 6, "#fff"),
    times(24, (house) => box(house * 40, 380 + chance(house) * 70, 38, 170, "#2a2f66")),
    box(0, 480, 960, 60, "#12142e"),
    line(`M0 420H960${times(17, (post) => `M${post * 60} 420V480`).join("")}`, "#12142e", 4),
    group(at(300, 485, 0.75), silhouette("#12142e"), shape("M0-245Q60-260 110-225Q60-235 0-228Z", "#e5484d")),
  ),

  "podcast-cover": drawing(
    960,
    540,
    ground("#ff6b4a"),
    group(at(720, 270), rays("#ff7f5e")),
    group(at(720, 230, 0.9), bust(INK, "#1f3b57"), line("M-122 0C-140-210 140-210 122 0", "#fff", 16)),
    [610, 830].map((x) => box(x - 18, 205, 36, 76, "#fff", 16)),
    words(270, 245, 92, "#fff", "下班以后"),
    box(110, 290, 320, 70, INK, 12),
    words(270, 338, 36, "#ffd23e", "聊聊副业这件事"),
  ),

  "clay-robot": drawing(
    700,
    700,
    sky("#ffe9d6", "#ffc9b0"),
    oval(360, 610, 170, 24, "#000", faint(0.12)),
    line("M305 520V590M395 520V590M250 400L195 470M450 400L520 330", "#5aa9c4", 44),
    box(245, 360, 210, 180, "#7cc8e0", 56),
    line("M350 150V105", "#5aa9c4", 10),
    disc(350, 95, 22, "#ff6b4a"),
    box(205, 145, 290, 220, "#8fd6ec", 80),
    box(240, 190, 220, 135, "#23304a", 56),
    line("M290 262Q308 236 326 262M374 262Q392 236 410 262", "#8dffd8", 11),
    oval(280, 170, 36, 9, "#fff", faint(0.6)),
    disc(350, 445, 30, "#ffd66b"),
  ),
};
