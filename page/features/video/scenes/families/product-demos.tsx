/*
 * Draws product scenes from mock interface parts such as a phone, lists, cards, a document and a
 * dock. Each scene turns t into entrance values, mostly with a window per item shifted by its
 * index, and uses them for place, scale or opacity. Parts nested in a card or box are placed
 * relative to it, so moving the container carries its contents along. Nothing is remembered
 * between renders, which means that overlaps and hand-overs between parts depend on the time
 * constants fitting together.
 */
import { type Clip, SERIF } from "../kit/clip.tsx";
import { Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  cell,
  clamp,
  ease,
  fade,
  glide,
  glow,
  halo,
  inkOn,
  mix,
  pick,
  pop,
  scatter,
  span,
  spread,
  wave,
} from "../kit/motion.ts";
import { BRIGHTS, Icon, Logo, logoSize, Photo, Portrait } from "../kit/pictures.tsx";
import { Box, Card, Copy, Cursor, Dot, dotted, each, Path, times } from "../kit/shapes.tsx";

export function RadialRipplePhoneChips({ t, c, items, pictures }: Clip) {
  // The four circles run a quarter cycle apart. Width and fade use the same remainder, so a circle
  // has faded to nothing at 2200 when it jumps back to 500. The drawn phone screen appears only
  // when the first picture is null or undefined.
  return (
    <>
      {times(4, (i) => (
        <Dot w={500 + ((i / 4 + t) % 1) * 1700} fill={fade(c.ink, 0.16 * (1 - ((i / 4 + t) % 1)))} />
      ))}
      <Card w={450} h={900} r={76} line="#0B1030" lineWidth={18} fill="white" crop>
        {pictures[0] ?? (
          <>
            <Box y={-220} w={350} h={220} r={30} fill={c.accent}>
              <Text size={76} color={inkOn(c.accent)}>
                ¥2,480
              </Text>
            </Box>
            {times(4, (i) => (
              <>
                <Icon n={i} x={-135} y={i * 115 - 20} w={80} fill={pick(BRIGHTS, i)} />
                <Box x={50} y={i * 115 - 20} w={230} h={24} r={12} fill="#DDE1EE" />
              </>
            ))}
          </>
        )}
        <Box y={-395} w={130} h={34} r={17} fill="#0B1030" />
      </Card>
      {each(items, (feature, i) => {
        const { x, y } = cell(i, 2, 2, 1120, 400);
        const out = pop(t, 0.1 + i * 0.09, 0.2);
        // Multiplying x by the pop value brings the pill out from the phone's centre line, while y
        // is left alone, so it travels sideways at its final height. The 60px offset staggers
        // neighbouring items.
        return (
          <Pill x={x * out} y={y + (i % 2 ? 60 : -60)} size={80} room={420} fill={i % 3 ? c.ink : c.accent} scale={out}>
            {feature}
          </Pill>
        );
      })}
    </>
  );
}

export function ListReveal({ t, c, title, items }: Clip) {
  return (
    <>
      <Text left x={-760} y={-350} size={140}>
        {title}
      </Text>
      {each(items, (point, i) => {
        // Windows are 0.18 long and start 0.14 apart, so a point begins just before the previous
        // one has settled: the third runs from 0.38 to 0.56.
        const shown = ease(t, 0.1 + i * 0.14, 0.28 + i * 0.14);
        return (
          <Box x={(1 - shown) * 300} y={i * 210 - 80} opacity={shown}>
            <Box y={-105} w={1520} h={4} fill={c.ink} />
            <Text left x={-760} size={120} font={SERIF} color={c.accent}>{`0${i + 1}`}</Text>
            <Text left x={-520} size={104} room={1280} weight={500}>
              {point}
            </Text>
          </Box>
        );
      })}
    </>
  );
}

export function ListStackPress({ t, c, rows }: Clip) {
  // Counts the cards that have arrived, including fractions for those on the move. With no rows
  // the sum starts and stays at 0.
  const arrived = rows.reduce((sum, _, i) => sum + pop(t, i * 0.2), 0);
  return (
    <>
      <Box w={2400} h={1400} fill={halo(fade(c.accent, 0.5))} />
      {each(rows, ({ heading, detail }, i) => {
        // How far a card has been pushed down by later ones. With arrived at 2.5 the first three
        // cards are at 1.5, 0.5 and -0.5; the newest settled card is at 0 and those still to come
        // are negative.
        const depth = arrived - 1 - i;
        // Depth alone sets the place, size and strength, so every arrival presses the whole stack
        // at once. A waiting card at -1 sits above at y -570 with no opacity. At depth 1 a card is
        // 290px lower, scaled to 0.92 and 0.2 fainter.
        return (
          <Card
            y={depth * 290 - 280}
            w={1360}
            h={260}
            r={60}
            fill={c.ink}
            scale={1 - Math.abs(depth) * 0.08}
            opacity={clamp(depth + 1) - Math.max(0, depth) * 0.2}
          >
            <Icon n={i + 2} x={-540} w={160} fill={pick(BRIGHTS, i + 2)} />
            <Text left x={-410} y={-48} size={76} room={1020} color={c.ground}>
              {heading}
            </Text>
            <Text left x={-410} y={54} size={62} room={1020} weight={400} color={c.panel}>
              {detail}
            </Text>
          </Card>
        );
      })}
    </>
  );
}

