/*
 * Shows the user's words one after another, as flaps, rolling lists, film frames or portraits.
 * Most of the motion comes from `stepped`, whose `at` rests on a whole index and slides to the
 * next in the last 0.06 of the clip before each change. Scenes place item `i` by `i - at`, so the
 * current one is at 0 and its neighbours at -1 and 1, and round with `at + 0.5` where something
 * must switch midway. The flap scenes and `WordRelayGeometry` give each piece its own moment
 * instead.
 */
import { type Clip, MONO, useClip } from "../kit/clip.tsx";
import { ems, fitted, lettersOf, Rise, Text } from "../kit/lettering.tsx";
import { blend, cell, clamp, ease, fade, inkOn, mix, pick, spread, stepped, wave } from "../kit/motion.ts";
import { Photo, Portrait } from "../kit/pictures.tsx";
import { Box, Brackets, Card, Dot, each, type Place, Tick, times } from "../kit/shapes.tsx";

/** A row of flaps that clatter until the moment `end`. */
function Flaps({ text, w, end, color, ...place }: Place & { text: string; w: number; end: number; color: string }) {
  // Flaps settle from left to right over a quarter of the clip: with five letters and an `end` of
  // 0.5 the first stops at 0.25 and the last at 0.45. Until then each turns through the alphabet,
  // five letters ahead of its left neighbour, so that they don't show the same one.
  const { t, c } = useClip();
  const letters = lettersOf(text);
  return (
    <Box {...place}>
      {each(letters, (letter, i) => (
        <Box
          x={spread(i, letters.length, w)}
          w={w * 0.92}
          h={w * 1.4}
          r={w * 0.1}
          fill={`linear-gradient(${blend(c.panel, c.ink, 0.08)} 50%, ${c.panel} 0)`}
        >
          <Text size={w * 1.05} room={w * 0.82} color={color}>
            {t > end - (1 - i / letters.length) * 0.25 ? letter : pick([..."ABCDEFGHKLMNPRSTUXZ"], t * 70 + i * 5)}
          </Text>
          <Box w={w} h={w * 0.035} fill={c.ground} />
        </Box>
      ))}
    </Box>
  );
}

/**
 * A title of up to six characters gets flaps of the full 260; one of twelve gets 1740 / 12 = 145.
 */
