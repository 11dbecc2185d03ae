/*
 * Draws the transcript area from the assistant's state: a saved transcript if one is open,
 * otherwise the batches of the current run, with a button in the heading that suits the moment.
 * Clicks call methods of the run or the transcript, and the next drawing shows the result.
 * Scrolling sets `followsNewest`, which `followNewestText` reads after the drawing to decide
 * whether to move the feed to its end.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { keyed } from "lit-html/directives/keyed.js";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { progressBar } from "../../../controls/content/progress.ts";
import type { Assistant } from "../assistant.ts";
import { runStreamingTranscription } from "../files/transcribe-file.ts";
import { noteLine } from "../note-line.ts";
import { type BatchRun, formatLiveTimestamp, type LiveBatch } from "./batch-run.ts";
import { t } from "./texts.ts";

/**
 * With a height of 1000 and 400 in sight, a `scrollTop` of 580 leaves 20 and still counts as the
 * end; 570 leaves 30 and doesn't.
 */
const NEAR_END_PX = 24;

export function transcriptCard(assistant: Assistant): TemplateResult {
  const { transcript, fileTranscription: file, capture } = assistant;
  const { viewed, run, followsNewest, note } = transcript;
  const scrolled = ({ target }: Event) => {
    const { scrollHeight, scrollTop, clientHeight } = target as HTMLElement;
    transcript.followsNewest = scrollHeight - scrollTop - clientHeight <= NEAR_END_PX;
    // Scroll events come in quick succession, so it draws again only when the answer differs from
    // the one this drawing was made with.
    if (transcript.followsNewest !== followsNewest) assistant.draw();
  };
  // Beside a saved transcript the button leads back to a live recording; beside a run it appears
  // once the user has scrolled up.
  const isBehind = viewed ? Boolean(capture.recording?.live) : run !== null && !followsNewest;
  // The feed is keyed by what it shows, so another transcript gets a new element and doesn't
  // inherit the old scroll position.
  return html`<section class="meeting-transcript">
    <header>
      <h3>${t("heading")}</h3>
      <span class="meeting-source">${(viewed ?? run ?? file?.entry)?.name}</span>
      ${file ? html`<span role="status">${file.text}</span>` : nothing} ${headAction(assistant)}
      ${file ? progressBar(file.text, file.count) : nothing}
    </header>
    ${keyed(
      viewed ?? run,
      html`<div class="meeting-feed" tabindex="0" role="region" aria-label=${t("heading")} @scroll=${scrolled}>
        ${viewed ? savedText(viewed.content) : renderLiveFeed(run, capture.isActive)}
      </div>`,
    )}
    ${isBehind ? html`<button type="button" class="button small meeting-jump" @click=${() => transcript.backToRun()}>${t("jump")}</button>` : nothing}
    ${noteLine(note)}
  </section>`;
}

/** Call it after each drawing. */
export function followNewestText({ transcript }: Assistant, root: HTMLElement): void {
  // A saved transcript is left where the reader has scrolled it.
  if (!transcript.run || transcript.viewed || !transcript.followsNewest) return;
  const feed = root.querySelector(".meeting-feed")!;
  feed.scrollTop = feed.scrollHeight;
}

function headAction(assistant: Assistant) {
  const { transcript, fileTranscription: file, library, isWorking } = assistant;
  const { viewed, run } = transcript;
  const button = (label: string, act: () => unknown) =>
    html`<button type="button" class="button quiet small" @click=${act}>${label}</button>`;
  // While a file is being transcribed, cancelling is the only action offered, and only from the
  // time its run exists until it is cancelled.
  if (file) return file.run && !file.run.isCancelled ? button(t("cancel"), () => file.run?.cancel()) : nothing;
  const entry = library.find((viewed ?? run)?.meetingDir);
  if (!entry || isWorking || library.isBusy(entry.meetingDir)) return nothing;
  if (viewed) return button(t("again"), () => runStreamingTranscription(assistant, entry, "library"));
  // A busy note means that a save is under way, so a second click can't start another.
  const canSave = run && transcript.isUnsaved && transcript.note?.tone !== "busy";
  return canSave ? button(t("save"), () => transcript.saveTranscriptModule(run)) : nothing;
}

const line = (label: string, text: unknown, isMuted = false) =>
  html`<p class="meeting-line" ?data-muted=${isMuted}><time>${label}</time> <span>${text}</span></p>`;

function savedText(content: string) {
  if (!content.trim()) return emptyState("ti ti-file-text", t("blank"));
  // Splits the text again only when it has changed, not at each drawing.
  return guard([content], () =>
    content
      .split("\n")
      .filter((text) => text.trim())
      .map((text) => {
        // "**[00:20]** Hello" gives the label "[00:20]" and the text "Hello". A line without a
        // time gets an empty label and loses one leading "# ", "> " or "- ".
        const [, label = "", rest = text.replace(/^[#>-] /, "")] = /^\**(\[[\d:]+\])\** ?(.*)/.exec(text) ?? [];
        return line(label, rest);
      }),
  );
}

function renderLiveFeed(run: BatchRun | null, isRecording: boolean) {
  if (!run?.batches.length) return emptyState("ti ti-file-text", t(run && isRecording ? "listening" : "empty"));
  return html`${run.batches.map((batch) => line(formatLiveTimestamp(batch.offsetMs), batch.text || notice(run, batch), !batch.text))}
  ${run.lastFailure ? line("", t("lastFailure", { reason: run.lastFailure }), true) : nothing}`;
}

function notice(run: BatchRun, batch: LiveBatch) {
  const retry = html`<button type="button" class="button quiet small" @click=${() => run.retryLiveBatch(batch)}>${t("retry")}</button>`;
  // Called only for a batch without text, so "done" means here that no speech was found.
  return html`${t(batch.status === "done" ? "silent" : batch.status)} ${run.isLiveBatchRetryable(batch) ? retry : nothing}`;
}
