// The library's drawings with people and characters in them.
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
  ridge,
  shape,
  sky,
  stars,
  times,
  words,
} from "./shapes.ts";

/**
 * Used for the face in bust, and for face, neck and hands in figure unless another skin is given.
 * The neck in bust has a darker colour of its own, which a change here doesn't reach.
 */
const SKIN = "#f6cfb2";
/**
 * Besides outlines, this is the default for legs and hair in figure, and the colour of the pupils
 * in bust. A new value therefore also recolours people drawn without their own hair or legs, such
 * as the one in autumn-lookbook.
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
 * With one colour for coat, legs, hair and skin, the overlapping parts of figure merge into a flat
 * shape. What should belong to it must be drawn in the same colour, as the skirt in seaside-couple
 * is. Another colour stands out, as the scarf in rooftop-stargazer does.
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
 * The wedges fan out from the origin, so the group around them sets their centre. 24 turns of 15
 * degrees make the full 360. A wedge is 90 wide at a distance of 900, about 6 degrees, which
 * leaves about 9 degrees of background before the next. The length must reach the farthest corner:
 * in podcast-cover that is about 769 away from (720, 270), in hero-comic-page about 600 from (300,
 * 520).
 */
const rays = (colour: string) => times(24, (ray) => shape("M0 0L900-45V45Z", colour, at(0, 0, 1, ray * 15)));
/**
 * The border is part of the panel, so what is drawn later can cover it and must be kept inside by
 * its own numbers. In hero-comic-page the first panel runs from 20 to 350 across and down to 240.
 * Its houses run from 25 to 343 and stand on 237, because a house's height grows by as much as its
 * top rises.
 */
const frame = (x: number, y: number, width: number, height: number, fill: string) =>
  box(x, y, width, height, fill, 0, outline(INK, 5));

/**
 * Later parts cover earlier ones, so backgrounds come first, and a robe or hat follows the figure
 * that wears it. A figure's origin is at its feet: in autumn-lookbook, at 730 with a scale of 1.8,
 * its 300 become 540 and the head ends near 190. In hero-comic-page the cape comes before the
 * figure and the emblem after it, in a second group whose position, scale and turn must stay equal
 * to the first's. Calls of chance for x and y take different numbers, since equal ones would put
 * the spots on one line.
 */
export const people = {
  "window-portrait": drawing(
    600,
    750,
    sky("#d9c8b0", "#8f7a66"),
    times(14, (spot) => disc(chance(spot) * 600, chance(spot + 40) * 480, 24 + spot * 3, "#fff3d6", faint(0.2))),
    group(at(320, 330, 1.2), bust("#4a2f25", "#f3ead9")),
    shape("M0 0H190L420 750H0Z", "#fff6dd", faint(0.16)),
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
    ground("#efe6d8"),
    shape("M130 690V300a170 170 0 0 1 340 0V690Z", "#b5573a"),
    box(0, 690, 600, 110, "#d8c9b2"),
    oval(310, 735, 110, 12, "#000", faint(0.12)),
    group(at(300, 730, 1.8), figure("#d9a866"), line("M-36-160H36M-14-232L0-190L14-232", "#8a5f2c", 5)),
    words(300, 85, 40, "#5b3626", "AUTUMN", 'letter-spacing="14"'),
  ),

  "seaside-couple": drawing(
    960,
    540,
    sky("#6d5aa8", "#f28f7b", "#ffd9a0"),
    disc(480, 340, 120, "#fff1c9"),
    box(0, 350, 960, 190, "#c9718a"),
    times(6, (wave) => box(380 + wave * 9, 362 + wave * 15, 200 - wave * 18, 4, "#ffe3b3", 2)),
    ridge(470, 8, 2, "#3a2745"),
    group(at(440, 485, 0.85), silhouette("#3a2745")),
    group(at(518, 485, 0.78), silhouette("#3a2745"), shape("M-34-150L-62-60H62L34-150Z", "#3a2745")),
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
    ground("#ffd23e"),
    group(at(300, 520), rays("#ff9f1c")),
    frame(20, 20, 330, 220, "#27346b"),
    times(8, (house) => box(25 + house * 40, 237 - 50 - chance(house) * 90, 38, 50 + chance(house) * 90, INK)),
    disc(290, 70, 26, "#fff6d0"),
    frame(365, 20, 215, 220, "#fff"),
    words(472, 148, 54, "#e5484d", "救命!"),
    group(at(300, 750, 1.5, -6), shape("M-30-230L-150-40Q-20-90 120-50L30-230Z", "#e5484d"), figure("#2f6fe0")),
    group(at(300, 750, 1.5, -6), shape("M4-215L-14-180H0L-4-155L15-190H2Z", "#ffd23e"), box(-20, -274, 40, 9, INK, 4)),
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
