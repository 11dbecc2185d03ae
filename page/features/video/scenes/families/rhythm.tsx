/*
 * Draws title and item scenes cut to a rhythm: pulses, flashes, quick cuts and sudden launches. A
 * scene gets t, treated as progress from 0 to 1, and derives its picture from that and the clip's
 * texts and colours, keeping no state between frames. Where items take turns, t is stretched to a
 * position whose whole part picks the item and whose fraction drives the motion within its turn.
 * Coordinates count from the middle of a 1920 by 1080 frame, and later elements paint over earlier
 * ones.
 */
import { type Clip, SERIF, tone } from "../kit/clip.tsx";
import { extruded, Pill, painted, Rise, Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  clamp,
  ease,
  fade,
  halo,
  inkOn,
  mix,
  noise,
  pick,
  pop,
  scatter,
  span,
  spread,
  stepped,
  wave,
} from "../kit/motion.ts";
import { Photo, Print } from "../kit/pictures.tsx";
import { Box, Dot, each, Path, SHADOW, star, times } from "../kit/shapes.tsx";

export function BeatPump({ t, c, title }: Clip) {
  // The phase starts at 0.6, so the first beat lands early, near t = 0.053, and the eighth just
  // before the end, where the phase is 0.1.
  const beat = (t * 7.5 + 0.6) % 1;
  const kick = (1 - beat) ** 3;
  // Discs go from largest to smallest so the smaller stay visible. At phase 1 disc i is (9 - i) *
  // 290 wide, just what disc i - 1 measures at phase 0, so the growth runs on across the wrap.
  return (
    <>
      {times(8, (i) => (
        <Dot w={(8 - i + beat) * 290} fill={blend(c.ground, i % 2 ? c.accent : c.panel, (i + 1 - beat) / 8)} />
      ))}
      <Text
        size={380}
        room={1400}
        scale={1 + kick * 0.16}
        css={{ textShadow: `${kick * 24}px ${kick * 24}px ${c.ground}` }}
      >
        {title}
      </Text>
    </>
  );
}

export function BeatCutAccelerando({ t, title }: Clip) {
  // Squaring t makes photos arrive ever faster: 2 at the start, 7 at t = 0.5, 24 at the end.
  // Placement depends on the index and not on t, so earlier photos stay put under new ones.
  return (
    <>
      {times(Math.floor(2 + t ** 2 * 22), (i) => (
        <Photo
          n={i}
          w={1000}
          h={620}
          x={scatter(i, 1, 440)}
          y={scatter(i, 2, 200)}
          turn={scatter(i, 3, 16)}
          line="white"
          lineWidth={14}
          shadow={SHADOW}
        />
      ))}
      <Pill size={170} room={1300} turn={-4} scale={pop(t, 0.4)} css={{ borderRadius: 0 }}>
        {title}
      </Pill>
    </>
  );
}

export function WrightTripleCut({ t, c, items }: Clip) {
  return each(
    items,
    (word, i) =>
      t >= i * 0.2 && (
        <Box y={spread(i, items.length, 350)} w={1860} h={326} crop>
          <Photo
            n={i}
            drawing={i + 1}
            shade="all"
            w={1860}
            h={900}
            scale={mix(1.7, 1, ease(t, i * 0.2, i * 0.2 + 0.1))}
          />
          <Text x={spread(i, items.length, 520)} size={210} room={720} color={c.accent} css={extruded(c.second, 10)}>
            {word}
          </Text>
        </Box>
      ),
  );
}

export function FlashCut({ t, c, items }: Clip) {
  // The cap keeps the index inside the list: with 3 items t = 1 gives 2.997, still item 2, where
  // an uncapped value would reach 3.
  const at = Math.min(t, 0.999) * items.length;
  // Restarts at 0 with each item; the white flash fades over its first quarter. The at > 1 test
  // below spares the opening item a flash.
  const age = at % 1;
  return (
    <>
      <Photo n={Math.floor(at)} drawing={pick([0, 4, 1], at)} scale={1.2 - age * 0.15} />
      <Text size={380} color="white" css={extruded(c.accent, 14)}>
        {pick(items, at)}
      </Text>
      <Box fill="white" opacity={at > 1 ? 1 - span(age, 0, 0.25) : 0} />
      {each(items, (_, i) => (
        <Box x={spread(i, items.length, 200)} y={430} w={170} h={16} r={8} fill="white" opacity={i <= at ? 1 : 0.35} />
      ))}
    </>
  );
}

