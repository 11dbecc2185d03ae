/*
 * Draws scenes where text appears as if typed, in terminals, editors, chats, search fields and
 * documents. Progress t is cut into time windows, and a window's share goes to the typed prop or,
 * for code tokens, to a count of characters. Windows are staggered by item index so that lines
 * follow one another. Where a shape must match the drawn width of a text, the scene repeats that
 * text's size and room in its own measurement, and both places must be changed together.
 */
import { type Clip, MONO, SERIF, useClip } from "../kit/clip.tsx";
import { ems, fitted, Pill, Text } from "../kit/lettering.tsx";
import { cell, ease, fade, glide, halo, mix, pick, pop, span, spread, stepped, wave } from "../kit/motion.ts";
import { Icon, Photo, Portrait } from "../kit/pictures.tsx";
import { arc, Box, Card, Dot, each, Path, Space, star, Tick, times, Window } from "../kit/shapes.tsx";

const Terminal = () => {
  // Takes the clip from useClip rather than props, which lets the flat and the tilted scene place
  // the same terminal without passing anything down.
  const { t, c, title, items } = useClip();
  // The command is typed until 0.28; after a short pause the output lines appear whole at 0.34,
  // 0.43, 0.52 and so on, as printed results would.
  return (
    <Window w={1500} h={780} line={fade(c.accent, 0.4)} lineWidth={3}>
      <Text
        left
        x={-670}
        y={-190}
        size={92}
        room={1340}
        font={MONO}
        color={c.accent}
        typed={span(t, 0, 0.28)}
      >{`$ ${title}`}</Text>
      {each(
        items,
        (line, i) =>
          t > 0.34 + i * 0.09 && (
            <>
              <Tick x={-640} y={i * 130 - 20} color={c.second} />
              <Text left x={-570} y={i * 130 - 20} size={68} room={1240} weight={400} font={MONO}>
                {line}
              </Text>
            </>
          ),
      )}
    </Window>
  );
};

export function TerminalTypewriter() {
  return <Terminal />;
}

export function Terminal3D({ t, c }: Clip) {
  // Two empty outlines with the window's 1500 by 780 size sit 160 and 320 behind it, giving depth
  // as the group turns from -40 to -14 degrees.
  return (
    <>
      <Box w={2000} fill={halo(fade(c.accent, 0.3))} />
      <Space tilt={`rotateY(${mix(-40, -14, t)}deg) rotateX(14deg)`} scale={0.9}>
        {times(2, (i) => (
          <Box w={1500} h={780} r={36} line={fade(c.accent, 0.5)} tilt={`translateZ(${-160 - i * 160}px)`} />
        ))}
        <Terminal />
      </Space>
    </>
  );
}

export function TypingCodeBlock({ t, c, title, tokens }: Clip) {
  // A token of kind "line" opens a new line, so its newline becomes part of its text and counts as
  // a typed character.
  const texts = tokens.map(({ kind, value }) => (kind === "line" ? `\n${value}` : value));
  const lines = texts.join("").split("\n");
  // A fractional count over the whole text, newlines included; slice drops the fraction below.
  const typed = texts.join("").length * span(t, 0.05, 0.58);
  const colors = new Map([
    ["keyword", "#FF7AB8"],
    ["function", "#8FD3FF"],
    ["string", "#B8F08A"],
  ]);
  // Takes the smaller of a height limit and the fitted width of the lines: 5 lines allow 480 / 1.6
  // / 5 = 60. It measures the complete text, so the size doesn't shift while typing. Splitting
  // yields at least one line, which rules out division by zero.
  const fontSize = Math.min(480 / 1.6 / lines.length, ...lines.map((line) => fitted(line, 84, 1400)));
  // A token shows what remains of typed after the tokens before it: with lengths 5 and 4 and typed
  // = 7, the second shows 2 characters. The floor of 0 matters because slice with a negative end
  // counts from the back and would reveal later tokens early. Kinds without a colour use c.panel.
  return (
    <Window w={1620} h={760} fill={c.ink} shadow={`30px 30px ${c.accent}`}>
      <Text y={-330} size={42} room={1000} weight={400} font={MONO} color={c.ground}>
        {title}
      </Text>
      <div
        style={{
          position: "absolute",
          inset: "190px 90px",
          whiteSpace: "pre",
          fontFamily: MONO,
          fontSize,
          lineHeight: 1.6,
        }}
      >
        {each(tokens, ({ kind }, i) => (
          <span style={{ color: colors.get(kind) ?? c.panel }}>
            {pick(texts, i).slice(0, Math.max(0, typed - texts.slice(0, i).join("").length))}
          </span>
        ))}
      </div>
    </Window>
  );
}

