/*
 * Draws full-frame video scenes from repeated tiles, icons, dots and bars. A scene is worked out
 * afresh from the clip time `t` and holds no state of its own. An item's index gives its place,
 * through `cell`, `spread`, `polar` or a written-out table, and often its delay and colour too.
 * One progress value usually drives several properties at once, which keeps position, size and
 * opacity in step.
 */
import { type Clip, tone } from "../kit/clip.tsx";
import { Pill, Rise, Text } from "../kit/lettering.tsx";
import {
  blend,
  cell,
  ease,
  fade,
  glide,
  inkOn,
  mix,
  noise,
  pick,
  polar,
  pop,
  span,
  spread,
  wave,
} from "../kit/motion.ts";
import { BRIGHTS, Icon, Logo, Photo } from "../kit/pictures.tsx";
import { Box, Card, Copy, Dot, each, times } from "../kit/shapes.tsx";

export function BentoLightUp({ t, c, title, items }: Clip) {
  // Rows hold centre x, centre y, width and height. The gaps are 40: the first tile ends at -440 +
  // 400 = -40 and the second starts at 220 - 220 = 0, so resizing one means moving its neighbours.
  // Tile 0 carries the title and the others take items 0 to 3.
  const tiles = [
    [-440, -220, 800, 400],
    [220, -220, 440, 400],
    [660, 0, 360, 840],
    [-620, 220, 440, 400],
    [40, 220, 800, 400],
  ];
  return each(tiles, ([x, y, w, h], i) => {
    const lit = ease(t, i * 0.08, i * 0.08 + 0.18);
    return (
      <Card
        x={x}
        y={y}
        w={w}
        h={h}
        opacity={mix(0.25, 1, lit)}
        scale={mix(0.94, 1, lit)}
        fill={i ? c.panel : c.accent}
        line={fade(c.accent, 0.4)}
        lineWidth={2}
      >
        {i > 0 && <Icon n={i + 3} y={-50} w={150} fill={tone(c, i)} scale={lit} />}
        <Text y={i ? 110 : 0} size={i ? 60 : 150} room={w! - 80} color={i ? c.ink : inkOn(c.accent)}>
          {i ? pick(items, i - 1) : title}
        </Text>
      </Card>
    );
  });
}

/**
 * The title comes first so that the tiles cover it until they flip away.
 */
export function GridWaveFlip({ t, c, title }: Clip) {
  return (
    <>
      <Text size={420}>{title}</Text>
      {times(144, (i) => {
        const { x, y } = cell(i, 16, 9, 120);
        // The delay grows along the diagonal: where x + y is 0 the flip starts at 0.1 + 1400 /
        // 5200, about 0.37. The tilt squashes along that same diagonal.
        const start = 0.1 + (x + y + 1400) / 5200;
        const flip = glide(t, start, start + 0.2);
        return (
          <Box
            x={x}
            y={y}
            w={114}
            r={14}
            fill={blend(c.accent, c.second, (y + 540) / 1080)}
            tilt={`rotate(45deg) scaleX(${wave(0.25 + flip / 4)}) rotate(-45deg)`}
            opacity={1 - span(flip, 0.9, 1)}
          />
        );
      })}
    </>
  );
}

/**
 * Tiles cut in without a fade at their own noise threshold. The title panel, 960 by 240, covers
 * exactly four tiles of the middle row.
 */
export function GridFlashMosaic({ t, c, title }: Clip) {
  return (
    <>
      {times(40, (i) => (
        <Box
          {...cell(i, 8, 5, 240)}
          w={240}
          fill={i % 3 ? c.ground : tone(c, i / 3)}
          opacity={t > noise(i) * 0.4 ? 1 : 0}
        >
          <Box
            r={pick(["50%", "100% 0 0", "0 100%", "0 0 100%", "50% 50% 0 0"], noise(i, 2) * 5)}
            fill={i % 3 ? tone(c, noise(i, 3) * 3) : c.panel}
            turn={90 * glide(t, 0.7, 0.85)}
          />
        </Box>
      ))}
      <Box w={960} h={240} fill={c.panel} scale={pop(t, 0.38)}>
        <Text room={860}>{title}</Text>
      </Box>
    </>
  );
}

export function FlipGridReflow({ t, c, title }: Clip) {
  return (
    <>
      <Text y={-400} size={100} color={c.accent}>
        {title}
      </Text>
      {times(6, (i) => {
        // Row and grid layouts are blended by this one value, so card and photo stay aligned. As a
        // row, the photo's left edge is -470 - 80 = -550, the edge of the 1100 wide card.
        const moved = glide(t, 0.2 + i * 0.03, 0.42 + i * 0.03);
        const { x, y } = cell(i, 3, 2, 520, 370);
        return (
          <Card
            x={x * moved}
            y={90 + mix(spread(i, 6, 125), y, moved)}
            w={mix(1100, 490, moved)}
            h={mix(105, 340, moved)}
            r={26}
            crop
          >
            <Copy x={80} w={800} lines={2} gap={36} opacity={1 - moved} />
            <Photo n={i} x={mix(-470, 0, moved)} w={mix(160, 490, moved)} h={mix(105, 340, moved)} />
          </Card>
        );
      })}
    </>
  );
}

