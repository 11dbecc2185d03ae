import { currentLanguage } from "../../../texts/texts.ts";
import type { Drawing } from "../art/draw-picture.ts";
import { creativeInEnglish } from "./english/creative.ts";
import { legacyInEnglish } from "./english/legacy.ts";
import { officeInEnglish } from "./english/office.ts";

export type StarterPlugin = "meeting" | "agenda" | "xhs";

export type ThreadStarterAction =
  | { kind: "prompt"; prompt: string; skillToken?: string }
  | { kind: "poster"; prompt: string }
  | { kind: "plugin"; plugin: StarterPlugin };

export interface ThreadStarterPreset {
  id: string;
  title: string;
  description?: string;
  /** What is written into the composer. */
  prompt: string;
  /** The same in every language: a thread keeps the words that it began with. */
  everyPrompt(): string[];
  /** Calls the skill that the prompt needs. */
  skillToken?: string;
  drawing: Drawing;
}

interface RowEntry {
  id: string;
  title: string;
  titleEn?: string;
  /** A key of the row's icons, or a whole icon class. */
  icon: string;
}

export interface ThreadStarterCategory extends RowEntry {
  examples: readonly ThreadStarterPreset[];
}

export interface ThreadStarterApp extends RowEntry {
  kind: "plugin";
  action: Extract<ThreadStarterAction, { kind: "plugin" }>;
}

/** One line of a catalogue's table. */
export type PresetRow = [
  id: string,
  drawing: Drawing,
  title: string,
  description: string,
  prompt: string,
  skillToken?: string,
];

export type PresetWords = [title: string, description: string, prompt: string];

const inEnglish = { ...officeInEnglish, ...creativeInEnglish, ...legacyInEnglish };

/** Their words follow the page's language. */
export const presets = (rows: readonly PresetRow[]): ThreadStarterPreset[] =>
  rows.map(([id, drawing, title, description, prompt, skillToken]) => {
    const words = (): PresetWords => (currentLanguage() === "en-US" && inEnglish[id]) || [title, description, prompt];
    return {
      id,
      drawing,
      skillToken,
      everyPrompt: () => [prompt, inEnglish[id]?.[2] ?? prompt],
      get title() {
        return words()[0];
      },
      get description() {
        return words()[1];
      },
      get prompt() {
        return words()[2];
      },
    };
  });

export const entryTitle = ({ title, titleEn }: RowEntry): string => (currentLanguage() === "en-US" && titleEn) || title;
