// The three shots of the tutorial's film, as drawings of 1280 by 720. `time` runs from 0 to 1 through a shot.

const width = 1280;
/**
 * The encoder in render-media.ts is told 1280x720 for its raw frames, so a change of width or
 * height must be made there as well.
 */
const height = 720;

/** Where the lines of the corridor meet. */
const far = { x: 640, y: 330 };

type Point = readonly [x: number, y: number];

/**
 * Writes each point as "x,y" with one decimal, so [0, 0] and [1280, 0] become "0.0,0.0
 * 1280.0,0.0". `more` goes into the tag as it is and must be finished attributes.
 */
const shape = (fill: string, points: readonly Point[], more = "") =>
  `<polygon fill="${fill}" points="${points.map((point) => point.map((value) => value.toFixed(1)).join()).join(" ")}" ${more}/>`;

/** A point of the picture's edge, moved into the depth: 0 is here, 1 is the vanishing point. */
const inDepth = ([x, y]: Point, depth: number): Point => [x + (far.x - x) * depth, y + (far.y - y) * depth];

/** Moves the camera towards a point. */
function frame(content: string, time: number, towards: Point, zoom: number): string {
  // The cosine eases the move, slow at both ends. With a zoom of 0.16 the scale is 1 at time 0,
  // 0.92 at 0.5 and 0.84 at 1; a zoom of 0 holds the camera still.
  const scale = 1 - zoom * (0.5 - Math.cos(Math.PI * time) / 2);
  // Places the smaller box so that `towards` keeps its place on the screen. For [640, 360] at
  // scale 0.86 the box starts at 89.6, 50.4 and is 1100.8 wide, which leaves the point in the
  // middle. A point inside the picture also keeps the box inside it.
  const [x, y] = [towards[0] * (1 - scale), towards[1] * (1 - scale)];
  const box = [x, y, width * scale, height * scale].map((value) => value.toFixed(2)).join(" ");
  // Only the viewBox changes with time; the fixed width and height keep the frames equal in size.
  // The gradients that the scenes name by url(#…) are defined here, and the dark edge comes after
  // the content in order to lie over it.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${box}">
<defs>
<linearGradient id="wall" x2="0" y2="1"><stop stop-color="#6f8791"/><stop offset="1" stop-color="#3b4d57"/></linearGradient>
<linearGradient id="floor" x2="0" y2="1"><stop stop-color="#4a5d66"/><stop offset="1" stop-color="#1b262d"/></linearGradient>
<linearGradient id="sky" x2="0" y2="1"><stop stop-color="#cfdfe4"/><stop offset="1" stop-color="#9fb7c0"/></linearGradient>
<linearGradient id="beam" x2="1" y2="1"><stop stop-color="#dbe9ec" stop-opacity=".5"/><stop offset="1" stop-color="#dbe9ec" stop-opacity="0"/></linearGradient>
<radialGradient id="edge" r=".75"><stop offset=".55" stop-opacity="0"/><stop offset="1" stop-opacity=".62"/></radialGradient>
<radialGradient id="glow"><stop stop-color="#fff6e0"/><stop offset=".4" stop-color="#ffeecb" stop-opacity=".5"/><stop offset="1" stop-color="#ffeecb" stop-opacity="0"/></radialGradient>
</defs>${content}<rect width="${width}" height="${height}" fill="url(#edge)"/></svg>`;
}

/**
 * Shared by rick and the figure that ward draws for itself, so that he looks the same in all three
 * shots.
 */
const skin = "#8a5a3c";
const hair = "#1d1c22";
const gown = "#2f8f90";
const gownShade = "#236f72";

/** Rick on his feet, seen from behind, or with his head turned to the left. `step` swings his legs and arms. */
function rick(x: number, feet: number, size: number, step: number, looksBack = false): string {
  // `step` is an angle in radians: the legs go through a whole cycle every 2π, up to 9 units to
  // either side.
  const swing = Math.sin(step) * 9;
  // The body is highest when the legs are together and lowest when they are apart: step 0 gives
  // swing 0 and lift 3, step π/2 gives swing 9 and lift 0.
  const lift = Math.abs(Math.cos(step)) * 3;
  // Only the head differs. The body is seen from behind in both cases.
  const head = looksBack
    ? `<ellipse cx="-3" cy="-268" rx="19" ry="24" fill="${skin}"/><path d="M-20-274q-2-26 19-26q24 0 22 32q-2 16-10 18q2-20-8-26z" fill="${hair}"/>
       <path d="M-21-262q1 16 16 18q8 0 12-6q-12 0-16-14z" fill="#4b3022"/><circle cx="-14" cy="-268" r="2" fill="#15151a"/>`
    : `<ellipse cy="-268" rx="20" ry="25" fill="${skin}"/><path d="M-21-262q-4-38 21-38t21 38q-3 12-8 14q-13 4-26 0q-5-2-8-14z" fill="${hair}"/>`;
  // The drawing's origin is the ground between his feet, and heights are negative, up to about
  // -293 at the crown. So `feet` places him and `size` scales him without moving him off the
  // floor. The shadow is lowered by the same lift that raises the group, and so stays on the
  // ground.
  return `<g transform="translate(${x.toFixed(1)} ${(feet - lift * size).toFixed(1)}) scale(${size.toFixed(3)})">
<ellipse cy="${(4 + lift).toFixed(1)}" rx="52" ry="9" fill="#0d151a" opacity=".45"/>
<path d="M-17-120L${(-16 - swing).toFixed(1)}-4h14L0-118z" fill="#33434c"/><path d="M17-120L${(16 + swing).toFixed(1)}-4h-14L0-118z" fill="#2a3942"/>
<rect x="-8" y="-250" width="16" height="22" fill="${skin}"/>
<path d="M-34-222L${(-44 - swing / 2).toFixed(1)}-130l10 2L-22-190z" fill="${gownShade}"/><path d="M34-222L${(44 - swing / 2).toFixed(1)}-130l-10 2L22-190z" fill="${gownShade}"/>
<path d="M-36-222q14-14 36-14t36 14l-8 60l4 62q-32 12-64 0l4-62z" fill="${gown}"/><path d="M8-235q18 2 28 13l-8 60l4 62q-12 5-24 6z" fill="${gownShade}"/>
${head}</g>`;
}

/** A hospital room at dawn. Rick sits up in his bed. */
export function ward(time: number): string {
  // Reaches 1 at time 0.45, so he sits still for the rest of the shot.
  const sit = Math.min(1, time * 2.2);
  // Degrees of rotation around his hips, eased at both ends: 62 when sit is 0, 31 at 0.5 and 0 at
  // 1, which is upright. A positive angle tips him to the right, where the pillow is.
  const lean = 62 * (1 - sit * sit * (3 - 2 * sit));
  // Sways by up to 8 units, not quite one and a half times in a shot.
  const curtain = Math.sin(time * 9) * 8;
  // What comes later covers what came before: the bed, then Rick, then the blanket over his lap.
  // Moving the blanket up would bare the lower end of his body.
  return frame(
    `<rect width="1280" height="720" fill="url(#wall)"/><rect y="520" width="1280" height="200" fill="url(#floor)"/><rect y="512" width="1280" height="10" fill="#2c3a42"/>
<rect x="170" y="110" width="300" height="270" fill="#2f3f48"/><rect x="182" y="122" width="276" height="246" fill="url(#sky)"/>
<path d="M182 330q50-40 90-20t80-16t106 10v64H182z" fill="#8399a2"/><path d="M316 122v246M182 245h276" stroke="#2f3f48" stroke-width="8"/>
<path d="M130 90h70q${(10 + curtain).toFixed(1)} 160 ${(-6 + curtain).toFixed(1)} 340h-64z" fill="#7f979f"/><path d="M440 90h80v340h-60q${(-14 + curtain).toFixed(1)}-170-20-340z" fill="#738b94"/>
<polygon points="182,368 458,368 900,700 420,720" fill="url(#beam)"/>
<path d="M1040 150v420" stroke="#a9b8bd" stroke-width="6"/><path d="M1010 152h60" stroke="#a9b8bd" stroke-width="5"/><rect x="1016" y="160" width="30" height="62" rx="8" fill="#c9d8dc" opacity=".8"/><path d="M1031 222q0 130-150 190" fill="none" stroke="#c9d8dc" stroke-width="2" opacity=".7"/>
<rect x="1120" y="250" width="110" height="80" rx="6" fill="#22303a"/><path d="M1132 292h26l8-22l12 40l10-18h30" fill="none" stroke="#6fd1b1" stroke-width="3" opacity="${(0.5 + 0.5 * Math.abs(Math.sin(time * 40))).toFixed(2)}"/>
<rect x="560" y="470" width="440" height="26" rx="6" fill="#b9c8cc"/><path d="M580 496v90M980 496v90" stroke="#9aabb1" stroke-width="10"/><rect x="984" y="370" width="16" height="130" rx="6" fill="#9aabb1"/>
<rect x="560" y="436" width="430" height="38" rx="14" fill="#dfe8ea"/><rect x="880" y="404" width="100" height="42" rx="18" fill="#f0f5f6"/>
<g transform="rotate(${lean.toFixed(1)} 830 440)"><path d="M792 446q-6-92 10-112q28-20 56 0q14 30 8 112z" fill="${gown}"/><path d="M836 326q24 4 24 10q12 30 6 110h-24z" fill="${gownShade}"/>
<path d="M800 350q-36 40-70 82l14 10q40-30 70-60z" fill="${gown}"/><rect x="818" y="304" width="20" height="26" fill="${skin}"/>
<ellipse cx="824" cy="284" rx="25" ry="31" fill="${skin}"/><path d="M800 272q2-32 32-30q28 4 20 46q-4 12-10 12q2-26-8-32z" fill="${hair}"/><path d="M801 292q2 22 22 24q10 0 16-8q-16-2-20-18z" fill="#4b3022"/><circle cx="809" cy="282" r="2.6" fill="#15151a"/></g>
<path d="M560 474q10-56 90-58q110-4 190 30l10 28z" fill="#a9c0c7"/><path d="M600 452q90-24 200 6" fill="none" stroke="#8ea7af" stroke-width="4"/>`,
    time,
    [760, 380],
    0.16,
  );
}

/** The corridor, with Rick walking away from us unless it is to be empty. */
export function corridor(time: number, isEmpty = false): string {
  // `as const` makes these pairs and not number[], which wouldn't pass as a Point.
  const corners = { topLeft: [0, 0], topRight: [width, 0], low: [0, height], lowRight: [width, height] } as const;
  // The depth of the end wall. There the picture's 1280 by 720 has shrunk to 204.8 by 115.2.
  const end = 0.84;
  // Each depth carries a lamp and a door on either side. The gaps shrink from 0.2 to 0.11, as even
  // distances do when they recede. With a door's 0.09 added, the last one ends at 0.79, still in
  // front of the end wall.
  const depths = [0.1, 0.3, 0.46, 0.59, 0.7];
  const lamps = depths.map((depth, index) => {
    // Two sines of different speeds make the second lamp flicker unevenly, yet the same time gives
    // the same picture. At time 0 their sum is 0, so the lamp is lit.
    const isFailing = index === 1 && Math.sin(time * 70) + Math.sin(time * 113) > 0.6;
    // The fourth lamp is dark throughout.
    const light = index === 3 || isFailing ? "#54656d" : "#e9f3f2";
    // The near edge runs left to right and the far edge right to left, so that the outline goes
    // around the lamp. In the same direction, it would cross itself.
    const near: Point[] = [inDepth([500, 0], depth), inDepth([780, 0], depth)];
    const away: Point[] = [inDepth([780, 0], depth + 0.07), inDepth([500, 0], depth + 0.07)];
    return shape(light, [...near, ...away]);
  });
  const doors = depths.map((depth, index) => {
    // Draws a door flat on the wall at x, which is 0 or the width. On the left at depth 0.1 its
    // near edge runs from 64, 681 up to 64, 204.
    const side = (x: number, color: string) =>
      shape(color, [
        inDepth([x, height], depth),
        inDepth([x, 190], depth),
        inDepth([x, 190], depth + 0.09),
        inDepth([x, height], depth + 0.09),
      ]);
    // The third door on the left and the second on the right are nearly black, unlike the others.
    return side(0, index === 2 ? "#0f171c" : "#5f7780") + side(width, index === 1 ? "#0f171c" : "#566d76");
  });
  // He walks from depth 0.4 to 0.6. His size below shrinks by 1 - walk, the same factor that
  // inDepth applies to distances, so he stays in proportion to the corridor: 0.81 at the start,
  // 0.54 at the end.
  const walk = 0.4 + time * 0.2;
  const [x, feet] = inDepth([720, 760], walk);
  // Gives only the place on the floor, about 389, 587. The chair's own size is fixed in the
  // drawing below, so another depth would move it without resizing it.
  const [chairX, chairY] = inDepth([260, height], 0.34);
  return frame(
    `<rect width="1280" height="720" fill="#27353d"/>
${shape("#3c4e57", [corners.topLeft, corners.topRight, inDepth(corners.topRight, end), inDepth(corners.topLeft, end)])}
${shape("url(#floor)", [corners.low, corners.lowRight, inDepth(corners.lowRight, end), inDepth(corners.low, end)])}
${shape("#62798a", [corners.topLeft, corners.low, inDepth(corners.low, end), inDepth(corners.topLeft, end)], 'opacity=".75"')}
${shape("#506774", [corners.topRight, corners.lowRight, inDepth(corners.lowRight, end), inDepth(corners.topRight, end)], 'opacity=".75"')}
${shape("#87a0a8", [inDepth([0, 470], 0), inDepth([0, 496], 0), inDepth([0, 496], end), inDepth([0, 470], end)], 'opacity=".5"')}
${shape("#87a0a8", [inDepth([width, 470], 0), inDepth([width, 496], 0), inDepth([width, 496], end), inDepth([width, 470], end)], 'opacity=".5"')}
${doors.join("")}${lamps.join("")}
${shape("#d9e6e6", [inDepth([330, 120], end), inDepth([950, 120], end), inDepth([950, height], end), inDepth([330, height], end)])}
<circle cx="${far.x}" cy="${far.y + 10}" r="150" fill="url(#glow)" opacity=".5"/>
${shape("#dfeceb", [inDepth([420, height], end), inDepth([860, height], end), inDepth([960, height], 0.1), inDepth([320, height], 0.1)], 'opacity=".13"')}
<g transform="translate(${chairX} ${chairY}) rotate(-14)" fill="none" stroke="#131c22" stroke-width="7"><circle cx="0" cy="-38" r="36"/><circle cx="66" cy="-14" r="14"/><path d="M-26-120l14 70h72l8 36M-26-120h-18M-12-50l4-46h56" stroke-linejoin="round"/></g>
${isEmpty ? "" : rick(x, feet, 1.35 * (1 - walk), time * 60)}`,
    time,
    [far.x, far.y],
    isEmpty ? 0 : 0.12,
  );
}

/** The way out. Rick stops in the light and looks back. */
export function exit(time: number): string {
  // He arrives at time 0.53 and stays where he is from then on.
  const arrives = Math.min(1, time * 1.9);
  // Fast at first and slowing towards the end: halfway through arriving he has covered 0.75 of the
  // way. The doors, the light and his size follow the same value.
  const eased = 1 - (1 - arrives) ** 2;
  // The comparison is exact because Math.min returns 1 itself once he has arrived.
  const isStanding = arrives === 1;
  // The outer edge of the left door moves from 344 to 298, that of the right one from 936 to 982.
  const open = 130 + 46 * eased;
  // His feet go from 690 up to 600 while he shrinks from 1.75 to 1.4, which takes him away from
  // us. The step ends near 22, almost exactly 7π, where the legs are together as they are at step
  // 0, so there is no visible jump when he stops. He turns his head after time 0.62, when he
  // already stands.
  return frame(
    `<rect width="1280" height="720" fill="#22303a"/><rect y="560" width="1280" height="160" fill="url(#floor)"/>
<rect x="420" y="90" width="440" height="478" fill="#131c22"/><rect x="434" y="104" width="412" height="460" fill="#f3ecd9"/>
<path d="M434 430q70-46 130-24t120-18t162 20v156H434z" fill="#d8cdb4"/><path d="M720 400v-120M720 300l-34-30M720 320l30-36M720 350l-26-22" stroke="#a79c86" stroke-width="7" stroke-linecap="round"/>
<polygon points="434,104 434,564 ${434 - open + 40},610 ${434 - open + 40},70" fill="#4d636d"/><polygon points="846,104 846,564 ${846 + open - 40},610 ${846 + open - 40},70" fill="#41555f"/>
<polygon points="434,564 846,564 1130,720 150,720" fill="#f6e9c8" opacity="${(0.16 + 0.2 * eased).toFixed(2)}"/>
<circle cx="640" cy="330" r="420" fill="url(#glow)" opacity="${(0.25 + 0.4 * eased).toFixed(2)}"/>
<path d="M80 120h150v200H80z" fill="#34464f"/><path d="M96 150h110M96 180h118M96 210h90" stroke="#6d848d" stroke-width="6"/><rect x="560" y="34" width="160" height="38" rx="5" fill="#2f7f5d"/><path d="M600 53h70m-16-10l16 10l-16 10" fill="none" stroke="#d9f3e4" stroke-width="5"/>
${rick(640, 690 - 90 * eased, 1.75 - 0.35 * eased, isStanding ? 0 : arrives * 22, time > 0.62)}`,
    time,
    [640, 360],
    0.14,
  );
}
