/*
 * Draws bursts, falling sand, bubbles and counters out of many small shapes. Every particle's
 * place is worked out afresh from its index and t, and nothing is stored from one render to the
 * next, so a particle has no earlier position to build on. Index-based noise sets the particles
 * apart, usually with a different second number for each property. Both confetti scenes share one
 * piece component and steer it only through its age, aim and origin.
 */
import { type Clip, tone } from "../kit/clip.tsx";
import { ems, extruded, fitted, Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  counted,
  curve,
  ease,
  fade,
  glide,
  glow,
  inkOn,
  mix,
  noise,
  pick,
  polar,
  pop,
  scatter,
  shake,
  span,
  wave,
} from "../kit/motion.ts";
import { BRIGHTS, Logo } from "../kit/pictures.tsx";
import { Box, Dot, each, Path, Tick, times } from "../kit/shapes.tsx";

/** A piece of confetti, `age` after it was thrown from `x`, `y` in the direction `aim`. */
function Confetto({ n, age, aim, x = 0, y = 0 }: { n: number; age: number; aim: number; x?: number; y?: number }) {
  // The exponential gives a fast throw that soon loses speed: half the reach is covered at age 0.1
  // and 97% at 0.5. The fall is added separately as age squared, so it takes over once the throw
  // has faded.
  const flight = polar(aim, (350 + noise(n, 1) * 1200) * (1 - Math.exp(-age * 7)));
  // Callers pass negative ages for pieces not yet thrown. Those must draw nothing, because below
  // zero the exponential exceeds 1 and would send the piece backwards from its origin.
  return (
    age > 0 && (
      <Box
        x={x + flight.x + wave(age * 3 + noise(n)) * 20}
        y={y + flight.y + age ** 2 * 600}
        w={44}
        h={n % 3 ? 22 : 44}
        r={n % 3 ? 3 : 22}
        fill={pick(BRIGHTS, n * 0.7)}
        tilt={`scaleY(${wave(age * 4 + noise(n, 2))})`}
        turn={n * 40 + age * 300}
      />
    )
  );
}

export function ConfettiCrossfire({ t, c, title }: Clip) {
  return (
    <>
      {times(200, (n) => {
        const side = n % 2 ? 1 : -1;
        // The aim has the opposite sign to the side, so both cannons fire inwards. Noise spreads
        // the throws over 0.4: a piece with noise 0.5 leaves at t 0.28.
        return (
          <Confetto
            n={n}
            x={side * 860}
            y={470}
            aim={-side * (0.03 + noise(n, 3) * 0.15)}
            age={t - 0.08 - noise(n, 4) * 0.4}
          />
        );
      })}
      {each([-1, 1], (side) => (
        <Path d="M-70 -110H70L0 130Z" x={side * 860} y={450} turn={-side * 38} fill={c.accent} />
      ))}
      <Text y={100} size={220} room={1300} scale={pop(t, 0.15)}>
        {title}
      </Text>
    </>
  );
}

export function FireworkFinale({ t, c, title }: Clip) {
  return (
    <>
      {times(7, (shell) => {
        // Shells go up 0.085 apart and burn for 0.6, so the seventh runs from 0.51 to 1.11 and is
        // still alight at t 1.
        const age = span(t, shell * 0.085, shell * 0.085 + 0.6);
        const reach = ease(age, 0, 1) * (260 + noise(shell) * 140);
        // Each ray is drawn only from 70% to 100% of the reach, which leaves the middle hollow as
        // the burst grows. Thirty-six rays at 10 degrees close the circle, and the even ones,
        // scaled to 0.62, form an inner ring. The cubed age holds the light long: opacity is still
        // 0.875 at age 0.5.
        return (
          age > 0 && (
            <Box
              x={pick([-200, 640, -660, 60, 520, -480, 200], shell)}
              y={scatter(shell, 2, 130) - 200 + age ** 2 * 60}
              opacity={1 - age ** 3}
            >
              {times(36, (i) => (
                <Path
                  d={`M0 ${-reach * 0.7}V${-reach}`}
                  turn={i * 10}
                  scale={i % 2 ? 1 : 0.62}
                  color={i % 2 ? pick(BRIGHTS, shell) : "#FFE9A8"}
                  width={9}
                />
              ))}
            </Box>
          )
        );
      })}
      <Rise at={0.15} y={300} size={210} color={c.accent}>
        {title}
      </Rise>
    </>
  );
}

