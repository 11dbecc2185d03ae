/*
 * Imitates camera moves by scaling, shifting and tilting flat content, since there is no real
 * camera. Each scene derives its motion from t alone, mostly through one eased value that several
 * properties share, so that they stay in step. Layers are painted in the order they are written:
 * backgrounds first, then the moving content, then covers that keep the lettering readable. Planes
 * and spaces take CSS 3D transforms, while some scenes work out the perspective themselves.
 */
import { type Clip, SERIF, tone } from "../kit/clip.tsx";
import { Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  cell,
  ease,
  fade,
  glide,
  glow,
  halo,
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
import { Photo, Print, Screen } from "../kit/pictures.tsx";
import {
  Box,
  Brackets,
  Card,
  Copy,
  Cursor,
  Dot,
  Path,
  Plane,
  Rays,
  SHADOW,
  Solid,
  Space,
  times,
} from "../kit/shapes.tsx";

export function SlowPushIn({ t, c, title }: Clip) {
  // The photo reaches from -780 to 540, so at scale 1 its lower edge just meets the picture's. It
  // may grow from there but not shrink.
  return (
    <>
      <Photo drawing={1} shade="all" y={-120} w={1920} h={1320} scale={1 + t * 0.35} />
      <Box fill={fade(c.ground, 0.15)} />
      {times(2, (i) => (
        <Box y={spread(i, 2, 970)} w={1920} h={112} fill="black" />
      ))}
      <Rise at={0.2} y={170} font={SERIF} size={170} weight={600}>
        {title}
      </Rise>
      <Box y={320} w={400 * ease(t, 0.3, 0.6)} h={6} fill={c.accent} />
    </>
  );
}

export function JumpCutPunchIn({ t, c, title }: Clip) {
  // Cuts without easing at t = 0.28 and 0.56, to scales of 1, 1.55 and 2.1. The minimum holds the
  // third framing, as t * 3.6 would reach a fourth from 0.83 on.
  const cut = Math.min(2, Math.floor(t * 3.6));
  return (
    <>
      <Screen scale={1 + cut * 0.55} x={-cut * 230} y={cut * 190} />
      <Brackets w={1720} h={900} color={c.ink} />
      <Pill y={330} size={110} room={1200} fill={c.ink}>
        {title}
      </Pill>
    </>
  );
}

export function CrashZoomPunch({ t, c, title }: Clip) {
  // Screen, blur, rays and card all follow this one value, so the card lands just as the picture
  // behind it goes out of focus.
  const zoom = pop(t, 0.3, 0.1);
  return (
    <>
      <Screen scale={mix(0.9, 2.4, zoom)} x={-zoom * 900} y={zoom * 520} css={{ filter: `blur(${zoom * 8}px)` }} />
      <Rays color={fade(c.ground, 0.7)} opacity={zoom} turn={t * 10} />
      <Card w={1300} h={500} r={70} fill={c.accent} scale={zoom} turn={-4 + shake(t, 0.38) * 4}>
        <Text size={330} room={1150} color={inkOn(c.accent)}>
          {title}
        </Text>
      </Card>
    </>
  );
}

export function CraneRiseReveal({ t, c, title }: Clip) {
  const risen = glide(t, 0, 0.7);
  // The gradient has to come between the screens and the title. The title's centre at -360 is
  // about 17% down the picture, within the 22% that the ground colour covers fully, so no screen
  // shows behind it.
  return (
    <>
      <Plane y={170} tilt={`rotateX(${mix(72, 52, risen)}deg)`} turn={-18} scale={mix(1.1, 0.5, risen)}>
        {times(15, (i) => (
          <Screen {...cell(i, 5, 3, 1300, 850)} />
        ))}
      </Plane>
      <Box fill={`linear-gradient(${c.ground} 22%, transparent 48%)`} />
      <Rise at={0.3} y={-360}>
        {title}
      </Rise>
    </>
  );
}

export function TiltReveal({ t, c, title }: Clip) {
  // The screen starts almost edge-on at 80 degrees and keeps a tilt of 12, so it still has some
  // depth at the end.
  const risen = glide(t, 0, 0.8);
  return (
    <>
      <Box y={150} w={2200} h={1200} fill={halo(fade(c.accent, 0.6))} />
      <Plane y={170} tilt={`rotateX(${mix(80, 12, risen)}deg)`}>
        <Screen line={c.accent} lineWidth={3} />
      </Plane>
      <Rise at={0.25} y={-370} size={140}>
        {title}
      </Rise>
    </>
  );
}

export function DroneDiveLanding({ t, c, title }: Clip) {
  const dive = glide(t, 0, 0.85);
  // The scale grows by a constant factor: 0.25 at the start, about 0.52 halfway and 1.1 at the
  // end. A linear growth would seem to rush at first and then slow down. Screen 12 is the middle
  // one of the 5 by 5, where the dive lands, so it alone is fully opaque.
  return (
    <>
      <Box turn={mix(-70, 0, dive)} scale={0.25 * 4.4 ** dive}>
        {times(25, (i) => (
          <Screen {...cell(i, 5, 5, 1320, 870)} opacity={i === 12 ? 1 : 0.35} />
        ))}
        <Brackets w={1260} h={810} color={c.second} />
      </Box>
      <Pill y={370} size={100} room={1200} scale={pop(t, 0.4)}>
        {title}
      </Pill>
    </>
  );
}

export function OverheadTabletopDrop({ t, c, title }: Clip) {
  // Gives the props of an object that falls onto the table: it appears within 0.05 and shrinks
  // from 1.8 times its size within 0.14. The final size goes in here, because the spread props set
  // the scale. The starts from 0 to 0.38 set the order of landing.
  const drop = (start: number, size = 1) => ({
    scale: size * mix(1.8, 1, ease(t, start, start + 0.14)),
    opacity: span(t, start, start + 0.05),
  });
  return (
    <Box turn={t * 3 - 2}>
      <Screen x={-170} turn={-5} line={c.ink} lineWidth={22} {...drop(0, 0.92)} />
      <Card x={590} y={190} w={440} r={6} turn={7} fill="#FFDF6B" {...drop(0.15)}>
        <Text y={-110} size={84} room={370}>
          {title}
        </Text>
        <Copy y={70} w={330} lines={3} gap={60} />
      </Card>
      <Dot x={660} y={-300} w={260} fill="#5B3520" line="white" lineWidth={34} shadow={SHADOW} {...drop(0.28)} />
      <Box
        x={-800}
        y={120}
        w={30}
        h={560}
        r="15px 15px 50% 50%"
        turn={10}
        fill={c.accent}
        shadow={SHADOW}
        {...drop(0.38)}
      />
    </Box>
  );
}

export function DutchRollToLevel({ t, c, title }: Clip) {
  const level = glide(t, 0.15, 0.9);
  // The ground is 3400 wide, more than the picture's diagonal of about 2200, so its ends stay out
  // of sight while it is rolled. The two short bars stand outside the turning box and give a level
  // to compare with.
  return (
    <>
      <Box turn={mix(-28, 0, level)} scale={mix(1.3, 1, level)}>
        <Box y={760} w={3400} h={1000} fill={c.second} />
        <Screen y={130} scale={0.85} />
        <Text y={-340} size={170}>
          {title}
        </Text>
      </Box>
      {times(2, (i) => (
        <Box x={spread(i, 2, 1640)} w={200} h={10} fill={c.accent} />
      ))}
    </>
  );
}

export function BulletTimeFreezeOrbit({ t, c, title }: Clip) {
  // In turns, from about -50 to 40 degrees. The shards and the print's rotateY both use it, so
  // they seem to circle together.
  const orbit = mix(-0.14, 0.11, glide(t, 0, 1));
  const burst = ease(t, 0, 0.15);
  // Projected by hand: the browser would take seconds to sort this many crossing planes.
  const shards = (inFront: boolean) =>
    times(48, (i) => {
      // Each shard lies on a circle seen from above, and the sign of its depth decides whether it
      // is drawn before or after the print. Both calls compute the same 48, so a shard appears in
      // exactly one of the two layers.
      const { x, y: depth } = polar(i * 0.382 + orbit, (520 + noise(i) * 420) * burst);
      // Stands in for perspective: at depth 660 a shard is 1.3 times as far from the centre and
      // has 1.69 times the scale.
      const near = 1 + depth / 2200;
      return (
        depth > 0 === inFront && (
          <Path
            d="M-50 -50L50 -20L-20 50Z"
            fill={tone(c, i)}
            x={x * near}
            y={scatter(i, 2, 480) * near * burst}
            scale={near ** 2 * (0.4 + noise(i, 3) * 0.7)}
            turn={i * 50 + orbit * 300}
          />
        )
      );
    });
  return (
    <>
      {shards(false)}
      <Plane tilt={`rotateY(${orbit * 360}deg)`}>
        <Print n={1} w={560} caption={title} />
      </Plane>
      {shards(true)}
    </>
  );
}

export function RunwayGroundSkim({ t, c, title }: Clip) {
  // The ground box begins at 80, the height where the road begins, and cuts the glow off there to
  // form the horizon.
  return (
    <>
      <Box y={40} w={2200} h={900} fill={halo(fade(c.accent, 0.7))} />
      <Box y={310} w={1920} h={460} fill={c.ground} />
      <Path d="M-20 80H20L800 540H-800Z" fill={c.panel} />
      {times(14, (i) => {
        // The cube makes marks linger at the horizon and then rush past: for i = 7 and t = 0.1,
        // 0.75 becomes 0.42, which puts the mark at about 299. Near 1 a mark is at 600, wholly
        // below the picture's edge at 540, so its jump back to the horizon is not seen.
        const near = ((i / 14 + t * 2.5) % 1) ** 3;
        return (
          <>
            <Box y={80 + near * 520} w={3 + near * 44} h={near * 70} fill={c.ink} />
            {times(2, (side) => (
              <Dot
                x={spread(side, 2, 50 + near * 1900)}
                y={80 + near * 520}
                w={6 + near * 44}
                fill={c.second}
                shadow={glow(c.second)}
              />
            ))}
          </>
        );
      })}
      <Text y={-170} size={230} scale={mix(0.5, 1, ease(t, 0, 0.7))} tilt="skewX(-10deg)">
        {title}
      </Text>
    </>
  );
}

export function GrazeFaceTour({ t, c, title }: Clip) {
  // The gradient runs from the upper left, where the title stands, and hides the tilted screen
  // there while leaving the rest visible.
  return (
    <>
      <Plane x={mix(700, 100, t)} y={60} tilt="rotateX(42deg) rotateZ(-28deg)">
        <Screen scale={1.6} />
      </Plane>
      <Box fill={`linear-gradient(140deg, ${c.ground} 22%, transparent 48%)`} />
      <Rise at={0.15} left x={-860} y={-370} room={900}>
        {title}
      </Rise>
    </>
  );
}

export function SteepTiltGlide({ t, c, title }: Clip) {
  // The row is longer than its travel, so it doesn't run out: the first screens start at -500 and
  // 460, and at t = 1 the third and fourth are at -280 and 680.
  return (
    <>
      <Plane y={-90} tilt="rotateY(48deg)">
        {times(7, (i) => (
          <Screen x={i * 960 - 500 - t * 1700} scale={0.75} line={fade(c.accent, 0.6)} />
        ))}
      </Plane>
      <Rise at={0.15} x={380} y={380} room={950} color={c.accent}>
        {title}
      </Rise>
    </>
  );
}

export function CursorFlyover({ t, c, title }: Clip) {
  // Moves the screen beneath a cursor that only bobs, which makes the cursor seem to fly. The
  // cursor and its label sit 160px above the screen in the same tilted space, so the turn shifts
  // them against it.
  const flown = glide(t, 0, 0.8);
  return (
    <Space tilt="rotateX(32deg)" turn={mix(12, -8, flown)}>
      <Screen x={mix(500, -150, flown)} y={mix(-300, 80, flown)} scale={1.45} />
      <Solid tilt="translateZ(160px)" x={-330} y={wave(t) * 30 - 60}>
        <Cursor color={c.second} scale={2.6} />
        <Pill left x={150} y={250} size={90} room={700} fill={c.second}>
          {title}
        </Pill>
      </Solid>
    </Space>
  );
}
