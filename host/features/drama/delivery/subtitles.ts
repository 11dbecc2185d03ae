/*
 * Writes SubRip text from the shots and the timeline's clips, turning the frame range of each clip
 * into seconds by fps and pairing shot and clip by index alone, so both lists must keep the same
 * order and no shot may lack a clip.
 */
import type { DramaTimelineDocument } from "../../../../shared/drama/delivery-records.ts";
import type { DramaShot } from "../../../../shared/drama/project-records.ts";

/** Each shot's subtitle, as long as its clip. Empty when no shot has any. */
export function buildSubtitles(
  shots: readonly Pick<DramaShot, "subtitle">[],
  { clips, fps }: Pick<DramaTimelineDocument, "clips" | "fps">,
): string {
  const cues = shots.flatMap(({ subtitle = "" }, index) => {
    const { startFrame, endFrame } = clips[index]!;
    // A blank line would end the cue.
    const text = subtitle
      .trim()
      .replace(/\r\n?/g, "\n")
      .replace(/\n\s*\n/g, "\n");
    // A shot without text gives no cue but still takes up its index, so the shots after it keep
    // their own clips.
    return text ? [`${timestamp(startFrame / fps)} --> ${timestamp(endFrame / fps)}\n${text}`] : [];
  });
  // Numbered after the empty shots are gone, so the cues count from 1 without gaps.
  return cues.length > 0 ? `${cues.map((cue, index) => `${index + 1}\n${cue}`).join("\n\n")}\n` : "";
}

export function timestamp(seconds: number): string {
  // Rounding to whole milliseconds first lets a carry reach every part: 59.9996 seconds becomes
  // 60000 and reads 00:01:00,000, not 60 in the seconds.
  const total = Math.round(seconds * 1000);
  const part = (value: number, digits = 2) => String(Math.floor(value)).padStart(digits, "0");
  return `${part(total / 3_600_000)}:${part((total / 60_000) % 60)}:${part((total / 1000) % 60)},${part(total % 1000, 3)}`;
}
