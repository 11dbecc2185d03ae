/*
 * Draws video scenes in which something is examined: a target is locked, a page scanned, a frame
 * frozen and marked, a list ticked off. A moving pointer, such as a reticle, beam or lens, is
 * computed from `t`, and what it reveals is derived from the same position or timed to meet it.
 * `Beam` is the shared scan line; the scenes own its movement and pass it in as props. Where a
 * reveal and a pointer use separate formulas, their constants have to be kept in agreement.
 */
import { type Clip, MONO, useClip } from "../kit/clip.tsx";
import { Pill, Text } from "../kit/lettering.tsx";
import { curve, ease, fade, glide, glow, mix, noise, pick, polar, pop, scatter, span, wave } from "../kit/motion.ts";
import { Photo, Screen } from "../kit/pictures.tsx";
import { arc, Box, Brackets, Card, Dot, each, Path, type Place, ruled, SHADOW, Tick, times } from "../kit/shapes.tsx";

/**
 * Takes its colour from the clip context, so callers give just the width and placement. The trail
 * is 140 high and centred at -74, so it ends at -4, the top edge of the 8 high line. It lies above
 * the line, which suits a downward sweep.
 */
const Beam = ({ w, ...place }: Place & { w: number }) => {
  const { accent } = useClip().c;
  return (
    <Box w={w} h={8} fill={accent} shadow={glow(accent)} {...place}>
      <Box y={-74} w={w} h={140} fill={`linear-gradient(transparent, ${fade(accent, 0.45)})`} />
    </Box>
  );
};

export function ReticleLockOn({ t, c, title }: Clip) {
  // Falls from 1 to 0 and multiplies the wandering, the ring rotation and the extra scale, so they
  // all settle together. At 0 the reticle stands at x 0, y -90, exactly on the target dot, and the
  // brackets change colour just before that.
  const loose = 1 - ease(t, 0.1, 0.5);
  const x = wave(t * 2.4) * 600 * loose;
  const y = wave(t * 1.7 + 0.3) * 300 * loose - 90;
  return (
    <>
      <Box fill={ruled(fade(c.accent, 0.1), 120)} />
      {times(14, (i) => (
        <Dot x={scatter(i, 1, 900)} y={scatter(i, 2, 480)} w={20} fill={fade(c.accent, 0.5)} />
      ))}
      <Dot y={-90} w={70} fill={c.second} shadow={glow(c.second)} />
      <Box x={x} y={y}>
        <Path d="M-2000 0H-110M110 0H2000M0 -1200V-110M0 110V1200" color={c.accent} width={3} />
        {times(4, (i) => (
          <Path d={arc(320, 0.03, 0.22)} turn={i * 90 + loose * 200} color={c.accent} width={12} scale={1 + loose} />
        ))}
        <Brackets w={300} h={300} color={loose > 0.01 ? c.accent : c.second} />
      </Box>
      <Pill y={380} size={84} room={1300} scale={pop(t, 0.44)}>
        {title}
      </Pill>
    </>
  );
}

export function BrakeReticleLock({ t, c, title }: Clip) {
  // Shifts the whole log by up to 4200 and lets it run out at 0.45. Row 38 holds the title and
  // stops at y 0, inside the brackets; rows before and after it fill the frame above and below.
  // The seconds are 10 + i, so they stay below 60 up to row 49.
  const rest = 1 - ease(t, 0, 0.45);
  return (
    <>
      {times(44, (i) => (
        <Box y={(i - 38) * 130 + rest * 4200}>
          {i === 38 ? (
            <Text left x={-700} size={96} room={1400} font={MONO} color={c.accent}>
              {title}
            </Text>
          ) : (
            <Text
              left
              x={-700}
              size={54}
              weight={400}
              font={MONO}
              opacity={0.3}
            >{`12:04:${10 + i}  200 OK  ${pick(["orders", "search", "session", "upload"], noise(i) * 4)}  ${Math.round(noise(i, 1) * 80) + 9} ms`}</Text>
          )}
        </Box>
      ))}
      <Box w={1600} h={170} fill={fade(c.accent, 0.12)} opacity={span(t, 0.4, 0.45)} />
      <Brackets w={1600} h={190} color={c.accent} scale={mix(1.15, 1, pop(t, 0.4))} opacity={span(t, 0.36, 0.42)} />
    </>
  );
}

/**
 * The beam swings 300 either way, staying within the 640 high photo. The percentage runs
 * separately and reaches 100 at 0.9.
 */
export function ScanBracketSweep({ t, c, title }: Clip) {
  return (
    <>
      <Box y={-80}>
        <Photo n={0} w={1060} h={640} r={20}>
          <Box fill={ruled("#FFFFFF33", 60)} />
        </Photo>
        <Brackets w={1160} h={740} color={c.accent} />
        <Beam w={1240} y={wave(t * 1.75) * 300} />
      </Box>
      <Text y={420} size={88}>{`${title} ${Math.round(span(t, 0, 0.9) * 100)}%`}</Text>
    </>
  );
}

