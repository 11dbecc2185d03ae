// The library's drawings that look printed or brushed on paper, and a bottle in water.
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
  times,
  words,
} from "./shapes.ts";

/**
 * Colour of the eyes, whiskers and thin loose strokes of the koi picture. It stays private to this
 * module, so things.ts can use another ink under the same name.
 */
const INK = "#2b3033";

/** Swims upwards, 300 long, with the middle of its back on the origin. */
const koi = (body: string, marks: string, place: string) =>
  group(
    place,
    shape(
      "M0 96C-18 150-74 170-96 232C-52 214-22 206 2 172C22 208 56 220 92 224C66 176 16 150 0 96Z",
      body,
      faint(0.35),
    ),
    shape(
      "M-34-40C-84-34-108-2-112 34C-78 20-48 14-30 4ZM34-40C84-34 108-2 112 34C78 20 48 14 30 4Z",
      body,
      faint(0.35),
    ),
    shape("M0-150C44-144 48-60 34 6C26 52 12 92 0 120C-12 92-26 52-34 6C-48-60-44-144 0-150Z", body),
    marks && shape("M-8-96Q26-104 24-66T-14-40Q-34-66-8-96ZM2-4Q24 4 12 40T-16 30Q-14-2 2-4Z", marks),
    line("M0-60C7-10 5 50 0 96", "#f2ecdd", 3, faint(0.35)),
    [-22, 22].map((x) => disc(x, -118, 4.5, INK)),
    line("M-10-146q-16-14-26-10M10-146q16-14 26-10", INK, 2.5),
  );

/**
 * Ties a caption to a spot in the volcano picture. `to` is the rest of the pointer's path, such as
 * "L486 112", in the picture's own coordinates. The text is aligned at the end nearest the pointer
 * and grows towards the outer edge, so a longer caption never runs into the mountain. The default
 * colour suits the pale upper half; captions over the brown ground pass a light one.
 */
const label = (x: number, y: number, text: string, to: string, colour = "#3d3029") => {
  // 480 is half of the 960 wide picture that uses this helper, so the test tells which margin the
  // caption stands in. In a picture of another width the middle would have to change with it.
  const isLeft = x < 480;
  // The pointer starts 7 above the baseline, near the middle of letters of size 22, and the text
  // stands 8 away from it. For x 150 and y 96 the line leaves from (150, 89) and the text ends at
  // 142. The anchor goes in as a style because `words` already writes a text-anchor attribute: a
  // style wins over it, while a second attribute of that name would break the XML.
  return [
    line(`M${x} ${y - 7}${to}`, colour, 2),
    words(isLeft ? x - 8 : x + 8, y, 22, colour, text, `style="text-anchor:${isLeft ? "end" : "start"}"`),
  ];
};

/**
 * Drawn 104 wide round its own origin, then placed by `at`, so position, size and tilt can vary
 * without touching the paths. The strokes shrink along with the dough: at scale 0.5 the 2.5
 * outline shows as 1.25. On the plate the tilt `place * 9 - 18` runs from -18 to 18 degrees over
 * the five places.
 */
const dumpling = (x: number, y: number, scale = 1, degrees = 0) =>
  group(
    at(x, y, scale, degrees),
    shape("M-52 14Q-50-34 0-38T52 14Q24 30 0 30T-52 14Z", "#f7ecd4", outline("#b99d74", 2.5)),
    line("M-46 4q8-10 14-4q6-14 14-8q8-12 16-6q8-8 14 0q10-8 16 2q8-4 14 8", "#b99d74", 2.5),
  );

/**
 * The number has to stand just left of text that is centred, so its place depends on the text's
 * length. A Chinese character of size 23 is about 23 wide, hence about 11 for half of each. With
 * six characters at x 140 the disc is centred on 140 - 66 - 10 = 64 and ends at 80, while the text
 * begins near 85. Narrower Latin letters would leave a wider gap.
 */
const step = (x: number, y: number, number: string, text: string) => [
  disc(x - text.length * 11 - 10, y, 16, "#d6604a"),
  words(x - text.length * 11 - 10, y + 7, 19, "#fff", number),
  words(x + 14, y + 8, 23, "#4b3b30", text),
];

/**
 * Each value is a complete SVG string, built once when the module loads. Arguments are painted in
 * order, so whatever comes later covers what came before. Position also decides what a filter
 * touches: the fish and lily pads sit inside the group with the `bleed` filter and get ragged
 * edges, while the thin strokes and the red seal follow it and stay sharp. The dumplings are
 * likewise kept out of the `paint` group. The second koi passes empty `marks`, which adds nothing
 * to the output.
 */
