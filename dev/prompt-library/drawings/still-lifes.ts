/*
 * Builds finished SVG pictures of products, food, rooms, icons and posters, stored by name and
 * ready as soon as the module has loaded. Each one is a single `drawing` call whose arguments are
 * painted in order, from the background to whatever lies in front. Parts are mostly drawn round
 * their own origin and then placed with `at`, so that one path can serve many positions, sizes and
 * angles. Helpers and loops may return nested arrays, which `drawing` flattens. Scattered details
 * take their numbers from `chance`, which keeps no state, so a picture comes out the same at each
 * run.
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
  shape,
  sky,
  times,
  words,
} from "./shapes.ts";

/**
 * The stalk end lies on (x, y) and the tip 150 times the scale above it. Turning happens round the
 * stalk end, so several leaves given the same point and different angles open like a fan, as the
 * -50, -22 and 8 degrees beside the perfume do. Positive angles lean to the right.
 */
export const leaf = (x: number, y: number, scale: number, degrees: number, fill: string) =>
  group(
    at(x, y, scale, degrees),
    shape("M0 0C-45-40-35-110 0-150C35-110 45-40 0 0Z", fill),
    line("M0 0V-125", "#fff", 2, faint(0.35)),
  );

/** A block in isometric view, standing on the point (x, y) of the floor. */
export function block(x: number, y: number, z: number, [width, depth, height]: number[], colour: string): string[] {
  // Projects a corner, given as an offset from the block's own position, onto the 700 by 700
  // picture. The floor's origin is at (350, 330). One unit of x goes 0.866 right and 0.5 down, one
  // of y goes 0.866 left and 0.5 down, and z goes straight up. For the block at (135, 105, 0) with
  // height 42, the offset (0, 0, 42) lands on (350 + 30 * 0.866, 330 + 120 - 42), about (376,
  // 408).
  const point = (a: number, b: number, c: number) =>
    `${350 + (x + a - y - b) * 0.866} ${330 + (x + a + y + b) / 2 - z - c}`;
  // Elements of a plain number array may be missing as far as the compiler knows. A missing one
  // counts as 0 and leaves the block flat in that direction.
  const [w = 0, d = 0, h = 0] = [width, depth, height];
  // The side at the far end of y, which faces down and left in the picture. Its corners go round
  // the face, top edge first, then back along the bottom; another order would cross the outline
  // over itself.
  const left = `M${point(0, d, h)}L${point(w, d, h)}L${point(w, d, 0)}L${point(0, d, 0)}Z`;
  // The side at the far end of x, facing down and right. It shares the upright edge at (w, d) with
  // the left face, and that edge is the one nearest the viewer.
  const right = `M${point(w, 0, h)}L${point(w, d, h)}L${point(w, d, 0)}L${point(w, 0, 0)}Z`;
  // The floor outline lifted by the block's height. The three other faces are turned away from the
  // viewer and are not drawn.
  const top = `M${point(0, 0, h)}L${point(w, 0, h)}L${point(w, d, h)}L${point(0, d, h)}Z`;
  // One path fills all three faces with the plain colour, then thin dark layers shade the left
  // side by 10% and the right by 22%, so the light seems to come from above and the left. Nothing
  // sorts blocks by depth: callers must list those further back first, as the room does with
  // floor, walls and then furniture.
  return [shape(top + left + right, colour), shape(left, "#203", faint(0.1)), shape(right, "#203", faint(0.22))];
}

/**
 * The order matters: each mark is matched by index with a pair of colours in "weather-icon-set",
 * so both lists must be changed together. The marks are centred on the origin and fit inside a
 * tile that reaches 90 each way. Repeated rays are joined by hand, because adding an array to a
 * string would put commas into the markup. Eight rays at 45 degrees complete the sun, while three
 * full lines at 60 degrees give the six arms of the snowflake.
 */
const WEATHER_MARKS = [
  disc(0, 0, 30, "#fff") + times(8, (ray) => line("M0-44V-56", "#fff", 8, at(0, 0, 1, ray * 45))).join(""),
  shape("M-32 30a24 24 0 0 1 0-48a34 34 0 0 1 64 4a22 22 0 0 1 0 44Z", "#fff"),
  shape("M0-52C50 10 36 48 0 48S-50 10 0-52Z", "#fff"),
  shape("M12-54L-32 8H-4L-12 54L32-10H4Z", "#fff"),
  times(3, (ray) => line("M0-48V48M-12-40L0-28L12-40M-12 40L0 28L12 40", "#fff", 7, at(0, 0, 1, ray * 60))).join(""),
  shape("M8-48A48 48 0 1 0 48 14A40 40 0 0 1 8-48Z", "#fff"),
];

