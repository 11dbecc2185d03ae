// The page transcribes a meeting in short chunks, so that its text grows on screen. What it can't decode goes to the host.
import { formatElapsed } from "../../../../shared/meetings/elapsed.ts";
import type { MeetingLibraryEntry, MeetingTranscribeProgress } from "../../../../shared/meetings/records.ts";
import type { ProgressCount } from "../../../controls/content/progress.ts";
import type { Assistant, Note } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { summarizeInTurn } from "../summary/run-summary.ts";
import type { BatchRun } from "../transcript/batch-run.ts";
import { chooseForFile } from "../transcription-choice.ts";
import { isTooLargeForPage, prepareFileChunks, UndecodableAudio } from "./file-chunks.ts";
import { t } from "./texts.ts";

/**
 * The work in hand on one meeting, held in assistant.fileTranscription from the start of the work
 * until its outcome is known, and null otherwise. The object is changed in place as chunks or host
 * segments advance, so whoever holds it sees the newest text and count.
 */
export interface FileTranscription {
  entry: MeetingLibraryEntry;
  /** Null while the host does the work. */
  run: BatchRun | null;
  text: string;
  count?: ProgressCount;
}

/**
 * How a transcription ended. The note replaces the row's busy one, and only isComplete leads on to
 * the summary, so a cancelled, failed or partial result leaves it out or false.
 */
interface Outcome {
  note: Note;
  isComplete?: boolean;
}

/**
 * Resolves to "gated" when the user was led to set up Workers AI first. Once that is done the transcription that they
 * have asked for begins, and then `next`.
 */
export async function runStreamingTranscription(
  assistant: Assistant,
  entry: MeetingLibraryEntry,
  context: "imported" | "library",
  next?: () => unknown,
): Promise<"not-started" | "gated" | "started"> {
  // Refusing here spares the user a question whose answer couldn't be acted on. The same check
  // runs again in transcribe, because other work may begin while the question or the setup is
  // open.
  if (isRefused(assistant, entry)) return "not-started";
  // Taken before the first await, since the question may move the focus. The setup's fallback
  // gives it back to this element.
  const opener = document.activeElement as HTMLElement | null;
  if ((await chooseForFile(assistant, entry, context)) !== "transcribe") return "not-started";
  const setup = await assistant.workersAiSetup.request({
    source: "meeting.file-transcribe",
    restore: () => void transcribe(assistant, entry).then(next),
    fallback: () => opener?.focus(),
  });
  // On "gated" the restore callback runs the transcription and then `next`, so the caller must not
  // run `next` itself. In the other cases `next` isn't called here, and going on is up to the
  // caller.
  return setup === "gated" ? "gated" : transcribe(assistant, entry);
}

function isRefused(assistant: Assistant, { meetingDir }: MeetingLibraryEntry): boolean {
  // The row gets no message when the work in hand is on this same meeting: its busy note would be
  // overwritten, and that note is also what locks the row.
  if (assistant.isWorking && assistant.fileTranscription?.entry.meetingDir !== meetingDir) {
    assistant.library.sayAbout(meetingDir, { text: t(assistant.capture.isActive ? "whileRecording" : "busy") });
  }
  return assistant.isWorking;
}

/**
 * Brackets the work with a busy note and with isRunning true and false to the host. "started"
 * tells only that the work was tried: a failure or a cancel returns it as well, with the details
 * in the row's note.
 */
async function transcribe(assistant: Assistant, entry: MeetingLibraryEntry): Promise<"not-started" | "started"> {
  const { library, player } = assistant;
  const { meetingDir } = entry;
  if (isRefused(assistant, entry)) return "not-started";

  player.resetPlayback();
  library.sayAbout(meetingDir, { text: t("transcribing"), tone: "busy" });
  const { api } = assistant.page;
  await answerOf(api.meetingNoteTranscription({ meetingDir, isRunning: true }));
  const { note, isComplete } = await (isTooLargeForPage(entry) ? runTranscription : runStreamingTranscriptionWork)(
    assistant,
    entry,
  );
  await answerOf(api.meetingNoteTranscription({ meetingDir, isRunning: false }));
  assistant.fileTranscription = null;
  // This takes the place of the busy note and so unlocks the row, before a summary may begin.
  library.sayAbout(meetingDir, note);
  if (isComplete) await summarizeInTurn(assistant, meetingDir);
  return "started";
}

