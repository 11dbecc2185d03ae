/*
 * Draws video scenes built around a hard hit: text slamming in, panels colliding, keys going down,
 * the ground breaking. The moment of impact is a plain number in `t`, and the falling part, the
 * shake and the debris all refer to it, so those numbers must be changed together. Falls use a
 * squared progress to speed up towards contact. `slam` bundles that motion as props to spread onto
 * an element, while flickering parts pass a floored time to `noise` or `scatter` so that they
 * change in steps.
 */
import type { CSSProperties } from "react";
import { type Clip, tone } from "../kit/clip.tsx";
import { extruded, Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  counted,
  curve,
  ease,
  fade,
  inkOn,
  mix,
  noise,
  polar,
  pop,
  scatter,
  shake,
  span,
  spread,
  wave,
} from "../kit/motion.ts";
import { Photo } from "../kit/pictures.tsx";
import { Box, Dot, dotted, each, Path, Rays, star, times } from "../kit/shapes.tsx";

/**
 * Props for an element that lands at `at`. For 0.2 the fall starts at 0.12; at 0.16 the element is
 * fully opaque with scale 4 - 3 * 0.25 = 3.25, and at 0.2 the scale is 1 and the shake begins. The
 * result includes `x`, so spreading it last replaces an `x` set on the same element; put a
 * sideways offset on a parent or child instead.
 */
const slam = (t: number, at: number) => ({
  scale: mix(4, 1, span(t, at - 0.08, at) ** 2),
  opacity: span(t, at - 0.08, at - 0.04),
  x: shake(t, at) * 26,
});

/**
 * Painting the stroke first leaves the letter's fill on top, so the thick outline grows outwards
 * without eating into the shape. The em unit keeps it in proportion to the text size.
 */
const inked = (color: string): CSSProperties => ({ WebkitTextStroke: `0.12em ${color}`, paintOrder: "stroke" });

const BOLT = "M40 -300L-110 30H-10L-50 300L120 -60H15Z";

/**
 * Eighty wedges at 4.5 degrees fill the full 360. Their inner tips jump between about 400 and 620
 * from the centre, 24 times per unit of `t`, which leaves the middle clear for the title.
 */
export function AnimeImpact({ t, c, title }: Clip) {
  return (
    <>
      {times(80, (i) => (
        <Path
          d={`M0 ${-400 - noise(i, Math.floor(t * 24)) * 220}L${8 + noise(i) * 18} -1300H-8Z`}
          fill={c.ink}
          turn={i * 4.5}
          tilt="scaleX(1.4) scaleY(0.85)"
        />
      ))}
      <Text size={340} room={1100} color={c.accent} turn={-7} css={extruded(c.ink, 20)} {...slam(t, 0.2)}>
        {title}
      </Text>
    </>
  );
}

export function KanadaPerspectiveSnap({ t, c, title }: Clip) {
  // One pop drives both the bolts' growth and the title's swing from 85 degrees, almost edge-on,
  // to 28.
  const snap = pop(t, 0.1);
  return (
    <>
      <Rays color={c.panel} x={-500} turn={t * 20} scale={1.4} />
      {times(4, (i) => (
        <Path
          d={BOLT}
          fill={i % 2 ? c.ink : c.second}
          {...cell(i, 2, 2, 1350, 600)}
          turn={i * 50 + 30}
          scale={snap * (0.7 + noise(i, Math.floor(t * 14)) * 0.4)}
        />
      ))}
      <Text
        x={90}
        size={400}
        room={1350}
        color={c.accent}
        tilt={`perspective(900px) rotateY(${mix(85, 28, snap)}deg)`}
        turn={-8}
        css={extruded("#0A1250", 60)}
      >
        {title}
      </Text>
    </>
  );
}

export function VersusSlam({ t, c, items }: Clip) {
  // The halves accelerate inwards and meet at 0.22, when the outer box shakes. Their slanted cuts
  // stay 1% of the width apart, 20 of 2000, leaving a thin seam. The spacing is written for two
  // items.
  const apart = 1 - span(t, 0.05, 0.22) ** 2;
  return (
    <Box x={shake(t, 0.22) * 30}>
      {each(items, (name, i) => (
        <Box
          x={spread(i, 2, 2200) * apart}
          w={2000}
          h={1080}
          fill={i ? c.second : c.accent}
          cut={i ? "polygon(58% 0, 100% 0, 100% 100%, 43% 100%)" : "polygon(0 0, 57% 0, 42% 100%, 0 100%)"}
        >
          <Text x={spread(i, 2, 1080)} y={spread(i, 2, 300)} size={200} room={660} turn={-6} color={c.ground}>
            {name}
          </Text>
        </Box>
      ))}
      <Dot w={380} fill={c.ground} {...slam(t, 0.34)}>
        <Text size={200} tilt="skewX(-12deg)">
          VS
        </Text>
      </Dot>
    </Box>
  );
}