export function MosaicReframe({ t, c, title }: Clip) {
  const moved = glide(t, 0.2, 0.5);
  return times(5, (i) => {
    // Photo 0 has its own slot: -910 + 550 = -360, so at width 1080 it ends up covering -900 to
    // 180. The other four form a 2 by 2 block to its right.
    const { x, y } = i ? cell(i - 1, 2, 2, 350, 480) : { x: -910, y: 0 };
    return (
      <Photo
        n={i}
        drawing={i + 1}
        shade={i ? undefined : "bottom"}
        r={24}
        x={mix(spread(i, 5, 360), x + 550, moved)}
        y={y * moved}
        w={mix(340, i ? 330 : 1080, moved)}
        h={mix(940, i ? 460 : 940, moved)}
      >
        {i === 0 && (
          <Rise at={0.4} left x={-470} y={340} size={140} room={940} color={c.accent}>
            {title}
          </Rise>
        )}
      </Photo>
    );
  });
}

export function IconFieldColorize({ t, c, title }: Clip) {
  return (
    <>
      {times(77, (i) => {
        const at = cell(i, 11, 7, 180);
        // Colour spreads outwards from the centre; an icon 850 away starts at 850 / 1700 = 0.5.
        const start = Math.hypot(at.x, at.y) / 1700;
        const lit = ease(t, start, start + 0.12);
        // Leaves out the middle icons of the centre row to make room for the title. This needs an
        // odd number of rows, since otherwise no row lies at y 0.
        return (
          (Math.abs(at.x) > 400 || at.y !== 0) && (
            <Icon
              {...at}
              n={i * 2}
              w={140}
              fill={blend(fade(c.ink, 0.12), pick(BRIGHTS, noise(i) * 6), lit)}
              color="white"
              scale={1 + wave(lit / 2) * 0.2}
            />
          )
        );
      })}
      <Text size={130} room={820} color={c.accent}>
        {title}
      </Text>
    </>
  );
}

export function IconFlipBloom({ t, c }: Clip) {
  return (
    <>
      {times(20, (i) => {
        const inner = i < 8;
        const open = pop(t, 0.08 + i * 0.016, 0.2);
        // The outer ring can divide by 12 although its index starts at 8, because 12 successive
        // steps still fill one turn. The rings drift in opposite directions.
        const { x, y } = polar(inner ? i / 8 + t * 0.1 : i / 12 - t * 0.1, open * (inner ? 280 : 450));
        return (
          <Icon
            x={x * (inner ? 1 : 1.5)}
            y={y}
            n={i}
            w={inner ? 120 : 140}
            fill={tone(c, i)}
            tilt={`scaleX(${wave(open / 2 - 0.25)})`}
            scale={open}
          />
        );
      })}
      <Logo w={260} room={380} scale={pop(t, 0)} />
    </>
  );
}

export function RadialWave({ t, c, title }: Clip) {
  return (
    <>
      {times(527, (i) => {
        const at = cell(i, 31, 17, 64);
        const distance = Math.hypot(at.x, at.y);
        // Subtracting time moves the crests outwards, 460 apart. The shift and halving bring a
        // wave of -1 to 1 into 0 to 1, giving dots 6 to 46 wide.
        const swell = (wave(distance / 460 - t * 3) + 1) / 2;
        return (
          <Dot
            {...at}
            w={6 + swell * 40}
            fill={blend(c.accent, c.second, distance / 1100)}
            opacity={span(Math.hypot(at.x / 2.4, at.y), 170, 330)}
          />
        );
      })}
      <Rise at={0.1} room={860}>
        {title}
      </Rise>
    </>
  );
}

export function QuadSplitParallelScenes({ t, items }: Clip) {
  return times(4, (i) => {
    const { x, y } = cell(i, 2, 2, 940, 520);
    // Panels 0 and 3 enter sideways, 1 and 2 vertically, from four times their final offset: 470
    // becomes 1880, well outside the frame.
    const away = 1 - ease(t, i * 0.08, i * 0.08 + 0.22);
    return (
      <Box x={x * (1 + away * (i % 3 ? 0 : 3))} y={y * (1 + away * (i % 3 ? 3 : 0))} w={920} h={500} r={20} crop>
        <Photo n={i} scale={1 + t * 0.15} />
        <Pill left x={-420} y={160} size={70}>
          {pick(items, i)}
        </Pill>
      </Box>
    );
  });
}

export function ValueStaggerGradient({ t, c, title }: Clip) {
  return (
    <>
      {times(22, (i) => {
        // The bar's y is 480 - h / 2, which pins its foot at 480 while the height changes.
        const h = (400 + wave(i / 20 - t * 1.5) * 260) * ease(t, i * 0.01, 0.2 + i * 0.01);
        return (
          <Box x={spread(i, 22, 82)} y={480 - h / 2} w={62} h={h} r={31} fill={blend(c.accent, c.second, i / 21)} />
        );
      })}
      <Rise at={0.1} left x={-890} y={-350} size={170}>
        {title}
      </Rise>
    </>
  );
}
