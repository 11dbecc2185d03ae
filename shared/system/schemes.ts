/** Films and other media on this machine that a page plays, as under "corvanta-media://video/…". */
export const LOCAL_VIDEO_PREVIEW_SCHEME = "corvanta-media";
/** Followed by the name of one film. */
export const LOCAL_VIDEO_PREFIX = `${LOCAL_VIDEO_PREVIEW_SCHEME}://video/` as const;
/** Data that a page fetches and pictures that it shows, as under "corvanta-data://prompt-library/…". */
export const PROMPT_LIBRARY_SCHEME = "corvanta-data";

export type ServedPrefix = `${typeof LOCAL_VIDEO_PREVIEW_SCHEME | typeof PROMPT_LIBRARY_SCHEME}://${string}/`;
