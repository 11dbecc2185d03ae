// What a picture will look like. Each choice goes to the selected task.
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { isPromptCorvantaImage25Model } from "../../../../shared/media/image-models.ts";
import {
  IMAGE_ASPECT_RATIOS,
  type ImageResolution,
  isImageResolution,
  isPromptCorvantaAspectRatio,
  promptCorvantaImage25Pixels,
} from "../../../../shared/media/image-sizes.ts";
import type { SelectOption } from "../../../controls/choice.ts";
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { costNote } from "../billing/quote.ts";
import { generateAction, supportsRatio } from "../generation/generate-button.ts";
import { getSelectedPromptCorvantaTask, type ImageStudio, updateCreator, updateTask } from "../studio/image-studio.ts";
import { type ImageTask, isPromptCorvantaTaskEditable, promptCorvantaTaskUsesVelmoraBilling } from "./image-task.ts";
import { t } from "./texts.ts";

const RESOLUTION_KEY = "corvanta.image-resolution";

/** The others lie under "more". */
export const COMMON_RATIOS = IMAGE_ASPECT_RATIOS.slice(0, 7);
export const FURTHER_RATIOS = IMAGE_ASPECT_RATIOS.slice(7);

/** What the relay offers where pictures cost credits. */
const relayModels = (): SelectOption[] => [
  { value: "auto", label: t("autoModel") },
  { value: "gpt-image-2.5-flare", label: "GPT-Image2.5-Flare" },
  { value: "gpt-image-2.5-sunburst", label: "GPT-Image2.5-Sunburst" },
  { value: "gpt-image-2", label: "GPT-Image2" },
  { value: "gemini-nano-banana-2.1", label: "Nano Banana 2.1" },
];

const offeredModels = ({ options }: ImageStudio): SelectOption[] =>
  options.imageBilling?.models().map(({ id, label }) => ({ value: id, label })) ?? relayModels();

/** `chosen` may be none of the offered ones, and then the list must not show another as chosen. */
export function modelOptions(studio: ImageStudio, chosen: string | undefined): SelectOption[] {
  const models = offeredModels(studio);
  return models.some(({ value }) => value === chosen) ? models : [{ value: "", label: t("chooseModel") }, ...models];
}

function changeSettings(studio: ImageStudio, changes: (task: ImageTask) => Partial<ImageTask>): void {
  const task = getSelectedPromptCorvantaTask(studio);
  if (!task || !isPromptCorvantaTaskEditable(task)) return;
  updateTask(studio, task.id, changes(task));
  updateCreator(studio, { dirty: true });
  studio.render(false);
}

export function chooseRatio(studio: ImageStudio, aspectRatio: string): void {
  if (isPromptCorvantaAspectRatio(aspectRatio)) changeSettings(studio, () => ({ aspectRatio }));
}

export function chooseModel(studio: ImageStudio, model: string): void {
  const { imageBilling } = studio.options;
  if (!offeredModels(studio).some(({ value }) => value === model)) return;
  changeSettings(studio, ({ resolution = lastResolution() }) => ({
    model,
    ...(imageBilling && { ...gatewayBilling, resolution }),
  }));
}

export function chooseResolution(studio: ImageStudio, resolution: string): void {
  if (!isImageResolution(resolution)) return;
  writeStoredValue(RESOLUTION_KEY, resolution);
  changeSettings(studio, () => ({ resolution }));
}

/** For a new picture: another one than the user chose last may cost several times as much. */
function lastResolution(): ImageResolution {
  const resolution = readStoredValue(RESOLUTION_KEY);
  return isImageResolution(resolution) ? resolution : "4K";
}

/** The gateway has no automatic model, so whatever can still be ordered gets the first one that the account may use. */
export function applyPreferredModel(studio: ImageStudio): void {
  const preferred = studio.options.imageBilling?.preferredModel();
  const { tasks, selectedTaskId } = studio.panelState.creator;
  const lacksModel = (task: ImageTask) => task.model === "auto" && isPromptCorvantaTaskEditable(task);
  if (!preferred || !tasks.some(lacksModel)) return;
  const updated = tasks.map((task) => {
    const { resolution = lastResolution() } = task;
    return lacksModel(task) ? { ...task, model: preferred, resolution, ...gatewayBilling } : task;
  });
  updateCreator(studio, {
    tasks: updated,
    imageModel: updated.find(({ id }) => id === selectedTaskId)?.model ?? preferred,
  });
}

export interface OutputSettings {
  /** Undefined while the task names none that the account pays for. */
  model: string | undefined;
  resolution: ImageResolution;
  /** What the relay draws; absent where the user chooses the resolution. */
  size?: string;
  hint: string;
}

export function outputSettings(studio: ImageStudio): OutputSettings {
  const { aspectRatio, imageModel } = studio.panelState.creator;
  const task = getSelectedPromptCorvantaTask(studio);
  const { resolution = "4K" } = task ?? {};
  if (studio.options.imageBilling) {
    const model = task && promptCorvantaTaskUsesVelmoraBilling(task) ? imageModel : undefined;
    const { quote, tasks } = generateAction(studio);
    const isDrawable = tasks.every((ordered) => supportsRatio(ordered.model, ordered.aspectRatio));
    const price = quote ? costNote(quote, (amount) => t("estimate", { amount })) : "";
    const hint = isDrawable ? price : t("ratioOutOfRange");
    return { model, resolution, hint };
  }
  if (!isPromptCorvantaImage25Model(imageModel)) {
    return {
      model: imageModel,
      resolution,
      size: "4K",
      hint: t(imageModel === "auto" ? "autoModelHint" : "fixedModelHint"),
    };
  }
  const pixels = promptCorvantaImage25Pixels(aspectRatio);
  const size = pixels ? `${pixels.width} × ${pixels.height}` : "—";
  return { model: imageModel, resolution, size, hint: pixels ? `PNG · ${size}` : t("ratioOutOfRange") };
}
