/*
 * Draws scenes that bring in a title, mostly together with the logo. Each is a pure function of t,
 * which runs from 0 on the first frame to 1 on the last, so a frame can be rendered without those
 * before it. Coordinates start at the centre of a picture 1920 wide. The scene assembler copies a
 * component's text by name into a separate module, so whatever it uses must be declared in the kit
 * or in this family, at the top level.
 */
import { type Clip, SERIF } from "../kit/clip.tsx";
import { ems, fitted, Rise, Text } from "../kit/lettering.tsx";
import { blend, cell, curve, ease, fade, glide, mix, noise, pick, polar, pop, scatter, wave } from "../kit/motion.ts";
import { BRIGHTS, Icon, Logo, logoSize } from "../kit/pictures.tsx";
import { arc, Box, Dot, each, Path, times } from "../kit/shapes.tsx";

export function LogoShrinkWordmarkLockup({ t, c, title, subtitle, logo }: Clip) {
  const shrunk = glide(t, 0.02, 0.32);
  const { w } = logoSize(logo, 320, 640);
  // Whatever the logo's width, logo, gap and title together take at most w + 60 + (1470 - w) =
  // 1530.
  const room = 1470 - w;
  const width = fitted(title, 200, room) * ems(title);
  // Centres logo and title as one group. With w = 320 and a title 1000 wide, x is -310: the title
  // runs from -310 to 690 and the logo, centred on x - 60 - w / 2 = -530, from -690 to -370.
  const x = (w + 60 - width) / 2;
  return (
    <>
      <Rise at={0.35} left x={x} y={subtitle ? -50 : 0} size={200} room={room}>
        {title}
      </Rise>
      <Rise at={0.4} left x={x + 8} y={115} size={64} room={room} weight={400} color={c.accent}>
        {subtitle}
      </Rise>
      <Logo x={(x - 60 - w / 2) * glide(t, 0.2, 0.4)} w={320} room={640} scale={mix(7, 1, shrunk)} />
    </>
  );
}

export function WhiteFlashLogoSimplifyCut({ t, c, title }: Clip) {
  // A hard cut, hidden by the white box: it comes last, so it lies over everything, and is still
  // opaque at 0.36.
  return t < 0.36 ? (
    times(60, (i) => (
      <Icon
        n={i}
        x={scatter(i, 1, 900)}
        y={scatter(i, 2, 500)}
        w={130 + noise(i) * 130}
        turn={i * 30 + t * 300}
        fill={pick(BRIGHTS, i)}
        scale={pop(t, noise(i, 3) * 0.25 - 0.05)}
      />
    ))
  ) : (
    <>
      <Logo y={-110} w={340} room={1000} scale={mix(1.2, 1, ease(t, 0.36, 0.7))} />
      <Text y={240} size={110} weight={400} color={c.accent}>
        {title}
      </Text>
      <Box fill="white" opacity={1 - ease(t, 0.36, 0.52)} />
    </>
  );
}

export function BrandInkOpen({ t, c, title }: Clip) {
  // The blobs grow to radii of 900, 700 and 500, each starting later and painted over the one
  // before, so the larger ones remain as rings. The innermost has the colour c.second, which the
  // logo is told it stands on.
  return (
    <>
      {each([c.panel, c.accent, c.second], (fill, i) => (
        <Path
          d={`${curve(90, (share) => polar(share, (900 - i * 200) * ease(t, i * 0.08, 0.45 + i * 0.05) * (1 + wave(share * 5 + i * 0.3 + t * 0.5) * 0.05)))}Z`}
          fill={fill}
        />
      ))}
      <Logo y={-110} w={290} room={740} on={c.second} scale={pop(t, 0.26)} />
      <Rise at={0.34} y={180} size={130} room={740} font={SERIF}>
        {title}
      </Rise>
    </>
  );
}

export function BrandFrameSnap({ t, c, title }: Clip) {
  // The lines start at 1000, outside the picture, and close in to 190. The circle's 269 is 190
  // times the square root of 2, the distance from the centre to a crossing, so the two numbers
  // must change together.
  const gap = mix(1000, 190, pop(t, 0.05, 0.3));
  return (
    <>
      <Box y={-100}>
        {each([-1, 1], (side) => (
          <Path d={`M${side * gap} -700V220M-960 ${side * gap}H960`} color={fade(c.ink, 0.45)} width={3} />
        ))}
        <Path d={arc(269)} color={fade(c.ink, 0.3)} width={3} drawn={ease(t, 0.2, 0.5)} />
        <Logo w={380} room={520} opacity={ease(t, 0.2, 0.35)} />
        {times(4, (i) => (
          <Box {...cell(i, 2, 2, gap * 2)} w={28} fill={c.accent} />
        ))}
      </Box>
      <Rise at={0.34} y={310} size={130} weight={500}>
        {title}
      </Rise>
    </>
  );
}

export function LogoOrbitOutro({ t, c, title, subtitle }: Clip) {
  return (
    <>
      <Box y={-130} turn={-10}>
        {times(3, (i) => {
          // The radius is half the ring's width, and both are flattened by 0.36, which keeps the
          // dot on its ring. For i = 1 the radius is 600 and the ring 1200 by 432.
          const { x, y } = polar(t * (0.8 - i * 0.2) + i * 0.3, 400 + i * 200);
          return (
            <>
              <Dot
                w={800 + i * 400}
                h={(800 + i * 400) * 0.36}
                line={fade(c.ink, 0.25)}
                lineWidth={3}
                scale={ease(t, 0, 0.3)}
              />
              <Dot
                x={x}
                y={y * 0.36}
                w={70 - i * 12}
                fill={pick([c.second, "#FFB454", "#FF6FB5"], i)}
                scale={ease(t, 0.2, 0.3)}
              />
            </>
          );
        })}
      </Box>
      <Logo y={-130} w={250} room={700} scale={pop(t, 0.05)} />
      <Rise at={0.25} y={290} size={130}>
        {title}
      </Rise>
      <Rise at={0.32} y={420} size={54} weight={400} color={c.accent}>
        {subtitle}
      </Rise>
    </>
  );
}

export function TitleDemoteToLabel({ t, c, title, subtitle }: Clip) {
  // Drives title and rule together. The rule's centre moves by half of its growth, so its left end
  // stays at -800: halfway, x is -400 and the width 800.
  const demoted = glide(t, 0.2, 0.4);
  return (
    <>
      <Text
        left
        x={-800}
        y={-260 * demoted}
        size={300}
        scale={mix(1, 0.3, demoted)}
        color={blend(c.ink, c.accent, demoted)}
      >
        {title}
      </Text>
      <Box x={demoted * 800 - 800} y={-160} w={demoted * 1600} h={8} fill={c.ink} />
      <Rise at={0.36} left x={-800} y={60} size={230} room={1600}>
        {subtitle}
      </Rise>
    </>
  );
}