export function RowEmbed({ t, c, title, items }: Clip) {
  // The gap begins to open at 0.12 and is full at 0.32, while the new row sets off at 0.26, so the
  // two movements overlap.
  const room = glide(t, 0.12, 0.32);
  // Used for the listed rows and for the inserted one, so icon, name and portrait fall in the same
  // columns when the new row lands.
  const row = (name: string, i: number, color: string) => (
    <>
      <Icon n={i} x={-620} w={96} fill={pick(BRIGHTS, i + 2)} />
      <Text left x={-530} size={72} room={960} color={color}>
        {name}
      </Text>
      <Portrait n={i} x={620} w={100} />
    </>
  );
  // The first item stays put and the others move down one slot of 200px. With room at 1 the second
  // goes from y -100 to 100, freeing exactly the place where the accent card comes to rest.
  return (
    <Card w={1520} h={860}>
      {each(items, (name, i) => (
        <Box y={(i + (i ? room : 0)) * 200 - 300}>
          {row(name, i, fade(c.ink, 0.6))}
          <Box y={100} w={1400} h={3} fill={c.ground} />
        </Box>
      ))}
      <Card
        x={(1 - ease(t, 0.26, 0.55)) * 1900}
        y={-100}
        w={1480}
        h={180}
        r={28}
        fill={c.accent}
        scale={mix(1.1, 1, ease(t, 0.62, 0.8))}
      >
        {row(title, 6, inkOn(c.accent))}
      </Card>
    </Card>
  );
}

export function ChangelogScrollBrake({ t, c, title, items }: Clip) {
  // Everything inside is laid out at its final place, and one offset shrinking from 4000 to 0
  // scrolls it upwards. The twelve filler entries reach up to y -4210, so the view is already on
  // the list at the start and they rush past before the release stops in view.
  return (
    <Box y={(1 - ease(t, 0, 0.5)) * 4000}>
      <Box x={-130} y={-1500} w={6} h={6400} fill={c.panel} />
      {times(12, (i) => (
        <Box y={-470 - i * 340}>
          <Dot x={-130} w={36} fill={fade(c.ink, 0.3)} />
          <Copy x={370} w={780} lines={3} gap={60} />
        </Box>
      ))}
      <Text x={-530} y={-150} size={250} room={640} color={c.accent}>
        {title}
      </Text>
      <Dot x={-130} y={-150} w={64} fill={c.accent} shadow={glow(c.accent)} />
      {each(items, (change, i) => (
        <Text left x={-20} y={i * 190 - 150} size={104} room={880}>{`+ ${change}`}</Text>
      ))}
    </Box>
  );
}

export function CursorPerformance({ t, c, title, items }: Clip) {
  const pieces = [
    [-420, -170],
    [400, -170],
    [0, 260],
  ];
  return (
    <>
      <Box fill={dotted(fade(c.ink, 0.2))} />
      {each(pieces, ([x = 0, y = 0], i) => {
        // Goes from 1 to 0 as a piece arrives and scales its offset and tilt together, so a piece
        // lands straight. The first two come from above, the third from below.
        const away = 1 - glide(t, i * 0.1, 0.35 + i * 0.1);
        const color = pick([c.accent, c.second, "#0B8F63"], i);
        const [w, h] = i < 2 ? [640, 440] : [1100, 240];
        // The cursor is placed from the card's lower right corner using the same w and h as the
        // card, and it moves with the piece because it is nested in it. Pieces without a matching
        // item get no cursor.
        return (
          <Box x={x + away * scatter(i, 1, 900)} y={y + away * (i < 2 ? -700 : 600)} turn={away * 20}>
            <Card w={w} h={h} r={6} line={color} lineWidth={6} crop>
              {i < 2 ? <Photo n={i * 3 + 1} /> : <Text room={1000}>{title}</Text>}
            </Card>
            {i < items.length && (
              <Box x={w! / 2 - 60 + wave(t + i / 3) * 24} y={h! / 2 - 80}>
                <Cursor color={color} scale={1.3} />
                <Pill left x={60} y={140} size={50} room={180} fill={color}>
                  {pick(items, i)}
                </Pill>
              </Box>
            )}
          </Box>
        );
      })}
    </>
  );
}