export function SplitFlapTitle({ c, title, subtitle }: Clip) {
  return (
    <>
      <Flaps text={title} y={-70} w={Math.min(260, 1740 / title.length)} end={0.5} color={c.ink} />
      <Rise at={0.35} y={230} size={96} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function SplitFlapBoard({ c, rows }: Clip) {
  // The longest heading and detail set the widths of the two columns; shorter texts are padded
  // with blanks, whose flaps clatter too.
  const first = Math.max(...rows.map(({ heading }) => heading.length));
  const second = Math.max(...rows.map(({ detail }) => detail.length));
  // The extra 1 is an empty flap between the columns. With lengths of 5 and 6 the pitch is 140:
  // headings run from -840 to -140 and details from 0 to 840, so the whole stays centred.
  const w = Math.min(140, 1740 / (first + second + 1));
  return each(rows, ({ heading, detail }, i) => (
    <Box y={spread(i, rows.length, 225)}>
      <Flaps text={heading.padEnd(first)} x={(-(second + 1) * w) / 2} w={w} end={0.28 + i * 0.08} color={c.accent} />
      <Flaps text={detail.padEnd(second)} x={((first + 1) * w) / 2} w={w} end={0.32 + i * 0.08} color={c.ink} />
    </Box>
  ));
}

export function PillSlotCycle({ t, c, title, items }: Clip) {
  // The words are as far apart as the pill is high, 380, so at rest the crop leaves just one
  // visible.
  const at = stepped(t, items.length);
  return (
    <>
      <Text x={-560} size={240} room={560}>
        {title}
      </Text>
      <Card x={310} w={1040} h={380} r={190} fill={c.accent} crop>
        {each(items, (word, i) => (
          <Text y={(i - at) * 380} size={230} room={820} color={inkOn(c.accent)}>
            {word}
          </Text>
        ))}
      </Card>
    </>
  );
}

export function PillChipSlotCycleHandled({ t, c, title, items }: Clip) {
  const at = stepped(t, items.length);
  return (
    <>
      <Text left x={-850} size={170} room={760}>
        {title}
      </Text>
      {each(items, (task, i) => {
        // The tick is drawn early in the item's own turn, after it has arrived: with four items
        // the second arrives at 0.25 and is ticked from 0.275 to about 0.34.
        const done = ease(t, (i + 0.1) / items.length, (i + 0.35) / items.length);
        return (
          <Box
            x={440}
            y={(i - at) * 250}
            w={760}
            h={210}
            r={105}
            fill={c.panel}
            scale={1 - Math.abs(i - at) * 0.12}
            opacity={1 - Math.abs(i - at) * 0.3}
          >
            <Dot x={-270} w={140} fill={fade(c.accent, done)} line={c.accent}>
              <Tick color={c.ground} scale={1.6} drawn={done} />
            </Dot>
            <Text left x={-150} size={110} room={460}>
              {task}
            </Text>
          </Box>
        );
      })}
    </>
  );
}

export function VerticalWordRollBlurCycle({ t, c, title, items }: Clip) {
  // The dimming stops one step away, at 0.4, while the blur keeps growing by 12 px a step.
  const at = stepped(t, items.length);
  return (
    <>
      <Text x={-420} size={320} room={760} color={c.second}>
        {title}
      </Text>
      {each(items, (word, i) => (
        <Text
          left
          x={0}
          y={(i - at) * 360}
          size={320}
          room={860}
          color={c.accent}
          opacity={1 - clamp(Math.abs(i - at)) * 0.6}
          css={{ filter: `blur(${Math.abs(i - at) * 12}px)` }}
        >
          {word}
        </Text>
      ))}
    </>
  );
}

export function PickerCarouselFeatureCycle({ t, c, items }: Clip) {
  // The words sit on a wheel with 14 places, seen from the side: the sine gives the height and the
  // cosine the squeeze.
  const at = stepped(t, items.length);
  return (
    <>
      <Card w={1300} h={220} r={50} />
      <Tick x={530} color={c.accent} scale={1.8} />
      {times(items.length * 3, (i) => {
        // The list is laid out three times and the middle copy is the one that turns, so from
        // three items up there are words above the first and below the last. Past 3.5 places, a
        // quarter turn, a word would face away and is left out.
        const offset = i - items.length - at;
        return (
          Math.abs(offset) < 3.5 && (
            <Text
              y={wave(offset / 14) * 490}
              size={140}
              room={880}
              tilt={`scaleY(${wave(offset / 14 + 0.25)})`}
              color={blend(c.accent, fade(c.ink, 0.3), Math.abs(offset))}
            >
              {pick(items, i)}
            </Text>
          )
        );
      })}
    </>
  );
}

export function WordRelayFilmstrip({ t, c, items }: Clip) {
  // Two spare frames at each end keep the strip filled, so frame `i` carries word `i - 2`; with
  // three items frame 0 shows the second. Eight holes at 95 make 760, the distance between frames,
  // which keeps the perforation even across the joins.
  const at = stepped(t, items.length);
  return (
    <Box turn={-5}>
      <Box w={2400} h={720} fill={c.ink} />
      {times(items.length + 4, (i) => (
        <Box x={(i - 2 - at) * 760}>
          <Photo n={i + 2} shade="all" w={710} h={500} r={18} line={c.accent} lineWidth={8}>
            <Text size={190} room={620} color="white" css={{ textShadow: "0 6px 30px #00000066" }}>
              {pick(items, i - 2 + items.length)}
            </Text>
          </Photo>
          {times(16, (hole) => (
            <Box {...cell(hole, 8, 2, 95, 610)} w={46} r={8} fill={c.ground} />
          ))}
        </Box>
      ))}
    </Box>
  );
}

export function WordRelayGeometry({ t, c, items }: Clip) {
  return (
    <>
      <Box y={266} w={1920} h={12} fill={c.ink} />
      {each(items, (word, i) => {
        // Each shape rolls in from the right, 0.14 after the one before, and the sixth comes to
        // rest exactly at the end. The bar's upper edge is at 260, half a shape's height, so they
        // stand on it.
        const away = 1 - ease(t, i * 0.14, i * 0.14 + 0.3);
        return (
          <Box
            x={spread(i, items.length, 560) + away * 1900}
            w={520}
            turn={away * 300}
            r={pick(["50%", "40px", "50% 50% 0 0"], i)}
            fill={pick([c.accent, c.second, "#F2B632"], i)}
          >
            <Text size={280} room={400} color={c.panel}>
              {word}
            </Text>
          </Box>
        );
      })}
    </>
  );
}

export function BeatStepListThemeCycle({ t, c, items }: Clip) {
  const at = stepped(t, items.length);
  // The half rounds `at`, so the colour changes when the bar is midway between two lines.
  const fill = pick([c.accent, c.second, "#FFD43B", "#FF6FB5"], at + 0.5);
  return (
    <>
      <Box fill={fade(fill, 0.14)} />
      <Box y={spread(at, items.length, 240)} w={1920} h={240} fill={fill} />
      {each(items, (line, i) => {
        // 0 on the current line and 1 from one step away: it drives the indent and the change from
        // the ground colour, which reads on the bar, to pale ink.
        const away = clamp(Math.abs(i - at));
        return (
          <Text
            left
            x={-680 - away * 120}
            y={spread(i, items.length, 240)}
            size={170}
            room={1500}
            color={blend(c.ground, fade(c.ink, 0.4), away)}
          >
            {line}
          </Text>
        );
      })}
    </>
  );
}

export function AvatarBracketCarousel({ t, c, items }: Clip) {
  // The row has two spare portraits at each end, and the centred one is `i = at + 2`. The brackets
  // stay still while the portraits pass, and the name switches halfway through the move.
  const at = stepped(t, items.length);
  return (
    <>
      <Box y={-100}>
        {times(items.length + 4, (i) => (
          <Portrait
            n={i + 2}
            x={(i - 2 - at) * 540}
            w={480}
            scale={1 - clamp(Math.abs(i - 2 - at)) * 0.35}
            opacity={1 - clamp(Math.abs(i - 2 - at)) * 0.4}
          />
        ))}
        <Brackets w={580} h={580} color={c.accent} />
      </Box>
      <Text y={350} size={140}>
        {pick(items, at + 0.5)}
      </Text>
    </>
  );
}

export function BraceExpand({ t, c, items }: Clip) {
  const at = stepped(t, items.length);
  // The width as it will be drawn, after shrinking: no more than 1250.
  const width = (word: string) => fitted(word, 280, 1250) * ems(word);
  // The braces glide from the current word's width to the next one's. On the last word the next
  // wraps round to the first, but its share is 0. The word fades out to nothing at half a step,
  // just where it is exchanged.
  const open = mix(width(pick(items, at)), width(pick(items, at + 1)), at % 1) * ease(t, 0, 0.15);
  return (
    <>
      {each(["{", "}"], (brace, i) => (
        <Text x={spread(i, 2, open + 330)} y={-30} size={560} weight={400} font={MONO} color={c.accent}>
          {brace}
        </Text>
      ))}
      <Text size={280} room={1250} font={MONO} scale={ease(t, 0, 0.15)} opacity={1 - wave((at % 1) / 2)}>
        {pick(items, at + 0.5)}
      </Text>
    </>
  );
}
