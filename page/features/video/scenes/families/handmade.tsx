/*
 * Draws video scenes that look made by hand, with cut paper, marker strokes, tape, a stamp,
 * jittering doodles, hatching and ink. Most outlines are built by `curve` from points that `polar`
 * gives, with `wave` and `noise` bending the radius so that no shape is perfectly round. Strokes
 * appear through `drawn`, and their time windows follow on from one another, so moving one usually
 * means moving the next. The index or a stepped time serves as the seed for the irregularities,
 * which keeps them repeatable for a given `t`.
 */
import { type Clip, SERIF, tone } from "../kit/clip.tsx";
import { ems, extruded, fitted, Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  curve,
  ease,
  fade,
  glide,
  mix,
  noise,
  pick,
  polar,
  pop,
  scatter,
  shake,
  span,
  spread,
  wave,
} from "../kit/motion.ts";
import { Print } from "../kit/pictures.tsx";
import { Box, Card, Copy, Dot, each, Path, ruled, star, times } from "../kit/shapes.tsx";

/** A loop as a hand draws it; `seed` changes its wobble. */
const loop = (w: number, h: number, turns: number, seed = 0) =>
  curve(70, (share) => {
    // The radius drifts from about 1 to 1.1, so when `turns` exceeds 1 the end passes outside the
    // beginning instead of retracing it. The width and height passed in are radii, not full sizes.
    const { x, y } = polar(share * turns - 0.15, 1 + share * 0.1 + wave(share * 3 + noise(seed)) * 0.02);
    return { x: x * w, y: y * h };
  });

/**
 * Four sheets larger than the frame open around the title. The hole is traced with a negative
 * share, against the direction of the rectangle, because SVG's nonzero fill rule would otherwise
 * paint it in. Later sheets lie on top and have wider holes, with base radii from 400 to 655, so
 * the earlier ones show as rims. The top sheet starts opening at 0.02 and the bottom one at 0.2,
 * but all finish at 0.5.
 */
