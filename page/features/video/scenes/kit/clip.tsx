// What a scene is given: the time, the colours and the user's content.
import { createContext, type ReactNode, useContext } from "react";
import { pick } from "./motion.ts";

export interface LogoPicture {
  picture: ReactNode;
  /** Its width in units of its height. */
  aspect: number;
  /** From 0 for black to 255 for white: how light its darkest and its lightest parts are. */
  tones: number[];
}

export interface Clip {
  /** From 0 at the first frame to 1 at the last. */
  t: number;
  c: { ground: string; panel: string; ink: string; accent: string; second: string };
  title: string;
  subtitle: string;
  items: string[];
  rows: { heading: string; detail: string }[];
  data: { label: string; value: number }[];
  tokens: { kind: string; value: string }[];
  pictures: ReactNode[];
  logo: LogoPicture | undefined;
}

export interface Customization {
  fields: { fieldId: string; value?: unknown }[];
}

export const ClipContext = createContext({} as Clip);

export const useClip = () => useContext(ClipContext);

// The render brings the first font of each list and the window the second, so that Latin letters never come from a Chinese font.
export const SANS =
  'Inter, "Inter Variable", "Helvetica Neue", Arial, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif';

export const SERIF =
  '"Source Serif 4", "Source Serif 4 Variable", Georgia, "Noto Serif CJK SC", "Songti SC", SimSun, serif';

export const MONO =
  '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "PingFang SC", "Noto Sans CJK SC", monospace';

interface StageProps extends Pick<Clip, "t" | "c" | "pictures" | "logo"> {
  content: Customization;
  Style: (clip: Clip) => ReactNode;
}

export function Stage({ content, Style, ...given }: StageProps) {
  function field<Value>(id: string, absent: Value) {
    return (content.fields.find(({ fieldId }) => fieldId === id)?.value ?? absent) as Value;
  }
  const clip: Clip = {
    ...given,
    c: { ...given.c, accent: field("accent", given.c.accent) },
    title: field("title", ""),
    subtitle: field("subtitle", ""),
    items: field("items", []),
    rows: field<{ cells: { value: string }[] }[]>("rows", []).map(({ cells }) => ({
      heading: cells[0]!.value,
      detail: cells[1]!.value,
    })),
    data: field("data", []),
    tokens: field("tokens", []),
  };
  const whole = { position: "absolute", inset: 0, overflow: "hidden" } as const;
  // The faint light on top also keeps a frame from being one flat colour, which a render refuses.
  return (
    <div style={{ ...whole, background: clip.c.ground, color: clip.c.ink, fontFamily: SANS }}>
      <ClipContext value={clip}>
        <Style {...clip} />
      </ClipContext>
      <div style={{ ...whole, background: "linear-gradient(160deg, #FFFFFF0F, transparent, #0000000F)" }} />
    </div>
  );
}

/** The clip's colours in turn. */
export const tone = (c: Clip["c"], index: number) => pick([c.accent, c.second, c.ink], index);
