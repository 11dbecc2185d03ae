/*
 * Changes one captioned picture for another, with one scene function for each way of doing it.
 * `wiped` turns the clip's time into progress from 0 to 1, and a scene uses that to set clip
 * paths, masks, offsets or opacity; `WhipPan` keeps a faster clock of its own. Nothing is
 * remembered between frames, so a frame depends on `t` and the clip alone. `Shot` reads the words
 * and colours from the context, so these scenes must be rendered inside a `ClipContext`, as
 * `Stage` does.
 */
import { type Clip, useClip } from "../kit/clip.tsx";
import { Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  clamp,
  glide,
  halo,
  mix,
  noise,
  pick,
  polar,
  scatter,
  span,
  spread,
  wave,
} from "../kit/motion.ts";
import { Photo } from "../kit/pictures.tsx";
import { Box, type BoxProps, Dot, each, Path, times } from "../kit/shapes.tsx";

/** One of the two pictures, with its caption. */
const Shot = ({ n, ...box }: BoxProps & { n: number }) => {
  // The panel colour is read as a hex number and wrapped over the five pairs: `#FFFFFF` is
  // 16777215, whose remainder is 0, so it gets `[0, 1]`.
  const { c, items } = useClip();
  // The palette chooses the pair of drawings, so that the wipes differ in the gallery.
  const pair = pick(
    [
      [0, 1],
      [4, 3],
      [5, 2],
      [0, 2],
      [3, 4],
    ],
    Number.parseInt(c.panel.slice(1), 16),
  );
  return (
    <Photo n={n} drawing={pick(pair, n)} shade="bottom" {...box}>
      <Text y={310} size={190} color="white" css={{ textShadow: "0 6px 30px #00000066" }}>
        {pick(items, n)}
      </Text>
      <Box y={455} w={160} h={14} r={7} fill={c.accent} />
    </Photo>
  );
};

/**
 * Exactly 0 up to 0.28 and 1 from 0.88, so both pictures get a rest; halfway is at 0.58.
 */
const wiped = (t: number) => glide(t, 0.28, 0.88);

/**
 * The mask shows the second picture where it is opaque, and the first shows through elsewhere.
 */
const Masked = ({ mask }: { mask: string }) => (
  <>
    <Shot n={0} />
    <Shot n={1} css={{ mask }} />
  </>
);

/**
 * Twelve slats of 160 px fill 1920. Each starts 1/24 of the progress after its left neighbour: at
 * half progress slat 0 is full, slat 6 is 80 px wide, and the last is full at 23/24.
 */
export function BlindsSlice({ t }: Clip) {
  return (
    <>
      <Shot n={0} />
      <Shot
        n={1}
        cut={`path("${Array.from({ length: 12 }, (_, i) => `M${i * 160} 0h${clamp(wiped(t) * 2 - i / 12) * 160}V1080H${i * 160}Z`).join("")}")`}
      />
    </>
  );
}

/**
 * The second picture lies underneath here. The doors travel 990, which takes the 28 px bars past
 * the frame's edge at 960; the bars have no width until the doors move.
 */
export function BarnDoorSplit({ t, c }: Clip) {
  return (
    <>
      <Shot n={1} scale={mix(1.2, 1, wiped(t))} />
      {each([-1, 1], (side) => (
        <Box x={side * wiped(t) * 990}>
          <Shot n={0} cut={side < 0 ? "inset(0 50% 0 0)" : "inset(0 0 0 50%)"} />
          <Box w={wiped(t) ? 28 : 0} h={1080} fill={c.accent} />
        </Box>
      ))}
    </>
  );
}

export function ClockWipe({ t, c }: Clip) {
  // The mask's edge and the hand share this angle and must stay equal. The power puts the turn
  // ahead: half progress gives about 222 degrees.
  const turn = wiped(t) ** 0.7 * 360;
  return (
    <>
      <Masked mask={`conic-gradient(black ${turn}deg, transparent 0)`} />
      <Box opacity={clamp(wave(wiped(t) / 2) * 6)}>
        {times(12, (i) => (
          <Box {...polar(i / 12, 460)} w={16} h={60} r={8} turn={i * 30} fill="white" />
        ))}
        <Path d="M0 0V-1200" color={c.ground} width={22} turn={turn} />
        <Dot w={90} fill={c.ground} />
      </Box>
    </>
  );
}

export function CircleMatchIris({ t, c }: Clip) {
  // The final 1140 exceeds the 1101 px from centre to corner. The discs are wider than twice the
  // radius, which leaves two rings around the cut.
  const radius = wiped(t) ** 1.5 * 1140;
  return (
    <>
      <Shot n={0} />
      <Dot w={radius * 2.2} fill={c.accent} />
      <Dot w={radius * 2.08} fill={c.panel} />
      <Shot n={1} cut={`circle(${radius}px)`} />
    </>
  );
}

export function DiamondIris({ t, c }: Clip) {
  // A corner is 960 + 540 = 1500 away along the diamond's measure, so 1520 covers the frame. The
  // squares shrink with `i` so that each leaves a band of the one before.
  const reach = wiped(t) ** 1.6 * 1520;
  return (
    <>
      <Shot n={0} />
      {times(3, (i) => (
        <Box w={reach * (2.1 - i * 0.23)} turn={45} fill={pick([c.ground, c.accent, c.second], i)} />
      ))}
      <Shot n={1} cut={`path("M960 ${540 - reach}l${reach} ${reach}l${-reach} ${reach}l${-reach} ${-reach}Z")`} />
    </>
  );
}

