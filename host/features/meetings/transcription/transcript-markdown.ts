/*
 * Renders the Markdown transcript: a title, the facts of the recording, one paragraph for each
 * piece with its start time, and last the note on a failure, if there is one.
 */
import { formatElapsed } from "../../../../shared/meetings/elapsed.ts";
import type { MeetingAudioCapture, MeetingRecordingManifest } from "../../../../shared/meetings/records.ts";

/**
 * Below 3,600,000 ms, which is one hour, "0:" is put in front to stand for the hours.
 */
const formatDuration = (ms: number) => (ms < 3_600_000 ? "0:" : "") + formatElapsed(ms);

export function renderTranscriptMarkdown(
  parts: readonly { text: string; startOffsetMs: number }[],
  { startedAt, durationMs, language, audioCapture }: MeetingRecordingManifest,
  failureNote?: string,
): string {
  const facts = [
    `- 开始时间: ${startedAt}`,
    `- 时长: ${formatDuration(durationMs)}`,
    `- 语言: ${language || "自动检测"}`,
    ...(audioCapture ? captureLines(audioCapture) : []),
  ];
  const paragraphs = parts.map(({ startOffsetMs, text }) => `**[${formatElapsed(startOffsetMs)}]** ${text.trim()}`);
  const note = failureNote ? [`> ⚠ ${failureNote}`] : [];
  // The note must stay the last line: `spokenLength` cuts it off only when it is followed by the
  // final line break and nothing else.
  return `${["# 会议转写", facts.join("\n"), ...paragraphs, ...note].join("\n\n")}\n`;
}

/** Leaves out the note on a failure, which may be longer than what was said. */
export const spokenLength = (transcript: string): number => transcript.replace(/\n> ⚠ .*\n$/, "").length;

function captureLines({ trackSources, degraded, degradationReason }: MeetingAudioCapture): string[] {
  const names = [
    trackSources.includes("microphone") && "麦克风",
    trackSources.includes("system-audio") && "系统声音",
  ].filter(Boolean);
  // Used only for a capture that is not degraded.
  const extent = names.length === 2 ? "完整" : "仅麦克风";
  return [
    `- 音轨来源: ${names.join(" + ") || "未知"}`,
    `- 采集状态: ${degraded ? `降级（${degradationReason ?? "unknown"}）` : extent}`,
  ];
}