export function CounterConfetti({ t, c, title, subtitle }: Clip) {
  // The confetti and the shake both start from 0.44, just before the count ends at 0.45; move one
  // and the others must follow. The factor 0.8 slows the pieces, so at t 0.94 they are only 0.4
  // old.
  return (
    <>
      {times(150, (n) => (
        <Confetto n={n} aim={noise(n, 3)} age={(t - 0.44) * 0.8} />
      ))}
      <Text y={-50} size={300} scale={1 + shake(t, 0.44) * 0.05} css={extruded(c.panel, 16)}>
        {counted(title, ease(t, 0, 0.45))}
      </Text>
      <Pill y={220} size={70} room={1000} scale={pop(t, 0.4)}>
        {subtitle}
      </Pill>
    </>
  );
}

export function CounterTickSparks({ t, c, title, subtitle }: Clip) {
  // The number, the bar and the origin of the sparks all use this value, which keeps the sparks at
  // the bar's tip while the figure climbs.
  const done = ease(t, 0, 0.8);
  // The bar is placed by its centre, so x moves by half of the width and the left end stays at
  // -800. When done is 1 it is 1360 wide and covers 85% of the track.
  return (
    <>
      <Text left x={-800} y={-340} size={70} weight={500}>
        {subtitle}
      </Text>
      <Text left x={-800} y={-110} size={290} room={1400}>
        {counted(title, done)}
      </Text>
      <Box y={220} w={1600} h={56} r={28} fill={c.panel} />
      <Box
        x={done * 680 - 800}
        y={220}
        w={done * 1360}
        h={56}
        r={28}
        fill={c.accent}
        shadow={glow(fade(c.accent, 0.5))}
      />
      {times(60, (i) => {
        const age = (noise(i) + t * 4) % 1;
        return (
          <Path
            d={`M0 ${-age * 300}v${-20 - age * 50}`}
            x={done * 1360 - 800}
            y={220 + age ** 2 * 60}
            turn={noise(i, 2) * 360}
            color={i % 3 ? c.accent : c.ink}
            width={7}
            opacity={1 - age}
          />
        );
      })}
    </>
  );
}

export function ParticleSandFill({ t, c, title }: Clip) {
  // Smaller y is higher, so the sand is subtracted from the floor at 560. The bell peaks at x 420,
  // under the falling stream. Later layers are lower so that earlier ones show above them: with
  // the ease at 1 the peaks lie at -40, 128 and 296.
  const dune = (x: number, layer: number) =>
    560 - ease(t, 0, 1) * (1 - layer * 0.28) * (170 + 430 * Math.exp(-(((x - 420) / 520) ** 2)));
  return (
    <>
      {times(260, (i) => {
        // The remainder sends a grain back to the top once it has fallen, three times per unit of
        // t, while noise spaces the grains along the stream.
        const fallen = (noise(i) + t * 3) % 1;
        return (
          <Dot
            x={420 + scatter(i, 1, 16 + fallen ** 2 * 130)}
            y={fallen * 1100 - 560}
            w={8 + noise(i, 2) * 8}
            fill={c.accent}
          />
        );
      })}
      {each([c.accent, "#F2B632", c.second], (fill, layer) => (
        <Path
          d={`${curve(60, (share) => ({ x: mix(-960, 960, share), y: dune(mix(-960, 960, share), layer) }))}V600H-960Z`}
          fill={fill}
        />
      ))}
      <Rise at={0.1} left x={-820} y={-160} size={230} room={1050}>
        {title}
      </Rise>
    </>
  );
}

