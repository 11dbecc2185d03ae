/*
 * Draws one row for each meeting in the library, with its facts, its notes and the actions that
 * its state allows. The rows only read the shared state of the library, player and transcript;
 * each action calls into those or starts a transcription or summary. A row is locked through its
 * busy note in the library. Renaming swaps the name for a field, whose end by key or by loss of
 * focus goes through one function.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { repeat } from "lit-html/directives/repeat.js";
import { formatElapsed, twoDigits } from "../../../../shared/meetings/elapsed.ts";
import type { MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { formatBytes } from "../../../texts/byte-sizes.ts";
import type { Assistant, Note } from "../assistant.ts";
import { runStreamingTranscription } from "../files/transcribe-file.ts";
import { iconButton } from "../icon-button.ts";
import { noteLine } from "../note-line.ts";
import { openSavedMeetingSummary, runSummarize } from "../summary/run-summary.ts";
import { isInKnowledgeBase } from "./library.ts";
import { t } from "./texts.ts";

/**
 * Rows are keyed by folder, so an element stays with its meeting when the order changes. The
 * number shown is only the place in the list, from 1.
 */
export const renderLibraryList = (assistant: Assistant): unknown =>
  repeat(
    assistant.library.entries ?? [],
    ({ meetingDir }) => meetingDir,
    (entry, index) => libraryRow(assistant, entry, index + 1),
  );

function libraryRow(assistant: Assistant, entry: MeetingLibraryEntry, number: number): TemplateResult {
  const { library, player, transcript } = assistant;
  const { meetingDir, name } = entry;
  const isSelected = player.entry?.meetingDir === meetingDir;
  const select = ({ target }: Event) => {
    // Clicks on the row's buttons and name field bubble up to here, and they must not select the
    // meeting as well.
    if ((target as Element).closest("button, input")) return;
    if (!isSelected) player.selectLibraryEntry(entry);
    transcript.showChosen(entry);
  };
  return html`<li class="meeting-row" aria-current=${isSelected} ?data-new=${library.justImported.includes(meetingDir)} @click=${select}>
    <span class="meeting-number">${number}</span>
    ${iconButton("player-play", t("playNamed", { name }), () => player.playLibraryEntry(entry))}
    <div class="meeting-facts">
      ${library.renaming === meetingDir ? nameField(assistant, entry) : html`<span class="meeting-name">${name}</span>`}
      <div class="meeting-meta"><span>${formatLibraryEntryMeta(entry)}</span>${deriveLibraryBadges(entry)}</div>
      ${noteLine(library.notes.get(meetingDir) ?? interruptedWork(entry))}
    </div>
    <div class="meeting-actions">${rowActions(assistant, entry)}</div>
  </li>`;
}

/**
 * Tells of work that was cut off, and shows only when the library has no note for the row. The
 * order decides: a cut summary comes first, then saved pieces, so 4 pieces give the "interrupted"
 * text with 4 even if there is a transcript. Without pieces, a cut matters only while no
 * transcript exists.
 */
function interruptedWork(entry: MeetingLibraryEntry): Note | null {
  const { hasTranscript, transcribedPieces: count, isPartlyTranscribed, cutOff } = entry;
  if (cutOff === "summarizing") return { text: t("summaryCut") };
  if (count > 0) return { text: t("interrupted", { count }) };
  if (cutOff && !hasTranscript) return { text: t("interruptedAtStart") };
  return hasTranscript && isPartlyTranscribed ? { text: t("partly") } : null;
}

