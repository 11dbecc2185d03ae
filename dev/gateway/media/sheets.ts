// The sheets that game artists ask for: the frames of a movement, and the parts of an interface.
import type { Pixels } from "../../../shared/media/image-sizes.ts";

/**
 * `color` stays a parameter so that the caller settles the palette; the code here passes three
 * numbers for each tint.
 */
type Color = (turn: number, saturation: number, lightness: number) => string;

/**
 * Fits "4x4", "4 × 4" and "4 columns by 4". The word boundaries keep out "14x4" and "4x40".
 */
const asksForFrames = /\b4\s*(?:columns by|columns?\s*[x×]|[x×])\s*4\b/i;
const asksForAssets = /sheet of separate game-UI assets|游戏.*图集/i;

/** The inner part of an SVG, or undefined if the prompt asks for an ordinary picture. */
export function drawSheet(prompt: string, size: Pixels, color: Color): string | undefined {
  // Frames are tested first, so a prompt that fits both patterns gets the movement sheet.
  if (asksForFrames.test(prompt)) return drawFrames(prompt, size, color);
  return asksForAssets.test(prompt) ? drawAssets(size, color) : undefined;
}

/** Angles in degrees from straight down; a positive one points ahead. */
interface Pose {
  lift: number;
  lean: number;
  /**
   * The first pair is the far limb, the second the near one. `drawFigure` subtracts the knee angle
   * and adds the elbow angle, so positive values fold a shin back and a forearm ahead.
   */
  legs: [thigh: number, knee: number][];
  arms: [upper: number, elbow: number][];
}

/**
 * The first pattern that fits wins, so "jump attack" draws a jump. `share` runs from 0 to 15/16
 * over the frames. The functions can use constants declared further down because they run only
 * when a sheet is drawn.
 */
const movements: [RegExp, (share: number) => Pose][] = [
  [/jump/i, (share) => leap(Math.sin(Math.PI * Math.min(1, Math.max(0, share * 1.5 - 0.3))))],
  [
    /defeated|death/i,
    (share) => ({ ...standing, lift: -24 * share, lean: 88 * share ** 2, arms: both(40 * share, 10) }),
  ],
  [
    /attack|strike/i,
    (share) => ({
      ...standing,
      lean: 12 * swing(share),
      arms: [
        [-70 + 190 * swing(share), 20],
        [20, 50],
      ],
    }),
  ],
  [/spell|cast/i, (share) => ({ ...standing, lean: -6 * swing(share), arms: both(30 + 70 * swing(share), 25) })],
  [/\brun\b/i, (share) => stride(share, 46, 70, 12)],
  [/breath|at ease/i, (share) => ({ ...standing, lift: 1.5 * Math.sin(2 * Math.PI * share) })],
  [
    /being hit/i,
    (share) => ({
      ...standing,
      lean: -24 * Math.sin(Math.PI * share),
      arms: both(-30 * Math.sin(Math.PI * share), 30),
    }),
  ],
];

/**
 * The second arm hangs 14 degrees further back, or it would hide the first. This has to stay above
 * `standing`, which calls it while the module loads.
 */
const both = (upper: number, elbow: number): Pose["arms"] => [
  [upper, elbow],
  [upper - 14, elbow],
];
const standing: Pose = {
  lift: 0,
  lean: 0,
  legs: [
    [5, 0],
    [-5, 0],
  ],
  arms: both(12, 12),
};
/**
 * Rises from 0 to 1 at a share of about 0.42 and is back at 0 from 0.83 on, so the last frames
 * rest. In an attack the first arm goes from -70 to 120 degrees and back.
 */
const swing = (share: number) => Math.sin(Math.PI * Math.min(1, share * 1.2)) ** 2;
/**
 * `height` runs from 0 on the ground to 1 at the top, which moves `lift` from -3, a slight crouch,
 * to 21.
 */
const leap = (height: number): Pose => ({
  lift: 24 * height - 3,
  lean: 4 * height,
  legs: [
    [46 * height, 70 * height],
    [18 * height, 50 * height],
  ],
  arms: both(20 + 110 * height, 20),
});

/**
 * One full cycle over the shares 0 to 1, so the sixteen frames loop without a jump. Each arm
 * swings half a cycle apart from the leg on its side.
 */
function stride(share: number, reach: number, bend: number, lean: number): Pose {
  const leg = (phase: number): [number, number] => {
    const turn = 2 * Math.PI * (share + phase);
    // The knee bends only while the thigh swings ahead. At share 0 of a run the far leg passes
    // with its knee at 70 degrees, while the near one goes back straight.
    return [reach * Math.sin(turn), bend * Math.max(0, Math.cos(turn))];
  };
  const arm = (phase: number): [number, number] => [reach * Math.sin(2 * Math.PI * (share + phase)), 24 + bend / 3];
  // The body rises twice in a cycle, highest when the legs are furthest apart.
  const lift = 2.5 * Math.abs(Math.sin(2 * Math.PI * share));
  return { lift, lean, legs: [leg(0), leg(0.5)], arms: [arm(0.5), arm(0)] };
}

function drawFrames(prompt: string, { width, height }: Pixels, color: Color): string {
  // A prompt that names no known movement gets a walk: the stride of a run with smaller angles.
  const pose = movements.find(([words]) => words.test(prompt))?.[1] ?? ((share) => stride(share, 30, 42, 3));
  const [cellWidth, cellHeight] = [width / 4, height / 4];
  // A cell's shorter side is 122 units. The head of a jumping figure reaches about 102 units above
  // its ground line, which lies 8 above the cell's edge, so it stays inside its cell.
  const unit = Math.min(cellWidth, cellHeight) / 122;
  // Frames fill the rows from left to right. On 1024x1024, frame 5 stands in the second column of
  // the second row, at x 384 and y about 495.
  const frames = Array.from({ length: 16 }, (_, frame) => {
    const x = ((frame % 4) + 0.5) * cellWidth;
    const y = (Math.floor(frame / 4) + 1) * cellHeight - 8 * unit;
    return `<g transform="translate(${x} ${y}) scale(${unit})">${drawFigure(pose(frame / 16), color)}</g>`;
  });
  return `<rect width="100%" height="100%" fill="#f4f1ea"/>${frames.join("")}`;
}

