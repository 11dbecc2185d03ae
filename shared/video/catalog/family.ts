// The short form in which the files of `styles/` describe the catalog.
import type { PaletteName } from "./palettes.ts";

export interface Bilingual {
  "zh-CN": string;
  "en-US": string;
}

/** What a scene shows until the user changes it. Each member becomes one editable field of the same name. */
export interface SampleContent {
  title?: string;
  subtitle?: string;
  items?: string[];
  rows?: [heading: string, detail: string][];
  data?: [label: string, value: number][];
  tokens?: [kind: string, text: string][];
  /** The number of slots for photographs. */
  pictures?: number;
  /** The number of slots for screenshots; the scene gets them as `pictures`, too. */
  screens?: number;
  logo?: true;
}

export interface StyleEntry {
  key: string;
  palette: PaletteName;
  name: string;
  description: Bilingual;
  sample: SampleContent;
}

/** Styles that move in one way. Their scenes are in the page's `scenes/` folder, in the file named by `id`. */
export interface MotionFamily {
  id: string;
  name: Bilingual;
  fit: Bilingual;
  limitation: Bilingual;
  role: "hook" | "statement" | "showcase" | "transition" | "proof" | "explain" | "outro";
  energy: "calm" | "lively" | "intense";
  tempo: "slow" | "steady" | "fast";
  durationInFrames: number;
  /** The next four are recall terms, separated by blanks. */
  intent: string;
  subject: string;
  character: string;
  risks: string;
  /** Each card lists its variants. A function, so that the host's start builds none of them. */
  cards(): StyleEntry[][];
}

export const bilingual = (chinese: string, english: string): Bilingual => ({ "zh-CN": chinese, "en-US": english });

export function style(
  key: string,
  palette: PaletteName,
  name: string,
  [chinese, english]: [string, string],
  sample: SampleContent,
): StyleEntry {
  return { key, palette, name, description: bilingual(chinese, english), sample };
}
