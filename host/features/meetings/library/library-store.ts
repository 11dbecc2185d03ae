/*
 * Keeps the library of meeting folders directly under one root, with the disk as the record of
 * what exists. Listing can also write: it gives a manifest to a folder that lacks one but has
 * sound. Operations that take a folder from the caller pass it through `requireMeetingDir` first,
 * and refuse by throwing `Refusal`. The returned object runs them through `resultOf` with a
 * message prefix and a log callback; `serveAudio` answers HTTP requests directly instead. Rename
 * and delete consult the shared `running` work before they touch a folder.
 */
import { randomUUID } from "node:crypto";
import { existsSync, renameSync } from "node:fs";
import { lstat, readdir, rename, rm, stat } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { MAX_AUDIO_BYTES, MEETING_AUDIO_PREFIX } from "../../../../shared/meetings/audio-formats.ts";
import {
  type AudioImport,
  type InMeeting,
  type MeetingLibraryEntry,
  MeetingRecordingManifest,
  type SavedTranscript,
} from "../../../../shared/meetings/records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { nowIso } from "../../../core/clock.ts";
import { respondWithFile } from "../../../core/http/file-response.ts";
import { writeFileBeside } from "../../../core/storage/atomic-file.ts";
import { recoverFile, reportDamaged } from "../../../core/storage/damaged-files.ts";
import { isRefusedWrite } from "../../../core/storage/storage-failure.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { unlessMissing } from "../../knowledge/vault/vault-files.ts";
import type { MeetingLog } from "../diagnostics.ts";
import {
  buildMeetingDirName,
  manifestPath,
  notedWork,
  readRecordingSidecar,
  requireAudioType,
  requireMeetingDir,
  requireSegmentPath,
  resolveMeetingDir,
  segmentFileName,
  transcriptPath,
  writeManifest,
  writeTranscript,
} from "../meeting-folder.ts";
import { describeSound, describeUnfinishedRecording } from "../recording/unfinished-recordings.ts";
import { Refusal, resultOf } from "../results.ts";
import { RunningWork } from "../running-work.ts";
import { hasTranscript, olderTranscriptPath, readTranscript, resolveTranscriptPath } from "../saved-transcript.ts";
import {
  countKeptSpeech,
  forgetKeptSpeech,
  isPartlyTranscribed,
  notePartlyTranscribed,
} from "../transcription/kept-speech.ts";
import { isValidMeetingName, sanitizeImportDirName } from "./meeting-names.ts";

/**
 * Compared with the file's size before it is read. Exactly 4,194,304 bytes still opens; one byte
 * more is refused.
 */
const MAX_TRANSCRIPT_BYTES = 4 * 1024 * 1024;

export type MeetingLibraryStore = ReturnType<typeof createMeetingLibraryStore>;

/** A damaged or missing manifest costs no meeting that has its sound. */
function restored(meetingDir: string, error: unknown): MeetingRecordingManifest {
  const path = manifestPath(meetingDir);
  const sound = describeSound(meetingDir);
  const name = basename(meetingDir);
  const holds = { "zh-CN": `会议“${name}”的信息`, "en-US": `The details of the meeting “${name}”` };
  const parse = (text: string) => MeetingRecordingManifest.parse(JSON.parse(text));
  // Without sound neither this branch nor the recovery below applies, and the caller's error is
  // thrown again.
  if (sound && !existsSync(path)) {
    try {
      writeManifest(meetingDir, sound);
    } catch (error) {
      // When the write is refused, the meeting is still listed from its sound. The manifest stays
      // missing, so the next listing tries again. Other errors go up to the caller.
      if (!isRefusedWrite(error)) throw error;
      return sound;
    }
    reportDamaged({ holds, keptAt: null, restored: "all" });
  }
  const manifest = sound && recoverFile(path, { parse, holds, rebuild: () => sound });
  if (manifest) return manifest;
  // This is the error passed in, not one from the inner catch. It makes `entryOf` reject, and
  // `list` then leaves the folder out.
  throw error;
}