export function AiStreamResponse({ t, c, title, items }: Clip) {
  // A line's window is 0.17 long and starts where the previous one ends, so one line is written at
  // a time.
  return (
    <>
      <Pill x={330} y={-340} size={76} room={850} scale={pop(t, 0)}>
        {title}
      </Pill>
      <Card y={130} w={1600} h={600} opacity={ease(t, 0.08, 0.16)}>
        <Path d={star(4, 64, 20)} x={-670} y={-160} fill={c.accent} turn={ease(t, 0, 0.7) * 360} />
        {each(items, (line, i) => (
          <Text
            left
            x={-540}
            y={i * 160 - 160}
            size={84}
            room={1250}
            weight={500}
            typed={span(t, 0.15 + i * 0.17, 0.32 + i * 0.17)}
          >
            {line}
          </Text>
        ))}
      </Card>
    </>
  );
}

export function DialogueDuet({ t, c, items }: Clip) {
  return each(items, (line, i) => {
    const side = i % 2 ? 1 : -1;
    const y = spread(i, items.length, 230);
    const shown = pop(t, i * 0.14);
    // Half the text's width is taken off 570, which lines up the outer text edges beside the
    // portraits: a 400 wide text is centred at 370 and ends at 570. The 84 and 1000 must match the
    // Pill's size and room, or the edges drift.
    return (
      <>
        <Portrait n={i % 2} x={side * 740} y={y} w={160} scale={shown} />
        <Pill
          x={side * (570 - (fitted(line, 84, 1000) * ems(line)) / 2)}
          y={y}
          size={84}
          room={1000}
          fill={i % 2 ? c.accent : c.panel}
          scale={shown}
        >
          {line}
        </Pill>
      </>
    );
  });
}

export function CommandPaletteSummon({ t, c, title, items }: Clip) {
  const at = stepped(t, items.length);
  // The highlight uses the rows' own formula, at * 160 - 60, so it rests on a row whenever at is
  // whole. It is painted before the rows to stay behind their text.
  return (
    <>
      <Box w={2200} h={1400} fill={halo(fade(c.accent, 0.35))} />
      <Card w={1300} h={760} scale={pop(t, 0)} line={fade(c.ink, 0.2)} lineWidth={3}>
        <Text left x={-570} y={-270} size={88} room={1100} weight={500} typed={span(t, 0.1, 0.25)}>
          {title}
        </Text>
        <Box y={-170} w={1300} h={3} fill={fade(c.ink, 0.15)} />
        <Box y={at * 160 - 60} w={1230} h={140} r={24} fill={fade(c.accent, 0.5)} />
        {each(items, (command, i) => (
          <>
            <Icon n={i + 1} x={-520} y={i * 160 - 60} w={90} fill={c.ink} />
            <Text left x={-430} y={i * 160 - 60} size={70} room={960} weight={500}>
              {command}
            </Text>
          </>
        ))}
      </Card>
    </>
  );
}

export function TypeAndFilter({ t, c, title }: Clip) {
  const filtered = glide(t, 0.3, 0.52);
  return (
    <>
      <Card y={-330} w={1560} h={170} r={85} line={c.accent} lineWidth={6}>
        <Path d={`${arc(28)}M20 20L44 44`} x={-690} y={-6} color={c.accent} />
        <Text left x={-600} size={84} room={1300} weight={500} typed={span(t, 0.03, 0.35)}>
          {title}
        </Text>
      </Card>
      {times(8, (i) => {
        const { x, y } = cell(i, 4, 2, 395, 310);
        // Gives the photo's place in the filtered row, or -1 if it is dropped: photo 3 becomes 1.
        // Then kept * 2 + 1 leads back to 3, so this list and the drawing number depend on each
        // other.
        const kept = [1, 3, 5].indexOf(i);
        // Dropped photos shrink to nothing while the kept ones leave the grid for one row, 530
        // apart and 500 wide. Filtering starts at 0.3, shortly before the query is fully typed at
        // 0.35.
        return kept < 0 ? (
          <Photo n={i} x={x} y={y + 140} w={370} h={285} r={28} scale={1 - filtered} />
        ) : (
          <Photo
            n={kept}
            drawing={kept * 2 + 1}
            x={mix(x, spread(kept, 3, 530), filtered)}
            y={mix(y, 0, filtered) + 140}
            w={mix(370, 500, filtered)}
            h={mix(285, 590, filtered)}
            r={28}
          />
        );
      })}
    </>
  );
}

