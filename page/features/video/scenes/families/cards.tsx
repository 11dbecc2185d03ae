/*
 * Draws picture and card scenes, each a plain function of the clip's time `t`, its palette `c` and
 * its texts. A scene first turns `t` into one or more progress values, then feeds the same value
 * into position, turn and scale so that they move together. No scene keeps anything between
 * renders, so a change in timing belongs in those progress values. Later siblings are painted over
 * earlier ones, so the order in which the pictures are produced matters, except where a z-index
 * overrides it.
 */
import type { Clip } from "../kit/clip.tsx";
import { Rise, Text } from "../kit/lettering.tsx";
import {
  clamp,
  ease,
  fade,
  glide,
  glow,
  halo,
  mix,
  noise,
  pick,
  polar,
  pop,
  scatter,
  span,
  spread,
  stepped,
  wave,
} from "../kit/motion.ts";
import { Icon, Photo, Portrait, Print } from "../kit/pictures.tsx";
import { Box, Card, Dot, dotted, each, Path, SHADOW, Space, star, times } from "../kit/shapes.tsx";

export function DeckDealFlyin({ t, c, items }: Clip) {
  return each(items, (caption, i) => {
    // Each picture starts 0.1 after the one before and takes 0.24, so the fourth (i = 3) runs from
    // 0.3 to 0.54. Since `dealt` also multiplies x, all pictures leave from the centre column.
    const dealt = ease(t, i * 0.1, i * 0.1 + 0.24);
    return (
      <Print
        n={i}
        drawing={pick([0, 4, 2, 3], i)}
        w={410}
        caption={caption}
        line={c.accent}
        lineWidth={8}
        x={spread(i, items.length, 440) * dealt}
        y={mix(900, i % 2 ? 40 : -40, dealt)}
        turn={mix(200, scatter(i, 1, 7), dealt)}
      />
    );
  });
}

/**
 * The nine pictures share a pivot at 190% of their height, well below their lower edge, so turning
 * them opens a fan instead of spinning each in place. One `pop` multiplies all the angles: at 0
 * the pictures lie in a single pile.
 */
export function MagicianCardFlourish({ t, c, title }: Clip) {
  return (
    <>
      {times(9, (i) => (
        <Print n={i} w={380} y={-40} turn={spread(i, 9, 13) * pop(t, 0.1, 0.4)} css={{ transformOrigin: "50% 190%" }} />
      ))}
      <Rise at={0.3} y={-400} size={130} color={c.accent}>
        {title}
      </Rise>
    </>
  );
}

export function CardStack({ t, c, title, items }: Clip) {
  const at = stepped(t, items.length);
  return (
    <>
      <Text left x={-850} size={150} room={760} color={c.accent}>
        {title}
      </Text>
      {times(items.length + 2, (back) => {
        // Counts down so that picture 0 is painted last and lies on top; with four items, i runs
        // from 5 to 0. The two extra pictures keep the pile from running out behind the last item.
        const i = items.length + 1 - back;
        // Zero for the current card, positive for those waiting below it and negative for those
        // already passed.
        const depth = i - at;
        // Only passed cards get a value here. At a depth of -0.5 it is 0.5, which gives x = 380 -
        // 25 + 550 = 905 and a turn of 12.5 degrees, so the card swings off to the right.
        const gone = clamp(-depth);
        return (
          <Print
            n={i}
            w={560}
            caption={pick(items, i)}
            x={380 + depth * 50 + gone * 1100}
            turn={depth * 7 - 4 + gone * 40}
            scale={1 - Math.max(0, depth) * 0.05}
          />
        );
      })}
    </>
  );
}

export function ResearchCardStackScroll({ t, c, rows }: Clip) {
  const at = stepped(t, rows.length);
  return each(rows, ({ heading, detail }, i) => {
    // Distance from the current row, fractional during a step. It is rounded for the z-index,
    // which takes whole numbers only; without that index, later rows would cover the current one.
    const away = Math.abs(i - at);
    return (
      <Card y={(i - at) * 230 + 50} w={1300} h={340} scale={1 - away * 0.13} css={{ zIndex: 9 - Math.round(away) }}>
        <Box opacity={1 - clamp(away) * 0.7}>
          <Icon n={i + 3} x={-480} w={170} fill={c.accent} />
          <Text left x={-340} y={-65} size={54} room={900} color={c.accent}>
            {heading}
          </Text>
          <Text left x={-340} y={45} size={96} room={920}>
            {detail}
          </Text>
        </Box>
      </Card>
    );
  });
}

export function CardFlipReveal({ t, c, items }: Clip) {
  return (
    <Space>
      {each(items, (caption, i) => {
        const flip = (1 - glide(t, 0.1 + i * 0.2, 0.38 + i * 0.2)) * 180;
        const face = { x: spread(i, items.length, 560), w: 480, tilt: `rotateY(${flip}deg)` };
        // Only one face exists at a time. The swap comes at 90 degrees, when the card is edge-on,
        // so it doesn't show; both faces take the same `face` props to stay in one place.
        return flip < 90 ? (
          <Print {...face} n={i} caption={caption} />
        ) : (
          <Card {...face} h={586} r={20} line="white" lineWidth={20} fill={`${dotted("#FFFFFF44")}, ${c.accent}`}>
            <Path d={star(4, 130, 40)} fill="white" />
          </Card>
        );
      })}
    </Space>
  );
}

