/*
 * Draws animated charts from a clip's `data`, `rows` or `title`. Values are first scaled against a
 * maximum, then multiplied by or blended with a progress value taken from `t`, so geometry and
 * printed numbers can grow together. Both ring charts share one legend, which fetches the clip
 * itself instead of getting it as props. Shapes are placed by their centre with y pointing down,
 * which is why bars that grow from a fixed edge are shifted by half their size.
 */
import { type Clip, tone, useClip } from "../kit/clip.tsx";
import { lettersOf, Rise, Text } from "../kit/lettering.tsx";
import {
  blend,
  clamp,
  countedValue,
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
  stepped,
  wave,
} from "../kit/motion.ts";
import { arc, Box, Dot, each, Path, times } from "../kit/shapes.tsx";

/**
 * The floor of 1 keeps divisions by the result away from zero, both for an empty list and for data
 * that is all zeros. It also means that a lone value of 0.5 fills only half of its chart.
 */
const largest = (data: Clip["data"]) => Math.max(1, ...data.map(({ value }) => value));

/**
 * Takes no props and reads the clip through `useClip`, so it has to be rendered where that hook
 * can find one.
 */
const Legend = () => {
  const { c, data, title } = useClip();
  return (
    <>
      <Text left x={140} y={-300} size={110} room={720}>
        {title}
      </Text>
      {each(data, ({ label, value }, i) => (
        <>
          <Dot x={165} y={i * 130 - 90} w={46} fill={series(c, i)} />
          <Rise
            at={i * 0.08}
            left
            x={220}
            y={i * 130 - 90}
            size={72}
            room={640}
            weight={500}
          >{`${label}  ${value}`}</Rise>
        </>
      ))}
    </>
  );
};

/**
 * The first three entries get tones of their own and later ones share a faded ink. `Legend` may
 * refer to this constant above its definition because it reads it only when rendering, after the
 * module has loaded.
 */
const series = (c: Clip["c"], index: number) => (index < 3 ? tone(c, index) : fade(c.ink, 0.3));

export function ColumnRise({ t, c, title, data }: Clip) {
  // The first two columns stay below the title.
  const top = Math.max(largest(data), largest(data.slice(0, 2)) * 1.26);
  return (
    <>
      <Text left x={-820} y={-380} size={110} room={900}>
        {title}
      </Text>
      <Box y={370} w={1640} h={4} fill={fade(c.ink, 0.3)} />
      {each(data, ({ label, value }, i) => {
        const grown = ease(t, i * 0.08, i * 0.08 + 0.3);
        // With values 100, 20, 40 the top is 126 and the first column stops at about 540 of 680
        // pixels; with 20, 40, 100 the top is 100 and the last column gets the full 680.
        const h = (value / top) * 680 * grown;
        const x = spread(i, data.length, 400);
        // Moving the centre up by h / 2 keeps the foot on the base line at 370 while the column
        // grows. The number rides 65 above the upper edge.
        return (
          <>
            <Box x={x} y={370 - h / 2} w={270} h={h} r="28px 28px 0 0" fill={fade(c.accent, 0.4 + i * 0.2)} />
            <Text x={x} y={305 - h} size={84} room={360}>
              {countedValue(value, grown)}
            </Text>
            <Text x={x} y={435} size={54} room={360} weight={500}>
              {label}
            </Text>
          </>
        );
      })}
    </>
  );
}

export function BarRace({ t, c, title, data }: Clip) {
  // Each bar starts at its own share of its final value, so the order can change on the way until
  // all reach full length at 0.55.
  const lengths = data.map(({ value }, i) => value * mix(noise(i) * 0.6, 1, glide(t, 0, 0.55)));
  return (
    <>
      <Text left x={-820} y={-400} size={100}>
        {title}
      </Text>
      {each(data, ({ label, value }, i) => {
        const own = pick(lengths, i);
        // A gradual rank: rivals more than 2% of the largest value ahead count 1, those as far
        // behind count 0, and those between count a fraction, so bars slide past each other
        // instead of jumping. A rival 1% ahead counts 0.75. The bar also meets itself in the loop
        // and scores 0.5, which the starting -0.5 cancels.
        const overtaken = lengths.reduce((sum, other) => sum + clamp((other - own) / largest(data) / 0.04 + 0.5), -0.5);
        // The final row, with ties settled by index so that two equal values never share one. The
        // layout moves over to this rank between 0.45 and 0.55.
        const rank = data.filter((other, j) => other.value > value || (other.value === value && j < i)).length;
        const w = (own / largest(data)) * 1150;
        // Rows are 150 apart. Bars keep their left edge at -570, and the number stands 30 past the
        // right end. `value || 1` avoids dividing by zero.
        return (
          <Box y={mix(overtaken, rank, span(t, 0.45, 0.55)) * 150 - 210}>
            <Text left x={-820} size={64} room={220}>
              {label}
            </Text>
            <Box x={w / 2 - 570} w={w} h={104} r={20} fill={rank ? c.accent : c.second} />
            <Text left x={w - 540} size={64} room={300}>
              {countedValue(value, own / (value || 1))}
            </Text>
          </Box>
        );
      })}
    </>
  );
}

