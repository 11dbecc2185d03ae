import { LOCAL_VIDEO_PREVIEW_SCHEME } from "../system/schemes.ts";

export const MEETING_AUDIO_PREFIX = `${LOCAL_VIDEO_PREVIEW_SCHEME}://meetings/` as const;

/** The files that the library takes, by their extension in lower case. Of a video only the sound is used. */
export const AUDIO_MIME_TYPES: ReadonlyMap<string, string> = new Map([
  [".webm", "audio/webm"],
  [".mp3", "audio/mpeg"],
  [".wav", "audio/wav"],
  [".m4a", "audio/mp4"],
  [".ogg", "audio/ogg"],
  [".flac", "audio/flac"],
  [".mp4", "video/mp4"],
]);

export const MAX_AUDIO_BYTES = 256 * 1024 * 1024;