export function DocumentTypewriterReveal({ t, c, title, items }: Clip) {
  // The sheet drifts up by 60 during the clip. Body lines are typed back to back in windows of
  // 0.16, starting at 0.2, after the title is done.
  return (
    <Card y={170 - t * 60} w={1500} h={1100} r={6} turn={-2}>
      <Text left x={-620} y={-380} size={120} room={1240} font={SERIF} typed={span(t, 0, 0.18)}>
        {title}
      </Text>
      <Box x={-540} y={-260} w={160} h={10} fill={c.accent} />
      {each(items, (line, i) => (
        <>
          <Text
            left
            x={-620}
            y={i * 150 - 120}
            size={76}
            room={1240}
            weight={400}
            font={SERIF}
            typed={span(t, 0.2 + i * 0.16, 0.36 + i * 0.16)}
          >
            {line}
          </Text>
          <Box y={i * 150 - 55} w={1240} h={2} fill={fade(c.ink, 0.15)} />
        </>
      ))}
    </Card>
  );
}

export function ErrorRetype({ t, c, title, items }: Clip) {
  const wrong = pick(items, 0);
  // Measures the wrong word as drawn, so 200 and 780 must equal its Text's size and room. The
  // stroke from 0 to w + 40 then overshoots by 20 at both ends, as the word starts at 20.
  const w = fitted(wrong, 200, 780) * ems(wrong);
  // The windows tell the story in order: the wrong word is typed by 0.22, struck from 0.28, dimmed
  // to 0.4 opacity by 0.4, and the replacement starts at that moment.
  return (
    <>
      <Text left x={-820} y={-200} size={200} room={760} typed={span(t, 0, 0.1)}>
        {title}
      </Text>
      <Text left x={20} y={-200} size={200} room={780} typed={span(t, 0.1, 0.22)} opacity={1 - span(t, 0.3, 0.4) * 0.6}>
        {wrong}
      </Text>
      <Path d={`M0 -180L${w + 40} -215`} color={c.accent} width={26} drawn={ease(t, 0.28, 0.38)} />
      <Text left x={-820} y={150} size={370} color={c.second} typed={span(t, 0.4, 0.58)}>
        {pick(items, 1)}
      </Text>
    </>
  );
}

export function GlassPillDictationTyping({ t, c, title }: Clip) {
  // The discs come before the card because a backdrop filter blurs what is already painted behind
  // it. The card's 0.55 fill lets that blur show through.
  return (
    <>
      {each([c.second, c.accent], (fill, i) => (
        <Dot x={spread(i, 2, 1000) + wave(t + i / 2) * 80} y={spread(i, 2, 330)} w={620} fill={fill} />
      ))}
      <Card w={1640} h={290} r={145} fill={fade(c.panel, 0.55)} line="#FFFFFF88" css={{ backdropFilter: "blur(40px)" }}>
        {times(5, (i) => (
          <Box x={i * 36 - 700} w={18} h={80 + wave(t * 6 + i * 0.37) * 50} r={9} fill="white" />
        ))}
        <Text left x={-460} size={116} room={1160} weight={500} typed={span(t, 0.05, 0.58)}>
          {title}
        </Text>
      </Card>
    </>
  );
}

export function AssembleThenTypeFlyin({ t, c, title, items }: Clip) {
  // Distance still to travel: 1100 before the start, 0 once pop is 1. The sign and axis at the
  // call choose the side, so the card drops from above, chips rise and the button comes from the
  // right. Divided by 9 it also gives chips a turn of about 122 degrees that unwinds on arrival.
  const away = (start: number) => (1 - pop(t, start, 0.2)) * 1100;
  return (
    <>
      <Card y={-away(0)} w={1560} h={540} r={70} fill={c.ink} />
      <Text left x={-680} y={-110} size={116} room={1360} color={c.second} typed={span(t, 0.34, 0.58)}>
        {title}
      </Text>
      {each(items, (chip, i) => (
        <Pill
          x={i * 330 - 560}
          y={140 + away(0.06 + i * 0.05)}
          turn={away(0.06 + i * 0.05) / 9}
          room={190}
          fill={c.accent}
        >
          {chip}
        </Pill>
      ))}
      <Dot x={620 + away(0.2)} y={130} w={160} fill={c.ground}>
        <Path d="M0 36V-36M-30 -6L0 -36L30 -6" color={c.ink} width={14} />
      </Dot>
    </>
  );
}