function rowActions(assistant: Assistant, entry: MeetingLibraryEntry): TemplateResult {
  // fileTranscription disables the view button in all rows, not just in the row being transcribed,
  // while isBusy concerns this meeting alone.
  const { library, transcript, page, fileTranscription } = assistant;
  const { meetingDir, hasTranscript, isPartlyTranscribed, summarized, promotedArticleId } = entry;
  // Deleting stays possible for a busy meeting that the library follows, that is, work which the
  // host had under way and this page didn't start.
  const isBusy = library.isBusy(meetingDir);
  const summarize = () => {
    expectDialog();
    return runSummarize(assistant, meetingDir);
  };
  // A summary that is in the knowledge base counts as made even when `summarized` is false.
  const summarizeLabel = t(summarized || isInKnowledgeBase(entry) ? "resummarize" : "summarize");
  return html`${iconButton("pencil", t("rename"), () => library.editName(meetingDir), isBusy)}
  ${iconButton("folder-open", t("openFolder"), () => page.reveal(meetingDir))}
  ${iconButton("trash", t("delete"), () => library.runDeleteMeeting(entry), isBusy && !library.followed.has(meetingDir))}
  ${
    hasTranscript
      ? iconButton("file-text", t("view"), () => transcript.viewLibraryTranscript(entry), fileTranscription !== null)
      : nothing
  }
  ${
    !hasTranscript || isPartlyTranscribed
      ? iconButton(
          "text-recognition",
          t("transcribe"),
          () => runStreamingTranscription(assistant, entry, "library"),
          isBusy,
        )
      : nothing
  }
  ${hasTranscript ? iconButton("sparkles", summarizeLabel, summarize, isBusy) : nothing}
  ${
    hasTranscript && summarized && !promotedArticleId
      ? iconButton("book-upload", t("editSummary"), () => openSavedMeetingSummary(assistant, entry), isBusy)
      : nothing
  }`;
}

function nameField({ library }: Assistant, entry: MeetingLibraryEntry): TemplateResult {
  function leave(event: Event): void {
    // A question that opens by itself gives the focus back afterwards.
    if (!document.querySelector("dialog:modal")) end(typed(event));
  }
  // Enter, Escape and loss of focus all end here, and only the first of them may act. Clearing
  // `renaming` before the request makes the blur that follows a no-op.
  function end(name: string): void {
    // Enter and Escape remove the field, which then also loses the focus.
    if (library.renaming !== entry.meetingDir) return;
    library.editName(null);
    void library.rename(entry, name.trim());
  }
  const typed = ({ target }: Event) => (target as HTMLInputElement).value;
  function pressed(event: KeyboardEvent): void {
    // While text is being composed with an input method, Enter confirms the composition and must
    // not end the renaming.
    if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    event.stopPropagation();
    // The row is looked up first, because ending the renaming takes the field out of it.
    const row = (event.target as Element).closest("li")!;
    // Escape passes an empty name, which the library's rename ignores, as it does an unchanged
    // one.
    end(event.key === "Enter" ? typed(event) : "");
    // The focus would be lost with the field, so it goes to the row's first action.
    row.querySelector<HTMLElement>(".meeting-actions button")?.focus();
  }
  return html`<input class="input" aria-label=${t("rename")} value=${entry.name} ${ref(selectOnceShown)} @keydown=${pressed} @blur=${leave} />`;
}

/**
 * Being one fixed function, this is called for a new field and not at each redraw, which would
 * select the text again during typing. On removal it is called without an element.
 */
function selectOnceShown(field?: Element): void {
  if (!(field instanceof HTMLInputElement)) return;
  // The callback runs while the template is still being rendered, when the field may not be in the
  // document yet and couldn't take the focus.
  queueMicrotask(() => {
    field.focus();
    field.select();
  });
}

function formatLibraryEntryMeta({ startedAt, durationMs, sizeBytes }: MeetingLibraryEntry): string {
  const start = new Date(startedAt);
  // Months count from 0, so March gives 2 and is shown as 03.
  const day = [start.getFullYear(), start.getMonth() + 1, start.getDate()].map(twoDigits).join("-");
  const time = [start.getHours(), start.getMinutes()].map(twoDigits).join(":");
  // An unreadable start or a length of 0 gives false and is dropped with its separator, so such an
  // entry may show its size alone.
  const parts = [
    !Number.isNaN(start.getTime()) && `${day} ${time}`,
    durationMs > 0 && formatElapsed(durationMs),
    formatBytes(sizeBytes),
  ];
  return parts.filter(Boolean).join(" · ");
}

function deriveLibraryBadges(entry: MeetingLibraryEntry) {
  return [
    entry.hasTranscript && statusBadge(t("transcribed")),
    entry.summarized && statusBadge(t("summarized")),
    isInKnowledgeBase(entry) && statusBadge(t("promoted"), "success"),
    entry.needsReimport && statusBadge(t("needsReimport"), "warning"),
  ].filter(Boolean);
}
