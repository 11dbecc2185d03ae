/*
 * Draws the studio's gallery: the history if that view is chosen, otherwise an empty place or a
 * grid with a tile for each result. A tile takes its data from the result and, for what the result
 * lacks, from the studio: the current ratio, the start of its batch, the copy that was saved. The
 * status decides what a tile holds, so that a finished one gets its picture and actions, a failed
 * one its ways to retry, and one still under way only text and blank lines. Nothing is kept here
 * between drawings.
 */
import { html, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { isOwnMediaModel } from "../../../../shared/account/media-models.ts";
import { promptCorvantaImage25Pixels } from "../../../../shared/media/image-sizes.ts";
import { failureInLanguage } from "../../../texts/media-failures.ts";
import { promptCorvantaFailureText } from "../generation/failure-text.ts";
import { promptCorvantaImageHistory } from "../history/history-list.ts";
import { studioPlace } from "../look/places.ts";
import { resultFrame, resultFrameStyle } from "../look/result-frame.ts";
import { mediaTaskBillingLabel } from "../media-tasks/task-labels.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { fetchButton } from "./fetch-picture.ts";
import { localPicture } from "./local-picture.ts";
import { createPromptCorvantaRegenerateButton, imageResultActions } from "./result-actions.ts";
import { renderPromptCorvantaSavedStatus } from "./save-copy.ts";
import { t } from "./texts.ts";

/** Sharp for one picture that fills the stage of a large window. */
const STAGE_EDGE = 1600;

/**
 * Each branch renders into the same element, so lit-html replaces what another branch left there.
 * The history is checked first and therefore shows even when there are no results.
 */
export function renderPromptCorvantaGallery(studio: ImageStudio): void {
  const { gallery } = studio.elements;
  const { history, results } = studio.panelState.creator;
  if (history.view === "history") {
    render(promptCorvantaImageHistory(studio), gallery);
    return;
  }
  if (results.length === 0) {
    render(studioPlace({ icon: "photo-spark", title: t("empty"), text: t("emptyHint") }), gallery);
    return;
  }
  // The key joins batch and picture, so a tile keeps its elements, and the picture already loaded
  // in them, when results are added or change places.
  render(
    html`<div class="result-grid">
      ${repeat(
        results,
        ({ id, promptCorvanta }) => `${promptCorvanta?.batchId} ${id}`,
        (item) => resultTile(studio, item),
      )}
    </div>`,
    gallery,
  );
}

/**
 * A batch that isn't in batchStarts, such as one from an earlier visit, has no start time to show.
 * A result without a ratio of its own follows the one now set in the creator, so its frame changes
 * with that setting.
 */
function resultTile(studio: ImageStudio, item: ImageResultItem): TemplateResult {
  const { path, status, promptCorvanta } = item;
  const ratio = promptCorvanta?.aspectRatio ?? studio.panelState.creator.aspectRatio;
  const isCompleted = status === "completed";
  return html`<article
    class="result-frame status-${status}"
    style=${resultFrameStyle(ratio)}
    data-prompt-result-path=${path}
  >
    ${resultFrame({
      state: status,
      ratio,
      text: textOf(item, ratio),
      since: studio.batchStarts.get(promptCorvanta?.batchId ?? ""),
      media: isCompleted ? picture(studio, item) : undefined,
      actions: isCompleted ? imageResultActions(studio, item) : undefined,
      retry:
        status === "failed"
          ? [fetchButton(studio, item), createPromptCorvantaRegenerateButton(studio, item)]
          : undefined,
      notes: notes(studio, item),
    })}
  </article>`;
}

function picture(studio: ImageStudio, item: ImageResultItem): TemplateResult {
  const { path, label } = item;
  const preview = () => {
    // The list is made at the press, so it holds what has finished by then. With a failed result
    // followed by pictures A and B, a press on B passes [A, B] and 1. The position is found by
    // object identity, not by id.
    const pictures = studio.panelState.creator.results.filter((result) => result.status === "completed" && result.path);
    studio.options.previewResults(pictures, pictures.indexOf(item));
  };
  return html`<button type="button" class="open" aria-label=${t("preview")} @click=${preview}>
    ${localPicture(readForStage(studio), path, label ?? t("preview"))}
  </button>`;
}

/** The viewer shows the file itself, which has up to 20 MB. */
const readForStage =
  ({ page }: ImageStudio) =>
  (path: string) =>
    page.thumbnailAddress(path, STAGE_EDGE);

function textOf({ status, error, label = "", promptCorvanta }: ImageResultItem, ratio: string): string {
  if (status === "failed") return failureInLanguage(promptCorvantaFailureText(error ?? ""));
  // The status itself is the key of the text, so each status that can get here needs an entry of
  // that name in the texts.
  if (status !== "completed") return t(status);
  if (promptCorvanta?.billingMode === "velmora") {
    const size = tierOrSize(promptCorvanta.resolution ?? "4K", label, ratio);
    return [size, ratio, chargeOf(promptCorvanta)].filter(Boolean).join(" · ");
  }
  return promptCorvantaDimensionLabel(label, ratio);
}

/** What was ordered, unless the model has drawn something smaller. */
function tierOrSize(tier: string, label: string, ratio: string): string {
  const size = sizeIn(label);
  const ordered = promptCorvantaImage25Pixels(ratio, tier);
  // Only widths are compared. If 4000 pixels were ordered, the limit is 3600: a picture 3000 wide
  // is described by its pixels, one 3700 wide by its tier. The tier also stands when either size
  // is unknown.
  return size && ordered && size.width < 0.9 * ordered.width ? `${size.width} × ${size.height}` : tier;
}

function promptCorvantaDimensionLabel(label: string, ratio: string): string {
  const size = sizeIn(label);
  return `${size ? `${size.width} × ${size.height}` : "4K"} · ${ratio}`;
}

/** The host puts a picture's size behind its name. */
function sizeIn(label: string): { width: number; height: number } | undefined {
  // The size has to end the label: "cat 1024x1536" gives 1024 and 1536, while "1024x1536 cat"
  // gives undefined.
  const [, width, height] = /(\d+)x(\d+)$/.exec(label) ?? [];
  return width && height ? { width: Number(width), height: Number(height) } : undefined;
}

function notes(studio: ImageStudio, item: ImageResultItem): TemplateResult[] {
  const { status, path, promptCorvanta } = item;
  // Nothing moves when the picture arrives.
  if (status === "queued" || status === "generating") return [blankLine, blankLine];
  // A finished picture has its charge beside its size.
  const charge = status === "failed" && chargeOf(promptCorvanta);
  const number = promptCorvantaImageInvestigationLabel(item);
  const saved = path ? renderPromptCorvantaSavedStatus(studio, path) : undefined;
  return [...(charge ? [html`<span>${charge}</span>`] : []), html`<span>${number}</span>`, ...(saved ? [saved] : [])];
}

/**
 * Empty without billing data; the callers leave out an empty charge.
 */
const chargeOf = (info: ImageResultItem["promptCorvanta"]): string =>
  info?.billing ? mediaTaskBillingLabel(info.billing, info.model) : "";

const blankLine = html`<span aria-hidden="true">&nbsp;</span>`;

/** The number by which support finds a picture. */
export function promptCorvantaImageInvestigationLabel({ id, promptCorvanta }: ImageResultItem): string {
  // The order matters: a model of our own shows the result's id at once. Otherwise the request
  // number goes before the task number, and one of blanks only counts as missing: a request id of
  // "  " with a task id of "7" shows task 7. The result's own id is the last resort, so there is
  // always a number to quote.
  const { support = {}, supportId, model = "" } = promptCorvanta ?? {};
  if (isOwnMediaModel(model)) return t("supportNumber", { id });
  const requestId = support.velmoraRequestId?.trim();
  if (requestId) return t("requestNumber", { id: requestId });
  const taskId = support.velmoraTaskId?.trim();
  if (taskId) return t("taskNumber", { id: taskId });
  return t("supportNumber", { id: supportId ?? support.providerRequestId ?? support.providerTaskId ?? id });
}
