/*
 * Draws scenes that look like a signal being received, decoded or measured: torn pictures,
 * scrambled text, traces, level bars and misprinted ink. Two helpers are shared: one replaces
 * undecoded letters with changing signs, the other slices its children into shifting bands. Scenes
 * turn t into a strength or a share done and feed it to these helpers or straight into sizes and
 * offsets. Rounding t down before it seeds the noise makes the jitter jump in steps rather than
 * change with every small move of t.
 */
import type { ReactNode } from "react";
import { type Clip, MONO, useClip } from "../kit/clip.tsx";
import { lettersOf, Pill, Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  curve,
  fade,
  glide,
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
import { Photo } from "../kit/pictures.tsx";
import { arc, Box, dotted, each, Path, ruled, times } from "../kit/shapes.tsx";

/**
 * Holds 16 signs; decoded multiplies its noise by 16 to index them, so the two numbers must change
 * together.
 */
const SIGNS = [..."#%&$@01<>?*=+XKZ"];

/**
 * Letters before share * length are real, the rest signs: 8 letters at share 0.5 keep the first 4.
 * Rounding t * 40 down holds a sign for a fortieth of the clip. Spaces are replaced too, which
 * ScrambleDecode uses to make filler.
 */
const decoded = (text: string, share: number, t: number) =>
  lettersOf(text)
    .map((letter, i) => (i < share * text.length ? letter : pick(SIGNS, noise(i, Math.floor(t * 40)) * 16)))
    .join("");

/** Its children in strips that slip sideways by up to `force`. */
const Torn = ({ force, children }: { force: number; children: ReactNode }) => {
  const moment = Math.floor(useClip().t * 30);
  // Draws the children twelve times, cut to one 90 px band per copy. The bottom inset counts from
  // 989 rather than 990, so bands overlap by 1 px and show no seam. Cubing keeps the direction but
  // shrinks middling slips: 0.5 becomes 0.125.
  return times(12, (i) => (
    <Box x={scatter(i, moment, 1) ** 3 * force} cut={`inset(${i * 90}px 0 ${989 - i * 90}px)`}>
      {children}
    </Box>
  ));
};

const SCANLINES = "repeating-linear-gradient(transparent 0 6px, #00000033 0 12px)";

export function GlitchCycle({ t, c, items }: Clip) {
  const at = Math.min(t, 0.999) * items.length;
  // Strongest as the item changes and 0 halfway through its turn: with 3 items, t = 0.5 gives at =
  // 1.5 and force 0. The last factor calms the ending, where the fraction is near 1 again.
  const force = Math.abs((at % 1) - 0.5) * 2 * (1 - span(t, 0.85, 0.92));
  return (
    <>
      <Torn force={force ** 2 * 260}>
        <Text size={330} css={{ textShadow: `${force * 26}px 0 #FF2E7E, ${-force * 26}px 0 ${c.second}` }}>
          {pick(items, at)}
        </Text>
      </Torn>
      {times(9, (i) => (
        <Box
          x={scatter(i, Math.floor(t * 20), 900)}
          y={spread(i, 9, 115)}
          w={noise(i) * 460 * force}
          h={16}
          fill={i % 2 ? c.accent : c.second}
        />
      ))}
      <Box fill={SCANLINES} />
    </>
  );
}

export function GlitchDisplace({ t, c, title }: Clip) {
  const force = (0.6 + wave(t * 4) * 0.2) * (1 - span(t, 0.7, 0.85));
  // The accent box goes first so that it shows where bands slide away. The title stays outside
  // Torn, so just its coloured shadows move with force.
  return (
    <>
      <Box fill={c.accent} />
      <Torn force={force * 620}>
        <Photo n={1} />
      </Torn>
      <Box fill={SCANLINES} />
      <Pill
        size={190}
        room={1300}
        fill={c.ground}
        css={{ borderRadius: 0, textShadow: `${force * 18}px 0 ${c.accent}, ${-force * 18}px 0 #38D0FF` }}
      >
        {title}
      </Pill>
    </>
  );
}

export function Scramble({ t, c, title }: Clip) {
  const done = span(t, 0.25, 0.88);
  // The bar's centre moves by half its growth, which pins its left edge at -700: at done = 0.5 it
  // is centred on -350 and 700 wide.
  return (
    <>
      <Text size={330} font={MONO} letter={(share) => (share < done ? {} : { color: c.ground, background: c.accent })}>
        {decoded(title, done, t)}
      </Text>
      <Box x={done * 700 - 700} y={300} w={done * 1400} h={20} fill={c.ink} />
    </>
  );
}

export function ScrambleDecode({ t, c, title }: Clip) {
  // Bright patches run down the rows, as row / 14 rises against t * 2. Adding 9 keeps the left
  // side of % positive, since a negative remainder would spoil the fade. Dividing t by 4 slows the
  // filler to ten changes per clip, and adding row gives rows different signs.
  return (
    <>
      {times(14, (row) => (
        <Text
          y={spread(row, 14, 80)}
          size={66}
          room={9999}
          weight={400}
          font={MONO}
          color={c.accent}
          letter={(_, i) => ({ opacity: ((noise(i) * 3 + row / 14 - t * 2 + 9) % 1) ** 2 * 0.7 })}
        >
          {decoded(" ".repeat(50), 0, row + t / 4)}
        </Text>
      ))}
      <Box w={1640} h={290} fill={c.ground} line={c.accent}>
        <Text size={160} room={1480} font={MONO}>
          {decoded(title, span(t, 0.1, 0.55), t)}
        </Text>
      </Box>
    </>
  );
}

export function OscilloscopeStream({ t, c, title, subtitle }: Clip) {
  return (
    <>
      <Box fill={ruled(fade(c.accent, 0.16), 120)} />
      {each([c.second, c.accent], (color, i) => (
        <Path
          d={curve(260, (share) => ({
            x: mix(-960, 960, share),
            y: 130 + wave(share * (3 + i * 6) + t * 4) * (90 + i * 190 * wave(share / 2) ** 2),
          }))}
          color={color}
          width={5 + i * 5}
          css={{ filter: `drop-shadow(0 0 16px ${color})` }}
        />
      ))}
      <Text left x={-850} y={-380} size={130} room={1000}>
        {title}
      </Text>
      <Text x={560} y={-380} size={68} room={600} font={MONO} color={c.second}>
        {subtitle}
      </Text>
    </>
  );
}

export function VoiceWaveformLive({ t, c, title, subtitle }: Clip) {
  // The playhead travels 1628, which is 44 slots of 37, so a bar takes the accent colour as the
  // line enters its slot.
  return (
    <>
      <Text left x={-800} y={-390} size={60} color={c.accent}>
        {subtitle}
      </Text>
      <Text left x={-800} y={-250} size={150}>
        {title}
      </Text>
      {times(44, (i) => (
        <Box
          x={spread(i, 44, 37)}
          y={180}
          w={20}
          h={40 + noise(i) * 400 * Math.abs(wave(i / 30 + 0.1)) * (1 + wave(t * 6 + noise(i)) * 0.15)}
          r={10}
          fill={i / 44 < t ? c.accent : fade(c.ink, 0.18)}
        />
      ))}
      <Box x={mix(-814, 814, t)} y={180} w={6} h={520} fill={c.ink} />
    </>
  );
}

export function RadialSpectrum({ t, c, title }: Clip) {
  // Spokes start 290 from the centre, clear of the photo's radius of 250, and are turned 5.625
  // degrees apart.
  return (
    <>
      <Box x={-380}>
        {times(64, (i) => (
          <Path
            d={`M0 -290v${-20 - noise(i) * 150 * Math.abs(wave(t * 4 + noise(i, 1)))}`}
            turn={(i * 360) / 64}
            color={blend(c.accent, c.second, wave(i / 128))}
            width={16}
          />
        ))}
        <Photo n={1} w={500} r="50%" turn={t * 90 - 54} />
      </Box>
      <Text left x={180} y={-70} size={150} room={700}>
        {title}
      </Text>
      <Box
        x={500}
        y={110}
        w={640}
        h={14}
        r={7}
        fill={`linear-gradient(90deg, ${c.accent} ${t * 100}%, ${c.panel} 0)`}
      />
    </>
  );
}

export function SpectrumMorphUi({ t, c, title }: Clip) {
  return (
    <>
      <Text left x={-830} y={-390} size={110}>
        {title}
      </Text>
      {times(16, (i) => {
        const settled = glide(t, 0.25 + i * 0.03, 0.45 + i * 0.03);
        // Blends a bouncing height into a fixed staircase from 120 to 645. Placing the box at 440
        // - h / 2 keeps its foot still while h changes.
        const h = mix(100 + Math.abs(wave(t * 5 + noise(i))) * 520, 120 + i * 35, settled);
        return (
          <Box
            x={spread(i, 16, 105)}
            y={440 - h / 2}
            w={84}
            h={h}
            r={settled * 16}
            fill={`repeating-linear-gradient(0deg, ${blend(c.second, c.accent, settled)} 0 ${26 + settled * 18}px, transparent 0 44px)`}
          />
        );
      })}
    </>
  );
}

export function MisregistrationHit({ t, c, title }: Clip) {
  // With pop at 1 the inks stand 38 apart, then close to 7.6, so a slight misprint remains.
  // Multiply blending darkens the overlaps.
  const apart = (pop(t, 0.12, 0.1) - glide(t, 0.65, 0.9) * 0.8) * 38;
  return (
    <>
      <Box fill={dotted(fade(c.ink, 0.12), 26, 4)} />
      {each(["#00B4E6", c.accent, "#FFE000"], (color, i) => (
        <Text {...polar(i / 3 + 0.1, apart)} size={440} color={color} css={{ mixBlendMode: "multiply" }}>
          {title}
        </Text>
      ))}
      {times(4, (i) => (
        <Path d={`${arc(26)}M-48 0H48M0 -48V48`} {...cell(i, 2, 2, 1700, 860)} color={c.ink} width={4} />
      ))}
    </>
  );
}