export function CardFlockTumble({ t, c, title }: Clip) {
  return (
    <>
      {times(16, (i) => {
        // The angle is counted in turns, so i / 16 spaces the pictures evenly and `t * 0.3`
        // carries the ring round. The factor 1.8 on x below stretches the circle to fit a wide
        // frame.
        const { x, y } = polar(i / 16 + t * 0.3, 400 + noise(i) * 90);
        return (
          <Print
            n={i}
            w={190 + noise(i, 2) * 70}
            x={x * 1.8}
            y={y}
            tilt={`skewY(${wave(t + noise(i)) * 14}deg) scaleX(${0.85 + wave(t * 2 + noise(i)) * 0.15})`}
            turn={i * 47 + t * 120}
            scale={pop(t, i * 0.01)}
          />
        );
      })}
      <Rise at={0.1} size={180} room={1000} color={c.accent}>
        {title}
      </Rise>
    </>
  );
}

/**
 * Blocks pivot on their lower right corner and so fall to the right. Their feet (190 + 380 / 2)
 * and the top of the floor (460 - 160 / 2) both lie at 380; move one and the other must follow.
 * The power 1.5 makes the fall gather speed: halfway through its time a block has turned about 23
 * of 66 degrees.
 */
export function DominoCascade({ t, c, title }: Clip) {
  return (
    <>
      <Text y={-320} size={190}>
        {title}
      </Text>
      <Box y={460} w={1920} h={160} fill={c.ink} />
      {times(9, (i) => (
        <Box
          x={i * 190 - 820}
          y={190}
          w={76}
          h={380}
          r={14}
          fill={i % 2 ? c.second : c.accent}
          turn={span(t, 0.08 + i * 0.07, 0.26 + i * 0.07) ** 1.5 * 66}
          css={{ transformOrigin: "100% 100%" }}
        >
          {times(3, (pip) => (
            <Dot y={spread(pip, 3, 100)} w={28} fill="white" />
          ))}
        </Box>
      ))}
    </>
  );
}

export function SpotlightHeroCard({ t, c, title }: Clip) {
  const out = glide(t, 0.15, 0.5);
  // The outer pair comes first so that the inner pair overlaps it, and the hero is painted last.
  // `Math.sign` pushes each picture towards its own side.
  return (
    <>
      <Box w={1500} fill={halo(fade(c.accent, 0.6))} opacity={out} />
      {each([-2, 2, -1, 1], (i) => (
        <Print n={i + 3} w={320} x={i * 360 + Math.sign(i) * out * 130} opacity={1 - out * 0.7} />
      ))}
      <Print drawing={1} w={640} caption={title} scale={mix(0.5, 1, out)} shadow={glow(c.accent, 90 * out)} />
    </>
  );
}

export function ContactShadowLift({ t, c, title, subtitle }: Clip) {
  // The wave is added outside the glide, so the photo keeps hovering after 0.5. The shadow reads
  // the same value, growing wider and paler as the photo rises.
  const lift = glide(t, 0.1, 0.5) + wave(t * 1.5) * 0.04;
  return (
    <>
      <Box
        x={380}
        y={400}
        w={mix(700, 950, lift)}
        h={mix(50, 130, lift)}
        fill={halo(fade(c.ink, mix(0.7, 0.3, lift)))}
      />
      <Photo
        n={4}
        x={380}
        y={mix(110, -90, lift)}
        w={720}
        h={560}
        r={50}
        line="white"
        lineWidth={16}
        turn={-6 * lift}
      />
      <Text left x={-830} y={-60} room={720}>
        {title}
      </Text>
      <Rise at={0.3} left x={-830} y={110} size={72} room={720} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function CastEnsemble({ t, c, title, rows }: Clip) {
  return (
    <>
      <Text y={-390} size={110}>
        {title}
      </Text>
      {each(rows, ({ heading, detail }, i) => (
        <Box x={spread(i, rows.length, 420)} y={(1 - pop(t, i * 0.09, 0.22)) * 900}>
          <Portrait n={i} w={380} h={500} r="190px 190px 24px 24px" line={c.ink} />
          <Text y={325} size={68} room={380}>
            {heading}
          </Text>
          <Text y={405} size={46} room={380} color={c.accent}>
            {detail}
          </Text>
        </Box>
      ))}
    </>
  );
}

export function OutroGroupPhotoLaunch({ t, c, title }: Clip) {
  return (
    <>
      {times(10, (i) => {
        const { x, y } = polar(i / 10, 370);
        // The bobbing is added after `mix`, so it goes on once a portrait has landed.
        return (
          <Portrait
            n={i}
            x={x * 2}
            y={mix(900, y, pop(t, noise(i) * 0.25, 0.25)) + wave(t + i / 3) * 10}
            w={220 + noise(i, 1) * 60}
            line="white"
            lineWidth={12}
            shadow={SHADOW}
          />
        );
      })}
      <Text size={200} room={1000} color={c.accent} scale={pop(t, 0.3)}>
        {title}
      </Text>
    </>
  );
}
