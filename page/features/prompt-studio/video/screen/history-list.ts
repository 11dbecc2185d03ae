/*
 * Draws the studio's history of films as rows, or a placeholder while there are none. Each entry
 * becomes a row whose label and tone come from `stateOf`, which other lists can use too. Opening a
 * row hands the entry to the host's callback, and a failure there ends as a notice.
 */
import { html, type TemplateResult } from "lit-html";
import { isSubmissionUncertain } from "../../generation/failure-text.ts";
import { readingPlace, studioPlace } from "../../look/places.ts";
import { type WorkTone, workRow } from "../../look/rows.ts";
import { titleInStudio } from "../../media-tasks/sessions-to-read.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoGalleryItem, PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { resultDurationLabel } from "./settings.ts";
import { t } from "./texts.ts";

export function renderHistory(studio: VideoStudio): TemplateResult {
  const { status, entries } = studio.state.history;
  // Entries are looked at before the status, so rows already in the state stay visible while the
  // history is loading or unavailable.
  if (entries.length > 0) {
    return html`<div class="work-rows">${entries.map((entry) => historyRow(studio, entry))}</div>`;
  }
  if (status === "loading") return readingPlace(t("historyLoading"));
  const isUnavailable = status === "unavailable";
  return studioPlace({ icon: "history", title: t(isUnavailable ? "historyUnavailable" : "historyEmpty") });
}

function historyRow(studio: VideoStudio, entry: PromptCorvantaVideoHistoryEntry): TemplateResult {
  const { timestampLabel, item } = entry;
  const threadTitle = titleInStudio(entry.threadTitle, item.prompt);
  const { ratio, durationSeconds, inspiration } = item.promptCorvanta ?? {};
  const duration = durationSeconds === undefined ? "" : resultDurationLabel(durationSeconds);
  const { label, tone } = stateOf(item);
  // Without a case the thread's title heads the row.
  const caseTitle = inspiration?.title;
  // With a case title the thread's title moves into the detail; without one it is the heading and
  // isn't repeated. Empty parts are filtered out before joining, so a film with ratio "16:9" and
  // no duration ends in " · 16:9" with no separator after it.
  return workRow({
    icon: "movie",
    title: caseTitle || threadTitle,
    detail: [caseTitle && threadTitle, timestampLabel, ratio, duration].filter(Boolean).join(" · "),
    state: label,
    tone,
    open: { run: () => void openEntry(studio, entry) },
  });
}

/** What the user reads of a film's state, wherever it is listed. */
export function stateOf(item: PromptCorvantaVideoGalleryItem): { label: string; tone: WorkTone } {
  // Must come before the status: an item that failed with an uncertain submission reads as a
  // warning, not as a failure.
  if (isSubmissionUncertain(item.error)) return { label: t("uncertain"), tone: "warning" };
  switch (item.status) {
    case "completed":
      return { label: t("completed"), tone: "success" };
    case "failed":
      return { label: t("failed"), tone: "danger" };
    case "queued":
      return { label: t("queued"), tone: "neutral" };
    case "generating":
      return { label: t("generating"), tone: "progress" };
  }
}

async function openEntry({ options }: VideoStudio, entry: PromptCorvantaVideoHistoryEntry): Promise<void> {
  try {
    // The `await` keeps a rejected promise inside the `try`. A host without the callback does
    // nothing and shows no notice.
    await options.openHistoryEntry?.(entry);
  } catch {
    options.notify(t("historyNotOpened"));
  }
}
