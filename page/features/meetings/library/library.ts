/*
 * Keeps the list of meetings and all that the rows say about them, and carries out renaming and
 * deleting. Each change goes to the host first, then to the copies that the player, the transcript
 * and the waiting imports hold, and last the list is read again. Notes are kept by folder, apart
 * from the entries, so they outlive a new reading of the list. Each change of state ends in a
 * draw.
 */
import type { InMeeting, MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import type { Assistant, Note } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { t } from "./texts.ts";

const NOTICE_MS = 6000;

export const isInKnowledgeBase = (entry: MeetingLibraryEntry): boolean =>
  Boolean(entry.promotedArticleId) || entry.kbImported;

export class Library {
  /** Null until the first answer. */
  entries: MeetingLibraryEntry[] | null = null;
  loadFailure = "";
  notice: Note | null = null;
  /**
   * Folders whose rows are marked as new. They are set together with the notice and cleared with
   * it.
   */
  justImported: readonly string[] = [];
  /** All that this window has imported: the user may rename one before the question whether to transcribe it. */
  readonly imported: InMeeting[] = [];
  /** The folder of the meeting whose name is being edited. */
  renaming: string | null = null;
  /** What each row says about its last or running work, by folder. */
  readonly notes = new Map<string, Note>();
  /** Meetings that the host was working on when this window opened. */
  readonly followed = new Set<string>();
  readonly #assistant: Assistant;
  /**
   * The latest reading of the list, which also serves to tell whether an answer is out of date.
   */
  #newestRead = Promise.resolve();
  #noticeTimer: ReturnType<typeof setTimeout> | undefined;
  #isDeleting = false;

  constructor(assistant: Assistant) {
    this.#assistant = assistant;
  }

  find(meetingDir: string | null | undefined): MeetingLibraryEntry | undefined {
    return this.entries?.find((entry) => entry.meetingDir === meetingDir);
  }

  /** Running work will write into the meeting's folder, which therefore can't be renamed or deleted. */
  isBusy(meetingDir: string): boolean {
    // The busy note is itself the lock: a note of another tone, or none, unlocks the row.
    return this.notes.get(meetingDir)?.tone === "busy";
  }

  /** Only the newest answer is shown, and every caller waits for that one. */
  refreshLibraryList(): Promise<void> {
    const read: Promise<void> = answerOf(this.#assistant.page.api.meetingLibraryList()).then((listed) => {
      // If a second reading starts before the first one answers, the first leaves the entries
      // alone and hands its callers the second's promise.
      if (this.#newestRead !== read) return this.#newestRead;
      this.entries = listed.ok ? listed.entries : [];
      this.loadFailure = listed.ok ? "" : t("loadFailed", { reason: listed.error });
      // Work that this page started already has a busy note, as has a meeting being followed, so
      // neither is followed again.
      for (const entry of this.entries) if (entry.underWay && !this.isBusy(entry.meetingDir)) void this.#follow(entry);
      return this.#assistant.draw();
    });
    this.#newestRead = read;
    return read;
  }

  /**
   * Locks the row until the host tells how the work ended. The lock goes before the list is read
   * again, so that work which is still under way then can be followed anew.
   */
  async #follow({ meetingDir, underWay }: MeetingLibraryEntry): Promise<void> {
    this.followed.add(meetingDir);
    this.sayAbout(meetingDir, { text: t(underWay!), tone: "busy" });
    const result = await answerOf(this.#assistant.page.api.meetingWorkOutcome({ meetingDir }));
    this.followed.delete(meetingDir);
    this.sayAbout(meetingDir, result.ok ? null : { text: result.error, tone: "error" });
    await this.refreshLibraryList();
    // The meeting may have been deleted meanwhile, and its note would stay behind without a row.
    if (!this.find(meetingDir)) this.notes.delete(meetingDir);
  }

  sayAbout(meetingDir: string, note: Note | null): void {
    if (note) this.notes.set(meetingDir, note);
    else this.notes.delete(meetingDir);
    this.#assistant.draw();
  }

  /** A notice ends by itself; a failure stays until the next one. */
  showLibraryNotice(notice: Note | null, justImported: readonly string[] = []): void {
    // Otherwise the timer of an earlier notice would take this one away too soon.
    clearTimeout(this.#noticeTimer);
    if (notice && !notice.tone) this.#noticeTimer = setTimeout(() => this.showLibraryNotice(null), NOTICE_MS);
    this.notice = notice;
    this.justImported = justImported;
    this.#assistant.draw();
  }

  editName(meetingDir: string | null): void {
    this.renaming = meetingDir;
    this.#assistant.draw();
  }

  async rename(entry: MeetingLibraryEntry, newName: string): Promise<void> {
    const { page, player, transcript } = this.#assistant;
    const { meetingDir } = entry;
    if (!newName || newName === entry.name) return;
    const result = await answerOf(page.api.meetingLibraryRename({ meetingDir, newName }));
    if (!result.ok)
      return this.sayAbout(meetingDir, { text: t("renameFailed", { reason: result.error }), tone: "error" });
    const renamed = { meetingDir: result.meetingDir, name: result.name };
    // A new name also changes the folder, by which everything is looked up. The entry, the
    // player's copy and the waiting imports may be separate objects, so each that has the old
    // folder is changed.
    for (const held of [this.find(meetingDir), player.entry, ...this.imported])
      if (held?.meetingDir === meetingDir) Object.assign(held, renamed);
    transcript.follow(meetingDir, renamed);
    // Notes are kept by folder, so the old key has to go before one is set under the new.
    this.notes.delete(meetingDir);
    this.sayAbout(renamed.meetingDir, isInKnowledgeBase(entry) ? { text: t("resync") } : null);
    await this.refreshLibraryList();
  }

  async runDeleteMeeting({ meetingDir, name }: MeetingLibraryEntry): Promise<void> {
    const { page, player, transcript } = this.#assistant;
    // This is tested before the question, but the flag is set only after the answer, so it covers
    // the request and not the time the dialog is open.
    if (this.#isDeleting) return this.showLibraryNotice({ text: t("deleteBusy") });
    const answer = await askInDialog({
      title: t("deleteQuestion"),
      text: t("deleteCopy", { name }),
      actions: [
        { answer: "keep", label: t("cancel") },
        { answer: "delete", label: t("delete"), danger: true },
      ],
      signal: page.whileShown(),
    });
    if (answer !== "delete") return;
    this.#isDeleting = true;
    const result = await answerOf(page.api.meetingLibraryDelete({ meetingDir }));
    this.#isDeleting = false;
    if (!result.ok) return this.showLibraryNotice({ text: t("deleteFailed", { reason: result.error }), tone: "error" });
    // The player and the transcript let go of the meeting only after the host has deleted it, so a
    // failure leaves both as they were.
    if (player.entry?.meetingDir === meetingDir) player.resetPlayback();
    transcript.follow(meetingDir, null);
    this.notes.delete(meetingDir);
    this.showLibraryNotice({ text: t("deleted", { name }) });
    await this.refreshLibraryList();
  }
}
