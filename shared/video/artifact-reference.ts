import { LOCAL_VIDEO_PREVIEW_SCHEME } from "../system/schemes.ts";

/** True for the id by which the model and the page know a rendered file. */
export const isVideoCorvantaArtifactReference = (value: string): boolean => /^va_[0-9a-f]{32}$/.test(value);

/** Followed by an artifact's id, the address from which the page plays it. */
export const RENDERED_CLIP_PREFIX = `${LOCAL_VIDEO_PREVIEW_SCHEME}://clip/` as const;