/**
 * Passes the host's progress to the row, and to the shared record when the meeting is the one this
 * page asked for. With segmentIndex 3 of 10 the text names 3, while the count has 2 done, because
 * the third is still in work.
 */
export function followHostTranscription(
  assistant: Assistant,
  { meetingDir, phase, segmentIndex, segmentCount: total }: MeetingTranscribeProgress,
): void {
  const { fileTranscription: file, library } = assistant;
  const isOwn = file?.entry.meetingDir === meetingDir;
  if (phase !== "transcribing" || !(isOwn || library.followed.has(meetingDir))) return;
  const text = t("segmentProgress", { done: segmentIndex, total });
  if (isOwn) Object.assign(file, { text, count: { done: segmentIndex - 1, total } });
  library.sayAbout(meetingDir, { text, tone: "busy" });
}

/**
 * Feeds the decoded chunks to one run in order, then saves its text. When decoding gives no
 * chunks, for whatever reason, the whole file goes to the host instead, unless the user has
 * cancelled.
 */
async function runStreamingTranscriptionWork(assistant: Assistant, entry: MeetingLibraryEntry): Promise<Outcome> {
  const { page, transcript } = assistant;
  const run = transcript.begin(entry.name, entry.meetingDir);
  const file: FileTranscription = { entry, run, text: t("preparing") };
  assistant.fileTranscription = file;
  assistant.draw();
  let hint = "";
  const chunks = await prepareFileChunks(page.api, entry, () => run.isCancelled).catch((error) => {
    // The service may still understand it, so this is said only if that fails too.
    if (error instanceof UndecodableAudio) hint = `\n${t("undecodable")}`;
    return [];
  });
  if (chunks.length === 0 && !run.isCancelled) return runTranscription(assistant, entry, hint);

  for (const [index, { audio, offsetMs, endMs }] of chunks.entries()) {
    if (run.isCancelled) break;
    run.handleLiveBatchBlob(audio, offsetMs);
    // The next chunk goes out only once this one has settled, so a cancel takes effect between
    // chunks. A chunk that fails doesn't end the loop; it is counted afterwards.
    await run.waitForLiveBatchesSettled();
    file.count = { done: index + 1, total: chunks.length };
    file.text = t("chunkProgress", {
      ...file.count,
      time: formatElapsed(endMs),
      length: formatElapsed(chunks.at(-1)!.endMs),
    });
  }
  // A cancel returns before anything is saved, so the text gathered so far doesn't replace an
  // earlier transcript.
  if (run.isCancelled) return { note: { text: t("cancelled") } };

  run.meetingDir = entry.meetingDir;
  // With 10 batches of which 8 are done, count is 2. Such a text is saved only if it has no
  // earlier one to replace, and it is never reported as complete, so no summary follows by itself.
  const count = run.batches.filter(({ status }) => status !== "done").length;
  // The user decides whether a text with holes is to replace the earlier one.
  if (count > 0 && run.hasWords && entry.hasTranscript) return { note: { text: t("notReplaced", { count }) } };
  const note = await transcript.saveTranscriptModule(run);
  // A failed save is told before any count of failed batches, since nothing was stored then.
  if (note.tone === "error") return { note };
  return count > 0 ? { note: { text: t("doneWithFailures", { count }) } } : { note, isComplete: true };
}

async function runTranscription(assistant: Assistant, entry: MeetingLibraryEntry, failureHint = ""): Promise<Outcome> {
  const { page, transcript, library, settings } = assistant;
  transcript.clear();
  assistant.fileTranscription = { entry, run: null, text: t("transcribing") };
  assistant.draw();
  // One request covers the whole file. While it is awaited, followHostTranscription updates the
  // record that was set above.
  const result = await answerOf(
    page.api.meetingTranscribe({ meetingDir: entry.meetingDir, language: settings.language || undefined }),
  );
  if (!result.ok) return { note: { text: t("failed", { reason: result.error }) + failureHint, tone: "error" } };
  await Promise.all([library.refreshLibraryList(), transcript.viewLibraryTranscript(entry)]);
  return { note: { text: t(result.partial ? "donePartly" : "done") }, isComplete: !result.partial };
}
