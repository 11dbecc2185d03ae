/*
 * Builds nodes for the canvas: newImageNode turns a title, role, prompt and grid place into a
 * complete draft node, and templateNodes gives three such beginnings, whose places 0 to 2 fill the
 * first row.
 */
import type { DramaRatio } from "../../../../shared/drama/asset-records.ts";
import type { DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import { dramaVelmoraImageModel } from "../../../../shared/drama/image-model.ts";
import { DEFAULT_DRAMA_RATIO, DEFAULT_DRAMA_TIER } from "../../../../shared/drama/reading-rules.ts";
import { t } from "./texts.ts";

/**
 * Places count from 0, row by row. Index 4 is column 1 of row 1, so x is 28 + 348 = 376 and y is
 * 28 + 770 = 798.
 */
const COLUMNS = 3;
const MARGIN = 28;
const COLUMN_STEP = 348;
const ROW_STEP = 770;

export interface NewNode {
  title: string;
  role: string;
  prompt: string;
  /** Which place of the grid it takes. */
  index: number;
}

/**
 * The slice drops the leading "0." of the random number. Short fractions are padded: 0.5 is "0.i"
 * in base 36 and gives "i000000".
 */
export const newNodeId = (): string => `canvas-${Date.now()}-${Math.random().toString(36).slice(2, 9).padEnd(7, "0")}`;

/** `preferredModel` is the first image model that the account may use. */
export function newImageNode(
  { title, role, prompt, index }: NewNode,
  { ratio = DEFAULT_DRAMA_RATIO, preferredModel }: { ratio?: DramaRatio | undefined; preferredModel: string | null },
): DramaCanvasNode {
  return {
    id: newNodeId(),
    title,
    kind: "image",
    role,
    prompt,
    x: MARGIN + (index % COLUMNS) * COLUMN_STEP,
    y: MARGIN + Math.floor(index / COLUMNS) * ROW_STEP,
    referenceAssetRevisionIds: [],
    referenceNodeIds: [],
    model: DEFAULT_DRAMA_TIER,
    imageModel: dramaVelmoraImageModel(preferredModel ?? undefined),
    aspectRatio: ratio,
    resolution: "4K",
    status: "draft",
  };
}

/** What an empty canvas offers to begin with. */
export const templateNodes = (): NewNode[] => [
  { index: 0, role: "subject", title: t("subjectTitle"), prompt: t("subjectPrompt") },
  { index: 1, role: "background", title: t("backgroundTitle"), prompt: t("backgroundPrompt") },
  { index: 2, role: "first-frame", title: t("framesTitle"), prompt: t("framesPrompt") },
];
