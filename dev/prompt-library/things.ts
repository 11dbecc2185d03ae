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

/** Lets the edges of a group of `washed` shapes run like paint on wet paper. */
const wash =
  '<filter id="wash"><feTurbulence baseFrequency="0.03" numOctaves="3"/><feDisplacementMap in="SourceGraphic" scale="11"/></filter>';
/**
 * The noise in `wash` feeds the displacement map after it, which moves a point by up to half of
 * its scale, 5.5 units, along each axis. The reference finds that filter by its id, so a picture
 * that uses `washed` must list `wash` among its parts too. It is set on a whole group, so
 * overlapping shapes are bent together as one image and not each on its own.
 */
const washed = 'filter="url(#wash)"';

/** Short strokes of a loaded brush, all over a band of the picture. */
const strokes = (count: number, top: number, height: number, degrees: number, colours: string[]) =>
  times(count, (index) => {
    // The width is fixed at 960, that of the one picture that uses these strokes. `top` and 777
    // are added so that the draws take different numbers: the call with `top` 315 places its
    // strokes across from 315 on, while the call with 0 and 300 strokes stops at 299, so the field
    // doesn't repeat the sky's row of positions. The tilt is added to `degrees` in the same way,
    // and the height to `top`: 315 + 225 ends at the lower edge, 540.
    const place = at(chance(index + top) * 960, top + chance(index + 777) * height, 1, degrees + chance(index) * 40);
    // The curve runs from -18 to 18 around the origin, so `place` moves and turns it about its own
    // middle. Its control point at -7 lifts it by 3.5 units halfway. Colours repeat in order: with
    // four of them, stroke 5 takes colour 1. An empty list would yield undefined here, which the
    // `!` hides from the type checker.
    return line("M-18 0Q0-7 18 0", colours[index % colours.length]!, 9, place);
  });

/**
 * Returns a list and not one shape, which the pictures accept at any depth among their parts. The
 * small disc comes second because later shapes cover earlier ones.
 */
const wheel = (x: number, y: number, radius: number) => [
  disc(x, y, radius, "#1c1c22"),
  disc(x, y, radius / 2, "#cfd3da"),
];

/**
 * The pictures are drawn once, when the module loads, so the helpers they use must be defined
 * above. Each gives its width and height, then its parts from back to front, since later parts
 * paint over earlier ones. A part may be a string, a nested list or "" for nothing. The piano keys
 * in the poster use the last: 15 white keys of 40 fill the width of 600, dark key 0 spans 28 to 52
 * around the border at 40, and keys 2, 6, 9 and 13 are left out, since `key % 7` is 2 or 6.
 */
export const things = {
  "coast-roadster": drawing(
    960,
    540,
    sky("#8fc9ea", "#fbe7c6"),
    ridge(250, 26, 4, "#8aa7b8"),
    box(0, 285, 960, 120, "#3f93b8"),
    box(0, 400, 960, 140, "#4a4a52"),
    line("M0 360H960", "#f2efe8", 10),
    times(6, (dash) => box(dash * 180, 505, 90, 7, "#f2efe8")),
    oval(480, 468, 270, 12, "#000", faint(0.3)),
    shape("M220 430V385Q230 360 330 352L400 298H540L620 352Q735 362 745 400V430Z", "#d7322e"),
    shape("M362 352L408 311H533L590 352Z", "#c8e6f2"),
    line("M250 382H700", "#fff", 3, faint(0.5)),
    [330, 635].map((x) => wheel(x, 428, 42)),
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
    ground("#fff"),
    oval(350, 510, 250, 16, "#000", faint(0.1)),
    shape("M110 420V260Q170 310 240 262L280 235Q380 345 520 362Q600 375 600 425Z", "#e9edf2"),
    shape("M110 420V300Q190 330 200 420Z", "#ff7a45"),
    shape("M490 358Q600 372 600 425H470Z", "#c9d2de"),
    times(5, (lace) => line("M12-14L-14 20", "#27346b", 7, at(300 + lace * 33, 275 + lace * 18))),
    box(98, 415, 514, 52, "#f7f1e3", 24),
    box(112, 458, 486, 14, "#c98f55", 7),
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
    800,
    600,
    sky("#1f1812", "#43321f"),
    wash,
    group(
      washed,
      box(-20, 430, 840, 190, "#5e3b20"),
      shape("M120 430H520L560 600H170Z", "#e6dcc3"),
      shape("M520 450C420 400 470 280 530 250L515 150H625L610 250C680 280 720 400 620 450Z", "#3f5f7d"),
      oval(525, 330, 12, 44, "#fff", faint(0.3)),
      [230, 345, 440].map((x, pear) =>
        group(
          at(x, 470 + pear * 12, 1, pear * 14 - 12),
          shape("M0 0C-80 0-60-80-28-105C-24-165 24-165 28-105C60-80 80 0 0 0Z", "#cfa935"),
          oval(-20, -58, 12, 22, "#f7e594"),
          line("M0-148L8-175", "#5e3b20", 6),
        ),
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
        // Stem, petals and centre share this point, so a flower moves as a whole. Across, the
        // flowers stand at 130, 215, 300, 385 and 470. Every stem starts at 300, 740 and bends
        // through a point straight below its flower, which leaves the middle one upright. Petals
        // turn in steps of 72 degrees and reach 12 units past the centre, so their translucent
        // reds deepen where they overlap.
        const [x, y] = [130 + flower * 85, 190 + chance(flower + 3) * 260];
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
    ground("#fbf8f0"),
    wash,
    group(
      washed,
      oval(480, 130, 430, 90, "#bcd6e6", faint(0.5)),
      box(40, 370, 880, 135, "#7fb2bd", 40, faint(0.55)),
      [70, 200, 640, 770].map((x, house) => {
        // Alternates between 190 and 230. The walls are 370 - `top` high, 180 or 140, so each
        // house ends at 370, where the water begins. Roof, window and red oval are measured from
        // `top` and move along with it. The roof is 148 wide against walls of 120, so it juts out
        // by 14 on both sides.
        const top = 190 + (house % 2) * 40;
        return [
          box(x, top, 120, 370 - top, "#e9e4d8"),
          shape(`M${x - 14} ${top}l30-40h88l30 40Z`, "#4a5361", faint(0.85)),
          box(x + 42, top + 40, 34, 40, "#4a5361", 0, faint(0.7)),
          oval(x + 104, top + 26, 9, 13, "#dc4a3a"),
        ];
      }),
      shape("M320 372Q480 190 640 372H560Q480 262 400 372Z", "#8d949b", faint(0.85)),
      shape("M410 440Q490 475 570 435Z", "#5b4636"),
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
      // Matched to the radii by position, so a seventh radius needs a seventh place here, or its
      // coordinates become NaN. The gradients are fewer than the balls: `ball % 4` gives balls 4
      // and 5 the first two again, and the 4 has to follow the number of colours above.
      const x = [640, 440, 830, 320, 545, 220][ball]!;
      // The height at which a ball touches the ground. The centre lies one radius above it: ball 0
      // has its centre at 280 and its lowest point at 410. Each later ball stands 12 lower and is
      // painted later, so it appears nearer. The shadow is centred on this line and drawn first,
      // so the ball hides part of it.
      const floor = 410 + ball * 12;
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
