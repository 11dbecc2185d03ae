import type { ClipCustomizationSchema } from "../clip-customization/schema.ts";
import type { Palette } from "./palettes.ts";

/** The one style whose scene the host supplies itself. */
export const AVATAR_GRID_STYLE_KEY = "avatar-grid-radial-build-colorize";

export interface VideoReelmarkCard {
  /** Styles with the same card key are the variants of one gallery card. */
  key: string;
  title?: string;
  category: string;
  tags: string[];
  description: string;
  updatedAt: string;
  order: number;
  variant: number;
}

/** How a style is made. Its hash is frozen with a selection. */
export interface VideoReelmarkRecipe {
  motion: string;
  /** The file in the page's `scenes/families/`, and the component in it that draws the style. */
  family: string;
  component: string;
  palette: Palette;
  fps: number;
  durationInFrames: number;
}

export interface VideoReelmarkStyle {
  key: string;
  card: VideoReelmarkCard;
  fit: string[];
  limitation: string;
  materials: string[];
  sourceMaterialNeed?: string[];
  subject: string[];
  intent: string[];
  role: string;
  motion: { family: string; patterns: string[] };
  character: string[];
  experience: { energy: string; tempo: string };
  risks: string[];
  reviewed: boolean;
  preview: { url: string };
  recipe: VideoReelmarkRecipe;
  evidence: { kind: string; locator: string }[];
  editableSchema: ClipCustomizationSchema;
  /** The card's description, the first fit line and the limitation, for a window in English. */
  english: { description: string; fit: string; limitation: string };
}

/** The moment of a clip that its poster shows, and at which a preview rests. Scenes are composed for it. */
export const VIDEO_REELMARK_PREVIEW_FRAME_RATIO = 0.6;