export function PaperTitleCard({ t, c, title, subtitle }: Clip) {
  return (
    <>
      {each([c.second, "#FF7F6B", c.accent, "#7A1F47"], (fill, i) => (
        <Path
          d={`M-1200 -800H1200V800H-1200Z${curve(90, (share) => {
            const { x, y } = polar(
              -share,
              (400 + i * 85) * ease(t, 0.2 - i * 0.06, 0.5) * (1 + wave(share * 5 + noise(i) + t * 0.2) * 0.07),
            );
            return { x: x * 1.55, y };
          })}Z`}
          fill={fill}
          css={{ filter: "drop-shadow(0 8px 14px #00000055)" }}
        />
      ))}
      <Rise at={0.3} y={30} size={200} room={920} font={SERIF}>
        {title}
      </Rise>
      <Rise at={0.36} y={-160} size={60} room={700} font={SERIF} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function MarkerUnderlineTitle({ t, c, title, subtitle }: Clip) {
  // Half the width of the title as set, which lets the strokes fit any text. The 230 and 1480 must
  // equal the title's `size` and `room` below. For a title 1200 wide this is 600: the highlight
  // runs from -600 to 600, and the underline starts at -120.
  const half = (fitted(title, 230, 1480) * ems(title)) / 2;
  return (
    <>
      <Box fill={`repeating-linear-gradient(${c.panel} 0 132px, ${fade(c.accent, 0.25)} 0 135px)`} />
      <Box x={-830} w={4} h={1080} fill={c.second} />
      <Path d={`M${-half} 105Q0 70 ${half} 90`} color="#FFE14D" width={100} drawn={glide(t, 0.2, 0.45)} />
      <Text y={20} size={230} room={1480} font={SERIF}>
        {title}
      </Text>
      <Path
        d={`M${-half * 0.2} 240Q${half * 0.4} 200 ${half} 215L${half * 0.3} 270`}
        color={c.accent}
        width={14}
        drawn={glide(t, 0.42, 0.58)}
      />
      <Text left x={-740} y={-210} size={76} font={SERIF} color={c.accent}>
        {subtitle}
      </Text>
    </>
  );
}

/**
 * The loop shares the title's centre and must move with it. Its 1.15 turns make the ends overlap.
 * The arrow starts at 0.36, just before the loop closes at 0.38, when the subtitle rises.
 */
export function MarkerCircleTitle({ t, c, title, subtitle }: Clip) {
  return (
    <>
      <Text x={-120} y={-90} size={290} room={940}>
        {title}
      </Text>
      <Path
        d={loop(620, 260, 1.15)}
        x={-120}
        y={-90}
        turn={-6}
        color={c.accent}
        width={24}
        drawn={glide(t, 0.08, 0.38)}
      />
      <Path d="M480 370Q760 330 660 90L640 190L660 90L750 140" color={c.ink} width={16} drawn={glide(t, 0.36, 0.54)} />
      <Rise at={0.38} x={200} y={370} size={110} room={480} turn={-5} font={SERIF}>
        {subtitle}
      </Rise>
    </>
  );
}

export function MaskingTapeSlap({ t, c, items }: Clip) {
  return (
    <>
      <Box fill={ruled(fade(c.ink, 0.08))} />
      {each(items, (caption, i) => {
        // Print 1 starts at 0.16 and lands at 0.26; its tape drops from 0.27 to 0.30, and the
        // print shakes at 0.30 as the tape hits. The tape pass below repeats the 0.16 step, so
        // change both together. It is a separate pass so that tape also lies over neighbouring
        // prints.
        const start = i * 0.16;
        return (
          <Print
            n={i + 3}
            w={490}
            caption={caption}
            x={spread(i, items.length, 560)}
            y={i % 2 ? 70 : -30}
            turn={(i % 2 ? 5 : -6) + shake(t, start + 0.14) * 2}
            scale={mix(1.5, 1, ease(t, start, start + 0.1))}
            opacity={span(t, start, start + 0.04)}
          />
        );
      })}
      {each(
        items,
        (_, i) =>
          t > i * 0.16 + 0.11 && (
            <Box
              x={spread(i, items.length, 560) + (i % 2 ? 26 : -30)}
              y={i % 2 ? -230 : -330}
              w={260}
              h={84}
              turn={scatter(i, 5, 14)}
              scale={mix(1.8, 1, ease(t, i * 0.16 + 0.11, i * 0.16 + 0.14))}
              fill={fade(pick([c.accent, "#FFC83D", c.second], i), 0.85)}
              cut="polygon(0 0, 100% 0, 96% 30%, 100% 60%, 97% 100%, 0 100%, 4% 65%, 0 35%)"
            />
          ),
      )}
    </>
  );
}

/**
 * The stamp lands at 0.34, the same moment the outer box shakes, so paper and stamp jolt together.
 * Squaring the progress makes the fall speed up: halfway through, 0.5 becomes 0.25 and the scale
 * is still 2.5 on its way from 3 to 1.
 */
export function StampApprove({ t, c, title, subtitle }: Clip) {
  return (
    <Box y={shake(t, 0.34) * 14}>
      <Card y={130} w={1240} h={1100} r={6} turn={3}>
        <Text left x={-500} y={-400} size={96} room={1000} font={SERIF}>
          {subtitle}
        </Text>
        <Copy y={20} w={1000} lines={8} gap={76} />
      </Card>
      <Box
        x={260}
        y={130}
        w={800}
        h={420}
        r={40}
        turn={-14}
        line={c.accent}
        lineWidth={22}
        scale={mix(3, 1, span(t, 0.24, 0.34) ** 2)}
        opacity={span(t, 0.24, 0.3) * 0.92}
      >
        <Box w={716} h={336} r={12} line={c.accent} lineWidth={6} />
        <Text size={260} room={640} font={SERIF} color={c.accent}>
          {title}
        </Text>
      </Box>
    </Box>
  );
}

export function LineBoil({ t, c, title }: Clip) {
  // Holds one of three drawings at a time and cycles through them. At `t` 0.1 this is floor(2.8) %
  // 3 = 2, and at 0.12 it is 3 % 3 = 0. Used as a seed, it makes all the lines jump at the same
  // moment.
  const cel = Math.floor(t * 28) % 3;
  const doodles = [
    star(5, 110, 50),
    "M0 90C-170 -20 -60 -140 0 -45C60 -140 170 -20 0 90",
    curve(60, (share) => polar(share * 3, share * 100)),
    "M-130 0l45 -50l40 90l45 -90l40 90l45 -90l40 50",
  ];
  // The loop stops short of a full turn and runs on to a point at -560 -250, forming a speech
  // bubble; the vertical mirroring puts that tail at the lower left. Letters use `cel` for
  // rotation and `cel + 3` for lift, so the two never share a seed.
  return (
    <>
      <Path
        d={`${loop(520, 270, 0.95, cel)}L-560 -250`}
        color={c.ink}
        width={14}
        turn={scatter(cel, 1, 1)}
        tilt="scaleY(-1)"
      />
      {times(6, (i) => (
        <Path
          d={pick(doodles, i)}
          x={(i % 2 ? 1 : -1) * (i % 4 > 1 ? 790 : 700) + scatter(i, cel, 6)}
          y={spread(Math.floor(i / 2), 3, 360)}
          turn={scatter(i, cel, 7)}
          color={tone(c, i)}
          width={14}
          drawn={ease(t, i * 0.05, 0.3 + i * 0.05)}
        />
      ))}
      <Text
        size={250}
        room={840}
        color={c.accent}
        letter={(_, i) => ({ rotate: `${scatter(i, cel, 6)}deg`, translate: `0 ${scatter(i, cel + 3, 8)}px` })}
      >
        {title}
      </Text>
    </>
  );
}

export function HatchDepth({ t, c, title, subtitle }: Clip) {
  // The extruded copy sits inside the striped mask, which hatches its sides, while the solid face
  // is drawn over it outside the mask. Both texts need the same position, size and room, or the
  // face slides off its depth.
  const depth = ease(t, 0.05, 0.55) * 70;
  return (
    <>
      <Box css={{ mask: "repeating-linear-gradient(135deg, black 0 5px, transparent 0 13px)" }}>
        <Text x={-30} y={-110} size={380} room={1500} css={extruded(c.ink, depth)}>
          {title}
        </Text>
      </Box>
      <Text x={-30} y={-110} size={380} room={1500} color={c.accent} css={{ WebkitTextStroke: `6px ${c.ink}` }}>
        {title}
      </Text>
      <Rise at={0.3} y={270} size={70} font={SERIF}>
        {subtitle}
      </Rise>
      <Box w={1800} h={960} line={c.ink} lineWidth={6} />
    </>
  );
}

/**
 * Nine translucent blots are stacked, with base radii from 470 down to 326 and opacity from 0.08
 * up to 0.48, so the ink darkens towards the middle. Whole wave counts of 3 and 7 bring the
 * outline back to where it began. The title takes the ground colour, so it becomes readable as the
 * ink spreads behind it. Without a subtitle the label is left out, which avoids an empty box.
 */
export function InkBleedReveal({ t, c, title, subtitle }: Clip) {
  return (
    <>
      {times(9, (i) => (
        <Path
          d={`${curve(110, (share) => {
            const { x, y } = polar(
              share,
              (470 - i * 18) *
                ease(t, i * 0.015, 0.7) *
                (1 +
                  wave(share * 3 + noise(i)) * 0.09 +
                  wave(share * 7 + noise(i, 1)) * 0.05 +
                  scatter(share * 110, i, 0.02)),
            );
            return { x: x * 1.6, y: y * 0.85 };
          })}Z`}
          fill={fade(c.ink, 0.08 + i * 0.05)}
          css={{ filter: `blur(${i % 3 ? 10 : 2}px)` }}
        />
      ))}
      {times(12, (i) => (
        <Dot
          x={scatter(i, 1, 880)}
          y={scatter(i, 2, 480)}
          w={noise(i) * 44 * ease(t, 0.1, 0.2)}
          fill={i % 4 ? c.ink : c.accent}
        />
      ))}
      <Text size={210} room={920} font={SERIF} color={c.ground} opacity={span(t, 0.2, 0.45)}>
        {title}
      </Text>
      {subtitle && (
        <Pill
          x={700}
          y={380}
          size={70}
          room={260}
          font={SERIF}
          scale={pop(t, 0.42)}
          css={{ borderRadius: 10, padding: "0.3em" }}
        >
          {subtitle}
        </Pill>
      )}
    </>
  );
}
