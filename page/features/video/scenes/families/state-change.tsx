/*
 * Draws scenes in which an interface passes from one state to another: a theme switches, content
 * loads, a selection moves, a card opens. A scene first reduces t to one or more progress values,
 * then uses the same value for position, size, colour and opacity, so that these arrive together.
 * Theme changes work by stacking full copies of a layout and uncovering the upper one. Several
 * start and end coordinates are worked out from neighbouring elements, so moving one element means
 * recalculating its partner.
 */
import { type Clip, tone } from "../kit/clip.tsx";
import { Pill, Text } from "../kit/lettering.tsx";
import {
  blend,
  curve,
  ease,
  fade,
  glide,
  inkOn,
  mix,
  pick,
  polar,
  scatter,
  span,
  spread,
  stepped,
  wave,
} from "../kit/motion.ts";
import { Icon, Photo, Portrait, Screen } from "../kit/pictures.tsx";
import { Box, Card, Copy, Dot, dotted, each, Path, SHADOW, times } from "../kit/shapes.tsx";

/**
 * Replaces the clip's colours in ThemeSweepToggle and so needs the same fields that c supplies
 * there and to Screen.
 */
const DARK = { ground: "#12101F", panel: "#211E36", ink: "#F4F2FF", accent: "#9C8CFF", second: "#FF7AB8" };

export function BeforeAfterSliderScrub({ t, c, items, pictures }: Clip) {
  // The swing reaches at most 520 times the wave, inside the 850 half-width, and dies away from
  // 0.7 so the divider rests in the middle.
  const x = wave(t * 1.5 + 0.1) * 520 * (1 - span(t, 0.7, 1));
  const [before, after] = pictures;
  // With two pictures the lower layer shows number 1. Otherwise it shows number 0, and the upper
  // layer is greyed and blurred to make a contrasting state. The right inset of 850 - x makes the
  // cut follow the handle.
  return (
    <Box w={1700} h={900} r={40} crop shadow={SHADOW}>
      <Photo n={after ? 1 : 0} />
      <Photo
        cut={`inset(0 ${850 - x}px 0 0)`}
        css={before && after ? {} : { filter: "grayscale(1) contrast(0.6) blur(4px)" }}
      />
      <Box x={x} w={10} h={900} fill="white" />
      <Dot x={x} w={150} fill={c.accent} line="white" lineWidth={10}>
        <Path d="M-16 -20L-36 0L-16 20M16 -20L36 0L16 20" color="white" />
      </Dot>
      {each(items, (name, i) => (
        <Pill x={spread(i, 2, 1120)} y={-340} room={380} fill={i ? c.accent : c.ink}>
          {name}
        </Pill>
      ))}
    </Box>
  );
}

export function ThemeSweepToggle({ t, c, title }: Clip) {
  const on = glide(t, 0.2, 0.3);
  // Starts at 0.28, as the switch is finishing at 0.3, so the sweep reads as its result.
  const edge = glide(t, 0.28, 0.9) * 100;
  // Both passes draw the same layout, in c and then in DARK, and the mask uncovers the second
  // along a hard edge. A position changed for just one pass would break the picture at that edge.
  // Both share on, so the knobs line up.
  return each([c, DARK], (colors, i) => (
    <Box fill={colors.ground} css={i ? { mask: `linear-gradient(290deg, black ${edge}%, transparent 0)` } : {}}>
      <Text left x={-600} y={-370} size={120} room={860} color={colors.ink}>
        {title}
      </Text>
      <Box x={470} y={-370} w={260} h={140} r={70} fill={blend("#B5B0CC", colors.accent, on)}>
        <Dot x={mix(-60, 60, on)} w={112} fill="white" />
      </Box>
      <Screen y={140} colors={colors} />
    </Box>
  ));
}

export function PaletteThemeRipple({ t, c, title }: Clip) {
  const themes = [c, { ...c, ground: "#BDEBD3", accent: "#0B8F63" }, { ...c, ground: "#FFD43B", accent: "#2447D6" }];
  // The circles open from the swatches: a dot at x = 690 lies at 960 + 690 = 1650 from the left.
  // Radii end at 2000 and 2300, enough to reach the far corners. The dots are painted last to stay
  // above the themes.
  return (
    <>
      {each(themes, (colors, i) => (
        <Box
          fill={colors.ground}
          cut={
            i
              ? `circle(${glide(t, i * 0.3 - 0.15, i * 0.3 + 0.25) * 2000 + (i - 1) * glide(t, 0.4, 0.55) * 300}px at 1650px ${540 + (i - 1) * 200}px)`
              : "none"
          }
        >
          <Text left x={-780} y={-380} size={110}>
            {title}
          </Text>
          <Screen x={-180} y={110} colors={colors} />
        </Box>
      ))}
      {each(themes, ({ accent }, i) => (
        <Dot x={690} y={(i - 1) * 200} w={150} fill={accent} line="white" lineWidth={14} />
      ))}
    </>
  );
}

