/*
 * Builds scenes with depth in two ways. Some place elements with CSS 3D transforms inside a shared
 * space, while others only suggest depth through paint order, scale, colour or speed on flat
 * shapes. In the flat scenes elements are produced from back to front, so reordering them breaks
 * the picture. Motion comes from `t` alone, either directly for steady drifts or through eased
 * progress values for entrances.
 */
import type { ReactNode } from "react";
import { type Clip, SERIF } from "../kit/clip.tsx";
import { outlined, Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  clamp,
  curve,
  ease,
  fade,
  glide,
  halo,
  mix,
  noise,
  pick,
  pop,
  scatter,
  spread,
  stepped,
  wave,
} from "../kit/motion.ts";
import { Icon, Photo } from "../kit/pictures.tsx";
import { Box, Card, Dot, each, Path, type Place, Plane, SHADOW, Solid, Space, times } from "../kit/shapes.tsx";

/**
 * Four walls and a lid, with no bottom, so callers have to tilt the cube to be seen from above.
 * Each face is turned first and then pushed out by half the width along its own new axis; swapping
 * the two transforms would leave the faces crossing at the centre. Hidden backs keep the far walls
 * from showing.
 */
const Cube = ({ w, face, ...place }: Place & { w: number; face: (side: number) => ReactNode }) => (
  <Solid w={w} {...place}>
    {times(5, (side) => (
      <Box
        tilt={`${side < 4 ? `rotateY(${side * 90}deg)` : "rotateX(90deg)"} translateZ(${w / 2}px)`}
        css={{ backfaceVisibility: "hidden" }}
      >
        {face(side)}
      </Box>
    ))}
  </Solid>
);

export function ExplodedView({ t, c, items }: Clip) {
  const open = glide(t, 0.1, 0.5);
  return each(items, (name, i) => {
    // The gap between layers grows from 30 to 205, which is the whole explosion. The z-index below
    // puts the first layer on top, against the paint order.
    const y = spread(i, items.length, mix(30, 205, open));
    const fill = i ? blend(c.accent, c.panel, i * 0.26) : c.second;
    return (
      <Box y={y} css={{ zIndex: 9 - i }}>
        <Icon
          n={i + 4}
          x={-300}
          w={560}
          r={60}
          fill={fill}
          color={i ? fade(c.ink, 0.5) : c.ground}
          line={fade(c.ink, 0.5)}
          tilt="scaleY(0.46)"
          turn={45}
          shadow="18px 18px #00000066"
        />
        <Path d="M130 0H300" color={c.ink} width={4} drawn={open} />
        <Rise at={0.25 + i * 0.04} left x={350} size={84} room={520}>
          {name}
        </Rise>
      </Box>
    );
  });
}

export function Carousel3D({ t, c, title }: Clip) {
  // Ten photos 36 degrees apart close the circle. At a radius of 740 each has about 481 pixels of
  // room for its width of 400. Moving the ring back by 500 leaves the front photo only 240 ahead
  // of the picture plane.
  return (
    <>
      <Space y={-90} tilt={`translateZ(-500px) rotateX(-14deg) rotateY(${-t * 120}deg)`}>
        {times(10, (i) => (
          <Photo
            n={i}
            w={400}
            h={500}
            r={30}
            line="white"
            lineWidth={10}
            tilt={`rotateY(${i * 36}deg) translateZ(740px)`}
          />
        ))}
      </Space>
      <Text y={-430} size={100} color={c.accent}>
        {title}
      </Text>
    </>
  );
}

export function CarouselCoverflow({ t, c, title }: Clip) {
  const at = stepped(t, 5);
  return (
    <>
      <Space y={-90}>
        {times(11, (i) => {
          // The position runs over five photos while eleven are drawn, so the current one always
          // has at least three neighbours on either side.
          const offset = i - 3 - at;
          // Limited to one step, so a photo turns and recedes only while it passes next to the
          // centre and then keeps its angle. At an offset of 0.5 it stands at x = 260, 160 back,
          // turned by 27.5 degrees.
          const side = Math.max(-1, Math.min(1, offset));
          return (
            <Photo
              n={i + 2}
              w={560}
              r={16}
              x={offset * 190 + side * 330}
              tilt={`translateZ(${Math.abs(side) * -320}px) rotateY(${side * -55}deg)`}
              css={{ WebkitBoxReflect: "below 12px linear-gradient(transparent 60%, #FFFFFF55)" }}
            />
          );
        })}
      </Space>
      <Text y={410} size={100} color={c.accent}>
        {title}
      </Text>
    </>
  );
}