export function BubbleSwarmTakeover({ t, c, title }: Clip) {
  return (
    <>
      {times(64, (i) => {
        const color = pick([c.accent, c.second, "#FFD43B", "#52C4D1"], i);
        // Bubbles set off at different times up to 0.3 but all settle at 0.9. Squaring the noise
        // makes big ones rare: 0.5 gives a width of 155, not 230.
        return (
          <Dot
            x={scatter(i, 1, 960) + wave(t + noise(i)) * 30}
            y={mix(800, scatter(i, 2, 560), ease(t, noise(i, 3) * 0.3, 0.9))}
            w={80 + noise(i, 4) ** 2 * 300}
            fill={`radial-gradient(circle at 32% 28%, white 4%, ${fade(color, 0.35)} 16%, ${color})`}
          />
        );
      })}
      <Pill size={190} room={1100} fill={c.panel} scale={pop(t, 0.3)}>
        {title}
      </Pill>
    </>
  );
}

export function GrainDissolve({ t, c, title, subtitle }: Clip) {
  // The title's width in pixels, used to start the dots where the letters are. The 300 and 1500
  // must equal the size and room of the Text below, or the dust would not match the word.
  const w = fitted(title, 300, 1500) * ems(title);
  const blown = span(t, 0.25, 1);
  return (
    <>
      <Text
        y={-110}
        size={300}
        room={1500}
        css={{ mask: `linear-gradient(270deg, transparent ${blown * 125 - 25}%, black ${blown * 125}%)` }}
      >
        {title}
      </Text>
      {times(520, (i) => {
        // A dot wakes when the mask's edge reaches it. Both use blown times 1.25, and low noise
        // lies at the right, where the mask begins. Noise 0.4 wakes at blown 0.32, with the edge
        // 40% in from the right.
        const age = (blown * 1.25 - noise(i)) * 1.4;
        return (
          age > 0 &&
          age < 1 && (
            <Dot
              x={(0.5 - noise(i)) * w + age * noise(i, 1) * 600}
              y={scatter(i, 2, 130) - 110 + age * (scatter(i, 3, 260) - 150)}
              w={16 * (1 - age)}
              fill={i % 3 ? c.ink : c.accent}
            />
          )
        );
      })}
      <Rise at={0.42} y={230} size={140} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function PopBurstConfirm({ t, c, title }: Clip) {
  const burst = ease(t, 0.22, 0.7);
  // A step of i / 24 turns equals i * 15 degrees, so the long pieces point outwards from the disc.
  // Alternating reaches of 310 and 370 give two rings.
  return (
    <>
      <Box y={-130}>
        {times(24, (i) => (
          <Box
            {...polar(i / 24, burst * (i % 2 ? 310 : 370))}
            w={22}
            h={i % 2 ? 22 : 64}
            r={11}
            turn={i * 15}
            fill={pick(BRIGHTS, i / 2)}
            scale={1 - span(t, 0.7, 1)}
          />
        ))}
        <Dot w={440} fill={c.accent} scale={pop(t, 0.05)}>
          <Tick color={inkOn(c.accent)} scale={4.4} drawn={ease(t, 0.2, 0.35)} />
        </Dot>
      </Box>
      <Rise at={0.3} y={380} size={120}>
        {title}
      </Rise>
    </>
  );
}

export function DriftAssembly({ t, c }: Clip) {
  return (
    <>
      {times(420, (i) => {
        const home = glide(t, noise(i, 5) * 0.2, 0.62);
        // Home draws each dot from a loose swarm onto a ring. The fourth power crowds dots at the
        // ring's inner edge: noise 0.5 gives a radius of about 366 out of 340 to 760. The angle
        // keeps its t term, so the ring goes on turning after it has formed.
        return (
          <Dot
            {...polar(
              noise(i) + t * 0.3 + home * 0.2,
              mix(300 + noise(i, 1) * 900, 340 + noise(i, 2) ** 4 * 420, home),
            )}
            w={5 + noise(i, 3) * 14}
            fill={tone(c, i)}
            opacity={0.4 + noise(i, 4) * 0.6}
          />
        );
      })}
      <Logo room={580} scale={pop(t, 0.38)} />
    </>
  );
}