export function SkeletonReveal({ t, c, items }: Clip) {
  return each(items, (name, i) => {
    const loaded = ease(t, 0.2 + i * 0.2, 0.35 + i * 0.2);
    // The highlight runs from -60%..0% to 100%..160% on each of three passes. It lies beyond the
    // gradient's range at both ends, so the jump back isn't seen.
    const bone = `linear-gradient(110deg, #DCE5E0 ${((t * 3) % 1) * 160 - 60}%, #F4F8F6, #DCE5E0 ${((t * 3) % 1) * 160}%)`;
    // The photo fades in over its placeholder, while the name and its grey bar trade opacity.
    // Cards follow 0.2 apart: the third loads from 0.6 to 0.75.
    return (
      <Card x={spread(i, items.length, 560)} w={510} h={740}>
        <Box y={-120} w={450} h={440} r={22} fill={bone} />
        <Photo n={i} drawing={pick([0, 4, 3], i)} y={-120} w={450} h={440} r={22} opacity={loaded} />
        <Box x={-65} y={180} w={320} h={56} r={16} fill={bone} opacity={1 - loaded} />
        <Text left x={-225} y={180} size={70} room={450} color={c.accent} opacity={loaded}>
          {name}
        </Text>
        <Copy y={280} w={450} lines={2} />
      </Card>
    );
  });
}

export function SegmentedThumbHero({ t, c, title, items }: Clip) {
  const at = stepped(t, items.length);
  // The thumb and labels use the same 500 spacing, so a whole at puts the thumb under its label.
  // Between stops it widens through the wave and returns to 500. Label colour follows the
  // distance: at 1.5, labels 1 and 2 are both half changed.
  return (
    <>
      <Text y={-330} size={130}>
        {title}
      </Text>
      <Box y={110} w={items.length * 500 + 60} h={400} r={200} fill={c.panel}>
        <Card x={spread(at, items.length, 500)} w={500 + wave((at % 1) / 2) * 140} h={340} r={170} fill={c.accent} />
        {each(items, (name, i) => (
          <Text
            x={spread(i, items.length, 500)}
            size={190}
            room={380}
            color={blend(inkOn(c.accent), c.ink, Math.abs(i - at))}
          >
            {name}
          </Text>
        ))}
      </Box>
    </>
  );
}

export function SharedElementMorph({ t, c, title }: Clip) {
  const open = glide(t, 0.2, 0.55);
  // The photo begins over the second row's thumbnail: x is -600 - 170 = -770 and y about -112. It
  // ends flush with the top of the open card, as -135 - 300 equals 300 less than -135, or -435. It
  // sits outside the cards so it can travel between them.
  return (
    <>
      {times(4, (i) => (
        <Card
          x={-600}
          y={spread(i, 4, 225)}
          w={540}
          h={195}
          r={26}
          line={i === 1 ? c.accent : "transparent"}
          lineWidth={6}
        >
          <Box x={-170} w={140} r={20} fill={fade(c.accent, 0.2)} />
          <Copy x={80} w={280} lines={2} />
        </Card>
      ))}
      <Card x={300} w={1120} h={870} opacity={open}>
        <Text left x={-510} y={260} size={110} room={1000}>
          {title}
        </Text>
        <Copy y={370} w={1020} lines={1} />
      </Card>
      <Photo
        n={4}
        x={mix(-770, 300, open)}
        y={mix(-112, -135, open)}
        w={mix(140, 1120, open)}
        h={mix(140, 600, open)}
        r={mix(20, 36, open)}
      />
    </>
  );
}

export function PanelToCanvas({ t, c, title, items }: Clip) {
  const open = glide(t, 0.18, 0.5);
  // Closed, the items stack at x = 0, 220 apart; open, they spread 540 apart at alternating
  // heights. The curve's points at -540, 0 and 540 match three opened cards, so those numbers
  // belong together. It is painted before the cards and runs beneath them.
  return (
    <>
      <Copy x={-330} w={1000} lines={10} gap={80} opacity={1 - open} />
      <Card
        x={mix(600, 0, open)}
        w={mix(540, 1760, open)}
        h={940}
        fill={`${dotted(fade(c.ink, 0.2 * open))}, ${c.panel}`}
        crop
      >
        <Text x={-560 * open} y={-360} size={90} room={460}>
          {title}
        </Text>
        <Path
          d="M-540 170C-270 170 -270 -60 0 -60S270 170 540 170"
          color={c.ink}
          width={6}
          drawn={ease(t, 0.45, 0.6)}
        />
        {each(items, (name, i) => (
          <Card
            x={spread(i, items.length, 540) * open}
            y={mix(i * 220 - 140, i % 2 ? -60 : 170, open)}
            w={380}
            h={mix(180, 280, open)}
            r={20}
            turn={scatter(i, 1, 7) * open}
            fill={tone(c, i)}
          >
            <Text size={96} room={320} color={inkOn(tone(c, i))}>
              {name}
            </Text>
          </Card>
        ))}
      </Card>
    </>
  );
}