export function ScanlineAnnotateFocus({ t, c, items }: Clip) {
  const y = mix(-420, 420, span(t, 0, 0.7));
  return (
    <>
      <Screen x={-280} />
      {each(items, (note, i) => {
        const at = i * 200 - 235;
        // Inverts the beam's path to find when it reaches this note, then starts 0.06 earlier. For
        // the first note, at -235, that is 185 / 840 * 0.7 - 0.06, about 0.09, and its line is
        // fully drawn as the beam arrives at 0.15. The 420, 840 and 0.7 must match the formula for
        // `y` above.
        const start = ((at + 420) / 840) * 0.7 - 0.06;
        const x = pick([275, -100, 195], i);
        return (
          <>
            <Path d={`M${x} ${at}H460`} color={c.ink} width={5} drawn={ease(t, start, start + 0.06)} />
            <Dot x={x} y={at} w={40} fill="white" line={c.ink} lineWidth={9} scale={pop(t, start)} />
            <Pill left x={440} y={at} size={68} room={360} fill={i === 2 ? c.second : c.ink} scale={pop(t, start)}>
              {note}
            </Pill>
          </>
        );
      })}
      <Beam x={-280} y={y} w={1300} opacity={1 - span(t, 0.7, 0.8)} />
    </>
  );
}

export function ScanlineAssembleFlyin({ t, c, title }: Clip) {
  // Drives both the clip of the finished screen and the beam. At 0.5 the lower 50% is hidden and
  // the beam is at 375 - 375 = 0, right on the cut edge; the 750 is the height of the wireframe.
  const done = glide(t, 0.2, 0.95);
  return (
    <>
      <Box y={-70} scale={1.1}>
        <Box w={1200} h={750} r={36} line={c.accent} fill={ruled(fade(c.accent, 0.2), 50)} />
        <Path d="M-380 -375V375M-335 -320H555V-150H-335ZM-335 -120H555V320H-335ZL555 320" color={c.accent} width={4} />
        <Screen cut={`inset(0 0 ${100 - done * 100}%)`} />
        <Beam y={done * 750 - 375} w={1400} opacity={1 - span(t, 0.92, 1)} />
      </Box>
      <Text y={440} size={80}>
        {title}
      </Text>
    </>
  );
}

export function FreezeAnnotate({ t, c, title }: Clip) {
  // The photo's zoom stops at `t` 0.26 because the time is capped there. A white flash appears at
  // full strength just after that and fades as this value rises, while the frame shrinks to 0.88
  // and tilts by 2 degrees. The circle, pill and arrow follow from 0.34.
  const frozen = ease(t, 0.26, 0.34);
  return (
    <Box scale={1 - frozen * 0.12} turn={-frozen * 2} crop shadow={`0 0 0 24px white, ${SHADOW}`}>
      <Photo n={4} scale={1 + Math.min(t, 0.26) * 0.3} />
      <Box fill="white" opacity={t > 0.26 ? 1 - frozen : 0} />
      <Path d="M-840 -440v90M-790 -440v90" color="white" width={28} opacity={frozen} />
      <Path
        d={curve(60, (share) => polar(share * 1.12, 200 + share * 30))}
        x={205}
        y={-270}
        color={c.accent}
        width={22}
        drawn={glide(t, 0.34, 0.48)}
      />
      <Path
        d="M-330 60Q-280 -180 -80 -230l-80 -30l80 30l-50 60"
        color={c.accent}
        width={20}
        drawn={glide(t, 0.44, 0.56)}
      />
      <Pill x={-330} y={210} size={130} room={800} fill={c.ground} scale={pop(t, 0.42)}>
        {title}
      </Pill>
    </Box>
  );
}

export function LoupeInspect({ t, c, title }: Clip) {
  // Lens position, relative to the screen's centre. The enlarged screen inside is shifted by -x *
  // 1.9, so the point under the lens, x * 1.9 after scaling, lands at the lens centre. All three
  // uses of 1.9 must stay equal. The handle is drawn before the lens, which hides its inner end.
  const x = mix(-420, 410, glide(t, 0, 0.6));
  const y = -235 + wave(span(t, 0, 0.6) / 2) * 260;
  return (
    <>
      <Box x={-120} y={20}>
        <Screen />
        <Path d="M190 190L400 400" x={x} y={y} color={c.ink} width={64} />
        <Dot x={x} y={y} w={540} fill={c.ground} line={c.ink} lineWidth={24} shadow={SHADOW} crop>
          <Screen x={-x * 1.9} y={-y * 1.9} scale={1.9} />
        </Dot>
      </Box>
      <Text left x={-720} y={465} size={72} room={1200}>
        {title}
      </Text>
    </>
  );
}

export function ChecklistVerify({ t, c, title, items }: Clip) {
  return (
    <Card w={1400} h={900}>
      <Text left x={-600} y={-330} size={100} room={1200}>
        {title}
      </Text>
      {each(items, (check, i) => {
        // A row takes 0.08 and the next starts 0.17 later, so one check is finished before another
        // begins: row 0 ends at 0.2 and row 1 starts at 0.29. The value fills the dot, draws the
        // tick and lifts the text from 0.4 to full opacity.
        const done = ease(t, 0.12 + i * 0.17, 0.2 + i * 0.17);
        return (
          <Box y={i * 155 - 140}>
            <Box y={-78} w={1200} h={3} fill={c.ground} />
            <Dot x={-550} w={100} fill={fade(c.accent, done)} line={fade(c.accent, 0.4)} lineWidth={8}>
              <Tick color="white" drawn={done} />
            </Dot>
            <Text left x={-450} size={76} room={1040} weight={500} opacity={0.4 + done * 0.6}>
              {check}
            </Text>
          </Box>
        );
      })}
    </Card>
  );
}
