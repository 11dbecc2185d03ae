// The library's drawings of vehicles, clothes and buildings, and those that imitate paint.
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
 * The pen line of "watercolour-canal". Those strokes are drawn after the washed group, and a
 * little off the painted shapes, so they stay crisp while the colour beneath them wanders. A
 * change here affects roofs, windows, bridge, boat and figure together, since they all take their
 * line from this one value.
 */
const INK = "#3d3a40";

/** Lets the edges of a group of `washed` shapes run like paint on wet paper. */
const wash =
  '<filter id="wash"><feTurbulence baseFrequency="0.03" numOctaves="3"/><feDisplacementMap in="SourceGraphic" scale="11"/></filter>';
/**
 * Goes on a group, and the same drawing must also contain `wash`, because the reference is looked
 * up by id within the SVG. Put on the group and not on single shapes, the filter bends everything
 * in it with one pattern of noise, so shapes that touch keep touching. Whatever should stay sharp,
 * such as pen lines or the colour swatches, belongs outside the group.
 */
const washed = 'filter="url(#wash)"';

/** Short strokes of a loaded brush, all over a band of the picture. */
const strokes = (count: number, top: number, height: number, degrees: number, colours: string[]) =>
  times(count, (index) => {
    // Gives a stroke its position and tilt. The 960 is the picture's width, so this suits pictures
    // of that width only. Tilt runs from `degrees` up to 40 more: -85 to -45 for the wheat. Adding
    // `top` to the first seed gives the two bands different columns. For the sky `top` is 0, so x
    // and tilt come from the same number, and the strokes turn gradually from -20 degrees at the
    // left edge to 20 at the right.
    const place = at(chance(index + top) * 960, top + chance(index + 777) * height, 1, degrees + chance(index) * 40);
    // A shallow arc, 36 long and 9 thick, drawn round its own middle so that it turns on the spot.
    // Colours are taken in rotation, which spreads them evenly, while the scattered positions hide
    // the regular order. Later strokes cover earlier ones. A stroke may reach beyond its band by
    // about half its length: in the wheat field the hills are painted after the sky and cover what
    // hangs over, so that order must stay.
    return line("M-18 0Q0-7 18 0", colours[index % colours.length]!, 9, place);
  });