export function SvgShapeMorph({ t, c, items }: Clip) {
  const at = stepped(t, items.length);
  // The first list sets the lobes and the second their depth. Whole lobe counts let the outline
  // meet itself where share returns from 1 to 0.
  const radius = (shape: number, share: number) =>
    390 + wave(share * pick([3, 8, 5], shape)) * pick([50, 44, 70], shape);
  // At 0.25 the outline is three parts the current shape and one part the next. The word changes
  // at the half step, where wave gets 0.25 and the text is dimmed.
  return (
    <>
      {times(3, (i) => (
        <Path
          d={`${curve(160, (share) => polar(share, mix(radius(at, share), radius(at + 1, share), at % 1)))}Z`}
          scale={1.9 - i * 0.45}
          turn={t * 60 + i * 10}
          fill={fade(blend(c.accent, c.second, at / 2), i === 2 ? 1 : 0.12)}
        />
      ))}
      <Text size={210} room={560} color={c.ground} opacity={1 - wave((at % 1) / 2)}>
        {pick(items, at + 0.5)}
      </Text>
    </>
  );
}

export function HashtagToPillMaterialize({ t, c, items }: Clip) {
  return each(items, (tag, i) => {
    // Starts 0.02 after the tag has been typed. Until then the fill is fully transparent and the
    // tag reads as plain text.
    const formed = ease(t, 0.14 + i * 0.17, 0.22 + i * 0.17);
    return (
      <Pill
        left
        x={i * 170 - 760}
        y={spread(i, items.length, 290)}
        size={140}
        room={1050}
        typed={span(t, i * 0.17, 0.12 + i * 0.17)}
        turn={formed * (i % 2 ? 3 : -3)}
        color={blend(c.ink, inkOn(tone(c, i)), formed)}
        fill={fade(tone(c, i), formed)}
      >{`# ${tag}`}</Pill>
    );
  });
}

export function ChipLiftToUserPill({ t, c, title, items }: Clip) {
  const moved = glide(t, 0.2, 0.55);
  return (
    <>
      <Text left x={-700} y={-220} size={120} room={520}>
        {title}
      </Text>
      <Box x={320} y={-220} w={880} h={300} r={150} line={fade(c.accent, 0.6)} lineWidth={6} />
      {each(items, (name, i) => {
        // Just the second item moves. At scale 1.68 its card measures about 823 by 252, fitting
        // the 880 by 300 outline; scaling enlarges the portrait and name with it.
        const lifted = i === 1 ? moved : 0;
        return (
          <Card
            x={mix(spread(i, items.length, 540), 320, lifted)}
            y={mix(260, -220, lifted)}
            w={490}
            h={150}
            r={75}
            scale={1 + lifted * 0.68}
            fill={blend(c.panel, c.accent, lifted)}
          >
            <Portrait n={i} x={-170} w={120} />
            <Text left x={-80} size={70} room={280} color={blend(c.ink, inkOn(c.accent), lifted)}>
              {name}
            </Text>
          </Card>
        );
      })}
    </>
  );
}

export function AutolayoutGapDial({ t, c, title }: Clip) {
  const open = glide(t, 0.1, 0.55) - glide(t, 0.7, 0.95) * 0.5;
  // Runs from 16 up to 160, then settles at 88 when open falls back to 0.5.
  const gap = 16 + open * 144;
  // Frame, icons, gap markers and label all read gap, so they stay in step. The frame is three
  // icons of 340, two gaps and 40 of padding at either side.
  return (
    <>
      <Text y={-390} size={100}>
        {title}
      </Text>
      <Box y={-30} w={1100 + gap * 2} h={460} line={c.accent} />
      {times(3, (i) => (
        <Icon n={i + 5} x={spread(i, 3, 340 + gap)} y={-30} w={340} fill={i === 1 ? c.accent : c.panel} />
      ))}
      {times(2, (i) => (
        <Box x={spread(i, 2, 340 + gap)} y={-30} w={gap} h={340} fill={fade("#FF6FB5", 0.35)} />
      ))}
      <Box y={360} w={900} h={12} r={6} fill={c.panel} />
      <Pill x={mix(-400, 300, open)} y={360} size={72} fill="#FF6FB5">{`${Math.round(gap)} px`}</Pill>
    </>
  );
}