/**
 * Symmetry and alignment are computed in several pictures. The headphones draw one ear cup and
 * mirror it with a scale of -1 round x 350, so an edit changes both sides. In the habit list the
 * text is centred, so its x is moved by half its width: four characters of size 19 give 70 + 38 =
 * 108, which puts the left edge back on 70 in each row. Gradient and clip ids include the index
 * wherever a loop defines more than one.
 */
export const stillLifes = {
  "perfume-still-life": drawing(
    700,
    700,
    sky("#f3dfd3", "#e6bfae"),
    shape("M190 540V280a160 160 0 0 1 320 0V540Z", "#fbf0e6"),
    box(0, 540, 700, 160, "#d9a893"),
    fade("glass", "#fbd9a0", "#dd8a4a"),
    [-50, -22, 8].map((degrees) => leaf(170, 545, 1.3, degrees, "#7f9272")),
    box(210, 510, 280, 90, "#f6ebe0"),
    oval(350, 600, 140, 24, "#f6ebe0"),
    oval(350, 510, 140, 24, "#fffaf3"),
    oval(372, 512, 90, 11, "#000", faint(0.1)),
    box(275, 310, 150, 200, "url(#glass)", 22),
    box(287, 326, 12, 166, "#fff", 6, faint(0.5)),
    box(330, 288, 40, 24, "#c79a4b"),
    box(315, 232, 70, 60, "#33292a", 8),
    box(312, 385, 86, 56, "#fffaf3", 3),
    words(355, 421, 22, "#33292a", "晨雾"),
  ),

  "headphones-main-image": drawing(
    700,
    700,
    sky("#ffffff", "#e9edf3"),
    oval(350, 600, 190, 16, "#1c2740", faint(0.12)),
    line("M185 400V320a165 175 0 0 1 330 0V400", "#263a63", 30),
    line("M225 235a150 150 0 0 1 250 0", "#41598c", 34),
    [1, -1].map((side) =>
      group(
        `transform="translate(350 0) scale(${side} 1)"`,
        box(-150, 350, 62, 200, "#1a2744", 30),
        box(-208, 365, 80, 170, "#41598c", 38),
        box(-194, 395, 8, 100, "#fff", 4, faint(0.3)),
        box(-172, 335, 14, 50, "#d9b36c", 5),
      ),
    ),
  ),

  "ramen-top-view": drawing(
    700,
    700,
    ground("#23414d"),
    times(14, (index) => line(`M0 ${index * 54}H700`, "#fff", 1, faint(0.07))),
    disc(345, 375, 262, "#000", faint(0.25)),
    disc(335, 355, 260, "#f5efe2"),
    disc(335, 355, 238, "none", outline("#c8493a", 5)),
    disc(335, 355, 218, "#d99845"),
    times(11, (index) =>
      line(
        `M${200 + index * 9} ${430 + index * 6}a${125 - index * 7} ${125 - index * 7} 0 1 1 ${200 - index * 14} 20`,
        "#f7dc94",
        8,
      ),
    ),
    box(0, 0, 90, 130, "#1f3326", 4, at(350, 130, 1, 18)),
    [
      [235, 300],
      [225, 385],
    ].map(([x, y]) => [
      disc(x!, y!, 62, "#a85d3d"),
      disc(x!, y!, 52, "#eab99b"),
      line(`M${x! - 24} ${y}a24 24 0 1 1 24 24`, "#fbe6d3", 6),
    ]),
    [
      [440, 370],
      [395, 465],
    ].map(([x, y]) => [oval(x!, y!, 54, 43, "#fffaf0"), disc(x!, y!, 25, "#f59a23")]),
    times(20, (index) =>
      disc(310 + chance(index) * 70, 310 + chance(index + 30) * 80, 7, "none", outline("#5fa044", 5)),
    ),
    line("M640 110L610 640M672 116L632 642", "#d9b27c", 11),
  ),

  "lemon-soda-ad": drawing(
    600,
    800,
    sky("#bdeee0", "#fdf6c4"),
    times(26, (index) =>
      disc(
        chance(index) * 600,
        200 + chance(index + 40) * 560,
        4 + chance(index + 80) * 14,
        "none",
        outline("#fff", 3),
      ),
    ),
    [
      [130, 590, 1.1],
      [480, 380, 0.8],
      [470, 660, 0.6],
    ].map(([x, y, scale]) =>
      group(
        at(x!, y!, scale),
        disc(0, 0, 90, "#5fab3a"),
        disc(0, 0, 80, "#f6fbdf"),
        times(8, (part) => shape("M0-8L-24-68Q0-78 24-68Z", "#b4d957", at(0, 0, 1, part * 45))),
      ),
    ),
    leaf(190, 400, 0.9, -50, "#3f9d68"),
    group(
      at(305, 490, 1, 9),
      box(-84, -205, 168, 410, "#cfd6da", 18),
      box(-98, -185, 196, 370, "#1f9d7e", 26),
      shape("M-98 40Q-40-10 0 40T98 30V150H-98Z", "#d9ea7a"),
      box(-78, -165, 14, 330, "#fff", 7, faint(0.3)),
      words(6, -60, 54, "#fff", "青柠"),
    ),
    words(300, 150, 62, "#146b58", "一口入夏", 'letter-spacing="8"'),
  ),

  "weather-icon-set": drawing(
    780,
    560,
    ground("#f3f4f8"),
    [
      ["#ffc24b", "#ff8a3c"],
      ["#8fd0ff", "#4a90f0"],
      ["#4fd9d0", "#1f9fc2"],
      ["#b18cff", "#6a4be0"],
      ["#a9c4e8", "#6f8fc4"],
      ["#46508f", "#1e2350"],
    ].map(([top, bottom], index) =>
      group(
        at(160 + (index % 3) * 230, 165 + Math.floor(index / 3) * 230),
        fade(`tile${index}`, top!, bottom!),
        box(-88, -78, 176, 176, bottom!, 44, faint(0.2)),
        box(-90, -90, 180, 180, `url(#tile${index})`, 44),
        WEATHER_MARKS[index]!,
      ),
    ),
  ),

  "isometric-study": drawing(
    700,
    700,
    ground("#dfe3f5"),
    block(-14, -14, -16, [314, 314, 16], "#e8c49a"),
    block(-14, -14, 0, [14, 314, 220], "#fbe9dc"),
    block(0, -14, 0, [300, 14, 220], "#fdf1e4"),
    block(150, 0, 95, [110, 3, 95], "#a9dcf5"),
    block(110, 130, 0, [160, 140, 2], "#e58f7a"),
    block(0, 150, 0, [26, 120, 170], "#b9825a"),
    times(18, (index) =>
      block(
        24,
        160 + (index % 6) * 17,
        15 + Math.floor(index / 6) * 52,
        [6, 13, 28 + chance(index) * 12],
        ["#e3604f", "#f4c95d", "#5aa9a0", "#fdf6ec"][index % 4]!,
      ),
    ),
    block(70, 8, 0, [10, 66, 64], "#c9976a"),
    block(220, 8, 0, [10, 66, 64], "#c9976a"),
    block(62, 4, 64, [176, 76, 9], "#f2d3a8"),
    block(90, 20, 73, [64, 5, 46], "#46508f"),
    block(95, 42, 73, [54, 22, 3], "#fff"),
    block(135, 105, 0, [46, 46, 42], "#5aa9a0"),
    block(135, 145, 42, [46, 8, 44], "#5aa9a0"),
    block(255, 20, 0, [32, 32, 36], "#fff"),
    [-35, 0, 35].map((degrees) => leaf(553, 447, 0.55, degrees, "#4f9a62")),
  ),

  "shiba-avatar": drawing(
    700,
    700,
    ground("#9fd6cb"),
    disc(350, 350, 280, "#d4efe6"),
    oval(350, 700, 200, 190, "#e79a4b"),
    shape("M160 290L175 105L315 190ZM540 290L525 105L385 190Z", "#e79a4b", outline("#e79a4b", 30)),
    shape("M190 230L195 140L265 185ZM510 230L505 140L435 185Z", "#fbd9c0"),
    shape("M210 520H490L350 670Z", "#d8483f"),
    oval(350, 365, 220, 190, "#e79a4b"),
    shape("M140 420Q220 340 300 385Q350 320 400 385Q480 340 560 420Q510 555 350 555T140 420Z", "#fff6e8"),
    [265, 435].map((x) => [
      disc(x, 335, 19, "#33241f"),
      disc(x + 6, 328, 6, "#fff"),
      oval(x, 278, 21, 13, "#fff6e8"),
      oval(x * 1.6 - 210, 425, 28, 16, "#f6a8a0"),
    ]),
    box(328, 440, 44, 56, "#ee7f82", 22),
    oval(350, 392, 27, 19, "#33241f"),
    line("M295 432Q325 465 350 425Q375 465 405 432M350 400V425", "#33241f", 8),
  ),

  "potion-game-assets": drawing(
    780,
    560,
    ground("#241f38"),
    ["#f0506a", "#4aa8ff", "#62d96b", "#ffc93e", "#b678ff", "#4fe3d8"].map((colour, index) => {
      // Three outlines serve six potions, so the lower row repeats the upper in other colours.
      // They share a neck from -16 to 16 at y -55, which lets one cork fit them all, and they stay
      // within the liquid box's 60 on either side and its lower edge at 72.
      const flask = [
        "M-16-55V-32A52 52 0 1 0 16-32V-55Z",
        "M-16-55V-20L-56 58Q-58 68-46 68H46Q58 68 56 58L16-20V-55Z",
        "M-16-55V-32L-52 5L-30 68H30L52 5L16-32V-55Z",
      ][index % 3]!;
      // The liquid is a plain box cut to the flask's outline, so its surface is level at y 2 in
      // any flask. Glass goes beneath it and the outline, cork and bubbles on top. The clip is
      // written inside the moved group and uses the same local coordinates as the box. With three
      // in a row, index 4 is centred on (390, 395).
      return group(
        at(160 + (index % 3) * 230, 165 + Math.floor(index / 3) * 230),
        box(-98, -98, 196, 196, "#342c52", 20, outline("#a58a55", 4)),
        disc(0, 14, 74, colour, faint(0.14)),
        `<clipPath id="flask${index}">${shape(flask, "#000")}</clipPath>`,
        shape(flask, "#ffffff30"),
        box(-60, 2, 120, 70, colour, 0, `clip-path="url(#flask${index})"`),
        line(flask, "#e9e6fa", 5),
        box(-20, -74, 40, 22, "#b5814f", 6),
        disc(12, 26, 7, "#fff", faint(0.6)),
        disc(-10, 44, 4, "#fff", faint(0.6)),
      );
    }),
  ),

  "habit-app-screen": drawing(
    600,
    850,
    ground("#dcebe2"),
    box(115, 40, 370, 770, "#1d2a26", 52),
    box(127, 52, 346, 746, "#fbfcf9", 42),
    box(260, 68, 80, 20, "#1d2a26", 10),
    words(215, 150, 30, "#1d2a26", "今日习惯"),
    disc(300, 285, 82, "none", outline("#e3efe7", 22)),
    line("M300 203A82 82 0 1 1 218 285", "#35a673", 22),
    words(300, 300, 42, "#1d2a26", "3 / 4"),
    ["晨间拉伸", "阅读半小时", "喝八杯水", "早点睡觉"].map((label, index) =>
      group(
        at(152, 420 + index * 84),
        box(0, 0, 296, 68, "#eff4ef", 18),
        box(14, 14, 40, 40, ["#f7b955", "#7aa7f0", "#56c7d1", "#a98be6"][index]!, 12),
        words(70 + label.length * 9.5, 41, 19, "#1d2a26", label),
        disc(260, 34, 15, index < 3 ? "#35a673" : "#d5dfd7"),
        index < 3 ? line("M253 34l5 6l10-11", "#fff", 3) : "",
      ),
    ),
  ),

  "coffee-infographic": drawing(
    900,
    560,
    ground("#f7efe2"),
    words(450, 100, 44, "#4a2c1d", "一杯咖啡的配方", 'letter-spacing="4"'),
    Object.entries({ 浓缩: [50, 0, 0], 美式: [50, 0, 100], 拿铁: [50, 100, 0], 玛奇朵: [50, 32, 0] }).map(
      ([name, [coffee = 0, milk = 0, water = 0]], index) => {
        // Stands on y 0 with its rim at -170, so amounts can be used directly as heights above the
        // base. The handle is added only when the outline is drawn; as part of the clip it would
        // fill with coffee.
        const cup = "M-72-170H72L56-16Q54 0 38 0H-38Q-54 0-56-16Z";
        // The lighter liquid goes first, from the surface down past the base, where the clip ends
        // it; coffee then covers the bottom. For 50 coffee and 100 milk the surface is at -150 and
        // coffee begins at -50. Espresso has nothing else in it, so coffee hides the first box
        // completely. The upper layer has a single colour, milk's if there is any, which suits
        // these recipes because none has both milk and water.
        return group(
          at(140 + index * 200, 360),
          `<clipPath id="cup${index}">${shape(cup, "#000")}</clipPath>`,
          group(
            `clip-path="url(#cup${index})"`,
            box(-80, -coffee - milk - water, 160, 170, milk ? "#ecd2a8" : "#a9d3e0"),
            box(-80, -coffee, 160, coffee, "#5d3620"),
          ),
          line(`${cup}M69-138C112-138 108-70 62-70`, "#4a2c1d", 6),
          words(0, 54, 26, "#4a2c1d", name),
        );
      },
    ),
    Object.entries({ 咖啡: "#5d3620", 牛奶: "#ecd2a8", 热水: "#a9d3e0" }).map(([name, colour], index) => [
      disc(290 + index * 140, 492, 11, colour),
      words(332 + index * 140, 499, 19, "#7a5c48", name),
    ]),
  ),

  "geometric-poster": drawing(
    600,
    800,
    ground("#f1e9d8"),
    times(12, (index) => {
      // The tile takes entry (index * 2) % 5 and the form on it lies 1, 2 or 3 entries further on,
      // so the two never match. Tile 7 takes entry 4 and its form entry 1. The last colour equals
      // the poster's ground.
      const colours = ["#d8452f", "#1f4e8c", "#f0b429", "#1d1d22", "#f1e9d8"];
      // Each run of four tiles uses all four forms once, and `index >> 2` makes each run begin
      // with a different one: 0, 3, 2, 1, then 1, 0, 3, 2, then 2, 1, 0, 3. The forms stay within
      // 100 of the centre, so they do not spill into a neighbour.
      const form = [
        "M-100-100H100A200 200 0 0 1-100 100Z",
        "M-100 0a100 100 0 0 1 200 0ZM-100 100a100 100 0 0 1 200 0Z",
        "M-100-100L100 100H-100Z",
        "M-70 0a70 70 0 1 1 140 0a70 70 0 1 1-140 0Z",
      ][(index * 3 + (index >> 2)) % 4]!;
      // Centres lie 200 apart from (100, 100) to (500, 700), so twelve tiles of 200 cover the
      // poster without gaps. `chance` stays below 1, which gives turns of 0, 90, 180 or 270
      // degrees. A square looks the same after a quarter turn, so only the form seems to move.
      return group(
        at(100 + (index % 3) * 200, 100 + Math.floor(index / 3) * 200, 1, Math.floor(chance(index) * 4) * 90),
        box(-100, -100, 200, 200, colours[(index * 2) % 5]!),
        shape(form, colours[(index * 2 + 1 + (index % 3)) % 5]!),
      );
    }),
  ),

  "botanical-line-art": drawing(
    600,
    800,
    ground("#faf5ec"),
    disc(370, 280, 150, "#ecc9ae"),
    oval(210, 470, 110, 140, "#cfd8bf", faint(0.7)),
    line("M255 540C200 620 215 720 260 730H340C385 720 400 620 345 540V510H255Z", "#33302c", 3),
    [-24, 2, 27].map((degrees, stem) =>
      group(
        at(300, 520, stem === 1 ? 1.15 : 0.95, degrees),
        line("M0 0V-320", "#33302c", 2.5),
        times(7, (index) =>
          line(
            "M0 0C-20-20-16-52 0-72C16-52 20-20 0 0V-50",
            "#33302c",
            2.2,
            at(0, -110 - index * 35, 0.9 - index * 0.04, index === 6 ? 0 : index % 2 ? 48 : -48),
          ),
        ),
      ),
    ),
  ),
};
