/*
 * Draws scenes built on light effects: glows, halos, beams and gradients whose stops move with t.
 * A scene usually turns t into one or two values first and feeds them to several layers, so that
 * light and content change together. No state is kept between renders. The two small helpers at
 * the top supply the neon look, one as a style for text and one as a shadow value for boxes.
 */
import type { CSSProperties } from "react";
import { type Clip, SERIF, tone } from "../kit/clip.tsx";
import { outlined, Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  ease,
  fade,
  glide,
  glow,
  halo,
  inkOn,
  mix,
  pick,
  polar,
  pop,
  scatter,
  span,
  spread,
  stepped,
  wave,
} from "../kit/motion.ts";
import { Logo, logoSize, Photo, Screen } from "../kit/pictures.tsx";
import { Box, Card, Dot, each, Path, Plane, times } from "../kit/shapes.tsx";

const neon = (color: string): CSSProperties => ({ textShadow: `${glow(color, 30)}, 0 0 110px ${color}` });

/**
 * Returns a bare shadow value, unlike neon, which returns a style object to be merged or passed as
 * css. The inset part lights the inner side of a hollow frame, and text shadows do not accept
 * inset.
 */
const tube = (color: string) => `${glow(color)}, inset 0 0 30px ${color}`;

export function NeonFrameForerun({ t, c, title }: Clip) {
  // The lettering stays at 0.08 opacity until t passes 0.38, then flickers with the sign of a fast
  // wave, and is steadily lit after 0.5. The frame finishes drawing at 0.4, so the first flicker
  // overlaps its last stretch.
  return (
    <>
      <Path
        d="M0 -300H640q80 0 80 80V220q0 80 -80 80H-640q-80 0 -80 -80V-220q0 -80 80 -80Z"
        color={blend(c.accent, "white", 0.5)}
        width={14}
        drawn={glide(t, 0, 0.4)}
        css={{ filter: `drop-shadow(0 0 14px ${c.accent}) drop-shadow(0 0 40px ${c.accent})` }}
      />
      <Text
        size={250}
        room={1240}
        weight={500}
        opacity={t > 0.5 || (t > 0.38 && wave(t * 20) > 0) ? 1 : 0.08}
        css={neon(c.second)}
      >
        {title}
      </Text>
    </>
  );
}

export function NeonFrameOrbitDrop({ t, c, title }: Clip) {
  return (
    <>
      {times(5, (i) => {
        // Each frame starts 0.05 after the one inside it and takes 0.5, so the fifth lands from
        // 0.2 to 0.7.
        const landed = ease(t, i * 0.05, 0.5 + i * 0.05);
        // The 120 degrees of extra turn unwind as the frame lands, while the t * 10 part keeps it
        // drifting afterwards. Outer frames are dimmer: the fifth ends at opacity 0.32.
        return (
          <Box
            w={640 + i * 170}
            r={70}
            line={tone(c, i % 2)}
            lineWidth={8}
            shadow={tube(tone(c, i % 2))}
            turn={i * 12 + (1 - landed) * 120 + t * 10}
            scale={mix(2.4, 1, landed)}
            opacity={landed * (1 - i * 0.17)}
          />
        );
      })}
      <Text size={190} room={520} css={neon(c.accent)}>
        {title}
      </Text>
    </>
  );
}

export function NeonTripleMarquee({ t, c, items }: Clip) {
  return (
    <Box turn={-7}>
      {times(3, (row) => {
        const color = pick([c.accent, "#FF6FB5", c.second], row);
        // Subtracting 0.6 makes the rows pass their middle position at t 0.6. At t 0 the even rows
        // stand 540px to the right and move left, the odd one the reverse. The huge room keeps the
        // sevenfold text from being shrunk to fit the frame.
        return (
          <Text
            x={(t - 0.6) * (row % 2 ? 900 : -900)}
            y={spread(row, 3, 320)}
            size={240}
            room={99999}
            css={
              row === 1 ? neon(color) : { ...outlined(color, c.ground, 6), filter: `drop-shadow(0 0 18px ${color})` }
            }
          >
            {Array.from({ length: 7 }, () => pick(items, row)).join(" · ")}
          </Text>
        );
      })}
    </Box>
  );
}