export function CubeRotate({ t, c, title }: Clip) {
  return (
    <>
      <Box x={400} y={420} w={900} h={140} fill={halo(fade(c.ink, 0.4))} />
      <Space x={400} y={-30}>
        <Cube
          w={520}
          tilt={`rotateX(-22deg) rotateY(${-t * 225}deg)`}
          face={(side) => <Photo n={side} line={c.accent} lineWidth={10} />}
        />
      </Space>
      <Rise at={0.05} left x={-850} size={180} room={740}>
        {title}
      </Rise>
    </>
  );
}

export function CubeNavigation({ t, c, items }: Clip) {
  // This one value moves the highlight, the text opacity and the cube. Each step turns the cube by
  // a quarter, which brings the side with the same number to the front, so four items match the
  // four walls; the constant 28 degrees keeps a second wall in view.
  const at = stepped(t, items.length);
  return (
    <>
      <Box x={-560} y={spread(at, items.length, 180)} w={540} h={150} r={30} fill={fade(c.accent, 0.3)} />
      {each(items, (name, i) => (
        <Text
          left
          x={-780}
          y={spread(i, items.length, 180)}
          size={90}
          room={440}
          opacity={1 - clamp(Math.abs(i - at)) * 0.55}
        >
          {name}
        </Text>
      ))}
      <Space x={380}>
        <Cube
          w={520}
          tilt={`rotateX(-18deg) rotateY(${-at * 90 - 28}deg)`}
          face={(side) =>
            side < 4 ? (
              <Icon n={side * 3 + 8} w={520} r={0} fill={side % 2 ? c.second : c.accent} />
            ) : (
              <Box fill={c.ink} />
            )
          }
        />
      </Space>
    </>
  );
}

export function Basic3DScene({ t, c, title }: Clip) {
  return (
    <>
      {times(25, (i) => {
        const { x, y } = cell(i, 5, 5, 1);
        // The last factor falls from 1 at the back corner to a third at the front one, so near
        // blocks stay low and don't hide the far ones.
        const h = (30 + noise(i, 7) ** 2 * 380 * (1 - (x + y + 4) / 12)) * pop(t, i * 0.012, 0.25);
        const color = pick([c.accent, c.second, c.panel], noise(i) * 3);
        // Turns grid places into a slanted view: x - y goes sideways and x + y goes down. Steps of
        // 112 by 62 against half tiles of 92 by 52 leave gaps between blocks. The three paths are
        // two walls and the roof, each in its own shade.
        return (
          <Box x={330 + (x - y) * 112} y={170 + (x + y) * 62}>
            <Path d={`M-92 0L0 52V${52 - h}L-92 ${-h}Z`} fill={blend(color, c.ink, 0.15)} />
            <Path d={`M92 0L0 52V${52 - h}L92 ${-h}Z`} fill={blend(color, c.ink, 0.4)} />
            <Path d="M-92 0L0 52L92 0L0 -52Z" y={-h} fill={blend(color, "white", 0.2)} />
          </Box>
        );
      })}
      <Rise at={0.1} left x={-860} y={-360} size={130} room={820}>
        {title}
      </Rise>
    </>
  );
}

export function ClonerDepthEcho({ t, c, title }: Clip) {
  return (
    <>
      {times(11, (i) => {
        // The fraction restarts four times while `t` goes from 0 to 1. At the end of a round,
        // frame i has the size that frame i - 1 had at the start, so the restart is not seen;
        // colour and shift depend on the scale too and must go on doing so. Larger frames come
        // first and the smaller ones cover them.
        const scale = 0.8 ** (i - ((t * 4) % 1)) * 1.3;
        return (
          <Box
            w={1920}
            h={1080}
            r={80}
            x={(1 - scale) * wave(t) * 260}
            scale={scale}
            fill={blend(c.second, c.ground, scale ** 0.6)}
            line={c.accent}
            lineWidth={5}
          />
        );
      })}
      {times(6, (i) => (
        <Text
          x={(5 - i) * wave(t) * 40}
          y={(i - 5) * 34}
          size={340}
          room={1200}
          scale={0.88 ** (5 - i)}
          css={i < 5 ? outlined(fade(c.ink, 0.3 + i * 0.12), c.ground, 4) : {}}
        >
          {title}
        </Text>
      ))}
    </>
  );
}