export function MaskWipe({ t, c }: Clip) {
  // The stripes reach 23% past the edge, so -30 starts them outside the frame and 105 ends them
  // there. Both gradients need the same angle to stay together.
  const edge = mix(-30, 105, wiped(t));
  return (
    <>
      <Masked mask={`linear-gradient(115deg, black ${edge}%, transparent 0)`} />
      <Box
        fill={`linear-gradient(115deg, transparent ${edge}%, ${c.accent} 0 ${edge + 12}%, ${c.second} 0 ${edge + 19}%, ${c.panel} 0 ${edge + 23}%, transparent 0)`}
      />
    </>
  );
}

export function BottomPushStackWipe({ t, c }: Clip) {
  const sheet = (i: number) => {
    // Each sheet starts 0.05 after the one it covers, the picture last, landing at 0.87. The sixth
    // power keeps the corners round until just before landing: at half height the radius is still
    // 108.
    const up = glide(t, 0.24 + i * 0.05, 0.72 + i * 0.05);
    return { y: (1 - up) * 1080, r: (1 - up ** 6) * 110 };
  };
  return (
    <>
      <Shot n={0} y={-wiped(t) * 200} />
      {each([c.accent, c.second, c.panel], (fill, i) => (
        <Box fill={fill} {...sheet(i)} />
      ))}
      <Shot n={1} {...sheet(3)} />
    </>
  );
}

export function WhipPan({ t, c }: Clip) {
  const moved = glide(t, 0.48, 0.72);
  // Half a swing: 0 at rest, 1 in mid-pan, so blur and streaks vanish at both ends.
  const speed = wave(moved / 2);
  return (
    <>
      {times(2, (n) => (
        <Shot n={n} x={(n - moved) * 1920} w={1960} h={1120} css={{ filter: `blur(${speed * 14}px)` }} />
      ))}
      {times(26, (i) => (
        <Box
          x={scatter(i, 1, 900) - moved * 500 + 250}
          y={scatter(i, 2, 540)}
          w={1300}
          h={8 + noise(i) * 30}
          fill={halo(i % 3 ? "white" : c.accent)}
          opacity={speed * 0.8}
        />
      ))}
    </>
  );
}

export function InvisibleCut({ t, c }: Clip) {
  // The cut runs under the middle of the 520 px panel, which hides it. At either end the panel is
  // wholly outside the frame.
  const x = mix(1500, -1500, wiped(t));
  return (
    <>
      <Shot n={0} />
      <Shot n={1} cut={`inset(0 0 0 ${x + 960}px)`} />
      <Box
        x={x}
        w={520}
        h={1200}
        fill={`repeating-linear-gradient(90deg, ${c.ink} 0 70px, ${blend(c.ink, c.accent, 0.3)} 110px 130px)`}
        css={{ filter: "blur(10px)" }}
      />
    </>
  );
}

/**
 * The fade runs from 0.5 to 0.62, while the lights are at least 1600 px wide and cover the change.
 */
export function GradientTransition({ t, c }: Clip) {
  return (
    <>
      <Shot n={0} />
      <Shot n={1} opacity={span(t, 0.5, 0.62)} />
      {each([c.accent, c.second, "#7C5CFF"], (color, i) => (
        <Box
          x={spread(i, 3, 760) + mix(-500, 500, wiped(t))}
          y={i % 2 ? -420 : 200}
          w={2000 * wave(wiped(t) / 2)}
          fill={halo(`${color} 20%`)}
        />
      ))}
    </>
  );
}

export function ShotTransitions4({ t }: Clip) {
  const square = (i: number) => {
    const { x, y } = cell(i, 8, 5, 240);
    // Adding the row to the index makes a chessboard; with eight columns the index alone would
    // give stripes. Even squares grow in the first half of the progress, odd ones in the second.
    const w = clamp(wiped(t) * 2 - ((i + Math.floor(i / 8)) % 2)) * 240;
    return `M${960 + x - w / 2} ${540 + y - w / 2}h${w}v${w}h${-w}Z`;
  };
  return (
    <>
      <Shot n={0} />
      <Shot n={1} cut={`path("${Array.from({ length: 40 }, (_, i) => square(i)).join("")}")`} />
    </>
  );
}

/**
 * Six strips of 180 px make up the height; each is the whole picture cut to its own strip, so they
 * join seamlessly when they arrive.
 */
export function ShotTransitions5({ t }: Clip) {
  return (
    <>
      <Shot n={0} />
      {times(6, (i) => (
        <Shot n={1} x={(i % 2 ? 1920 : -1920) * (1 - wiped(t))} cut={`inset(${i * 180}px 0 ${900 - i * 180}px)`} />
      ))}
    </>
  );
}

/**
 * A tile's corner is 113 px from its centre, so a radius of 116 closes the gaps between the dots.
 * The pixel before the edge softens it.
 */
export function ShotTransitions6({ t }: Clip) {
  return (
    <Masked
      mask={`radial-gradient(circle, black ${wiped(t) * 116 - 1}px, transparent ${wiped(t) * 116}px) center / 160px 160px`}
    />
  );
}
