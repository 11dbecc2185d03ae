// The last order, until its pages are there. What it has paid for is used by the same order only, so the next try finds the
// text and the settings filled in, also after the window was closed.
import type { ImageToUiGenerateRequest } from "../../../../shared/image-to-ui/operations.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { typedRequirement } from "./typed-texts.ts";
import type { Workbench } from "./workbench.ts";

const KEY = "corvanta.image-to-ui-order";

type LastOrder = Omit<ImageToUiGenerateRequest, "jobId" | "selection">;

export function keepOrder(order: LastOrder): void {
  const { prompt, stack, inputMode, inputIds, variantCount, assetBudget, documentId, parentRevisionId } = order;
  writeStoredJson(KEY, { prompt, stack, inputMode, inputIds, variantCount, assetBudget, documentId, parentRevisionId });
}

export const forgetOrder = (): unknown => writeStoredJson(KEY, null);

/** The version that the order was to change; none when it begins a project. */
export function changedVersion(): Pick<LastOrder, "documentId" | "parentRevisionId"> | undefined {
  const order = readOrder();
  return order?.documentId ? order : undefined;
}

/** The user has since emptied or rewritten the text of the change. */
export function isLetGo(): boolean {
  const order = readOrder();
  return !!order?.documentId && typedRequirement(order.documentId).trim() !== order.prompt;
}

/** One of its two pages is there. */
export function keepOrderOfMissingPage(): void {
  const order = readOrder();
  if (order) keepOrder({ ...order, variantCount: 1 });
}

/** The text in the form is the one of the last order. */
export const isOrdered = ({ requirement }: Workbench): boolean =>
  requirement.trim() !== "" && requirement.trim() === readOrder()?.prompt;

/** Fills the empty form in which the order was made. */
export function refillForm(workbench: Workbench): void {
  const order = readOrder();
  const isOther = workbench.requirement.trim() && !isOrdered(workbench);
  if (!order || isOther || order.documentId !== workbench.document?.id) return;
  const { prompt, stack, inputMode, inputIds, variantCount = 1, assetBudget = 0, documentId } = order;
  if (!documentId) Object.assign(workbench, { stack, mode: inputMode });
  Object.assign(workbench, { variantCount, assetBudget });
  workbench.requirement = prompt;
  if (inputIds?.length) void refillInputs(workbench, inputIds);
}

async function refillInputs(workbench: Workbench, inputIds: string[]): Promise<void> {
  const read = await workbench.api.readInputs({ inputIds }).catch(() => undefined);
  if (!read?.ok || workbench.inputs.length > 0 || workbench.isUploading || workbench.isRefinable) return;
  workbench.inputs = read.value.map(({ input }) => input);
  workbench.pictures = read.value.map(({ input, data }) => `data:${input.mimeType};base64,${data}`);
  workbench.changed();
}

function readOrder(): LastOrder | undefined {
  const order = readStoredJson(KEY);
  return isRecord(order) && isText(order.prompt) ? (order as unknown as LastOrder) : undefined;
}