export function HalationBloom({ t, c, title, subtitle }: Clip) {
  // One value drives the halo's opacity, the coloured shadow and the size of the white flare, so
  // they swell together. The thin white rim does not use it and is there from the start.
  const bloom = glide(t, 0, 0.6);
  return (
    <>
      <Box w={1700} fill={halo(fade(c.accent, 0.5))} opacity={bloom} />
      <Dot w={740} fill={c.ground} shadow={`0 0 14px 4px white, 0 0 ${bloom * 110}px ${bloom * 24}px ${c.accent}`} />
      <Box {...polar(t * 0.22, 372)} w={420 * bloom} fill={halo("white")} />
      <Rise at={0.2} y={-30} size={210} room={580} font={SERIF}>
        {title}
      </Rise>
      <Rise at={0.3} y={150} size={44} room={500} weight={400}>
        {subtitle}
      </Rise>
    </>
  );
}

export function LightLeakBurn({ t, c, title }: Clip) {
  // The small boxes shift only by the remainder of 120, which is also the column step given to
  // cell. At t 0.3 the shift is -144, reduced to -24, so the jump back by one step is not
  // noticeable. The screen blend lets the coloured halos only lighten what is beneath.
  return (
    <>
      <Box fill="#120A08" />
      <Photo n={3} shade="bottom" w={1920} h={800} />
      {times(36, (i) => (
        <Box
          {...cell(i, 18, 2, 120, 940)}
          tilt={`translateX(${-(t * 480) % 120}px)`}
          w={60}
          h={70}
          r={12}
          fill="#F5DDB8"
        />
      ))}
      {each([c.accent, "#FF5A1F", c.second], (color, i) => (
        <Box
          x={wave(t * 0.4) * 1000 - 1500 + i * 130}
          y={spread(i, 3, 380)}
          w={1500}
          fill={halo(color)}
          css={{ mixBlendMode: "screen" }}
        />
      ))}
      <Rise at={0.2} x={330} y={240} room={1000} font={SERIF}>
        {title}
      </Rise>
    </>
  );
}

export function SheenSweep({ t, c, title, subtitle, logo }: Clip) {
  // The bright stripe reaches 16 points to either side of this value. The range therefore starts
  // and ends with it wholly off the gradient: -46 to -14 at first, 114 to 146 at last.
  const at = mix(-30, 130, glide(t, 0.25, 0.9));
  // The logo is placed by its centre, so half its width is added to keep its left edge at -515 for
  // wide and narrow logos alike. The 150 and 700 passed to logoSize must match those on Logo, or
  // that edge moves.
  return (
    <Plane tilt={`rotateY(${mix(-26, 0, t)}deg) rotateX(12deg)`} turn={-5}>
      <Card
        w={1200}
        h={720}
        r={60}
        crop
        line={fade(c.ink, 0.3)}
        lineWidth={3}
        fill={`linear-gradient(130deg, ${c.panel}, ${blend(c.panel, c.accent, 0.6)})`}
      >
        <Logo x={logoSize(logo, 150, 700).w / 2 - 515} y={-210} w={150} room={700} on={c.panel} />
        <Text left x={-520} y={80} size={240} room={1040}>
          {title}
        </Text>
        <Text left x={-510} y={250} size={64} room={1000} weight={400}>
          {subtitle}
        </Text>
        <Box fill={`linear-gradient(115deg, transparent ${at - 16}%, #FFFFFF99 ${at}%, transparent ${at + 16}%)`} />
      </Card>
    </Plane>
  );
}

export function SpotlightSweep({ t, c, title }: Clip) {
  // The swing is multiplied by what is left of the ease, so the beams settle by 0.6 instead of
  // stopping abruptly. The title brightens from 0.3 to 0.55, while they calm down.
  const roam = wave(t * 1.8) * 26 * (1 - ease(t, 0.3, 0.6));
  // A beam is 32 degrees wide, and taking off 16 centres it on its aim. With roam at 0 the left
  // one points to 136 degrees, down and to the right, and the right one to 224, so they cross.
  return (
    <>
      {each([-1, 1], (side) => (
        <Box
          x={side * 760}
          y={-640}
          w={3400}
          fill={`conic-gradient(from ${180 + side * 44 + roam - 16}deg, transparent, ${fade(c.accent, 0.45)} 4deg 28deg, transparent 32deg)`}
        />
      ))}
      <Box y={340} w={1500} h={220} fill={halo(fade(c.ink, 0.6))} />
      <Text y={130} size={240} room={1200} opacity={mix(0.1, 1, ease(t, 0.3, 0.55))}>
        {title}
      </Text>
    </>
  );
}