export function OdometerDigitRoll({ t, c, title, subtitle }: Clip) {
  const signs = lettersOf(title);
  // Up to seven signs get the full 230; beyond that they share 1700, so ten get 170 each. With no
  // signs the division gives Infinity and the limit of 230 holds.
  const w = Math.min(230, 1700 / signs.length);
  return (
    <>
      {each(signs, (sign, i) => {
        const isDigit = /\d/.test(sign);
        // The extra 10 gives even a 0 one full round: a 7 rolls to 17 and shows 17 % 10. Columns
        // further right stop later, with the last of four ending at about 0.74. For signs that
        // aren't digits the result is not used.
        const rolled = (10 + Number(sign)) * ease(t, 0, 0.4 + (i / signs.length) * 0.45);
        // Two numerals are enough for the cropped window. At 12.25 the 2 has moved up a quarter of
        // a row and the 3 follows from below; at a whole number the first sits exactly in the
        // centre.
        return (
          <Box
            x={spread(i, signs.length, w)}
            y={-70}
            w={w - 16}
            h={w * 1.6}
            r={24}
            crop
            fill={isDigit ? c.panel : "none"}
          >
            {isDigit ? (
              times(2, (next) => (
                <Text
                  y={(next - (rolled % 1)) * w * 1.3}
                  size={w * 1.2}
                  color={c.accent}
                >{`${(Math.floor(rolled) + next) % 10}`}</Text>
              ))
            ) : (
              <Text size={w} color={c.accent}>
                {sign}
              </Text>
            )}
          </Box>
        );
      })}
      <Rise at={0.3} y={260} size={84} weight={500}>
        {subtitle}
      </Rise>
    </>
  );
}

export function AxisRescaleShock({ t, c, title, data }: Clip) {
  // Leaving out the last value sets the scale as if it had not arrived yet. For 10, 20, 90 the top
  // goes from 26 to 90, so the last point starts about 2490 pixels above the base line, far out of
  // the frame, and comes down to 720 as the axis rescales.
  const earlier = largest(data.slice(0, -1));
  // All points but the last end up below the title.
  const top = mix(earlier * 1.3, Math.max(largest(data), earlier * 1.9), glide(t, 0.38, 0.56));
  const points = data.map(({ value }, i) => ({ x: spread(i, data.length, 370), y: 340 - (value / top) * 720 }));
  // One sample per data point, with rounding to absorb floating-point error in `share`, so the
  // line's corners fall on the dots.
  const d = curve(data.length - 1, (share) => pick(points, Math.round(share * (data.length - 1))));
  // Grid lines stand at fixed data values and are divided by the moving `top`, so they squeeze
  // together along with the points. The filled area closes at x = -740, which is the first of five
  // points 370 apart, so it counts on five values.
  return (
    <Box y={shake(t, 0.36) * 20}>
      {times(9, (i) => (
        <Box y={340 - ((i * largest(data)) / 8 / top) * 720} w={1640} h={3} fill={fade(c.ink, 0.12)} />
      ))}
      <Path d={`${d}V340H-740Z`} fill={fade(c.accent, 0.18)} opacity={span(t, 0.4, 0.55)} />
      <Path d={d} color={c.accent} width={18} drawn={span(t, 0, 0.5) ** 3} />
      {each(data, ({ label }, i) => (
        <>
          <Dot {...pick(points, i)} w={48} fill={c.panel} line={c.accent} lineWidth={12} scale={pop(t, i * 0.09)} />
          <Text x={pick(points, i).x} y={420} size={52} room={330} weight={500}>
            {label}
          </Text>
        </>
      ))}
      <Rise at={0.4} left x={-800} y={-200} size={180} room={1150}>
        {title}
      </Rise>
    </Box>
  );
}

