/*
 * Draws diagrams whose lines trace themselves while labels and nodes pop in along the way. In most
 * scenes the start times are offset by index, so connections and their ends appear in sequence.
 * Lines are generally painted before the nodes, which lets cards, pills and dots cover the loose
 * line ends; many end points rely on that overlap. Layouts spread the items around the centre,
 * while a few scenes use fixed coordinates that have to agree with their paths.
 */
import { type Clip, SERIF, tone } from "../kit/clip.tsx";
import { Pill, Rise, Text } from "../kit/lettering.tsx";
import { curve, ease, fade, glide, glow, pick, polar, pop, span, spread, wave } from "../kit/motion.ts";
import { BRIGHTS, Icon, Logo } from "../kit/pictures.tsx";
import { Box, Card, Copy, Dot, dotted, each, Path, ruled, SHADOW, times } from "../kit/shapes.tsx";

/** A curve that leaves and arrives level. */
const link = (x1: number, y1: number, x2: number, y2: number) =>
  `M${x1} ${y1}C${(x1 + x2) / 2} ${y1} ${(x1 + x2) / 2} ${y2} ${x2} ${y2}`;

export function IntegrationHubMap({ t, c, items }: Clip) {
  return (
    <>
      <Box fill={dotted(fade(c.ink, 0.14))} />
      {each(items, (name, i) => {
        // Items alternate between left and right, and each pair shares a row, so five items take
        // three rows. Links stop at 0.7 of x, that is 434, just inside the card edge at 405, and
        // the card covers the end.
        const x = i % 2 ? 620 : -620;
        const y = spread(Math.floor(i / 2), Math.ceil(items.length / 2), 320);
        const start = 0.08 + i * 0.04;
        return (
          <>
            <Path d={link(0, 0, x * 0.7, y)} color={c.accent} drawn={ease(t, start, start + 0.2)} />
            <Card x={x} y={y} w={430} h={180} scale={pop(t, start + 0.12)}>
              <Icon n={i} x={-120} w={110} fill={pick(BRIGHTS, i)} />
              <Text left x={-35} size={66} room={220}>
                {name}
              </Text>
            </Card>
          </>
        );
      })}
      <Dot w={420 + wave(t * 2) * 20} fill={c.panel} shadow={SHADOW} />
      <Logo w={240} room={370} on={c.panel} scale={pop(t, 0)} />
    </>
  );
}

export function BezierSourceConvergeMerge({ t, c, title, items }: Clip) {
  return (
    <>
      {each(items, (name, i) => {
        const y = spread(i, items.length, 240);
        // Five strands per item start 20 apart and all meet at one point. Whatever their start,
        // they finish at 0.45, while the merged pill already pops up from 0.38.
        return (
          <>
            {times(5, (strand) => (
              <Path
                d={link(-600, y + spread(strand, 5, 20), 400, 0)}
                color={tone(c, i % 2)}
                width={4}
                opacity={0.8}
                drawn={glide(t, i * 0.04 + strand * 0.02, 0.45)}
              />
            ))}
            <Pill x={-690} y={y} size={68} room={280} fill={c.panel}>
              {name}
            </Pill>
          </>
        );
      })}
      <Pill x={560} size={110} room={480} scale={pop(t, 0.38)} css={{ boxShadow: glow(c.accent, 80) }}>
        {title}
      </Pill>
    </>
  );
}

export function DiagramCascade({ t, c, title, items }: Clip) {
  return (
    <>
      {each(items, (name, i) => {
        const x = spread(i, items.length, 580);
        // Trunks finish at 0.28, exactly when the branches begin, so the line seems to flow on.
        // The two cards of an item take up 500 of its 580 pixels, which keeps neighbours apart.
        return (
          <>
            <Path d={`M0 -300V-160H${x}V0`} color={c.ink} width={6} drawn={ease(t, 0.08, 0.28)} />
            {each([-135, 135], (offset) => (
              <>
                <Path d={`M${x} 0V180h${offset}V300`} color={c.ink} width={6} drawn={ease(t, 0.28, 0.44)} />
                <Card x={x + offset} y={340} w={230} h={150} r={24} scale={pop(t, 0.36 + i * 0.03)}>
                  <Copy w={150} lines={2} />
                </Card>
              </>
            ))}
            <Pill x={x} y={10} size={84} room={380} scale={pop(t, 0.18 + i * 0.04)}>
              {name}
            </Pill>
          </>
        );
      })}
      <Pill y={-340} size={104} room={1000} fill={c.ink} scale={pop(t, 0)}>
        {title}
      </Pill>
    </>
  );
}