export function StrobeBlackFrames({ t, c, items }: Clip) {
  // The factor 0.9 ends the clip inside a turn: 4 items stop at 3.6, with the last word showing.
  // The first 0.18 of a turn stays blank, which makes the strobe.
  const at = Math.min(t * 0.9, 0.999) * items.length;
  return (
    <>
      {at % 1 > 0.18 && (
        <Box w={1920} h={700} fill={tone(c, at)}>
          <Text size={580} room={1700} color={c.ground} tilt="skewX(-10deg)">
            {pick(items, at)}
          </Text>
        </Box>
      )}
      {times(24, (i) => (
        <Box {...cell(i, 12, 2, 160, 880)} w={90} h={24} fill={(i % 12) / 12 < t ? c.ink : c.panel} />
      ))}
    </>
  );
}

export function PaparazziFlash({ t, c, title }: Clip) {
  return (
    <>
      {times(8, (i) => {
        // Falls from 1 to 0 and jumps back, 2.5 times per clip. The noise offset keeps the lamps
        // out of step, and squaring it for the scale makes the burst collapse quickly.
        const flash = 1 - ((t * 2.5 + noise(i)) % 1);
        return (
          <Box
            x={(i % 2 ? 1 : -1) * (560 + noise(i, 1) * 330)}
            y={spread(i, 8, 125)}
            w={620}
            fill={halo("#FFFFFF66")}
            scale={flash ** 2}
          >
            <Path d={star(4, 260, 26)} fill="white" />
          </Box>
        );
      })}
      {times(
        3,
        (i) =>
          t > i * 0.17 && (
            <Print
              n={i + 5}
              w={560}
              caption={i === 2 ? title : ""}
              x={pick([-240, 250, 0], i)}
              turn={pick([-14, 12, -3], i)}
              scale={mix(1.4, 1, ease(t, i * 0.17, i * 0.17 + 0.08))}
              shadow={`0 0 0 6px ${c.accent}`}
            />
          ),
      )}
    </>
  );
}

export function CardFootageCadence({ t, c, items }: Clip) {
  const at = stepped(t, items.length);
  // A card fills the frame when at equals its index; at 1.5, card 1 sits 540 up and card 2 540
  // down. Odd cards swap the text and photo halves.
  return each(items, (word, i) => (
    <Box y={(i - at) * 1080}>
      <Box x={i % 2 ? 480 : -480} w={960} h={1080} fill={i % 2 ? c.accent : c.ground}>
        <Text size={280} room={800} color={i % 2 ? inkOn(c.accent) : c.ink}>
          {word}
        </Text>
      </Box>
      <Photo n={i + 3} x={i % 2 ? -480 : 480} w={960} h={1080} />
    </Box>
  ));
}

export function TrailerBumper({ t, c, items }: Clip) {
  const at = Math.min(t * 0.85, 0.999) * items.length + 0.15;
  // Holds the last title at 0.6 of its turn, so it doesn't run on into its fade-out. With 3 items
  // at would reach 2.7, but line stops at 2.6.
  const line = Math.min(at, items.length - 0.4);
  return (
    <>
      <Box y={150} x={mix(-500, 300, t)} w={2600} h={420} fill={halo(fade(c.accent, 0.4))} />
      <Box y={150} x={mix(-500, 300, t)} w={2200} h={16} fill={halo("white")} />
      <Text
        y={-20}
        size={190}
        room={1250}
        font={SERIF}
        scale={0.9 + (line % 1) * 0.2}
        opacity={clamp(wave((line % 1) / 2) * 2)}
        css={{ letterSpacing: "0.15em", ...painted(`linear-gradient(white 30%, ${c.second})`) }}
      >
        {pick(items, line)}
      </Text>
      {times(2, (i) => (
        <Box y={spread(i, 2, 900)} w={1920} h={182} fill="black" />
      ))}
    </>
  );
}

