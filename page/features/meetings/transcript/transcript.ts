import type { InMeeting, MeetingLibraryEntry, SavedTranscript } from "../../../../shared/meetings/records.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { Assistant, Note } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { BatchRun } from "./batch-run.ts";
import { t } from "./texts.ts";

/** What the transcript area shows: a saved transcript if the user opened one, otherwise the latest run. */
export class Transcript {
  run: BatchRun | null = null;
  viewed: (InMeeting & { name: string; content: string }) | null = null;
  note: Note | null = null;
  followsNewest = true;
  readonly #assistant: Assistant;
  readonly #reads = createLatestOnlyGuard();
  #saving: Promise<unknown> = Promise.resolve();

  constructor(assistant: Assistant) {
    this.#assistant = assistant;
  }

  clear(): void {
    this.#reads.invalidate();
    this.run = this.viewed = this.note = null;
    this.followsNewest = true;
  }

  /** `meetingDir` is that of a file; a recording is still being written. */
  begin(name: string, meetingDir?: string): BatchRun {
    const { page, settings, draw } = this.#assistant;
    const send = async (audio: Blob, prompt: string, offsetMs: number) =>
      page.api.meetingLiveTranscribe({
        chunk: new Uint8Array(await audio.arrayBuffer()),
        mimeType: audio.type,
        language: settings.language || undefined,
        initialPrompt: prompt || undefined,
        ofFile: meetingDir ? { meetingDir, offsetMs } : undefined,
      });
    this.clear();
    this.run = new BatchRun(name, (...batch) => answerOf(send(...batch)), draw);
    return this.run;
  }

  get isUnsaved(): boolean {
    const { run } = this;
    return run ? run.hasWords && run.markdown !== run.savedMarkdown : false;
  }

  /** Who only chooses a recording doesn't mean to lose sight of work under way, or of words that aren't saved. */
  showChosen(entry: MeetingLibraryEntry): void {
    if (this.isUnsaved || this.#assistant.isWorking) return;
    const { meetingDir, hasTranscript } = entry;
    if (this.viewed?.meetingDir === meetingDir) this.#reads.invalidate();
    else if (hasTranscript) void this.viewLibraryTranscript(entry);
    else if ((this.viewed ?? this.run)?.meetingDir !== meetingDir) {
      this.clear();
      this.#assistant.draw();
    }
  }

  async viewLibraryTranscript({ meetingDir, name }: MeetingLibraryEntry): Promise<void> {
    const isLatest = this.#reads.begin();
    const read = await answerOf(this.#assistant.page.api.meetingTranscriptRead({ meetingDir }));
    if (!isLatest()) return;
    this.viewed = { meetingDir, name, content: read.ok ? read.content : "" };
    this.#say(read.ok ? null : { text: t("readFailed", { reason: read.error }), tone: "error" });
    // A damaged one was set aside, so its row offers to transcribe again.
    if (read.ok && !read.exists) await this.#assistant.library.refreshLibraryList();
  }

  backToRun(): void {
    this.viewed = null;
    this.followsNewest = true;
    this.#assistant.draw();
  }

  /** Returns what it tells the user. A run without a single word isn't saved, so that it can be tried again. */
  async saveTranscriptModule(run: BatchRun, success: "saved" | "savedAutomatically" = "saved"): Promise<Note> {
    const say = (note: Note) => {
      if (this.run === run) this.#say(note);
      return note;
    };
    const { meetingDir, markdown: content } = run;
    if (!meetingDir || !run.hasWords) {
      return say({ text: t("transcriptionFailed", { reason: run.lastFailure || t("noSpeech") }), tone: "error" });
    }
    say({ text: t("saving"), tone: "busy" });
    const saved = await this.#save({ meetingDir, content, hasGaps: run.hasGaps });
    if (!saved.ok) return say({ text: t("saveFailed", { reason: saved.error }), tone: "error" });
    run.savedMarkdown = content;
    await this.#assistant.library.refreshLibraryList();
    return say({ text: t(success, { file: displayNameForPath(saved.path) }) });
  }

  /** Keeps what was said so far in a recording that goes on: a reload would end it and forget its words. */
  keepWords({ markdown: content }: BatchRun, meetingDir: string): Promise<unknown> {
    return this.#save({ meetingDir, content, hasGaps: true });
  }

  /** One after another, so that the last text stays. */
  #save(transcript: SavedTranscript) {
    const save = () => answerOf(this.#assistant.page.api.meetingTranscriptSave(transcript));
    const saved = this.#saving.then(save);
    this.#saving = saved;
    return saved;
  }

  /** Follows a meeting that was renamed, or deleted (null). */
  follow(meetingDir: string, renamed: (InMeeting & { name: string }) | null): void {
    for (const part of ["viewed", "run"] as const) {
      const shown = this[part];
      if (shown?.meetingDir !== meetingDir) continue;
      if (renamed) Object.assign(shown, renamed);
      else this[part] = null;
      this.note = null;
    }
  }

  #say(note: Note | null): void {
    this.note = note;
    this.#assistant.draw();
  }
}