/**
 * The rings start with the title's landing at 0.2 and grow towards 1800, 1470 and 1140. The stars
 * follow from 0.28.
 */
export function ScoreSlam({ t, c, title, subtitle }: Clip) {
  return (
    <>
      {times(3, (i) => (
        <Dot
          y={-40}
          w={ease(t, 0.2 + i * 0.06, 1) * (1800 - i * 330)}
          line={fade(c.accent, 0.5 * (1 - t) + i * 0.1)}
          lineWidth={10 + i * 10}
        />
      ))}
      <Text y={-110} size={480} room={1000} color={c.accent} {...slam(t, 0.2)}>
        {title}
      </Text>
      {times(5, (i) => (
        <Path d={star(5, 56, 25)} x={spread(i, 5, 130)} y={200} fill={c.second} scale={pop(t, 0.28 + i * 0.04)} />
      ))}
      <Rise at={0.35} y={340} size={74}>
        {subtitle}
      </Rise>
    </>
  );
}

export function HitCounter({ t, c, title, subtitle }: Clip) {
  // Eight hits, 0.07 of `t` apiece. At 2.25 the streaks use seed 2, the counter shows step 3 of 8,
  // and the scale is 1 + 0.75 * 0.3 = 1.225, shrinking to 1 before the next hit. At 8 the
  // remainder is 0, so the final title rests at normal size.
  const hits = span(t, 0, 0.56) * 8;
  return (
    <>
      {times(7, (i) => (
        <Box
          x={scatter(i, Math.floor(hits), 400)}
          y={spread(i, 7, 140)}
          w={1500}
          h={10 + noise(i) * 40}
          turn={-14}
          fill={fade(c.accent, 0.3)}
        />
      ))}
      <Box turn={-10} tilt="skewX(-8deg)">
        <Text
          y={-100}
          size={620}
          room={1300}
          color={c.second}
          scale={1 + ((8 - hits) % 1) * 0.3}
          css={extruded(c.accent, 30)}
        >
          {counted(title, Math.ceil(hits) / 8)}
        </Text>
        <Text x={160} y={290} size={170} room={1100}>
          {subtitle}
        </Text>
      </Box>
    </>
  );
}

/**
 * Stars are stacked from largest to smallest, with outer radii 600, 530 and 460, so the ones
 * behind show as rims. They pop in before the title lands at 0.3.
 */
export function ImpactBurstKit({ t, c, title, subtitle }: Clip) {
  return (
    <>
      <Box fill={dotted(c.panel, 60, 14)} />
      {each([c.second, c.ink, c.accent], (fill, i) => (
        <Path
          d={star(14, 600 - i * 70, 420 - i * 35)}
          fill={fill}
          color="#14120F"
          width={12}
          tilt="scaleX(1.3)"
          turn={i * 9 + t * 16}
          scale={pop(t, i * 0.06)}
        />
      ))}
      <Text y={-50} size={380} room={800} turn={-8} color={inkOn(c.accent)} {...slam(t, 0.3)}>
        {title}
      </Text>
      <Pill y={230} turn={-8} size={76} fill="#14120F" scale={pop(t, 0.36)}>
        {subtitle}
      </Pill>
    </>
  );
}

/**
 * The sideways offset sits on the inner box because `slam` already supplies `x` to the outer one.
 */
export function CelFlashStomp({ t, c, items }: Clip) {
  return each(items, (word, i) => (
    <Box y={spread(i, items.length, 290)} turn={i % 2 ? 3 : -6} {...slam(t, 0.12 + i * 0.17)}>
      <Box x={spread(i, items.length, 300)} w={980} h={270} fill={tone(c, i)} tilt="skewX(-12deg)">
        <Text size={210} room={860} color={inkOn(tone(c, i))}>
          {word}
        </Text>
      </Box>
    </Box>
  ));
}

export function KeycapSmashCut({ t, c, title, items }: Clip) {
  return (
    <>
      {each(items, (key, i) => {
        const down = ease(t, 0.2 + i * 0.16, 0.24 + i * 0.16);
        // Key 0 keeps the panel colour even when pressed; the others change as soon as their press
        // begins. A pressed key sinks by 36 while its shadow shortens by 36, from 76 to 40, so the
        // shadow's lower edge stays in place.
        const fill = i && down ? c.accent : c.panel;
        return (
          <Box
            x={spread(i, items.length, 640)}
            y={-160 + down * 36 + shake(t, 0.38) * 14}
            w={520}
            h={460}
            r={80}
            turn={spread(i, 2, 10)}
            fill={fill}
            line={c.ink}
            lineWidth={10}
            shadow={`0 ${76 - down * 36}px ${c.ink}`}
          >
            <Text size={230} room={420} color={inkOn(fill)}>
              {key}
            </Text>
          </Box>
        );
      })}
      <Rise at={0.38} y={350} size={140}>
        {title}
      </Rise>
    </>
  );
}

