// The one table of bounds for a clip's content, the render request and the scene.

export const VIDEO_CORVANTA_VIDEO_PROFILE = { width: 1920, height: 1080, fps: 30 } as const;

export const MAX_FIELDS = 32;
export const MAX_LIST_ITEMS = 64;
export const MAX_ROW_CELLS = 16;
export const MAX_TEXT_LENGTH = 4_000;

export const MAX_COMPOSITION_SOURCE_LENGTH = 64 * 1024;
export const MAX_VIDEO_CORVANTA_SOURCE_FILES = 8;
export const MAX_VIDEO_CORVANTA_SOURCE_TOTAL_BYTES = 256 * 1024;
export const MAX_PROPS_BYTES = 64 * 1024;
export const MAX_PROPS_DEPTH = 12;
export const MAX_JSON_DEPTH = MAX_PROPS_DEPTH;
export const MAX_VIDEO_CORVANTA_ASSETS = 16;
export const MAX_ASSET_BYTES = 256 * 1024 * 1024;
export const MAX_TOTAL_ASSET_BYTES = 512 * 1024 * 1024;
export const MAX_ATTACHMENT_BINDINGS = MAX_VIDEO_CORVANTA_ASSETS;
export const MAX_DURATION_SECONDS = 60;

/** True for a duration within the limit that is a whole number of frames. */
export const isRenderableDuration = (seconds: unknown): seconds is number =>
  typeof seconds === "number" &&
  seconds > 0 &&
  seconds <= MAX_DURATION_SECONDS &&
  Number.isInteger(seconds * VIDEO_CORVANTA_VIDEO_PROFILE.fps);