export function DatavizLandscapeOpen({ t, c, title }: Clip) {
  // Rows run from back to front, and each is closed at the bottom and filled with the ground
  // colour to hide the lines behind it. Only the middle wave contains `t`, so the broad shape
  // drifts while the fine bumps stay.
  return (
    <>
      {times(16, (row) => (
        <Path
          d={`${curve(90, (share) => ({ x: mix(-1000, 1000, share), y: row * 34 - ease(t, row * 0.015, 0.5) * wave(share / 2) ** 3 * (150 + 70 * wave(share * 3 + row * 0.13 + t * 0.4) + 36 * wave(share * 8 + noise(row))) }))}V700H-1000Z`}
          fill={c.ground}
          color={blend(c.accent, c.second, row / 15)}
          width={5}
        />
      ))}
      <Rise at={0.2} y={-380} size={130}>
        {title}
      </Rise>
    </>
  );
}

export function RingShare({ t, c, data }: Clip) {
  const sum = (count: number) => data.slice(0, count).reduce((all, { value }) => all + value, 0);
  // Percentage at which the first `count` slices end: 50, 30, 20 give 50, 80 and 100, all scaled
  // down while the ring opens. A total of zero is replaced by 1 to avoid dividing by it.
  const share = (count: number) => (sum(count) / (sum(data.length) || 1)) * ease(t, 0, 0.55) * 100;
  // Each slice's first stop is 0, which CSS raises to the preceding stop, so a slice begins
  // sharply where the last one ended. The panel colour fills whatever is left.
  return (
    <>
      <Dot
        x={-420}
        w={800}
        fill={`conic-gradient(${data.map((_, i) => `${series(c, i)} 0 ${share(i + 1)}%`).join()}, ${c.panel} 0)`}
      >
        <Dot w={460} fill={c.ground} />
        <Text size={150}>{`${Math.round(share(1))}%`}</Text>
      </Dot>
      <Legend />
    </>
  );
}

/**
 * Values are measured against 100 unless one is larger, in which case that one fills its ring:
 * with 150 and 75 the second is half full. Rings step inwards by 105 with a stroke of 88, leaving
 * 17 between them.
 */
export function RingProgress({ t, c, data }: Clip) {
  return (
    <>
      {each(data, ({ value }, i) => (
        <>
          <Path x={-420} d={arc(360 - i * 105)} color={fade(tone(c, i), 0.15)} width={88} />
          <Path
            x={-420}
            d={arc(360 - i * 105)}
            color={tone(c, i)}
            width={88}
            drawn={(value / Math.max(100, largest(data))) * ease(t, i * 0.08, 0.55)}
          />
        </>
      ))}
      <Legend />
    </>
  );
}

export function NeedleSweepSelftest({ t, c, data }: Clip) {
  const { label, value } = pick(data, 0);
  // Full scale is the power of ten at or above the value, but at least 100: 72 gives 0.72 and 640
  // gives 0.64. A value of 0 works too, since the power becomes 0 and the 100 takes over.
  const goal = value / Math.max(100, 10 ** Math.ceil(Math.log10(value)));
  // The needle first sweeps to full scale by 0.28, then from 0.32 swings back to the goal. Ticks
  // below light up from this same reading.
  const reading = mix(glide(t, 0, 0.28), goal, pop(t, 0.32, 0.22));
  return (
    <Box y={70}>
      {times(51, (i) => (
        <Box
          {...polar(mix(-0.33, 0.33, i / 50), 490)}
          turn={mix(-119, 119, i / 50)}
          w={14}
          h={i % 5 ? 50 : 96}
          r={7}
          fill={i / 50 <= reading ? blend(c.accent, c.second, i / 50) : c.panel}
        />
      ))}
      <Path d="M-18 0L0 -410L18 0Z" fill={c.ink} turn={mix(-119, 119, reading)} />
      <Dot w={80} fill={c.ink} />
      <Text y={190} size={210} room={700}>
        {countedValue(value, ease(t, 0, 0.5))}
      </Text>
      <Text y={350} size={60} weight={500}>
        {label}
      </Text>
    </Box>
  );
}

