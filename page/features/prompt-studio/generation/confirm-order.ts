import type { PromptCorvantaImageRequest } from "../../../../shared/media/generation.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import type { GenerationConfirmationSummary } from "../billing/confirm-generation.ts";
import type { MediaBillingQuote } from "../billing/quote.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { type ImageTask, isPromptCorvantaTaskEditable } from "../tasks/image-task.ts";
import { batchRequest, createBatchId } from "./batch-request.ts";
import { generateAction, quoteOf } from "./generate-button.ts";

export interface ImageOrder {
  tasks: ImageTask[];
  request: PromptCorvantaImageRequest & { batchId: string };
  quote?: MediaBillingQuote;
}

/**
 * Resolves to exactly what the user has confirmed, at the price that holds now; to undefined if nothing is to be ordered.
 * Prices change while the window stays open, and so may the tasks, so both are looked at again after every wait.
 */
export async function confirmOrder(studio: ImageStudio): Promise<ImageOrder | undefined> {
  expectDialog();
  const account = studio.imageAccountGeneration;
  const visit = studio.page.whileShown();
  const batchId = createBatchId();
  const taskIds = generateAction(studio).tasks.map(({ id }) => id);
  const current = async () => {
    await readPrices(studio);
    return account === studio.imageAccountGeneration ? orderOf(studio, batchId, taskIds) : undefined;
  };

  let shown = await current();
  // On a slow line the user may have gone elsewhere without seeing a price.
  if (visit.aborted) return undefined;
  for (let isChanged = false; shown; isChanged = true) {
    if (!(await studio.options.confirmGeneration({ ...summaryOf(studio, shown), isChanged }))) return undefined;
    const latest = await current();
    if (latest && termsOf(latest) === termsOf(shown)) return latest;
    shown = latest;
  }
  return undefined;
}

/** What is known counts if they can't be read: the host orders nothing then. */
async function readPrices(studio: ImageStudio): Promise<void> {
  const { imageBilling } = studio.options;
  if (!imageBilling) return;
  studio.isReadingPrices = true;
  studio.render(false);
  await imageBilling.renew().catch(() => {});
  studio.isReadingPrices = false;
  studio.render(false);
}

/** Undefined if one of the tasks can't be ordered any more. */
function orderOf(studio: ImageStudio, batchId: string, taskIds: readonly string[]): ImageOrder | undefined {
  const tasks = studio.panelState.creator.tasks.filter(
    (task) => taskIds.includes(task.id) && isPromptCorvantaTaskEditable(task),
  );
  const quote = quoteOf(studio, tasks);
  if (tasks.length < taskIds.length || quote?.allowed === false) return undefined;
  return { tasks, request: batchRequest(studio, batchId, tasks), ...(quote && { quote }) };
}

/** A draft may get its thread while the user reads the price. */
const termsOf = ({ request, quote }: ImageOrder): string =>
  JSON.stringify([request, quote?.amountLabel], (key, value) => (key === "continuationSessionId" ? undefined : value));

function summaryOf({ options }: ImageStudio, { tasks, quote }: ImageOrder): GenerationConfirmationSummary {
  const labels = new Map(options.imageBilling?.models().map(({ id, label }) => [id, label]));
  const list = (values: string[]) => [...new Set(values)].join(" / ");
  return {
    media: "image",
    taskCount: tasks.length,
    ratios: tasks.map(({ aspectRatio }) => aspectRatio),
    referenceCount: tasks.flatMap(({ referenceImages }) => referenceImages).length,
    prompts: tasks.map(({ prompt }) => prompt.trim()),
    ...(quote && {
      billing: {
        modelSummary: list(tasks.map(({ model }) => labels.get(model) ?? model)),
        resolutionSummary: list(tasks.map(({ resolution = "4K" }) => resolution)),
        quote,
      },
    }),
  };
}
