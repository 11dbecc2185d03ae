const MIB = 1024 * 1024;

/** What an image-to-UI project holds at most. */
export const IMAGE_TO_UI_LIMITS = {
  /** A page with its pictures: five of 1 MiB are 6.7 MiB as Base64. */
  htmlBytes: 8 * MIB,
  documentBytes: 64 * MIB,
  revisions: 100,
} as const;

export const IMAGE_TO_UI_INPUT_LIMITS = { files: 5, fileBytes: 20 * MIB, batchBytes: 60 * MIB } as const;

/** In UTF-8 bytes. */
export const IMAGE_TO_UI_TEXT_LIMITS = { prompt: 16_000, instruction: 4_000, assetPrompt: 4_000, title: 200 } as const;

export const IMAGE_TO_UI_ASSET_BUDGET = 5;

/** The sizes at which a revision is captured: on a desktop, then on a phone. */
export const IMAGE_TO_UI_VIEWPORTS = [
  { width: 1366, height: 900 },
  { width: 390, height: 844 },
] as const;
