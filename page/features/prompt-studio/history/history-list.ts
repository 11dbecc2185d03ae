/*
 * Draws the history of the studio as a list of rows, or a placeholder while there are no entries.
 * It only reads the history from the panel state; what a row shows follows from its entry, with
 * the picture's state, its facts and its buttons worked out separately. Opening a row asks the
 * host for the thread and, if that doesn't open, marks the entry as deleted through the shared
 * history update, which draws the list again when it is in view.
 */
import { html, type TemplateResult } from "lit-html";
import { isPromptCorvantaImage25Model } from "../../../../shared/media/image-models.ts";
import { promptCorvantaImage25Pixels } from "../../../../shared/media/image-sizes.ts";
import { isSubmissionUncertain, wasChargedWithoutImage } from "../generation/failure-text.ts";
import { readingPlace, studioPlace } from "../look/places.ts";
import { type WorkTone, workRow } from "../look/rows.ts";
import { titleInStudio } from "../media-tasks/sessions-to-read.ts";
import { fetchButton } from "../results/fetch-picture.ts";
import { localPicture } from "../results/local-picture.ts";
import { imageResultActions } from "../results/result-actions.ts";
import { renderPromptCorvantaSavedStatus } from "../results/save-copy.ts";
import { type ImageStudio, notifyPromptCorvanta } from "../studio/image-studio.ts";
import type { ImageHistoryEntry } from "../studio/panel-state.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { updateHistory } from "./refresh-history.ts";
import { t } from "./texts.ts";

/** The pictures of earlier threads, newest first. */
export function promptCorvantaImageHistory(studio: ImageStudio): TemplateResult {
  const { status, entries } = studio.panelState.creator.history;
  // Entries come before the status, so a list that was read once stays visible during a new
  // reading and after a failed one.
  if (entries.length > 0)
    return html`<div class="work-rows">${entries.map((entry) => historyRow(studio, entry))}</div>`;
  if (status === "loading") return readingPlace(t("reading"));
  return studioPlace({ icon: "history", title: t(status === "unavailable" ? "unavailable" : "none") });
}

function historyRow(studio: ImageStudio, entry: ImageHistoryEntry): TemplateResult {
  const { item, timestampLabel, deleted } = entry;
  const threadTitle = titleInStudio(entry.threadTitle, item.prompt);
  // Only a completed picture with a path gets a thumbnail, the result actions and the saved
  // status. A deleted row gets no actions, and the others get the fetch button.
  const isKept = !deleted && item.status === "completed" && item.path !== "";
  // With a case title the row is headed by it, and the thread title moves into the detail line.
  // Without one the thread title is the heading and isn't repeated below.
  const caseTitle = item.promptCorvanta?.inspiration?.title;
  const { label, tone } = stateOf(entry);
  return html`<div data-prompt-image-history-session=${entry.sessionId} data-prompt-result-path=${item.path}>
    ${workRow({
      icon: deleted ? "trash" : "photo",
      ...(isKept && { media: localPicture(studio.page.thumbnailAddress, item.path, "") }),
      title: caseTitle || threadTitle,
      detail: [caseTitle && threadTitle, timestampLabel, taskFacts(item)].filter(Boolean).join(" · "),
      state: label,
      tone,
      actions: isKept ? imageResultActions(studio, item) : deleted ? undefined : fetchButton(studio, item),
      open: { label: t("openThread", { title: threadTitle }), run: () => void openThread(studio, entry) },
    })}
    ${isKept ? renderPromptCorvantaSavedStatus(studio, item.path) : null}
  </div>`;
}

function taskFacts({ id, label, promptCorvanta }: ImageResultItem): string {
  const { aspectRatio, model, resolution } = promptCorvanta ?? {};
  if (!aspectRatio) return label || id;
  // Pixels are shown only when the model check passes and a size is found. Otherwise the
  // resolution stands in, or "4K" if none was stored.
  const pixels = isPromptCorvantaImage25Model(model) && promptCorvantaImage25Pixels(aspectRatio, resolution);
  return `${aspectRatio} · ${pixels ? `${pixels.width}×${pixels.height}` : (resolution ?? "4K")}`;
}

function stateOf({ item, deleted }: ImageHistoryEntry): { label: string; tone: WorkTone } {
  // The order matters: a deletion hides all else, and the two warnings must be tested before the
  // plain status, which would otherwise hide them.
  if (deleted) return { label: t("deleted"), tone: "neutral" };
  if (wasChargedWithoutImage(item)) return { label: t("charged"), tone: "warning" };
  if (isSubmissionUncertain(item.error)) return { label: t("uncertain"), tone: "warning" };
  return { label: t(item.status), tone: tones[item.status] };
}

const tones: Record<ImageResultItem["status"], WorkTone> = {
  completed: "success",
  failed: "danger",
  queued: "neutral",
  generating: "progress",
};

async function openThread(studio: ImageStudio, { id, sessionId }: ImageHistoryEntry): Promise<void> {
  const account = studio.imageAccountGeneration;
  // A rejection counts as not opened, just like an answer of false.
  const isOpen = await studio.options.openHistorySession(sessionId).catch(() => false);
  // After a change of account the entries on screen may belong to someone else, so nothing is
  // marked.
  if (isOpen || account !== studio.imageAccountGeneration) return;
  // The entries are read only after the wait, so a refresh that ended meanwhile isn't overwritten.
  // Just the clicked entry is marked, found by its id.
  const { entries } = studio.panelState.creator.history;
  updateHistory(studio, { entries: entries.map((entry) => (entry.id === id ? { ...entry, deleted: true } : entry)) });
  notifyPromptCorvanta(studio, t("threadDeleted"));
}