/** A runner of 80 units who stands at the origin and looks to the right. */
function drawFigure({ lift, lean, legs, arms }: Pose, color: Color): string {
  const [skin, shirt, trousers, hair] = ["#f0c09a", color(0, 62, 50), color(210, 34, 34), color(30, 40, 22)];
  const limb = (
    x: number,
    y: number,
    [first, second]: [number, number],
    length: number,
    fill: string,
    bends: number,
  ) => {
    // The second angle adds to the first. With a thigh at 0 and a knee at 70, the shin points to
    // -70, so the foot ends about 14 units behind the hip.
    const joint = reach(x, y, first, length);
    const end = reach(joint.x, joint.y, first + bends * second, length);
    return `<polyline points="${x},${y} ${joint.x},${joint.y} ${end.x},${end.y}" fill="none" stroke="${fill}" stroke-width="7" stroke-linecap="round" stroke-linejoin="round"/>`;
  };
  const [farLeg, nearLeg] = legs.map((leg, index) => limb(0, -32, leg, 15, index ? trousers : color(210, 34, 24), -1));
  const [farArm, nearArm] = arms.map((arm, index) => limb(0, -53, arm, 11, index ? skin : "#d9a67f", 1));
  // SVG paints in this order, so the far limbs lie behind the body and the near arm before it. The
  // figure turns about its hip at -32 and then moves; the last poses of a defeat thus lie close to
  // the ground.
  return `<g transform="translate(0 ${-lift}) rotate(${lean} 0 -32)">${farArm}${farLeg}${nearLeg}
    <rect x="-9" y="-58" width="18" height="29" rx="7" fill="${shirt}"/>
    <text y="-41" font-size="6.5" font-weight="600">练习</text>
    <circle cx="1" cy="-69" r="11" fill="${skin}"/>
    <path d="M-10.500-69a11.500 11.500 0 0 1 21.500-5q-8 2-12-2q-2 8-9.500 7z" fill="${hair}"/>
    <circle cx="6.500" cy="-69" r="1.600" fill="#222"/>${nearArm}</g>`;
}

/**
 * Sine goes to x and cosine to y, so 0 degrees points down the screen and 90 to the right.
 */
function reach(x: number, y: number, angle: number, length: number) {
  const turn = (angle * Math.PI) / 180;
  return { x: x + length * Math.sin(turn), y: y + length * Math.cos(turn) };
}

/** Buttons, a panel, bars and badges on one flat colour, with room between them. */
function drawAssets({ width, height }: Pixels, color: Color): string {
  const [main, deep, pale, gold] = [color(0, 66, 52), color(0, 60, 34), color(0, 60, 88), "#f6c453"];
  const button = (y: number, fill: string, edge: string) =>
    `<rect x="6" y="${y + 1.5}" width="34" height="12" rx="6" fill="${edge}"/><rect x="6" y="${y}" width="34" height="12" rx="6" fill="${fill}"/>
     <rect x="9" y="${y + 1.5}" width="28" height="3.500" rx="1.750" fill="#fff" opacity=".35"/>`;
  // `shape` has to be drawn around its own origin, because the transform moves that point to the
  // badge's centre.
  const badge = (x: number, fill: string, shape: string) =>
    `<circle cx="${x}" cy="84" r="9" fill="${deep}"/><circle cx="${x}" cy="83" r="8" fill="${fill}"/><path transform="translate(${x} 83)" d="${shape}" fill="#fff"/>`;
  // `share` runs from 0 to 1. The filling has a margin of one unit at both ends: 0.72 gives 30.24
  // of its 42 units.
  const bar = (y: number, share: number, fill: string) =>
    `<rect x="50" y="${y}" width="44" height="7" rx="3.500" fill="${deep}"/><rect x="51" y="${y + 1}" width="${42 * share}" height="5" rx="2.500" fill="${fill}"/>`;
  // The inner picture keeps its 100 by 100 square centred on a wide or tall image, so the outer
  // rectangle has to colour the strips beside it.
  return `<rect width="100%" height="100%" fill="#3d2b56"/>
    <svg viewBox="0 0 100 100" width="${width}" height="${height}">
      ${button(8, main, deep)}${button(27, gold, "#a9781a")}${button(46, "#9aa3ad", "#5c6570")}
      <rect x="50" y="8" width="44" height="32" rx="4" fill="${deep}"/><rect x="52" y="10" width="40" height="28" rx="3" fill="${pale}"/>
      <rect x="52" y="10" width="40" height="7" rx="3" fill="${main}"/><text x="72" y="30" font-size="7" font-weight="600" fill="${deep}">练习</text>
      ${bar(47, 0.72, "#ef5350")}${bar(58, 0.45, "#42a5f5")}
      ${badge(17, main, "M0-5l1.500 3.400 3.600.3-2.700 2.500.8 3.600L0 3l-3.200 1.800.8-3.600-2.700-2.500 3.600-.3z")}
      ${badge(42, "#ef5350", "M0 4.500C-8-1-4-6 0-2.500 4-6 8-1 0 4.500z")}${badge(67, "#42a5f5", "M0-5L4.500 0 0 5-4.500 0z")}
    </svg>`;
}
