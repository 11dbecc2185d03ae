/**
 * Builds the source text of one scene module as a string and renders nothing itself. Each slot
 * pairs the name of a generated constant with the letters shown when there is no picture.
 * getAvatarGridSource turns the aliases into four JSX constants through mediaElement and sets them
 * into a fixed template. Slot order links the two: slot 0 becomes `mediaOne` in cell 11, and slot
 * 3 becomes `mediaFour` in cell 44. A constant renamed here must be renamed in the template's
 * `mediaByCell` as well.
 */
const MEDIA_SLOTS = [
  { constant: "mediaOne", mark: "VS" },
  { constant: "mediaTwo", mark: "KJ" },
  { constant: "mediaThree", mark: "EM" },
  { constant: "mediaFour", mark: "AL" },
];

/**
 * Both branches return JSX as text, for the right-hand side of a constant. The alias is written as
 * a literal inside `staticFile(...)`, the form that isStaticAssetCall accepts. A variable in its
 * place would be refused.
 */
function mediaElement(alias: string | undefined, mark: string): string {
  return alias
    ? `<img src={staticFile("${alias}")} alt="" style={{ width: "100%", height: "100%", objectFit: "cover" }} />`
    : `<span style={{ fontSize: 38, fontWeight: 800, color: "#3A3A3E" }}>${mark}</span>`;
}