/** The meetings on disk. It keeps nothing in memory, since the user may change the folders at any time. */
export function createMeetingLibraryStore(
  root: string,
  log: MeetingLog,
  isRecordingInto: (meetingDir: string) => boolean,
  running = new RunningWork(),
) {
  /** Foreign pages in the same browser must not be able to guess where a recording lies. */
  const audioAddress = `${MEETING_AUDIO_PREFIX}${randomUUID()}/`;
  // Takes the context now and the error text later. The error is spread last, so a payload can't
  // replace it.
  const logAs = (kind: string, payload?: object) => (error: string) => log(kind, { ...payload, error });

  // Takes the details from the first source that has them: a recording that was cut off, the
  // manifest, or what `restored` can rebuild from the sound.
  async function entryOf(name: string): Promise<MeetingLibraryEntry> {
    const meetingDir = join(root, name);
    // A folder that is being recorded into has no manifest yet either. Without this check, a
    // listing would finalize a recording that is still growing.
    const unfinished = !isRecordingInto(meetingDir) && describeUnfinishedRecording(meetingDir);
    if (unfinished) {
      try {
        writeManifest(meetingDir, unfinished);
        log("recorder_recovered", { meetingDir, sizeBytes: unfinished.sizeBytes });
      } catch (error) {
        // The disk may still be full. The meeting is listed and can be played all the same.
        log("recorder_finalize_error", { meetingDir, error: errorMessage(error) });
      }
    }
    const { startedAt, durationMs, sizeBytes, mimeType, segments, kbImportedAt, sourceId } =
      unfinished ||
      (await readRecordingSidecar(meetingDir).catch((error) => {
        // A recording has no manifest before it ends.
        if (isRecordingInto(meetingDir)) throw error;
        return restored(meetingDir, error);
      }));
    // A work mark in the folder counts as `cutOff` only while nothing runs for the meeting, since
    // running work leaves the same mark. `enrichLibraryEntries` can later turn `kbImported` true.
    return {
      meetingDir,
      name,
      startedAt,
      durationMs,
      sizeBytes,
      mimeType,
      segmentFiles: segments.map(({ file }) => file),
      hasTranscript: await hasTranscript(meetingDir),
      transcribedPieces: await countKeptSpeech(meetingDir),
      isPartlyTranscribed: isPartlyTranscribed(meetingDir),
      underWay: running.of(meetingDir),
      cutOff: running.of(meetingDir) ? undefined : notedWork(meetingDir),
      kbImported: kbImportedAt !== undefined,
      sourceId,
    };
  }

  async function list() {
    const entries: MeetingLibraryEntry[] = [];
    // A root that doesn't exist yet gives an empty list, not an error.
    for (const found of (await unlessMissing(readdir(root, { withFileTypes: true }))) ?? []) {
      // A folder without a valid manifest is no meeting.
      const entry = found.isDirectory() && (await entryOf(found.name).catch(() => null));
      if (entry) entries.push(entry);
    }
    // Newest first. ISO times sort as text: if `one` starts on 2025-03-02 and `other` on
    // 2025-03-01, the result is 0 - 1 = -1, and `one` comes first. Equal times give 0.
    entries.sort((one, other) => Number(one.startedAt < other.startedAt) - Number(one.startedAt > other.startedAt));
    log("library_list", { count: entries.length });
    return { entries };
  }

  // All refusals come before the first change on disk, so a refused rename leaves the meeting as
  // it was.
  async function renameMeeting(requestedDir: string, name: string) {
    const oldDir = requireMeetingDir(root, requestedDir);
    if (!isValidMeetingName(name)) throw new Refusal("名称包含非法字符或为空");
    const meetingDir = join(root, name);
    if (existsSync(meetingDir)) throw new Refusal("已存在同名录音");
    const busy = running.refusal(oldDir);
    if (busy) throw new Refusal(busy);
    // Until a recording has its manifest, only its folder's name keeps it in the library.
    const unfinished = describeUnfinishedRecording(oldDir);
    if (unfinished) writeManifest(oldDir, unfinished);
    await untilFree(() => rename(oldDir, meetingDir));
    // Transcripts are named after their folder. When "standup" becomes "weekly", weekly/standup.md
    // must become weekly/weekly.md, or `transcriptPath` no longer points to it. A missing
    // transcript is normal; another failure is only logged, because the folder has already moved.
    for (const extension of [".md", ".vtt"] as const) {
      const named = join(meetingDir, basename(oldDir) + extension);
      const moving = untilFree(() => rename(named, transcriptPath(meetingDir, extension)));
      await unlessMissing(moving).catch((error) =>
        log("library_rename_transcript_sync_error", { name, error: errorMessage(error) }),
      );
    }
    log("library_rename", { from: basename(oldDir), to: name });
    return { meetingDir, name };
  }

  async function deleteMeeting(requestedDir: string) {
    const meetingDir = requireMeetingDir(root, requestedDir);
    // It would go on paying, and write into the folder again.
    await running.stop(meetingDir);
    // A folder that is already gone gives no names, and the forced removal below accepts that too,
    // so deleting it twice is no error.
    const names = (await unlessMissing(readdir(meetingDir))) ?? [];
    const sound = names.filter((name) => name.startsWith("segment-"));
    // Before its manifest: a list that is read meanwhile would take the meeting for one that has lost it.
    for (const name of sound) await rm(join(meetingDir, name), { recursive: true, force: true });
    await rm(meetingDir, { recursive: true, force: true });
    log("library_delete", { name: basename(meetingDir) });
    return {};
  }

  async function readAudio(requestedDir: string, file: string) {
    const meetingDir = requireMeetingDir(root, requestedDir);
    const path = requireSegmentPath(meetingDir, file);
    // `lstat` doesn't follow links, so a symbolic link is refused as not being a file.
    const stats = await unlessMissing(lstat(path));
    if (!stats?.isFile()) throw new Refusal("音频文件不存在");
    if (stats.size > MAX_AUDIO_BYTES) throw new Refusal("音频文件过大，请在文件夹中播放");
    // A missing or damaged manifest doesn't stop playback; the type then comes from the file's
    // extension.
    const manifest = await readRecordingSidecar(meetingDir).catch(() => null);
    // A folder's name may hold spaces or Chinese characters and needs encoding. The file's name
    // has passed `requireSegmentPath`, which leaves only letters, digits, dots, underscores and
    // hyphens.
    return {
      address: `${audioAddress}${encodeURIComponent(basename(meetingDir))}/${file}`,
      sizeBytes: stats.size,
      mimeType: manifest?.mimeType ?? requireAudioType(file),
    };
  }

  /** Answers at the addresses that `readAudio` gives. */
  async function serveAudio(request: Request): Promise<Response> {
    const headers = { "access-control-allow-origin": "*" };
    try {
      // The prefix holds a random part made with this store, so an address from an earlier store
      // no longer matches.
      if (!request.url.startsWith(audioAddress)) throw new Refusal("非法的音频地址");
      // Split before decoding, so an encoded slash stays inside its part and can't shift the
      // others. A name that decodes to ".." leads out of the root and is refused by
      // `requireMeetingDir`.
      const [name = "", file = ""] = request.url.slice(audioAddress.length).split("/").map(decodeURIComponent);
      const path = requireSegmentPath(requireMeetingDir(root, join(root, name)), file);
      if (!(await lstat(path)).isFile()) throw new Refusal("音频文件不存在");
      return await respondWithFile(path, request, { ...headers, "content-type": requireAudioType(file) });
    } catch {
      // The player only needs to know that there is nothing to play.
      return new Response("", { status: 404, headers });
    }
  }

  async function importAudio({ fileName: path, bytes, lastModified = 0 }: AudioImport) {
    // `basename` splits at backslashes only on Windows. After the replacement,
    // "C:\audio\weekly.mp3" gives "weekly.mp3" on every platform.
    const fileName = basename(path.replaceAll("\\", "/"));
    // Type and content are checked before `resolveMeetingDir` creates a folder, so a refusal
    // leaves nothing behind.
    const mimeType = requireAudioType(fileName);
    if (!bytes?.length) throw new Refusal("文件内容为空");
    const modified = new Date(lastModified);
    // A time of 0, a negative one or an invalid one (NaN) fails the comparison, and the import
    // counts as starting now.
    const startedAt = modified.getTime() > 0 ? modified.toISOString() : nowIso();
    // A second "weekly.mp3" lands in "weekly-2". A file name with nothing usable in it falls back
    // to a name built from the current time.
    const meetingDir = resolveMeetingDir(root, sanitizeImportDirName(fileName) || buildMeetingDirName(new Date()));
    const file = segmentFileName(1, extname(fileName).toLowerCase());
    const sizeBytes = bytes.length;
    try {
      // The length isn't measured here, so 0 stands in the manifest for both the segment and the
      // meeting.
      const segments = [{ file, startOffsetMs: 0, durationMs: 0, sizeBytes }];
      const path = join(meetingDir, file);
      // Both at once: sound without a manifest counts as a meeting that has lost it.
      await writeFileBeside(path, bytes, (temporary) => {
        // Both calls are synchronous, so no listing in this process can run between them.
        renameSync(temporary, path);
        writeManifest(meetingDir, { startedAt, durationMs: 0, sizeBytes, mimeType, segments, importedFrom: fileName });
      });
    } catch (error) {
      // Half a copy would keep the name and the disk space, unseen.
      await rm(meetingDir, { recursive: true, force: true });
      throw error;
    }
    log("library_import", { meetingDir, fileName, sizeBytes });
    return { meetingDir, name: basename(meetingDir) };
  }

  async function saveTranscript({ meetingDir: requestedDir, content, hasGaps }: SavedTranscript) {
    const meetingDir = requireMeetingDir(root, requestedDir);
    // The new transcript is written before the older one is removed, so a failed write loses
    // neither.
    const path = await writeTranscript(meetingDir, ".md", content);
    // In a meeting called "transcript" the two are one file. An older one that stays behind is never read.
    if (basename(meetingDir).toLowerCase() !== "transcript") await rm(olderTranscriptPath(meetingDir)).catch(() => {});
    // The next try sends only what is missing.
    await (hasGaps ? notePartlyTranscribed(meetingDir) : forgetKeptSpeech(meetingDir));
    log("transcript_save", { name: basename(meetingDir), length: content.length });
    return { path };
  }

  async function openTranscript(requestedDir: string) {
    const meetingDir = requireMeetingDir(root, requestedDir);
    const path = resolveTranscriptPath(meetingDir);
    if (path && (await stat(path)).size > MAX_TRANSCRIPT_BYTES) throw new Refusal("转写文本过大，请在文件夹中查看");
    const content = await readTranscript(meetingDir);
    // `exists` tells an empty transcript from a missing one, as both give "" for the content.
    return { exists: content !== null, content: content ?? "" };
  }

  async function markSummarized(meetingDir: string, sourceId: string) {
    // Nothing is restored here: a missing or damaged manifest makes the call fail.
    const manifest = await readRecordingSidecar(requireMeetingDir(root, meetingDir));
    // The other fields are carried over, while a repeated call replaces the source and the time.
    // `enrichLibraryEntries` finds the summary by this `sourceId`.
    writeManifest(meetingDir, { ...manifest, sourceId, summarizedAt: nowIso() });
    log("summarize_mark", { name: basename(meetingDir), sourceId });
    return {};
  }

  return {
    root,
    list: () => resultOf("扫描会议目录失败：", list, logAs("library_list_error")),
    // The name is trimmed first, because `isValidMeetingName` refuses one with spaces around it.
    rename: ({ meetingDir, newName }: InMeeting & { newName: string }) =>
      resultOf(
        "重命名失败：",
        () => renameMeeting(meetingDir, newName.trim()),
        logAs("library_rename_error", { meetingDir }),
      ),
    deleteMeeting: ({ meetingDir }: InMeeting) =>
      resultOf("删除录音失败：", () => deleteMeeting(meetingDir), logAs("library_delete_error", { meetingDir })),
    readAudio: ({ meetingDir, file }: InMeeting & { file: string }) =>
      resultOf(
        "读取音频失败：",
        () => readAudio(meetingDir, file),
        logAs("library_read_audio_error", { meetingDir, file }),
      ),
    serveAudio,
    importAudio: (request: AudioImport) =>
      resultOf(
        "导入音频失败：",
        () => importAudio(request),
        logAs("library_import_error", { fileName: request.fileName }),
      ),
    saveTranscript: (transcript: SavedTranscript) =>
      resultOf(
        "保存转写文本失败：",
        () => saveTranscript(transcript),
        logAs("transcript_save_error", { meetingDir: transcript.meetingDir }),
      ),
    readTranscript: ({ meetingDir }: InMeeting) =>
      resultOf("读取转写文本失败：", () => openTranscript(meetingDir), logAs("transcript_read_error", { meetingDir })),
    markSummarized: (meetingDir: string, sourceId: string) =>
      resultOf(
        "标记总结状态失败：",
        () => markSummarized(meetingDir, sourceId),
        logAs("summarize_mark_error", { meetingDir }),
      ),
  };
}