export const things = {
  "coast-roadster": drawing(
    960,
    540,
    sky("#7fb6d9", "#f7d9b4", "#fbe9cf"),
    disc(800, 190, 46, "#fff6df"),
    ridge(232, 34, 4, "#a9bccb"),
    ridge(262, 22, 1.4, "#7f9db2"),
    box(0, 278, 960, 130, "#2f86a8"),
    times(26, (wave) =>
      box(chance(wave) * 940, 288 + chance(wave + 40) * 76, 30 + chance(wave + 9) * 70, 2.5, "#d9f0f2", 2, faint(0.55)),
    ),
    shape("M0 372Q300 352 620 366T960 358V430H0Z", "#6d8a5d"),
    line("M0 352H960", "#f4efe4", 9),
    times(13, (post) => line(`M${post * 80} 352v44`, "#e6dfd1", 7)),
    box(0, 394, 960, 146, "#45454e"),
    times(18, (streak) =>
      box(chance(streak) * 900, 404 + chance(streak + 30) * 128, 90 + chance(streak + 60) * 160, 2, "#6a6a74", 1),
    ),
    times(5, (dash) => box(dash * 220 - 30, 512, 128, 7, "#f4e7c6", 3)),
    oval(432, 470, 262, 12, "#15151c", faint(0.45)),
    fade("paint", "#f4544a", "#c9211f", "#8f1418"),
    shape("M184 448Q172 402 196 380Q250 356 338 350L600 346Q672 352 690 388Q700 424 684 448Z", "url(#paint)"),
    shape("M334 352Q352 330 380 332H520Q544 334 556 349Z", "#3b2a26"),
    shape("M330 352L384 300Q390 296 396 300L392 350Z", "#cfe9f2", `${outline("#2b2b33", 4)} ${faint(0.9)}`),
    shape("M470 350Q470 316 488 312T508 350Z", "#6e4a35"),
    shape("M424 350Q424 314 450 312T478 350Z", "#f1e6d2"),
    disc(450, 296, 17, "#e9b892"),
    shape("M432 296Q432 274 452 274T470 296L486 304Q470 306 462 292Q446 290 432 296Z", "#3b2a26"),
    line("M466 290l42-8q14 4 26 0", "#e2a33c", 8),
    line("M196 388Q420 362 688 390", "#ffd9cf", 4),
    line("M210 428H676", "#7a1013", 3),
    shape("M186 404L216 394L220 410L188 416Z", "#fff6d8"),
    shape("M692 396L668 392L668 406L694 410Z", "#ffb9a8"),
    line("M500 366v64M368 364v64", "#7a1013", 2.5, faint(0.6)),
    [278, 590].map((x) => [
      disc(x, 446, 44, "#17171d"),
      disc(x, 446, 27, "#d5d8de"),
      times(10, (spoke) => line("M0-24V24", "#8e929b", 3, at(x, 446, 1, spoke * 18))),
      disc(x, 446, 7, "#55585f"),
    ]),
  ),

  "night-train": drawing(
    960,
    540,
    sky("#0e1b3d", "#35558f"),
    stars(70, 960, 280),
    disc(760, 120, 52, "#fdf3cf"),
    ridge(340, 36, 1, "#1d3262"),
    box(0, 450, 960, 90, "#142650"),
    times(8, (arch) => shape(`M${arch * 120} 350h120V540h-16V420a44 44 0 0 0-88 0V540h-16Z`, "#0a1229")),
    times(5, (car) => [
      box(130 + car * 128, 300, 122, 48, "#2c7a6b", 9),
      times(4, (pane) => box(142 + car * 128 + pane * 26, 311, 18, 16, "#ffd98a", 3)),
    ]),
    shape("M764 328L960 295V350Z", "#ffe9b0", faint(0.3)),
  ),

  "city-bicycle": drawing(
    700,
    700,
    ground("#fbf8f1"),
    disc(400, 320, 210, "#ffe2a8"),
    [195, 505].map((x) => [
      disc(x, 430, 105, "none", outline("#2b2b2b", 5)),
      times(8, (spoke) => line("M-103 0H103", "#2b2b2b", 1, at(x, 430, 1, spoke * 22.5))),
    ]),
    line("M195 430L290 290H462L335 430H195M335 430L280 258M505 430L448 230H405M252 255H310", "#2b2b2b", 6),
    disc(335, 430, 20, "#fbf8f1", outline("#2b2b2b", 4)),
    line("M468 250H560L548 305H482Z", "#2b2b2b", 4),
    [488, 515, 542].map((x) => disc(x, 228, 15, "#e5735f")),
    line("M60 538H640", "#2b2b2b", 2),
  ),

  "sneaker-main-image": drawing(
    700,
    700,
    sky("#ffffff", "#eef0f4"),
    oval(350, 528, 250, 13, "#1c2740", faint(0.1)),
    oval(350, 526, 190, 8, "#1c2740", faint(0.14)),
    fade("mesh", "#f3f5f9", "#c9d0dc"),
    shape("M104 470Q92 500 120 506H584Q612 506 610 478L600 452H112Z", "#c98d4e"),
    times(26, (tread) => line(`M${120 + tread * 18.4} 498v9`, "#9c6730", 4)),
    shape("M84 440Q74 486 120 490H590Q618 488 616 452L612 414H92Q86 424 84 440Z", "#fbf7ee"),
    line("M92 462Q340 474 612 456", "#ddd5c5", 4),
    shape(
      "M96 420C92 372 150 350 214 332C286 312 330 270 372 222Q398 206 420 216Q446 250 492 246Q540 236 574 214Q592 216 596 240Q604 330 612 424Q340 446 96 430Z",
      "url(#mesh)",
    ),
    times(120, (hole) =>
      disc(
        168 + (hole % 20) * 15 + (Math.floor(hole / 20) % 2) * 7,
        352 + Math.floor(hole / 20) * 11,
        2,
        "#9aa5b8",
        faint(hole % 20 > 4 ? 0.7 : 0),
      ),
    ),
    shape("M96 420C92 372 150 350 214 332Q236 372 204 428Q140 436 96 430Z", "#b4bdcc"),
    shape("M574 214Q592 216 596 240Q604 330 612 424L500 432Q474 330 524 236Q552 228 574 214Z", "#f4742f"),
    shape("M566 232Q584 300 588 404L560 408Q536 320 566 232Z", "#d95a1a"),
    shape("M372 222Q398 206 420 216Q446 250 492 246L470 268Q400 268 372 222Z", "#26355f"),
    shape("M372 222Q360 190 388 172Q412 168 424 214Q396 206 372 222Z", "#dfe4ec"),
    shape("M330 268Q392 304 384 360L330 434Q300 436 270 436L300 330Q318 300 330 268Z", "#e3e8f0"),
    times(5, (lace) => [
      line(`M${372 - lace * 26} ${244 + lace * 20}l52 38`, "#26355f", 11),
      disc(428 - lace * 26, 285 + lace * 20, 4.5, "#8791a5"),
    ]),
    shape("M392 404C440 380 470 340 484 286L500 292C492 350 452 398 408 424Z", "#f4742f", faint(0.9)),
    line("M120 398Q160 366 214 346M500 262Q486 340 506 424", "#fff", 3, faint(0.7)),
  ),

  "leather-handbag": drawing(
    700,
    700,
    sky("#2f4a40", "#1b2c26"),
    shape("M250 0H450L640 700H60Z", "#fff", faint(0.06)),
    box(130, 540, 440, 160, "#e8e0d0"),
    fade("leather", "#c9793f", "#96502a"),
    line("M275 320C270 130 430 130 425 320", "#7d4020", 14),
    shape("M215 300H485L520 540H180Z", "url(#leather)"),
    shape("M215 300H485L497 390Q350 470 203 390Z", "#b06533"),
    line("M218 383Q350 455 482 383", "#f0cfa0", 2, 'stroke-dasharray="6 7"'),
    box(328, 405, 44, 40, "#ecc873", 8),
  ),

  "capsule-wardrobe": drawing(
    960,
    540,
    ground("#f5efe6"),
    words(480, 80, 38, "#4a3f35", "五件上衣，穿一周"),
    line("M60 150H900", "#4a3f35", 6),
    ["#fff", "#27346b", "#c98f55", "#7f9272", "#b5573a"].map((colour, day) =>
      group(
        at(160 + day * 160, 190),
        line("M0-40V-12L-40 6H40L0-12", "#4a3f35", 3),
        shape("M-20 0Q0 22 20 0L52 10L76 130L56 135L44 65V180H-44V65L-56 135L-76 130L-52 10Z", colour),
        words(0, 245, 24, "#4a3f35", `周${"一二三四五"[day]}`),
      ),
    ),
  ),

  "wheat-field-oil": drawing(
    960,
    540,
    ground("#4f86c6"),
    strokes(300, 0, 300, -20, ["#7fb0e0", "#3b6cb0", "#dce9f5", "#5c97d1"]),
    ridge(300, 16, 3, "#d9a128"),
    strokes(340, 315, 225, -85, ["#f2c744", "#c4841d", "#ffe08a", "#9c8a2a"]),
    shape("M700 340Q660 230 715 70Q770 230 745 340Z", "#24452f"),
    box(200, 268, 90, 50, "#f5ead0"),
    shape("M188 270L245 228L302 270Z", "#b5482f"),
  ),

  "pears-in-oil": drawing(
    960,
    720,
    '<radialGradient id="pear" cx="0.3" cy="0.35" r="0.8"><stop stop-color="#fbe7a0"/><stop offset="0.35" stop-color="#dfae3a"/><stop offset="0.75" stop-color="#8f6a1c"/><stop offset="1" stop-color="#3f2a0e"/></radialGradient><radialGradient id="jug" cx="0.28" cy="0.4" r="0.8"><stop stop-color="#8ba3ad"/><stop offset="0.4" stop-color="#4b6572"/><stop offset="1" stop-color="#131a1e"/></radialGradient><radialGradient id="dark" cx="0.2" cy="0.3" r="1"><stop stop-color="#5d4126"/><stop offset="0.6" stop-color="#271a10"/><stop offset="1" stop-color="#0e0906"/></radialGradient>',
    ground("url(#dark)"),
    fade("table", "#7a4a26", "#3a2110"),
    box(0, 500, 960, 220, "url(#table)"),
    fade("cloth", "#fbf4e2", "#c4b694", "#7d6f55"),
    shape("M110 520Q340 486 600 506L652 560Q560 600 548 720H196Q214 610 110 520Z", "url(#cloth)"),
    line(
      "M214 548Q300 590 290 720M372 540Q430 600 404 720M510 546Q500 610 486 720M150 536Q260 520 380 530",
      "#8f8064",
      5,
      faint(0.55),
    ),
    oval(660, 540, 130, 18, "#000", faint(0.4)),
    shape(
      "M606 150H716Q704 206 708 246C800 300 812 470 746 540H578C512 470 524 300 616 246Q620 206 606 150Z",
      "url(#jug)",
    ),
    oval(661, 152, 55, 12, "#1c2529"),
    line("M716 190C800 190 812 300 764 330", "#2b3a42", 20),
    shape("M572 320Q560 400 584 470Q596 480 592 440Q584 380 596 318Q584 300 572 320Z", "#dfeaec", faint(0.5)),
    [
      [236, 462, 1.12, -5],
      [390, 478, 1, 7],
      [522, 530, 0.96, 78],
    ].map(([x, y, scale, degrees]) => [
      oval(x! + 34, 552, 92, 15, "#2a1c0c", faint(0.45)),
      group(
        at(x!, y!, scale, degrees),
        shape(
          "M0-122C40-122 38-70 50-30C66 10 76 30 70 56C60 98-60 98-70 56C-76 30-66 10-50-30C-38-70-40-122 0-122Z",
          "url(#pear)",
        ),
        line("M0-120Q2-146 18-160", "#3a2612", 7),
        times(12, (fleck) => disc(-46 + chance(fleck) * 92, -30 + chance(fleck + 20) * 90, 1.8, "#7a5314", faint(0.6))),
      ),
    ]),
    times(34, (crack) =>
      line(
        `M${chance(crack) * 960} ${chance(crack + 50) * 720}l${12 + chance(crack + 5) * 26} ${-9 + chance(crack + 6) * 24}l${chance(crack + 7) * 20} 13`,
        "#000",
        0.8,
        faint(0.25),
      ),
    ),
  ),

  "watercolour-poppies": drawing(
    600,
    800,
    ground("#fdfaf3"),
    wash,
    group(
      washed,
      oval(300, 380, 240, 290, "#cfe6e0", faint(0.45)),
      times(5, (flower) => {
        // The middle of the flower head, needed both for the end of the stem and for the petals.
        // The columns are fixed at 130, 215, 300, 385 and 470, so two heads never share one, and
        // only the height varies, between 190 and 450. Changing the 3 in the seed picks another
        // arrangement, which then stays the same at each run.
        const [x, y] = [130 + flower * 85, 190 + chance(flower + 3) * 260];
        // All stems leave from (300, 740), and each control point lies straight below its flower,
        // so the stem arrives upright. Petals come next and cover its end, then the dark centre
        // covers the place where they meet. A petal is an oval 30 above the centre, turned in
        // steps of 72 degrees so that five close the circle. At opacity 0.42 two overlapping
        // petals reach 1 - 0.58 * 0.58, about 0.66, which gives the deeper red of layered paint.
        // The transform and the opacity share the `more` argument, with a space between them.
        return [
          line(`M300 740Q${x} 600 ${x} ${y}`, "#6f9a62", 6, faint(0.7)),
          times(5, (petal) => oval(0, -30, 36, 42, "#e8483f", `${at(x, y, 1, petal * 72)} ${faint(0.42)}`)),
          disc(x, y, 12, "#3a2a3f"),
        ];
      }),
    ),
  ),

  "watercolour-canal": drawing(
    960,
    540,
    ground("#fdfaf2"),
    wash,
    group(
      washed,
      oval(480, 96, 400, 70, "#c5dbe3", faint(0.7)),
      shape("M60 400Q300 360 480 366T900 400L840 516Q480 548 120 516Z", "#a9cfd0", faint(0.85)),
      shape("M240 420Q480 396 720 420L700 470Q480 484 262 470Z", "#7fb2b8", faint(0.6)),
      [
        [70, 214, 148, 178],
        [206, 246, 118, 140],
        [642, 240, 122, 146],
        [752, 206, 150, 186],
      ].map(([x, y, width, height]) => [
        box(x!, y!, width!, height!, "#efe8da"),
        box(x! + width! * 0.62, y!, width! * 0.38, height!, "#d6cdbf", 0, faint(0.8)),
        shape(
          `M${x! - 18} ${y! + 6}Q${x! + 10} ${y! - 20} ${x! + 26} ${y! - 46}H${x! + width! - 26}Q${x! + width! - 10} ${y! - 20} ${x! + width! + 18} ${y! + 6}Z`,
          "#56626d",
        ),
      ]),
      shape("M340 392Q400 292 480 290T620 392H576Q550 326 480 324T384 392Z", "#a3a49f"),
      shape("M384 392Q410 326 480 324T576 392Q480 402 384 392Z", "#8fbcc0", faint(0.6)),
      shape("M420 452Q500 474 590 448L574 468Q500 486 438 470Z", "#6b4a36"),
      [120, 232, 268, 690, 800, 846].map((x, lantern) => oval(x, 262 + (lantern % 3) * 14, 9, 12, "#d84a35")),
      shape("M494 452Q492 416 508 414T524 450Z", "#3f6b8c"),
      [40, 910].map((x) => oval(x, 340, 52, 70, "#9dba84", faint(0.75))),
    ),
    [
      [70, 214, 148],
      [206, 246, 118],
      [642, 240, 122],
      [752, 206, 150],
    ].map(([x, y, width]) => [
      line(
        `M${x! - 20} ${y! + 8}Q${x! + 10} ${y! - 18} ${x! + 26} ${y! - 48}H${x! + width! - 24}Q${x! + width! - 8} ${y! - 18} ${x! + width! + 20} ${y! + 8}Z`,
        INK,
        1.8,
      ),
      times(7, (tile) => line(`M${x! + 18 + tile * (width! - 36) * 0.166} ${y! - 44}q-4 26-6 48`, INK, 1, faint(0.6))),
      line(`M${x} ${y! + 8}V${y! + 172}M${x! + width!} ${y! + 8}V${y! + 168}`, INK, 1.6),
      [0.2, 0.62].map((place) =>
        line(
          `M${x! + width! * place} ${y! + 52}h26v32h-26ZM${x! + width! * place + 13} ${y! + 52}v32M${x! + width! * place} ${y! + 68}h26`,
          INK,
          1.6,
        ),
      ),
    ]),
    line(
      "M338 394Q400 290 480 288T622 394M384 394Q410 324 480 322T578 394M352 372L334 372M368 344L350 338M396 314L384 302M436 296L432 282M526 296L532 282M566 316L578 304M594 346L610 340",
      INK,
      1.8,
    ),
    line(
      "M416 450Q500 474 594 446L576 470Q500 488 436 472ZM524 414L566 366M240 432h60M330 500h80M620 494h90M700 440h50M470 512h44",
      INK,
      1.8,
    ),
    disc(509, 404, 8, "#e9b892", outline(INK, 1.6)),
    shape("M492 402L509 388L526 402Z", "#d9b06a", outline(INK, 1.6)),
    times(5, (swatch) =>
      box(
        812 + swatch * 20,
        510,
        15,
        11,
        ["#a9cfd0", "#56626d", "#d84a35", "#9dba84", "#d9b06a"][swatch]!,
        2,
        faint(0.8),
      ),
    ),
  ),

  "glossy-spheres": drawing(
    960,
    540,
    sky("#e6e0ff", "#ffe0ec"),
    ["#7b6cf6", "#ff7eb3", "#4fd1c5", "#ffc46b"].map(
      (colour, index) =>
        `<radialGradient id="ball${index}" cx="0.35" cy="0.3" r="0.75"><stop stop-color="#fff"/><stop offset="0.55" stop-color="${colour}"/></radialGradient>`,
    ),
    [130, 84, 60, 44, 30, 22].map((radius, ball) => {
      // Columns are listed by hand in the same order as the radii, so a new ball needs an entry in
      // both lists; the `!` only tells the compiler that one is there. The balls run from the
      // largest to the smallest, which is also from back to front, because later ones are painted
      // over earlier ones.
      const x = [640, 440, 830, 320, 545, 220][ball]!;
      // The height at which the ball touches the ground: 410 for the first, then 12 lower in the
      // picture for each next one, down to 470. Together with the shrinking radii this makes the
      // small balls seem to lie nearer the viewer. Shadow and ball are both placed from this
      // value, so moving it keeps them in contact.
      const floor = 410 + ball * 12;
      // The shadow comes first, so the ball stands on it. It is shifted right by a quarter of the
      // radius, away from the highlight at the upper left of the gradients, and flattened to a
      // seventh. The ball's centre is one radius above the ground. For the first ball this gives a
      // shadow centred on (672.5, 410), about 18.57 high on either side, and a ball centred on
      // (640, 280). There are four gradients for six balls, so balls 4 and 5 use the first two
      // again.
      return [
        oval(x + radius / 4, floor, radius, radius / 7, "#503a8a", faint(0.15)),
        disc(x, floor - radius, radius, `url(#ball${ball % 4})`),
      ];
    }),
  ),

  "lakeside-house": drawing(
    960,
    540,
    sky("#27406b", "#e8b08a"),
    ridge(290, 34, 6, "#34486a"),
    box(0, 380, 960, 160, "#263b5c"),
    [at(0, 380), `transform="translate(0 384) scale(1 -0.8)" ${faint(0.25)}`].map((place) =>
      group(
        place,
        box(250, -95, 470, 90, "#ffcf87"),
        times(9, (post) => box(250 + post * 58, -95, 5, 90, "#2a2523")),
        box(380, -185, 400, 82, "#d9d6d0"),
        box(560, -168, 195, 50, "#ffdca3"),
        box(215, -107, 565, 14, "#efece6"),
        box(180, -8, 640, 10, "#8a6a4c"),
      ),
    ),
  ),

  "sales-dashboard": drawing(
    960,
    600,
    ground("#f3f5f9"),
    box(0, 0, 170, 600, "#1d2540"),
    times(5, (row) => box(24, 60 + row * 48, 122, 22, row === 0 ? "#5b7cfa" : "#39436a", 6)),
    ["订单 1,284", "访客 9,630", "转化 13.3%"].map((figure, card) => [
      box(200 + card * 250, 40, 230, 110, "#fff", 14),
      words(315 + card * 250, 105, 28, "#1d2540", figure),
    ]),
    box(200, 175, 480, 385, "#fff", 14),
    [120, 170, 150, 220, 200, 270, 310].map((height, day) =>
      box(235 + day * 61, 530 - height, 40, height, "#5b7cfa", 7),
    ),
    box(700, 175, 230, 385, "#fff", 14),
    disc(815, 320, 72, "none", outline("#ffc46b", 28)),
    line("M815 248A72 72 0 1 1 747 342", "#5b7cfa", 28),
    times(3, (row) => box(740, 445 + row * 32, 150 - row * 30, 12, "#dde2ee", 6)),
  ),

  "jazz-night-poster": drawing(
    600,
    800,
    ground("#f0e2c4"),
    disc(300, 300, 230, "#1f1d22"),
    times(7, (groove) => disc(300, 300, 110 + groove * 17, "none", outline("#46424c", 1.5))),
    disc(300, 300, 82, "#d9532c"),
    disc(300, 300, 8, "#f0e2c4"),
    words(300, 630, 84, "#1f1d22", "爵士之夜"),
    words(300, 680, 24, "#d9532c", "周六 20:00 · 河畔剧场"),
    times(15, (key) => box(key * 40, 720, 40, 80, "#fffaf0", 0, outline("#1f1d22", 2))),
    times(14, (key) => ([2, 6].includes(key % 7) ? "" : box(28 + key * 40, 720, 24, 48, "#1f1d22"))),
  ),
};