export function ProductCardProgressiveAssemble({ t, c, title, subtitle, items }: Clip) {
  // The start times build the card in reading order: photo 0.08, title 0.16, subtitle 0.22,
  // options from 0.28, button 0.42. Options follow 0.04 apart, so a fifth would start at 0.44,
  // after the button.
  return (
    <Card w={1560} h={800} r={56} scale={pop(t, 0)}>
      <Photo n={1} x={-390} w={700} h={720} r={36} scale={pop(t, 0.08)} />
      <Rise at={0.16} left x={40} y={-250} size={120} room={680}>
        {title}
      </Rise>
      <Rise at={0.22} left x={40} y={-90} size={130} room={680} color={c.accent}>
        {subtitle}
      </Rise>
      {each(items, (option, i) => (
        <Pill x={i * 225 + 135} y={80} size={50} room={130} fill={c.ground} scale={pop(t, 0.28 + i * 0.04)}>
          {option}
        </Pill>
      ))}
      <Box x={375} y={270} w={670} h={140} r={70} fill={c.accent} scale={pop(t, 0.42)}>
        <Path d="M-44 -30h16l14 52h46l12 -38h-66M-8 40h1M26 40h1" color={inkOn(c.accent)} width={9} />
      </Box>
    </Card>
  );
}

export function DocParkLeftPillDeal({ t, c, title, items }: Clip) {
  return (
    <>
      {each(items, (point, i) => {
        const dealt = ease(t, 0.22 + i * 0.09, 0.4 + i * 0.09);
        // Both coordinates grow with the same value, so the pills fan out from one point at x
        // -700, y 0. The document reaches its parking place at 0.22, just when the first pill is
        // dealt.
        return (
          <Pill
            left
            x={mix(-700, -60, dealt)}
            y={spread(i, items.length, 250) * dealt}
            size={92}
            room={760}
            opacity={dealt}
            fill={i % 2 ? c.second : c.accent}
          >
            {point}
          </Pill>
        );
      })}
      <Card x={-520 * glide(t, 0.05, 0.22)} w={640} h={860} r={16} fill={c.ink}>
        <Text left x={-260} y={-320} size={84} room={520} color={c.ground}>
          {title}
        </Text>
        {times(9, (i) => (
          <Box
            x={i % 3 ? 0 : -60}
            y={i * 66 - 180}
            w={i % 3 ? 520 : 400}
            h={22}
            r={11}
            fill={i % 3 === 1 && t > 0.2 + i * 0.03 ? c.accent : fade(c.ground, 0.16)}
          />
        ))}
      </Card>
    </>
  );
}

export function AttentionBounce({ t, c, title, logo }: Clip) {
  // Measures the logo with the same limits that Logo is given below, since the dock, the icons and
  // the badge are all placed from this size.
  const { w, h } = logoSize(logo, 240, 480);
  // The width beyond a 240px square. A logo 400 wide gives 160: the dock grows to 1720 and the
  // icons on each side move out by 80, which keeps the logo clear of them.
  const wider = w - 240;
  // The absolute value keeps the logo from dropping below its rest line at 290, since smaller y is
  // higher. The last factor damps the bounce from 0.85 and leaves it at rest by 0.95.
  const y = 290 - Math.abs(wave(t * 2.1)) * 280 * (1 - span(t, 0.85, 0.95));
  // The badge uses the logo's y, so it bounces along. It sits at least 75px above the logo's
  // centre, even on a flat logo; a height of 240 puts it 110px above.
  return (
    <>
      <Box y={500} w={2600} h={1200} fill={halo(fade(c.accent, 0.45))} />
      <Box y={290} w={1560 + wider} h={320} r={84} fill={fade(c.ink, 0.14)} line={fade(c.ink, 0.25)} lineWidth={3} />
      {each([-2, -1, 1, 2], (i) => (
        <Icon n={i + 2} x={i * 300 + (Math.sign(i) * wider) / 2} y={290} w={230} fill={pick(BRIGHTS, i + 2)} />
      ))}
      <Logo y={y} w={240} room={480} />
      <Dot x={w / 2 - 10} y={y - Math.max(75, h / 2 - 10)} w={90} fill="#FF4545">
        <Text size={56} color="white">
          1
        </Text>
      </Dot>
      <Pill y={-320} size={100} room={1200} fill={c.ink} scale={pop(t, 0.15)}>
        {title}
      </Pill>
    </>
  );
}