/** A status board of 38 cards that pop in from the centre. Four show the user's pictures, and seven turn to attention. */
export function getAvatarGridSource(mediaAliases: readonly (string | undefined)[]): string {
  // Uses the same truth test as mediaElement, so `staticFile` is imported exactly when some
  // constant calls it. Otherwise the module could call a function that it doesn't import, which
  // validateCall refuses. In an array shorter than four, the absent slots read as undefined and
  // show their letters.
  const hasMedia = MEDIA_SLOTS.some((_, slot) => mediaAliases[slot]);
  // For [undefined, "b"], `mediaOne` is a span with "VS" and `mediaTwo` is an image that calls
  // `staticFile("b")`. All four constants are written in any case, because `mediaByCell` names
  // them all.
  const media = MEDIA_SLOTS.map(
    ({ constant, mark }, slot) => `const ${constant} = ${mediaElement(mediaAliases[slot], mark)};`,
  );
  // Only the import and the constants are filled in here; the escaped backticks and substitutions
  // belong to the generated module. Of the 8 by 7 grid's 56 cells, the filter drops the 18 in rows
  // 2 to 4 and columns 1 to 6, where the title stands, and 38 remain. Cell 11 (row 1, column 3)
  // enters at 15 + 4 * 2 + 2 = frame 25. Entrances end by frame 44 and flags start at 55 or later,
  // so a card is in place before it turns. INITIALS is read with `at`, since validateElementAccess
  // refuses a computed index.
  return `import React from "react";
import { AbsoluteFill, Easing, interpolate, ${hasMedia ? "staticFile, " : ""}useCurrentFrame } from "remotion";

type MediaSlot = { slotId: string; attachmentId: string | null };
type MediaField = { kind: "media_slots"; value: [MediaSlot, MediaSlot, MediaSlot, MediaSlot] };
type ColorField = { kind: "color"; value: string };
type ClipCustomization = { fields: [MediaField, ColorField] };

const COLS = 8;
const ROWS = 7;
const LAST_FRAME = 167;
const INITIALS = ["TR", "MN", "BQ", "DW", "RC", "SF", "PL", "GH"];
const clamp = { extrapolateLeft: "clamp", extrapolateRight: "clamp" } as const;
const easing = Easing.out(Easing.quad);

${media.join("\n")}
const mediaByCell = new Map([[11, mediaOne], [12, mediaTwo], [43, mediaThree], [44, mediaFour]]);

const filler = (index: number): React.ReactNode => {
  if (index % 3 === 0) {
    return <span style={{ fontSize: 34, fontWeight: 800, color: "#3A3A3E" }}>{INITIALS.at(index % 8)}</span>;
  }
  if (index % 3 === 1) {
    return (
      <div style={{ width: 32, height: 32, boxSizing: "border-box", borderRadius: 9, border: "5px solid #6A6F7C", transform: "rotate(45deg)" }} />
    );
  }
  const hue = (47 * index) % 360;
  const background = \`linear-gradient(135deg, hsl(\${hue}, 18%, 82%), hsl(\${(hue + 42) % 360}, 24%, 66%))\`;
  return <div style={{ width: "100%", height: "100%", background }} />;
};

const cells = Array.from({ length: ROWS * COLS }, (_, index) => ({ index, row: Math.floor(index / COLS), column: index % COLS }))
  .filter(({ row, column }) => row < 2 || row > 4 || column < 1 || column > 6)
  .map(({ index, row, column }) => ({
    left: 64 + 229 * column,
    top: 64 + 142 * row,
    delay: 15 + 4 * Math.round(Math.hypot(column - 3.5, (row - 3) / 0.85)) + ((7 * index) % 3),
    flagged: (13 * index + 5) % 17 < 3,
    flagFrame: 55 + ((19 * index) % 42),
    content: mediaByCell.get(index) ?? filler(index),
  }));

type CardProps = { left: number; top: number; delay: number; flagged: boolean; flagFrame: number; accent: string; content: React.ReactNode };

const Card = ({ left, top, delay, flagged, flagFrame, accent, content }: CardProps) => {
  const frame = Math.min(useCurrentFrame(), LAST_FRAME);
  const enter = interpolate(frame, [delay, delay + 7], [0, 1], { ...clamp, easing });
  const flag = flagged ? interpolate(frame, [flagFrame, flagFrame + 7], [0, 1], { ...clamp, easing }) : 0;
  const attention = flag > 0.5;
  return (
    <div
      style={{
        position: "absolute", left, top, width: 189, height: 102, boxSizing: "border-box", overflow: "hidden",
        display: "flex", alignItems: "center", justifyContent: "center",
        borderRadius: 28, border: \`4px solid \${attention ? "#F6CFCF" : "#E7E7E4"}\`,
        background: attention ? "#FDECEC" : "#FFFFFF", boxShadow: "0 4px 10px rgba(0,0,0,.04)",
        opacity: enter, transform: \`scale(\${0.8 + 0.2 * enter})\`,
      }}
    >
      {content}
      <div
        style={{
          position: "absolute", right: 14, bottom: 12, width: 16, height: 16, borderRadius: "50%",
          border: "3px solid #FFFFFF", boxSizing: "content-box", background: attention ? "#F0453A" : accent,
        }}
      />
    </div>
  );
};

export const Scene = ({ clipCustomization }: { clipCustomization: ClipCustomization }) => {
  const frame = Math.min(useCurrentFrame(), LAST_FRAME);
  const supplied = clipCustomization.fields[0].value.slice(0, 4).filter((slot) => slot.attachmentId !== null).length;
  const accent = clipCustomization.fields[1].value;
  const titleIn = interpolate(frame, [0, 24], [0.18, 1], { ...clamp, easing });
  const legendIn = interpolate(frame, [44, 62], [0, 1], { ...clamp, easing });
  return (
    <AbsoluteFill style={{ background: "#F3F3F1", color: "#111113", fontFamily: "Inter, Arial, sans-serif" }}>
      {cells.map((cell, index) => <Card key={index} {...cell} accent={accent} />)}
      <div style={{ position: "absolute", left: 310, right: 310, top: 375, textAlign: "center", opacity: titleIn, transform: \`scale(\${0.98 + 0.02 * titleIn})\` }}>
        <div style={{ fontSize: 76, fontWeight: 900 }}>SYSTEM HEALTH</div>
        <div style={{ marginTop: 24, fontSize: 25, color: "#77777D" }}>
          {supplied > 0 ? \`\${supplied} supplied assets in a 38-card fleet\` : "38 monitored cards"}
        </div>
      </div>
      <div style={{ position: "absolute", left: 666, top: 625, display: "flex", gap: 42, fontSize: 22, color: "#55555B", opacity: legendIn }}>
        <span><span style={{ color: accent }}>●</span> Active</span>
        <span><span style={{ color: "#F5A524" }}>●</span> Pending</span>
        <span><span style={{ color: "#F0453A" }}>●</span> Attention</span>
      </div>
    </AbsoluteFill>
  );
};
`;
}
