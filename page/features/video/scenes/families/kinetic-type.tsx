/*
 * Draws animated title scenes, working out each picture from the progress value t, the colours and
 * the texts in the props. Nothing here keeps state or runs a timer, so a frame does not depend on
 * the frames drawn before it. Motion of single letters goes through the callback given to Text,
 * which receives the letter's share and, where needed, its index, and returns a style. Motion of a
 * whole line goes through plain props or a css object. Most timings are windows on t, shifted by
 * share, row or index so that parts follow one another.
 */
import { type Clip, SERIF, tone } from "../kit/clip.tsx";
import { ems, extruded, fitted, lettersOf, outlined, painted, Rise, Text } from "../kit/lettering.tsx";
import {
  ease,
  fade,
  glide,
  halo,
  inkOn,
  mix,
  noise,
  pick,
  polar,
  pop,
  scatter,
  span,
  spread,
  wave,
} from "../kit/motion.ts";
import { Logo, Photo } from "../kit/pictures.tsx";
import { Box, Dot, each, times } from "../kit/shapes.tsx";

export function LetterDropPhysics({ t, c, title }: Clip) {
  return (
    <>
      <Box y={370} w={1920} h={340} fill={c.ink} />
      <Text
        y={70}
        size={350}
        letter={(share, i) => {
          // The window is 0.4 long and its start moves with the share: a letter at share 0 falls
          // from 0 to 0.4, one at share 1 from 0.45 to 0.85.
          const fall = span(t, share * 0.45, share * 0.45 + 0.4);
          // The absolute value turns dips below the baseline into bounces above it. The squared
          // factor shrinks them: at fall 0.5 a quarter of the wave's height is left, and at 1
          // nothing is, whatever the wave gives.
          const height = Math.abs(wave(fall * 1.25 + 0.25)) * (1 - fall) ** 2;
          return {
            translate: `0 ${-height * 1000}px`,
            rotate: `${scatter(i, 1, 70) * (1 - fall)}deg`,
            color: tone(c, i),
          };
        }}
      >
        {title}
      </Text>
    </>
  );
}

/**
 * Lifts two lines out of their own clipped boxes. The 110% shift is measured on the letter's own
 * height, so without the hidden overflow the letters would be visible below the line before their
 * turn. The second line starts at 0.24, before the first line's last letters set off near 0.3, and
 * is done by about 0.76.
 */
export function SplitTextStagger({ t, c, title, subtitle }: Clip) {
  return (
    <>
      {each([title, subtitle], (line, row) => (
        <Text
          left
          x={-800}
          y={row * 310 - 170}
          size={260}
          color={row ? c.accent : c.ink}
          css={{ overflow: "hidden" }}
          letter={(share) => ({
            translate: `0 ${(1 - ease(t, share * 0.3 + row * 0.24, share * 0.3 + row * 0.24 + 0.22)) * 110}%`,
          })}
        >
          {line}
        </Text>
      ))}
      <Box y={370} w={1600 * ease(t, 0, 0.5)} h={8} fill={c.ink} />
    </>
  );
}

