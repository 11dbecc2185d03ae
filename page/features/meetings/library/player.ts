/*
 * Plays recordings that may be split over several files as one run with one position. Choosing an
 * entry clears the old playback. Each file is then read through the host, given to the single
 * audio element and played, and its "ended" event starts the read of the next. The entry, the
 * segment index and the time already played belong together, so the class changes its entry only
 * in `selectLibraryEntry`, which also voids reads still under way.
 */
import type { MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { Assistant } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { t } from "./texts.ts";

/** Plays a meeting's segments one after another, holding one at a time. */
export class Player {
  entry: MeetingLibraryEntry | null = null;
  readonly #assistant: Assistant;
  readonly #audio = new Audio();
  readonly #loads = createLatestOnlyGuard();
  #segmentIndex = 0;
  #playedBeforeMs = 0;

  constructor(assistant: Assistant) {
    this.#assistant = assistant;
    for (const type of ["play", "pause", "timeupdate", "durationchange"])
      this.#audio.addEventListener(type, () => assistant.draw());
    this.#audio.addEventListener("ended", () => this.#advanceToNextSegment());
    this.#audio.addEventListener("error", () => this.#handleReadAudioFailure(t("unplayable")));
  }

  get isPlaying(): boolean {
    return !this.#audio.paused;
  }

  get positionMs(): number {
    // `currentTime` counts within the current file only. After a first segment of 60 s, 10 s into
    // the second gives 60000 + 10 * 1000 = 70000.
    return this.#playedBeforeMs + this.#audio.currentTime * 1000;
  }

  /** 0 while it is unknown. */
  get totalMs(): number {
    // The element knows the duration of the one file it holds, which is the whole only if there
    // are no others. It is NaN until the metadata is there.
    const isWhole = this.entry?.segmentFiles.length === 1 && Number.isFinite(this.#audio.duration);
    return this.entry?.durationMs || (isWhole ? this.#audio.duration * 1000 : 0);
  }

  get canSeek(): boolean {
    return this.entry?.segmentFiles.length === 1 && this.#audio.src !== "" && this.totalMs > 0;
  }

  resetPlayback(): void {
    this.selectLibraryEntry(null);
  }

  selectLibraryEntry(entry: MeetingLibraryEntry | null): void {
    this.#loads.invalidate();
    this.#dropSource();
    this.entry = entry;
    this.#segmentIndex = this.#playedBeforeMs = 0;
    this.#assistant.draw();
  }

  playLibraryEntry(entry: MeetingLibraryEntry): void {
    if (this.#assistant.isWorking) this.#assistant.library.showLibraryNotice({ text: t("notNow") });
    else {
      this.selectLibraryEntry(entry);
      void this.#loadAndPlaySegment(0);
    }
  }

  toggle(): void {
    // The source is empty before the first load, after the last segment and after a failure, so in
    // these cases playback begins at the first file.
    if (!this.#audio.src) void this.#loadAndPlaySegment(0);
    else if (this.isPlaying) this.#audio.pause();
    else this.#resume();
  }

  seek(positionMs: number): void {
    this.#audio.currentTime = positionMs / 1000;
  }

  async #loadAndPlaySegment(index: number): Promise<void> {
    const file = this.entry?.segmentFiles[index];
    if (!this.entry || !file) return;
    const isLatest = this.#loads.begin();
    const read = await answerOf(
      this.#assistant.page.api.meetingLibraryReadAudio({ meetingDir: this.entry.meetingDir, file }),
    );
    // While the file was being read, another entry may have been chosen or another load begun.
    // Going on would play the wrong recording.
    if (!isLatest()) return;
    if (!read.ok) return this.#handleReadAudioFailure(read.error);
    // Must come before the source is dropped, which puts `currentTime` back to 0 and would lose
    // the finished segment's time.
    this.#playedBeforeMs = this.positionMs;
    this.#dropSource();
    this.#segmentIndex = index;
    this.#audio.src = read.address;
    this.#resume();
  }

  #advanceToNextSegment(): void {
    const next = this.#segmentIndex + 1;
    // After the last segment, selecting the same entry again rewinds it to segment 0 without a
    // source.
    if (this.entry?.segmentFiles[next]) void this.#loadAndPlaySegment(next);
    else this.selectLibraryEntry(this.entry);
  }

  #resume(): void {
    // A pause rejects this too; a file that can't be played is reported by its "error" event.
    this.#audio.play().catch(() => {});
  }

  #handleReadAudioFailure(text: string): void {
    this.selectLibraryEntry(this.entry);
    this.#assistant.library.showLibraryNotice({ text, tone: "error" });
  }

  #dropSource(): void {
    // Removing the attribute makes `src` read as "", which `toggle` and `canSeek` test. Assigning
    // "" instead would fire "error", whose handler ends up here again.
    this.#audio.removeAttribute("src");
    this.#audio.load();
  }
}