export function PopupBookRise({ t, c, title }: Clip) {
  // Squashes a layer flat and lets it spring up. The starts run from back to front: scenery at
  // 0.05, trees from 0.15 to 0.3, title card at 0.34.
  const stand = (start: number) => ({ tilt: `scaleY(${pop(t, start, 0.2)})` });
  return (
    <>
      <Path d="M-700 140H700L900 440H-900Z" fill={c.accent} />
      <Path d="M-670 110Q-300 80 0 130Q300 80 670 110L850 400Q400 360 0 420Q-400 360 -850 400Z" fill={c.panel} />
      <Path d="M0 130V420" color={fade(c.ink, 0.2)} width={4} />
      <Box y={170} {...stand(0.05)}>
        <Dot x={400} y={-480} w={220} fill="#FFC83D" />
        <Path d="M-600 0L-330 -520L-80 -170L140 -400L600 0Z" fill="#7CC4A4" />
      </Box>
      {times(6, (i) => (
        <Path
          d="M-90 0L-40 -110H-70L0 -260L70 -110H40L90 0Z"
          x={spread(i, 6, 250)}
          y={240 + (i % 2) * 30}
          fill={blend(c.accent, c.ink, (i % 2) * 0.4)}
          {...stand(0.15 + i * 0.03)}
        />
      ))}
      <Box y={340} {...stand(0.34)}>
        <Card y={-90} w={800} h={190} r={12} fill={c.second}>
          <Text size={120} room={720} font={SERIF} color="white">
            {title}
          </Text>
        </Card>
      </Box>
    </>
  );
}

export function PageWaterfallWall({ t, c, title }: Clip) {
  return (
    <>
      <Plane tilt="rotateX(34deg)" turn={-24}>
        {times(42, (i) => {
          const { x, y } = cell(i, 7, 6, 420, 540);
          // Neighbouring columns slide in opposite directions. Subtracting 0.5 centres the
          // movement, so the cards go from 260 on one side to 260 on the other.
          return (
            <Card
              x={x}
              y={y + (t - 0.5) * ((i % 7) % 2 ? 520 : -520)}
              w={380}
              h={500}
              r={22}
              fill="white"
              shadow="none"
              crop
            >
              <Photo n={i * 5} y={-80} w={380} h={340} />
              <Box x={-40} y={145} w={240} h={28} r={14} fill={c.panel} />
              <Box y={195} w={320} h={16} r={8} fill="#D5D9E6" />
            </Card>
          );
        })}
      </Plane>
      <Pill size={150} room={1100} scale={pop(t, 0.15)} css={{ boxShadow: SHADOW }}>
        {title}
      </Pill>
    </>
  );
}

export function Multiplane({ t, c, title }: Clip) {
  // Nearer layers shift faster, 190 in all for layer 0 and 950 for layer 4. That layer moves up to
  // 475 from the centre, and its half width of 1500 still reaches 1025, past the edge of the frame
  // at 960. Widen the drift only together with the ridge.
  const ridge = (layer: number) => (
    <Path
      d={`${curve(26, (share) => ({ x: mix(-1500, 1500, share), y: layer * 115 + 20 + scatter(share * 26, layer, 70) }))}V700H-1500Z`}
      x={(0.5 - t) * (layer + 1) * 190}
      fill={blend(c.accent, c.ground, 0.15 + layer * 0.21)}
    />
  );
  // The title is painted after the first ridge and before the other four, so it rises from behind
  // them.
  return (
    <>
      <Box fill={`linear-gradient(${c.panel}, ${c.accent} 40%, ${c.second} 60%)`} />
      <Dot x={700} y={-330} w={200} fill={c.ink} />
      {ridge(0)}
      <Text y={mix(160, -90, ease(t, 0, 0.6))} size={240} room={1200} font={SERIF}>
        {title}
      </Text>
      {times(4, (i) => ridge(i + 1))}
    </>
  );
}