export function SpeedRamp({ t, c, title }: Clip) {
  // The quartic term gives the rush: offset is about 4966 at t = 0, 442 at 0.3 and 0 at 0.6, where
  // photo 7 is centred. It is dropped after 0.6 because an even power would grow again and push
  // the strip back.
  const offset = (0.6 - t) * 500 + (t < 0.6 ? (0.6 - t) ** 4 * 36000 : 0);
  return (
    <>
      {times(9, (i) => (
        <Photo
          n={i + 5}
          x={(i - 7) * 960 + offset}
          y={-90}
          w={900}
          h={620}
          r={36}
          tilt={`skewX(${-8 - span(offset, 200, 3000) * 20}deg)`}
          opacity={i === 7 ? 1 : 0.5}
        />
      ))}
      {times(8, (i) => (
        <Box
          x={(i % 2 ? 680 : -680) + offset * noise(i)}
          y={290 + i * 22}
          w={200 + noise(i) * 300}
          h={8}
          r={4}
          fill={c.accent}
        />
      ))}
      <Rise at={0.36} y={370} size={140} room={800}>
        {title}
      </Rise>
    </>
  );
}

export function SakugaTimingShift({ t, c, title }: Clip) {
  // Rounding down to quarters holds the wind-up in poses instead of gliding. It is complete at
  // 0.45, just before the shot starts at 0.48.
  const wound = Math.floor(span(t, 0, 0.45) * 4) / 4;
  const shot = ease(t, 0.48, 0.66);
  const x = mix(-520 - wound * 180, 560, shot);
  // Trail rings start at -700, the fully wound position, and the 1.6 power widens their spacing
  // towards the ball. Their opacity is shot, so none shows before launch.
  return (
    <>
      <Box y={350} w={1920} h={8} fill={c.ink} />
      {times(6, (i) => (
        <Dot
          x={mix(-700, x, (i / 6) ** 1.6)}
          y={190}
          w={300}
          line={fade(c.accent, 0.2 + i * 0.12)}
          lineWidth={8}
          opacity={shot}
        />
      ))}
      <Dot
        x={x}
        y={190}
        w={300}
        fill={c.accent}
        tilt={`scaleX(${1 - wound * 0.35 * (1 - shot) + wave(shot / 2) * 0.9})`}
      />
      <Text y={-240} size={230} scale={pop(t, 0.46, 0.12)} tilt="skewX(-10deg)">
        {title}
      </Text>
    </>
  );
}

export function SmearMultiples({ t, c, title }: Clip) {
  // Copy 6 leads and is painted last at full opacity. Copy 0 starts 0.18 later and trails by 540
  // until the gaps close between 0.7 and 0.9.
  return times(7, (i) => (
    <Text
      x={mix(-2200, 200, ease(t, (6 - i) * 0.03, 0.5)) - (6 - i) * 90 * (1 - span(t, 0.7, 0.9))}
      size={420}
      room={1250}
      color={i === 6 ? c.ink : i % 2 ? c.accent : c.second}
      opacity={(i + 1) / 7}
      tilt="skewX(-16deg)"
    >
      {title}
    </Text>
  ));
}

export function AxialStretch({ t, c, title }: Clip) {
  // Stretches letters in height alone. Negative wave values are cut to 0 before squaring, or the
  // troughs would stretch letters too.
  return (
    <Text
      size={290}
      letter={(share, i) => ({
        scale: `1 ${1 + Math.max(0, wave(share * 0.6 - t * 2 + 0.2)) ** 2 * 2.6 * (1 - span(t, 0.85, 1))}`,
        color: i % 2 ? c.ink : c.accent,
      })}
    >
      {title}
    </Text>
  );
}
