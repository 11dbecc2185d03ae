// The user's pictures, and the drawings that are shown until there are any.

import { type Clip, useClip } from "./clip.tsx";
import { Text } from "./lettering.tsx";
import { blend, curve, fade, inkOn, lightness, noise, pick, scatter, wave } from "./motion.ts";
import { Box, type BoxProps, Card, each, Path, type Place, times } from "./shapes.tsx";

/** Sky, horizon, sun, then the land from far to near. */
const LANDSCAPES = [
  ["#5AB4E8", "#FFF0CF", "#FFFFFF", "#8CC7B5", "#3E9580", "#175A50"],
  ["#6B4BC8", "#FFA777", "#FFE9A8", "#D9628B", "#7D3C8F", "#33205E"],
  ["#10194A", "#4B63C9", "#FFF3C4", "#3346A0", "#1F2B72", "#0D1340"],
  ["#FF8F6B", "#FFE3AE", "#FFFBEA", "#F4A95F", "#DB7138", "#96401F"],
  ["#1F9BC9", "#C9F5EE", "#FFD95A", "#52C4D1", "#1B8DB8", "#0C5287"],
  ["#F58FB4", "#FFE8E0", "#FF5D5D", "#C8A4E0", "#8B75C9", "#4B458F"],
];

export interface PictureProps extends BoxProps {
  /** Which of the user's pictures; they repeat when a scene shows more than it has slots. */
  n?: number;
  /** Which landscape is shown without one. */
  drawing?: number;
}

/**
 * Draws hills from `n` alone, so a landscape is the same in every frame. The colours repeat after
 * six, but the ridges are seeded with the full `n`: 6 has the colours of 0 and other hills.
 */
function Landscape({ n }: { n: number }) {
  const [sky, horizon, sun, ...land] = pick(LANDSCAPES, n);
  // Layer 0 is the farthest; each next one lies 13 lower and is painted over it. When `n` is a
  // multiple of 3 the ridge has ten straight pieces with random heights, calmer towards the front
  // (12, 9, 6); otherwise 60 points follow a smooth wave. The path is then closed along the bottom
  // edge.
  const ridge = (layer: number) =>
    curve(n % 3 ? 60 : 10, (share) => ({
      x: share * 160,
      y:
        54 +
        layer * 13 +
        (n % 3
          ? wave(share * (1.2 + layer * 0.3) + noise(n, layer)) * 6
          : scatter(share * 10 + n, layer, 12 - layer * 3)),
    }));
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 160 100"
      preserveAspectRatio="xMidYMid slice"
      width="100%"
      height="100%"
      style={{ display: "block", background: `linear-gradient(${sky}, ${horizon} 62%)` }}
    >
      <circle cx={n % 2 ? 66 : 96} cy={n % 2 ? 42 : 28} r={n % 2 ? 15 : 9} fill={sun} />
      {each(land, (fill, layer) => (
        <path d={`${ridge(layer)}V100H0Z`} fill={fill} />
      ))}
    </svg>
  );
}

interface PhotoProps extends PictureProps {
  /** Where a text lies on it. A photograph is darkened there; the drawings are calm enough. */
  shade?: "all" | "bottom";
}

export function Photo({ n = 0, drawing = n, shade, children, ...box }: PhotoProps) {
  // With no pictures at all `pick` returns undefined, which brings up the drawing; otherwise `n`
  // wraps round.
  const picture = pick(useClip().pictures, n);
  // The order matters: the shade must lie over the picture and under the children, so that a
  // caption stays bright.
  return (
    <Box crop {...box}>
      {picture ?? <Landscape n={drawing} />}
      {picture && shade && (
        <Box fill={shade === "all" ? "#00000066" : "linear-gradient(transparent 35%, #000000A6 85%)"} />
      )}
      {children}
    </Box>
  );
}

/** A photo with a white edge and room for a caption. */
export const Print = ({ n = 0, drawing, w, caption = "", ...box }: PictureProps & { w: number; caption?: string }) => (
  <Card w={w} h={w * 1.22} r={w * 0.04} fill="#FFFDF8" {...box}>
    <Photo n={n} drawing={drawing} y={-w * 0.11} w={w * 0.88} r={w * 0.02} />
    <Text y={w * 0.47} size={w * 0.12} room={w * 0.86} color="#26221D">
      {caption}
    </Text>
  </Card>
);

/**
 * Hair, face, hair length and colours repeat at different rates, so the drawn people differ until
 * `n` reaches 12.
 */
export function Portrait({ n = 0, ...box }: PictureProps) {
  // The first two colours of a landscape, its sky and horizon, serve as shirt and background; the
  // background is lightened by 30% below.
  const [shirt, ground] = pick(LANDSCAPES, n);
  const hair = pick(["#2B2024", "#6B3B22", "#1B1B2B"], n);
  return (
    <Box crop r="50%" fill={blend(ground!, "white", 0.3)} {...box}>
      {pick(useClip().pictures, n) ?? (
        <svg aria-hidden="true" viewBox="0 0 100 100" preserveAspectRatio="xMidYMax slice" width="100%" height="100%">
          <rect x={29} y={19} width={42} height={n % 2 ? 36 : 56} rx={20} fill={hair} />
          <circle cx={50} cy={104} r={34} fill={shirt} />
          <ellipse cx={50} cy={48} rx={17} ry={20} fill={pick(["#F6C9A6", "#D9A078", "#FBD9BE", "#A86E4B"], n)} />
          <path d="M31 44Q33 22 52 24Q68 25 69 44Q56 40 48 32Q42 41 31 44" fill={hair} />
          <path d="M43 48v1M57 48v1M45 57q5 4 10 0" fill="none" stroke={hair} strokeWidth={2.4} strokeLinecap="round" />
        </svg>
      )}
    </Box>
  );
}