export function BlurSlide({ t, c, title, subtitle }: Clip) {
  return (
    <>
      <Box x={500} w={1500} fill={halo(fade(c.accent, 0.35))} />
      <Text
        y={-50}
        size={280}
        letter={(share) => {
          // The part of the way still to go. It drives offset, blur and opacity together, so a
          // letter cannot arrive while still blurred: at 0.5 it is 120px off, blurred by 30px and
          // half opaque.
          const rest = 1 - ease(t, share * 0.55, share * 0.55 + 0.45);
          return { translate: `${rest * 240}px`, filter: `blur(${rest * 60}px)`, opacity: 1 - rest };
        }}
      >
        {title}
      </Text>
      <Rise at={0.35} y={200} size={70} weight={400} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function TrackingExpand({ t, c, title, subtitle }: Clip) {
  const open = ease(t, 0, 0.9);
  // Letter spacing adds a gap after the last letter too, which would pull a centred title to the
  // left as it opens. The equal padding on the left balances that gap, so both values must change
  // together.
  return (
    <>
      <Dot y={mix(520, 420, open)} w={1100} fill={`linear-gradient(${fade(c.accent, 0.35)}, transparent 40%)`} />
      <Text
        y={-230}
        size={170}
        room={960}
        weight={400}
        font={SERIF}
        css={{ letterSpacing: `${open * 0.6}em`, paddingLeft: `${open * 0.6}em` }}
      >
        {title}
      </Text>
      <Rise at={0.3} y={150} size={64} weight={400} color={c.second}>
        {subtitle}
      </Rise>
    </>
  );
}

export function LetterspaceMaterialize({ t, c, title, subtitle }: Clip) {
  return (
    <>
      {times(5, (i) => (
        <Box x={scatter(i, 1, 700) + t * 100} y={scatter(i, 2, 350)} w={900} fill={halo(fade(tone(c, i % 2), 0.28))} />
      ))}
      <Text
        y={-40}
        size={250}
        font={SERIF}
        weight={600}
        letter={(share, i) => {
          // Start times differ by noise but the end is shared: noise 0 leaves a letter 0.75 to
          // travel, noise 1 only 0.5. The word therefore comes together at one moment.
          const rest = 1 - ease(t, noise(i) * 0.25, 0.75);
          return {
            translate: `${(share - 0.4) * rest * 1400}px ${scatter(i, 4, 300) * rest}px`,
            filter: `blur(${rest * 30}px)`,
            opacity: 1 - rest,
          };
        }}
      >
        {title}
      </Text>
      <Rise at={0.35} y={190} size={54} weight={400} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function FontWeightPump({ t, c, title }: Clip) {
  // Adding 1 to the wave keeps the stroke from going negative when the wave dips to -1. Because t
  // is subtracted, the thick part travels towards higher shares. A stroke takes no layout space,
  // so the margin makes room for it without the letters shifting.
  return times(3, (row) => (
    <Text
      y={spread(row, 3, 300)}
      size={250}
      room={1500}
      weight={400}
      color={row === 1 ? c.accent : c.ink}
      letter={(share) => ({
        WebkitTextStroke: `${(wave(share * 0.8 + row * 0.25 - t * 2) + 1) * 0.055}em`,
        margin: "0 0.03em",
      })}
    >
      {title}
    </Text>
  ));
}

export function OutlineWordFill({ t, c, title }: Clip) {
  // The accent copy is cut from the top, so it fills upwards: a glide value of 0.25 gives an inset
  // of 75% and shows the bottom quarter.
  return (
    <>
      {times(5, (row) => (
        <Text
          x={spread(row, 5, 200) * (1 - ease(t, 0, 0.4))}
          y={spread(row, 5, 290)}
          size={290}
          css={outlined(fade(c.ink, 0.6), c.ground)}
        >
          {title}
        </Text>
      ))}
      <Text size={290} color={c.accent} css={{ clipPath: `inset(${100 - glide(t, 0.2, 0.7) * 100}% 0 0)` }}>
        {title}
      </Text>
    </>
  );
}

export function TextOnPath({ t, c, title }: Clip) {
  const letters = lettersOf(title);
  return (
    <>
      <Dot w={940} fill={c.accent} scale={pop(t, 0)} />
      <Dot w={560} fill={c.panel} />
      {each(letters, (one, i) => {
        // Places a letter by the middle of its own width rather than by its index, so wide and
        // narrow letters don't collide. Widths 1, 2 and 1 give centres at 1/8, 4/8 and 7/8 of a
        // turn, before the rotation by t is added.
        const turns = (ems(letters.slice(0, i).join("")) + ems(one) / 2) / ems(title) + t * 0.5 - 0.5;
        return (
          <Text {...polar(turns, 375)} turn={turns * 360} size={fitted(title, 115, 2200)} color={inkOn(c.accent)}>
            {one}
          </Text>
        );
      })}
      <Logo room={500} on={c.panel} scale={pop(t, 0.1)} />
    </>
  );
}

export function FlyingWords({ t, c, title, items }: Clip) {
  return (
    <>
      {times(22, (i) => {
        const near = (noise(i) + t * 1.2) % 1;
        // Squaring makes words speed up as they come closer: the radius is 240 at near 0, 395 at
        // 0.5 and 860 at 1. The scale below uses the same square, so size and distance stay in
        // step.
        const { x, y } = polar(i * 0.382, 240 + near ** 2 * 620);
        return (
          <Text
            x={x * 1.7}
            y={y}
            size={130}
            room={600}
            scale={0.2 + near ** 2 * 1.5}
            color={tone(c, i)}
            opacity={wave(near / 2) * 0.85}
          >
            {pick(items, i)}
          </Text>
        );
      })}
      <Box w={1000} h={600} fill={halo(c.ground)} />
      <Text size={240} room={800} scale={pop(t, 0.1)}>
        {title}
      </Text>
    </>
  );
}

export function TextAsMask({ t, c, title }: Clip) {
  // Multiplying by black gives black and by white changes nothing, so the photo shows only inside
  // the white letters. Isolation keeps that blend from reaching what lies behind this box, and the
  // accent bar stays outside the multiplied layer to keep its colour.
  return (
    <Box css={{ isolation: "isolate" }}>
      <Photo n={1} scale={1.15} x={mix(-100, 100, t)} />
      <Box fill="black" css={{ mixBlendMode: "multiply" }}>
        <Text
          size={600}
          room={1720}
          color="white"
          scale={mix(1.4, 1, ease(t, 0, 0.5))}
          css={{ WebkitTextStroke: "0.06em" }}
        >
          {title}
        </Text>
      </Box>
      <Box y={370} w={300 * ease(t, 0.2, 0.5)} h={14} fill={c.accent} />
    </Box>
  );
}

export function LetterformZoom({ t, c, title, subtitle }: Clip) {
  // Cubing holds the zoom back at first: a span of 0.5 gives 0.125, which means scale 2.75 and a
  // shift of 550px to the left.
  const dive = span(t, 0.35, 0.85) ** 3;
  return (
    <>
      <Text
        size={800}
        color={c.accent}
        x={-dive * 4400}
        scale={1 + dive * 14}
        opacity={1 - span(t, 0.76, 0.85)}
        css={extruded(c.panel, 50)}
      >
        {title}
      </Text>
      <Text
        y={mix(430, 0, glide(t, 0.6, 0.85))}
        size={190}
        scale={mix(0.42, 1, dive)}
        css={{ background: c.ground, padding: "0.1em 0.4em" }}
      >
        {subtitle}
      </Text>
    </>
  );
}

export function GradientWordSweep({ t, c, title, subtitle }: Clip) {
  // Slides all four colour stops as one block, so their order and distances hold. At -50 the last
  // stop sits at 5% and the title is almost wholly faint; at 60 it sits at 115%, past the end.
  const at = mix(-50, 60, glide(t, 0.05, 0.75));
  return (
    <>
      <Text
        y={-50}
        size={220}
        css={painted(
          `linear-gradient(100deg, ${c.second} ${at - 45}%, ${c.accent} ${at - 10}%, #FF6FB5 ${at + 20}%, ${fade(c.ink, 0.25)} ${at + 55}%)`,
        )}
      >
        {title}
      </Text>
      <Rise at={0.3} y={160} size={66} weight={400}>
        {subtitle}
      </Rise>
    </>
  );
}

export function KaraokeFillSync({ t, c, items }: Clip) {
  return each(items, (line, i) => {
    const sung = span(t * 1.05 * items.length, i, i + 1) * 100;
    // A stop position of 0 after a larger one is raised to that larger one by CSS, which gives a
    // hard edge at the sung share instead of a blend.
    return (
      <Text
        y={spread(i, items.length, 260)}
        size={190}
        css={painted(`linear-gradient(90deg, ${c.accent} ${sung}%, ${fade(c.ink, 0.3)} 0)`)}
      >
        {line}
      </Text>
    );
  });
}
