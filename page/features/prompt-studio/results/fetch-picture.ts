// Fetches a picture that was paid for and didn't arrive. Nothing here can order one.
import { html, type TemplateResult } from "lit-html";
import { NOT_CHARGED_AGAIN } from "../../../../shared/media/generation.ts";
import { icon } from "../../../controls/icon.ts";
import { wasChargedWithoutImage } from "../generation/failure-text.ts";
import { renderPromptCorvantaStatus } from "../generation/status-line.ts";
import { batchIdOf } from "../history/collect-history.ts";
import { finishPromptCorvantaImageBatch } from "../history/finish-batch.ts";
import { namePromptCorvantaImageResults } from "../history/name-results.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { t } from "./texts.ts";

/** Absent where nothing waits to be fetched. */
export function fetchButton(studio: ImageStudio, item: ImageResultItem): TemplateResult | undefined {
  // The end of the error text decides: `NOT_CHARGED_AGAIN` has to stay its last part, or the
  // button disappears.
  if (!wasChargedWithoutImage(item) || !item.error?.endsWith(NOT_CHARGED_AGAIN)) return undefined;
  return html`<button
    type="button"
    class="button small"
    ?disabled=${studio.fetchedPictures.has(item.id)}
    @click=${() => void fetchPicture(studio, item)}
  >
    ${icon("download")}${t("fetch")}
  </button>`;
}

export async function fetchPicture(studio: ImageStudio, item: ImageResultItem): Promise<void> {
  const { id } = item;
  // The account may change while the host answers. The number noted here then no longer matches,
  // and the answer is dropped before it touches the results of the new account.
  const account = studio.imageAccountGeneration;
  studio.fetchedPictures.add(id);
  renderPromptCorvantaStatus(studio, "");
  // A failed call counts as no answer, so the mark is taken off again in either case.
  const answer = await studio.options.recoverImage(id).catch(() => null);
  studio.fetchedPictures.delete(id);
  if (account !== studio.imageAccountGeneration) return;
  // An answer may hold no completed picture. The old result then stays where it is, and its button
  // can be used again.
  const fetched = answer?.promptCorvantaBatch?.items.find(({ status }) => status === "completed");
  if (!fetched) return renderPromptCorvantaStatus(studio, t("notFetched"), "warning");
  const { results } = studio.panelState.creator;
  // The results are read after the wait, so those that arrived meanwhile are kept. The fetched
  // item takes the exact place of the old one.
  updateCreator(studio, { results: results.map((result) => (result.id === id ? fetched : result)) });
  renderPromptCorvantaStatus(studio, "");
  const batchId = batchIdOf(item) ?? "";
  namePromptCorvantaImageResults(studio, batchId);
  await finishPromptCorvantaImageBatch(studio, batchId);
}