/** A screenshot of 1200 by 750. */
export function Screen({ colors, children, ...box }: BoxProps & { colors?: Clip["c"] }) {
  const clip = useClip();
  // `colors` restyles the card and the drawn dashboard, but whether a picture is shown still
  // depends on the clip. It uses the first picture alone.
  const { panel, ink, accent, second } = colors ?? clip.c;
  const faint = fade(ink, 0.08);
  return (
    <Card w={1200} h={750} fill={panel} line={clip.pictures[0] ? accent : undefined} lineWidth={6} crop {...box}>
      {clip.pictures[0] ?? (
        <>
          <Box x={-490} w={220} h={750} fill={faint} />
          {times(6, (i) => (
            <Box x={-490} y={i * 64 - 290} w={140} h={i ? 18 : 36} r={12} fill={i ? fade(ink, 0.2) : accent} />
          ))}
          {each(["12.8k", "96%", "+248"], (figure, i) => (
            <Box x={i * 305 - 195} y={-235} w={280} h={170} r={24} fill={i === 2 ? accent : faint}>
              <Text size={70} color={i === 2 ? inkOn(accent) : ink}>
                {figure}
              </Text>
            </Box>
          ))}
          <Box x={110} y={100} w={890} h={440} r={24} fill={faint} />
          {times(10, (i) => {
            // The bars climb by 24 each with up to 70 of fixed noise, so the tallest stays under
            // 356 and within its panel, which has 405 above the baseline.
            const h = 70 + i * 24 + noise(i) * 70;
            // Boxes are placed by their centre, so half the height is taken off to stand every bar
            // on 285.
            return <Box x={i * 82 - 260} y={285 - h / 2} w={52} h={h} r={12} fill={i === 9 ? second : accent} />;
          })}
        </>
      )}
      {children}
    </Card>
  );
}

/** The size of the user's logo where a square one is `w` wide. A wide one gets up to `room`, a plate included. */
export function logoSize(logo: Clip["logo"], w: number, room: number, edge = 0) {
  // Without a logo the mark counts as square.
  const aspect = logo?.aspect ?? 1;
  // The square root keeps the area of a wide logo near that of a square one: for `w` 300 and an
  // aspect of 4 it is 600 by 150, as much as 300 by 300. A tall logo keeps the width `w`.
  const width = Math.min(room, w * Math.max(1, Math.sqrt(aspect)));
  // The edge comes off before dividing and is added again, so the space inside the plate keeps the
  // logo's proportions: with an edge of 30, 600 wide gives 540 / 4 + 60 = 195. The height never
  // exceeds `w`.
  return { w: width, h: Math.min(w, (width - edge * 2) / aspect + edge * 2) };
}

interface LogoProps extends Place {
  w?: number;
  room?: number;
  /** The colour on which it lies. A logo that would vanish there gets a plate. */
  on?: string;
}

export function Logo({ w = 300, room = w * 2, on, ...place }: LogoProps) {
  const { c, logo } = useClip();
  // `lightness` reads six-digit hex, so `on` and the ground must be written that way.
  const ground = lightness(on ?? c.ground);
  // The first tone within 80 of the ground's lightness, or undefined if the logo stands out. It
  // can be 0, for black, so it must be compared with undefined and not tested for truth.
  const lost = logo?.tones.find((tone) => Math.abs(tone - ground) < 80);
  // The plate's edge doubles as padding and corner radius; 0 means no plate. Its colour opposes
  // the lost tone: a tone of 255 on a light ground gets the dark plate, a tone of 0 on a dark one
  // the white.
  const edge = lost === undefined ? 0 : w * 0.1;
  return (
    <Box {...logoSize(logo, w, room, edge)} {...place}>
      {logo ? (
        <Box
          r={edge}
          fill={lost === undefined ? undefined : lost < 128 ? "#FFFFFF" : "#14120F"}
          css={{ padding: edge }}
        >
          {logo.picture}
        </Box>
      ) : (
        <Box r="28%" fill={c.accent}>
          <Path d="M0 -34Q5 -5 34 0Q5 5 0 34Q-5 5 -34 0Q-5 -5 0 -34" fill={inkOn(c.accent)} scale={w / 100} />
        </Box>
      )}
    </Box>
  );
}

/**
 * Drawn around 0, 0 and roughly 50 units across, so that the scale of `w / 100` in `Icon` fills
 * about half its width.
 */
const GLYPHS = [
  "M-24 -16H24V17H-24ZM-24 -16L0 4L24 -16",
  "M-22 -18H22V22H-22ZM-22 -5H22M-10 -25v10M10 -25v10",
  "M4 -26L-18 5H-2L-4 26L18 -5H2Z",
  "M0 22C-44 -6 -14 -36 0 -12C14 -36 44 -6 0 22",
  "M-23 -19H23V12H-2L-14 23V12H-23Z",
  "M-18 22V4M0 22V-22M18 22V-8",
  "M-14 -22L23 0L-14 22Z",
  "M0 -25L21 -16C21 6 14 18 0 25C-14 18 -21 6 -21 -16Z",
  "M-21 -3L0 -23L21 -3V22H-21Z",
];

/** An app's icon. */
export function Icon({ n, w, fill, color, ...box }: BoxProps & { n: number; w: number; fill: string; color?: string }) {
  // Without a `color` the glyph's is worked out from `fill`, which must then be six-digit hex.
  return (
    <Box w={w} r="26%" fill={fill} {...box}>
      <Path d={pick(GLYPHS, n)} width={6} color={color ?? inkOn(fill)} scale={w / 100} />
    </Box>
  );
}

export const BRIGHTS = ["#FF5D5D", "#FFB020", "#22B07D", "#2F8BFF", "#8B5CF6", "#FF6FB5"];