export function CornerSpotlightReveal({ t, c, title }: Clip) {
  const reach = glide(t, 0, 0.7) * 100;
  // The extra 5 keeps the outer stop ahead of the inner one even when reach is 0. The stops run
  // from 0% and 5% to 45% and 90%, which widens the soft edge as the light spreads from the top
  // right corner.
  return (
    <>
      <Screen x={260} y={-60} turn={4} />
      <Box
        fill={`radial-gradient(circle at 100% 0, ${fade(c.second, 0.55)}, transparent ${reach * 0.45}%, ${c.ground} ${reach * 0.85 + 5}%)`}
      />
      <Rise at={0.3} left x={-860} y={350} size={180} room={1100}>
        {title}
      </Rise>
    </>
  );
}

export function SlideSpotlightPan({ t, c, items }: Clip) {
  // May lie between two indexes while moving. The dot's place and the colour of the words both
  // follow it: halfway between two words, each of the pair gets a blend share of 0.5.
  const at = stepped(t, items.length);
  return (
    <>
      <Dot x={spread(at, items.length, 600)} w={620} fill={c.accent} shadow={`0 0 120px 40px ${fade(c.accent, 0.5)}`} />
      {each(items, (word, i) => (
        <Text
          x={spread(i, items.length, 600)}
          size={180}
          room={480}
          color={blend(inkOn(c.accent), fade(c.ink, 0.25), Math.abs(i - at))}
        >
          {word}
        </Text>
      ))}
    </>
  );
}

export function GlowWakeSleepPanel({ t, c, title }: Clip) {
  // The closing dip takes away at most 0.6, so the glow falls back to 0.4 rather than going out.
  const awake = ease(t, 0.05, 0.35) - glide(t, 0.88, 1) * 0.6;
  // The first and last colours are the same, which avoids a visible seam where the cone closes.
  // The blurred layer and the sharp one share this string so their colours line up, and the dark
  // panel on top leaves an 8px rim.
  const fill = `conic-gradient(from ${t * 500}deg, ${c.accent}, #FF6FB5, #FFB454, ${c.second}, ${c.accent})`;
  return (
    <>
      <Box w={1440} h={460} r={110} fill={fill} opacity={awake} css={{ filter: "blur(60px)" }} />
      <Box w={1416} h={436} r={108} fill={fill} opacity={awake} />
      <Box w={1400} h={420} r={100} fill={c.ground}>
        <Text size={120} room={1200} weight={500} typed={span(t, 0.2, 0.5)}>
          {title}
        </Text>
      </Box>
    </>
  );
}

export function DashboardGlowHighlightPill({ t, c, title }: Clip) {
  // Raises the pill from y 100 to -20 and at the same time dims the screen behind it to 0.4, so
  // the eye moves to the label.
  const lifted = ease(t, 0.2, 0.45);
  return (
    <>
      <Plane tilt="rotateX(20deg)">
        <Screen scale={1.25} opacity={1 - lifted * 0.6} />
      </Plane>
      <Pill
        y={mix(100, -20, lifted)}
        size={150}
        room={1100}
        scale={pop(t, 0.2, 0.25)}
        css={{ boxShadow: glow(c.accent, 140) }}
      >
        {title}
      </Pill>
    </>
  );
}

export function FloatingGlossyLabelPills({ t, c, items }: Clip) {
  return each(items, (word, i) => {
    const color = pick([c.accent, c.second, "#8B7CFF", "#4DE3C1", "#38D0FF"], i);
    // Index 0 is the main label, larger and in the middle; the others take places around it.
    // Adding i * 0.3 to the wave's input keeps the pills from bobbing in unison.
    return (
      <Pill
        x={pick([0, -520, 520, -460, 500], i)}
        y={pick([0, -290, -270, 290, 300], i) + wave(t + i * 0.3) * 24}
        turn={scatter(i, 3, 14)}
        size={i ? 110 : 170}
        scale={pop(t, i * 0.06)}
        fill={color}
        css={{
          backgroundImage: "linear-gradient(#FFFFFFAA, transparent 55%)",
          boxShadow: `inset 0 -14px 24px #00000044, 0 30px 90px ${fade(color, 0.45)}`,
        }}
      >
        {word}
      </Pill>
    );
  });
}
