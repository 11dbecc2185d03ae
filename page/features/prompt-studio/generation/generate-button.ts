import { isPromptCorvantaImage25Model } from "../../../../shared/media/image-models.ts";
import { promptCorvantaImage25Pixels } from "../../../../shared/media/image-sizes.ts";
import type { MediaBillingQuote } from "../billing/quote.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import {
  type ImageTask,
  promptCorvantaHasActiveTasks,
  promptCorvantaTaskUsesVelmoraBilling,
} from "../tasks/image-task.ts";
import { promptCorvantaSubmittableTasks, promptCorvantaSubmittableTasksInScope } from "../tasks/task-queue.ts";
import { isSubmissionUncertain } from "./failure-text.ts";
import { t } from "./texts.ts";

export interface GenerateAction {
  /** What a press sends. */
  tasks: ImageTask[];
  label: string;
  /** False while models, prices or the balance keep the tasks back: reading them again may help. */
  isReady: boolean;
  isDisabled: boolean;
  /** Prices or references are still being read: a press would order something else than the user means. */
  isBusy: boolean;
  /** Where the gateway account pays: of these tasks, or of the selected one while there are none. */
  quote?: MediaBillingQuote;
}

/** An order that the gateway may have received can't be edited or sent again: it could be charged twice. */
export const isLockedTask = ({ options }: ImageStudio, { errorMessage }: ImageTask): boolean =>
  options.imageBilling !== undefined && isSubmissionUncertain(errorMessage);

export const quoteOf = ({ options }: ImageStudio, tasks: readonly ImageTask[]): MediaBillingQuote | undefined =>
  options.imageBilling?.quote(tasks.map(({ model, resolution = "4K" }) => ({ model, resolution })));

export function generateAction(studio: ImageStudio): GenerateAction {
  const { creator, credit } = studio.panelState;
  const sendable = creator.tasks.filter((task) => !isLockedTask(studio, task));
  const focused = studio.promptCorvantaExpandedTaskId;
  const tasks = promptCorvantaSubmittableTasksInScope(sendable, focused);
  // An empty prompt is no reason to read the prices again.
  const priced = tasks.length > 0 ? tasks : creator.tasks.filter(({ id }) => id === creator.selectedTaskId);
  const quote = quoteOf(studio, priced);
  const isReady = quote
    ? quote.allowed && priced.every(promptCorvantaTaskUsesVelmoraBilling)
    : credit.status === "ready" && credit.availableCredits !== null;
  const isBusy = studio.isReadingPrices || studio.referencesUnderWay > 0;
  return {
    tasks,
    label: promptCorvantaGenerateActionLabel(sendable, focused),
    isReady,
    isDisabled: isBusy || tasks.length === 0 || !isReady || !tasks.every(canDrawRatio),
    isBusy,
    ...(quote && { quote }),
  };
}

const canDrawRatio = ({ model, aspectRatio }: ImageTask): boolean => supportsRatio(model, aspectRatio);

export const supportsRatio = (model: string, aspectRatio: string): boolean =>
  !isPromptCorvantaImage25Model(model) || promptCorvantaImage25Pixels(aspectRatio) !== null;

export function promptCorvantaGenerateActionLabel(tasks: readonly ImageTask[], focusedTaskId: string | null): string {
  const all = promptCorvantaSubmittableTasks(tasks).length;
  const count = promptCorvantaSubmittableTasksInScope(tasks, focusedTaskId).length;
  const isActive = promptCorvantaHasActiveTasks(tasks);
  if (focusedTaskId !== null && all > count) return t(isActive ? "queueCurrent" : "generateCurrent");
  if (count === 0) return t("generate");
  return t(isActive ? "queueCount" : "generateCount", { count });
}