/**
 * Everything hinges on 0.3: the title finishes its fall, the floor and debris become visible, the
 * cracks start and the frame shakes. The floor's top edge is 400 - 200 = 200, which is why the
 * cracks and debris start around there.
 */
export function DropBlackoutSlam({ t, c, title }: Clip) {
  return (
    <Box y={shake(t, 0.3) * 30}>
      <Box y={400} w={1920} h={400} fill={c.accent} opacity={span(t, 0.29, 0.3)} />
      {times(9, (i) => (
        <Path
          d={curve(6, (share) => ({ x: spread(i, 9, 90 + share * 210) + scatter(share, i, 50), y: 195 + share * 380 }))}
          color={c.ground}
          width={12}
          drawn={ease(t, 0.3, 0.45)}
        />
      ))}
      {times(18, (i) => (
        <Box
          x={scatter(i, 1, 900) * ease(t, 0.3, 0.9)}
          y={200 - wave(span(t, 0.3, 1) / 2) * noise(i) * 600}
          w={34}
          turn={i * 40 + t * 300}
          fill={c.accent}
          opacity={span(t, 0.29, 0.3)}
        />
      ))}
      <Text y={mix(-900, -50, span(t, 0.2, 0.3) ** 2)} size={500}>
        {title}
      </Text>
    </Box>
  );
}

export function SmashCut({ t, c, title, subtitle }: Clip) {
  // A hard cut between two separate pictures, with no blend. Typing ends at 0.25, so the finished
  // line holds for 0.17 before the cut, and the shake starts on the cut itself.
  return t < 0.42 ? (
    <Box fill={c.second}>
      <Text size={60} weight={400} typed={span(t, 0, 0.25)}>
        {subtitle}
      </Text>
    </Box>
  ) : (
    <Text
      size={820}
      room={1800}
      x={shake(t, 0.42) * 40}
      scale={1.08 - t * 0.1}
      css={{ textShadow: `24px 24px ${c.accent}`, ...inked(c.second) }}
    >
      {title}
    </Text>
  );
}

/**
 * The photo's skew cancels the frame's, so the edges slant while the picture stays upright. It is
 * 720 wide in a 560 frame because the slant reaches about 58 further out on either side.
 */
export function ComicPanelSplit({ t, c, items }: Clip) {
  return each(items, (line, i) => (
    <Box x={spread(i, items.length, 600)} y={(1 - pop(t, i * 0.14)) * (i % 2 ? 1200 : -1200)}>
      <Box w={560} h={940} crop line={c.ink} lineWidth={16} tilt="skewX(-7deg)">
        <Photo n={i} w={720} h={940} tilt="skewX(7deg)" />
      </Box>
      <Pill
        y={i % 2 ? 270 : -280}
        size={100}
        room={360}
        turn={-6}
        fill="#FFFFFF"
        color={c.accent}
        css={{ border: `10px solid ${c.ink}` }}
      >
        {line}
      </Pill>
    </Box>
  ));
}

export function Fracture({ t, c, title }: Clip) {
  return (
    <>
      <Text size={250} room={1100}>
        {title}
      </Text>
      {times(28, (i) => {
        const ray = i % 14;
        const [near, far] = i < 14 ? [0, 380] : [380, 1400];
        // Jitter is keyed by the edge, not the shard, so neighbours share identical corners and
        // leave no gap before they move. The remainder makes the last ray close on edge 0. Inner
        // shards have a near radius of 0 and so become triangles.
        const corner = (side: number, radius: number) => {
          const { x, y } = polar((ray + side + noise((ray + side) % 14) * 0.6) / 14, radius);
          return `${x} ${y}`;
        };
        // Shards fly along their own middle: with jitter averaging 0.3, the edges lie near 0.3 and
        // 1.3, and 0.8 is halfway between.
        const { x, y } = polar((ray + 0.8) / 14, ease(t, 0.2, 1) * (380 + noise(i) * 200));
        return (
          <Path
            d={`M${corner(0, near)}L${corner(0, far)}L${corner(1, far)}L${corner(1, near)}Z`}
            x={x * 1.5}
            y={y * 0.7}
            turn={scatter(i, 2, 14) * ease(t, 0.2, 1)}
            fill={blend(c.accent, c.panel, i < 14 ? noise(i) * 0.3 : 0.4 + noise(i) * 0.5)}
            color={fade(c.ink, span(t, 0.1, 0.2))}
            width={3}
          />
        );
      })}
    </>
  );
}