export const prints = {
  "ink-koi": drawing(
    600,
    900,
    ground("#f2ecdd"),
    '<filter id="bleed" x="-20%" y="-20%" width="140%" height="140%"><feTurbulence baseFrequency="0.035" numOctaves="3"/><feDisplacementMap in="SourceGraphic" scale="9"/></filter>',
    fade("wet", "#3a4145", "#7d8587"),
    group(
      'filter="url(#bleed)"',
      shape(
        "M330-40C470-70 650 10 640 130C560 210 400 190 330 110Q370 90 360 60Q310 40 330-40Z",
        "#5c666a",
        faint(0.75),
      ),
      line("M440 60L610 120M440 60L420 160M440 60L530 165M440 60L600 40M440 60L360 20", "#f2ecdd", 4, faint(0.4)),
      shape("M560 190C640 180 680 240 660 300C600 330 530 300 520 250Q535 200 560 190Z", "#8d9596", faint(0.5)),
      koi("url(#wet)", "#c8493a", at(235, 395, 1.15, 28)),
      koi("#a4aaa8", "", at(385, 610, 1.05, 205)),
    ),
    line("M120 640Q180 720 290 748M470 330Q500 380 498 440M96 560Q110 610 134 640", INK, 2, faint(0.16)),
    box(498, 802, 40, 40, "#c8493a", 4),
    line("M508 812h20M508 822h20M518 812v20M508 832h20", "#f2ecdd", 3),
  ),

  "slow-type-poster": drawing(
    600,
    800,
    ground("#ddd6ca"),
    times(9, (band) => {
      // Strips are 57 high but start 62 apart, which leaves 5 of bare ground between them. The
      // nine run from 96 to 592 + 57 = 649.
      const top = 96 + band * 62;
      // The whole character is drawn nine times, each time cut down to one strip. Only the text's
      // x changes, not the strip, and the square of the band makes the slip grow: 262 at the top,
      // 314.5 for the orange band 5 and 396.4 at the bottom. The clip is far wider than the
      // picture, so it cuts above and below but not at the sides. Its id carries the band number
      // to keep the nine clips apart.
      return [
        `<clipPath id="band${band}"><rect x="-900" y="${top}" width="2400" height="57"/></clipPath>`,
        group(
          `clip-path="url(#band${band})"`,
          words(262 + band * band * 2.1, 592, 560, band === 5 ? "#e8652b" : "#211f24", "慢", 'style="font-weight:900"'),
        ),
      ];
    }),
    words(52, 745, 17, "#211f24", "take your time", 'style="text-anchor:start"'),
  ),

  "dumpling-recipe": drawing(
    960,
    640,
    ground("#fbf7ec"),
    '<filter id="paint" x="-20%" y="-20%" width="140%" height="140%"><feTurbulence baseFrequency="0.02" numOctaves="3"/><feDisplacementMap in="SourceGraphic" scale="12"/></filter>',
    words(64, 92, 50, "#4b3b30", "白菜猪肉饺子", 'style="text-anchor:start"'),
    words(66, 130, 21, "#a08a74", "三十个 · 四十分钟", 'style="text-anchor:start"'),
    line(
      "M196 268C250 190 300 190 350 262M430 330C470 420 520 420 560 330M640 262C690 190 740 190 780 262M800 380Q800 430 770 460",
      "#d6a58f",
      4,
      'stroke-dasharray="2 13"',
    ),
    group(
      'filter="url(#paint)"',
      oval(140, 306, 74, 30, "#c9ddd8"),
      shape("M70 296Q140 340 212 296Q206 380 140 382T70 296Z", "#9cc3bf"),
      shape("M84 292Q110 238 150 262T200 294Q140 322 84 292Z", "#f5e3bf"),
      oval(392, 300, 78, 30, "#e9c9b4"),
      shape("M316 292Q392 336 470 292Q462 378 392 380T316 292Z", "#d99c7d"),
      times(26, (piece) =>
        disc(
          340 + chance(piece) * 104,
          278 + chance(piece + 60) * 26,
          9,
          ["#8fb56a", "#e58f83", "#b9d08f"][piece % 3]!,
        ),
      ),
      disc(604, 306, 66, "#f5e3bf"),
      disc(604, 306, 26, "#e0a08d"),
      oval(820, 300, 80, 28, "#cfe3ea"),
      shape("M740 294Q820 336 902 294L890 368Q820 394 752 368Z", "#6f8791"),
      oval(640, 520, 190, 70, "#dbe7e6"),
      oval(640, 512, 150, 50, "#fdfbf4"),
      oval(880, 560, 46, 20, "#dbe7e6"),
      oval(880, 557, 32, 12, "#5b3a2c"),
    ),
    dumpling(806, 296, 0.5, -10),
    dumpling(842, 300, 0.5, 12),
    [
      [560, 500],
      [640, 488],
      [720, 502],
      [600, 532],
      [682, 534],
    ].map(([x, y], place) => dumpling(x!, y!, 0.8, place * 9 - 18)),
    [590, 650, 706].map((x) => line(`M${x} 436q-14-18 0-34t0-34`, "#c9c0b2", 4, faint(0.7))),
    step(140, 420, "1", "和面醒二十分"),
    step(392, 420, "2", "肉菜拌匀"),
    step(604, 205, "3", "对折捏紧"),
    step(826, 205, "4", "点三次水"),
    times(3, (print) => oval(240 + print * 26, 560 - print * 9, 10, 14, "#fff", outline("#eee4d2", 3))),
  ),

  "volcano-section": drawing(
    960,
    640,
    sky("#cfe2ea", "#f3ead9"),
    ridge(420, 22, 3, "#a9bcc0"),
    [
      [500, 110, 42],
      [545, 84, 54],
      [612, 66, 62],
      [692, 62, 52],
      [756, 74, 38],
    ].map(([x, y, radius]) => disc(x!, y!, radius!, "#8f8d92", faint(0.75))),
    box(0, 456, 960, 184, "#8a6a52"),
    box(0, 530, 960, 110, "#6d5142"),
    shape("M170 460Q370 400 440 160H480V460Z", "#7b7f6d"),
    shape("M170 460Q370 400 440 160H456Q420 360 300 460Z", "#949a83"),
    shape("M480 160H520Q590 400 790 460H480Z", "#b98b64"),
    times(4, (layer) => {
      // How far the layer has moved in under the slope: 0, 74, 148 and 222. Fractions of it shift
      // the curves and pull in the foot.
      const inner = layer * 74;
      // A thin band of rock that starts at the cut face, x 480, and falls to the foot at y 460.
      // The outer curve goes down, a step of 32 leads back along the foot, and the inner curve
      // returns. Layer 0 starts between y 212 and 240 and ends at x 760; layer 3 starts between
      // 392 and 414 and ends at 671.2. The magma pipe, from x 462 to 498, is painted later and
      // hides the blunt left ends.
      return shape(
        `M480 ${212 + layer * 60}Q${560 + inner * 0.5} ${300 + layer * 40} ${760 - inner * 0.4} 460H${728 - inner * 0.4}Q${545 + inner * 0.5} ${330 + layer * 36} 480 ${240 + layer * 58}Z`,
        "#7a5640",
      );
    }),
    shape("M440 160Q480 178 520 160L508 150H452Z", "#4b3a34"),
    shape(
      "M366 560C366 500 430 484 462 480V160H498V480C530 484 594 500 594 560C594 606 540 620 480 620S366 606 366 560Z",
      "#e2562f",
    ),
    shape(
      "M398 562C400 522 440 506 474 504V170H486V504C520 506 560 522 562 562C560 594 520 602 480 602S400 594 398 562Z",
      "#f9a03f",
    ),
    line("M494 380Q570 350 622 352", "#e2562f", 14),
    shape("M470 158Q460 110 480 84Q502 112 492 158Z", "#f9a03f"),
    shape("M452 160Q430 220 404 262Q396 300 414 300Q436 250 462 168Z", "#e2562f"),
    label(150, 96, "火山灰", "L486 112"),
    label(150, 176, "火山口", "L446 156"),
    label(150, 286, "熔岩流", "L404 282"),
    label(820, 250, "火山通道", "L492 262"),
    label(820, 500, "地壳", "L700 508", "#fbeedd"),
    label(820, 580, "岩浆房", "L562 566", "#fbeedd"),
  ),

  "serum-main-image": drawing(
    700,
    700,
    sky("#f4e8d4", "#fffdf9"),
    fade("gold", "#fff2c9", "#f0c66b"),
    disc(470, 250, 260, "#fff", faint(0.55)),
    oval(350, 560, 330, 74, "#e6eef0"),
    [300, 236, 176, 124].map((radius, ring) =>
      oval(350, 560, radius, radius * 0.22, "none", outline(ring % 2 ? "#fff" : "#c4d5d9", 4)),
    ),
    group(faint(0.28), box(262, 566, 176, 92, "url(#gold)", 26)),
    box(256, 286, 188, 284, "#fff", 40, `${outline("#dfd8ca", 4)} ${faint(0.85)}`),
    box(268, 338, 164, 222, "url(#gold)", 30),
    box(276, 300, 13, 246, "#fff", 7, faint(0.85)),
    box(420, 320, 6, 220, "#fff", 3, faint(0.6)),
    box(312, 250, 76, 44, "#fffaf0", 8, outline("#dfd8ca", 4)),
    [
      [396, 380, 6],
      [312, 500, 5],
      [388, 520, 8],
    ].map(([x, y, radius]) => disc(x!, y!, radius!, "#fff", faint(0.7))),
    words(350, 448, 58, "#6b5330", "光", 'style="font-weight:400"'),
    words(350, 492, 18, "#8d7247", "30 ml"),
    box(326, 34, 48, 74, "#fffdf9", 22, outline("#e2dccf", 4)),
    box(318, 100, 64, 30, "#d9b36c", 6),
    shape("M340 130H360L356 204Q350 212 344 204Z", "#fff", `${outline("#d9d2c4", 3)} ${faint(0.9)}`),
    shape("M343 170H357L355 202Q350 208 345 202Z", "#f0c66b"),
    shape("M350 214Q361 232 350 238Q339 232 350 214Z", "#e9b54d"),
  ),
};
