/*
 * Joins the WebVTT texts of the pieces into one, moving the cue times of each by the piece's start
 * in the recording.
 */
import { twoDigits } from "../../../../shared/meetings/elapsed.ts";

/**
 * The hours are optional: "01:02.500" matches as well as "00:01:02.500".
 */
const CUE_TIMESTAMP = /(?:\d+:)?\d{1,2}:\d{2}\.\d{3}/g;

function formatVttTimestamp(ms: number): string {
  // Rounded before it is split, so the milliseconds can't come to 1000. For example, 3725500 gives
  // "01:02:05.500".
  const whole = Math.max(0, Math.round(ms));
  const clock = [whole / 3_600_000, (whole / 60_000) % 60, (whole / 1000) % 60].map(Math.floor).map(twoDigits);
  return `${clock.join(":")}.${String(whole % 1000).padStart(3, "0")}`;
}

/**
 * "01:02.500" is 1 * 60 + 2.5 seconds, so 62500 ms; in a piece that starts at 60000 it becomes
 * "00:02:02.500".
 */
const parseVttTimestampToMs = (timestamp: string): number =>
  Math.round(timestamp.split(":").reduce((seconds, field) => seconds * 60 + Number(field), 0) * 1000);

/**
 * Drops the piece's own header, as the merged text has one already. Times are moved only on lines
 * with an arrow, so a time that somebody speaks stays as it is.
 */
function offsetVttTimestamps(vtt: string, offsetMs: number): string {
  const shift = (timestamp: string) => formatVttTimestamp(parseVttTimestampToMs(timestamp) + offsetMs);
  return vtt
    .replace(/^WEBVTT.*(?:\r?\n){0,2}/, "")
    .replace(/^.*-->.*$/gm, (line) => line.replace(CUE_TIMESTAMP, shift));
}

/** Every part ends with an empty line: without one its last cue would swallow the next part's first. */
export function mergeVtt(parts: readonly { vtt: string; startOffsetMs: number }[]): string {
  const bodies = parts.map(({ vtt, startOffsetMs }) => offsetVttTimestamps(vtt, startOffsetMs).trimEnd());
  return `${["WEBVTT", ...bodies.filter(Boolean)].join("\n\n")}\n\n`;
}