export function FlylineArc({ t, c, title, items }: Clip) {
  // Cities lie on a circle of radius 1500 around the globe's own centre at 1640. The globe's
  // radius is 1600, so they sit 100 inside its rim; both centres have to move together.
  const city = (i: number) => {
    const { x, y } = polar(spread(i, items.length, 0.05), 1500);
    return { x, y: y + 1640 };
  };
  return (
    <>
      <Dot
        y={1640}
        w={3200}
        fill={`${dotted(fade(c.accent, 0.3), 36)}, ${c.panel}`}
        shadow={glow(fade(c.accent, 0.6), 120)}
      />
      <Rise at={0} y={-390} size={130}>
        {title}
      </Rise>
      {each(items, (name, i) => {
        const from = city(i);
        // Flies to the city two places on, wrapping round. A result of 0 counts as false and
        // becomes the last city: with four items the targets are 2, 3, 3 and 1.
        const to = city((i + 2) % items.length || items.length - 1);
        // The control point rises by half the distance plus 150, so longer flights arch higher.
        return (
          <>
            <Path
              d={`M${from.x} ${from.y}Q${(from.x + to.x) / 2} ${from.y - Math.abs(from.x - to.x) * 0.5 - 150} ${to.x} ${to.y}`}
              color={tone(c, i % 2)}
              drawn={glide(t, i * 0.08, 0.35 + i * 0.08)}
            />
            <Dot {...from} w={40} fill={c.ink} shadow={glow(c.accent)} />
            <Text x={from.x} y={from.y + 90} size={66} room={400}>
              {name}
            </Text>
          </>
        );
      })}
    </>
  );
}

export function OrbFlylineRelay({ t, c, items }: Clip) {
  const last = items.length - 1;
  const travelled = span(t, 0.05, 0.92);
  // Maps a share of the whole route to a point. Half a wave for each gap, made positive by
  // `Math.abs`, gives one hop between neighbours.
  const at = (share: number) => ({
    x: spread(share * last, items.length, 470),
    y: 130 - Math.abs(wave((share * last) / 2)) * 400,
  });
  // The bright trail samples only the part already travelled, so its end stays under the moving
  // dot. An icon lights up once the dot reaches its index: with four items the third does so at
  // two thirds of the way. Dividing by `last` calls for at least two items.
  return (
    <>
      <Path d={curve(120, at)} color={c.panel} />
      <Path d={curve(120, (share) => at(share * travelled))} color={c.accent} width={12} />
      {each(items, (name, i) => (
        <>
          <Icon n={i + 5} x={at(i / last).x} y={170} w={170} fill={travelled * last >= i ? c.accent : c.panel} />
          <Text x={at(i / last).x} y={350} size={80} room={420}>
            {name}
          </Text>
        </>
      ))}
      <Dot {...at(travelled)} w={90} fill="white" shadow={glow(c.second, 110)} />
    </>
  );
}

export function WireframeDrawOn({ t, c, title }: Clip) {
  // Listed in drawing order, each starting 0.08 after the one before. The accent colour goes by
  // index 4, so inserting a stroke earlier would move it to another shape.
  const strokes = [
    "M-700 -430H700V260H-700Z",
    "M-700 -330H700",
    "M60 -260H630V190H60ZL630 190M630 -260L60 190",
    "M-620 -220H-60M-620 -140H-200M-620 -40H-100M-620 10H-260",
    "M-620 90h280v100h-280Z",
  ];
  return (
    <>
      <Box fill={ruled(fade(c.ink, 0.14))} />
      {each(strokes, (d, i) => (
        <Path d={d} color={i === 4 ? c.accent : c.ink} drawn={glide(t, i * 0.08, i * 0.08 + 0.24)} />
      ))}
      <Text y={400} size={120} color={c.accent} typed={span(t, 0.3, 0.55)}>
        {title}
      </Text>
    </>
  );
}

export function DrawSvgTrace({ t, c, title, subtitle }: Clip) {
  // The line goes round five times while its radius swings twelve times between 110 and 430. Both
  // counts are whole numbers, so the end meets the start.
  return (
    <>
      <Path
        x={-400}
        d={curve(700, (share) => polar(share * 5, 270 + wave(share * 12) * 160))}
        color={c.accent}
        width={7}
        drawn={glide(t, 0, 0.7)}
        turn={t * 20}
      />
      <Rise at={0.2} left x={130} y={-50} size={170} room={720} font={SERIF}>
        {title}
      </Rise>
      <Rise at={0.3} left x={135} y={110} size={54} room={720} weight={400}>
        {subtitle}
      </Rise>
    </>
  );
}

export function StrokeSegmentBuild({ t, c, items }: Clip) {
  return (
    <>
      <Path d="M-1000 380H-300L300 -220V-600" color={c.second} width={34} drawn={glide(t, 0.05, 0.5)} />
      <Path d="M-420 -600V-330L420 510V600" color="#F2B632" width={34} drawn={glide(t, 0.1, 0.55)} />
      <Path d="M-1000 -120H-180L120 180H1000" color={c.accent} width={44} drawn={span(t, 0, 0.5)} />
      {each(items, (name, i) => {
        // Four fixed places on the level stretches of the accent line, two at y = -120 and two at
        // 180. Changing that path means changing these too. Labels go below the upper stops and
        // above the lower ones.
        const x = pick([-720, -290, 330, 720], i);
        const y = i < 2 ? -120 : 180;
        const scale = pop(t, 0.06 + i * 0.11);
        return (
          <>
            <Dot x={x} y={y} w={100} fill={c.panel} line={c.ink} lineWidth={18} scale={scale} />
            <Text x={x} y={y + (i < 2 ? 130 : -130)} size={90} room={360} scale={scale}>
              {name}
            </Text>
          </>
        );
      })}
    </>
  );
}