export function TapeScrollFixedPointer({ t, c, data }: Clip) {
  const { label, value } = pick(data, 0);
  // Starts at most 60 marks short of the value, so 250 starts at 190 while 40 starts at 0; large
  // values don't race the tape. On arrival the exact value is printed, decimals included.
  const reading = value - Math.min(value, 60) * (1 - ease(t, 0, 0.58));
  return (
    <>
      <Text y={-230} size={330}>{`${reading === value ? value : Math.round(reading)}`}</Text>
      <Text y={-10} size={66}>
        {label}
      </Text>
      {times(50, (i) => {
        // Covers 24 marks before the reading and 25 after it. At 42 pixels a mark that is at least
        // 1008 each way, more than half of a 1920 frame.
        const mark = Math.floor(reading) - 24 + i;
        const x = (mark - reading) * 42;
        return (
          mark >= 0 && (
            <>
              <Box x={x} y={mark % 5 ? 220 : 250} w={8} h={mark % 5 ? 70 : 130} fill={c.ink} />
              {mark % 5 === 0 && <Text x={x} y={380} size={56} room={180}>{`${mark}`}</Text>}
            </>
          )
        );
      })}
      <Path d="M-40 90H40L7 150V330H-7V150Z" fill={c.accent} />
    </>
  );
}

export function UnitDotSwarmRegroup({ t, c, title, data }: Clip) {
  return (
    <>
      <Text y={-400} size={90}>
        {title}
      </Text>
      {each(data, ({ label, value }, group) => {
        const x = spread(group, data.length, 570);
        // The largest group gets 80 dots and the others a share of that, so 200 and 50 become 80
        // and 20. Home places fill rows of eight from the bottom up.
        return (
          <>
            {times(Math.round((value / largest(data)) * 80), (i) => {
              const home = glide(t, 0.1 + noise(i, group) * 0.15, 0.55);
              return (
                <Dot
                  x={mix(scatter(i, group, 900), x + spread(i % 8, 8, 56), home)}
                  y={mix(scatter(i, group + 5, 480), 270 - Math.floor(i / 8) * 56, home)}
                  w={44}
                  fill={tone(c, group)}
                />
              );
            })}
            <Rise at={0.4} x={x} y={390} size={64} room={520} color={tone(c, group)}>{`${label} ${value}`}</Rise>
          </>
        );
      })}
    </>
  );
}

export function CountdownArcScatter({ t, c, title }: Clip) {
  const left = 1 - span(t, 0, 0.75);
  // The numeral changes at 0.25 and 0.5 and vanishes at 0.75, when the title grows and rises to
  // the centre. Its scale follows the fraction of `left * 3`, so it shrinks during each count.
  return (
    <>
      {times(60, (i) => {
        const flown = ease(t, (i / 60) * 0.75, (i / 60) * 0.75 + 0.7);
        return (
          <Box
            {...polar(i / 60, 400 + flown * (150 + noise(i) * 600))}
            turn={i * 6 + flown * scatter(i, 1, 200)}
            w={20}
            h={90}
            r={10}
            fill={flown ? c.accent : c.ink}
            opacity={1 - flown * 0.8}
          />
        );
      })}
      {left > 0 && <Text y={-60} size={460} scale={1 + ((left * 3) % 1) * 0.15}>{`${Math.ceil(left * 3)}`}</Text>}
      <Text y={230 * (1 - ease(t, 0.75, 0.85))} size={250} scale={mix(0.32, 1, pop(t, 0.75))}>
        {title}
      </Text>
    </>
  );
}

export function TimelineTravel({ t, c, rows }: Clip) {
  const at = stepped(t, rows.length);
  // The rail stays put while the rows slide over it, so its colour change at 50% always marks the
  // current position.
  return (
    <>
      <Box y={40} w={1920} h={8} fill={`linear-gradient(90deg, ${c.accent} 50%, ${c.panel} 0)`} />
      {each(rows, ({ heading, detail }, i) => {
        const near = 1 - clamp(Math.abs(i - at));
        return (
          <Box x={(i - at) * 680} y={40} scale={mix(0.6, 1, near)} opacity={mix(0.5, 1, near)}>
            <Text y={-220} size={250} room={680}>
              {heading}
            </Text>
            <Dot w={80} fill={c.accent} shadow={`0 0 0 26px ${fade(c.accent, 0.25)}`} />
            <Text y={170} size={96} room={680} color={c.second}>
              {detail}
            </Text>
          </Box>
        );
      })}
    </>
  );
}
