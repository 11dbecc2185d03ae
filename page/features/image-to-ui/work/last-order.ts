// The last order, until its pages are there. What it has paid for is used by the same order only, so the next try finds the
// text and the settings filled in, also after the window was closed.
import type { ImageToUiGenerateRequest } from "../../../../shared/image-to-ui/operations.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import type { Workbench } from "./workbench.ts";

const KEY = "corvanta.image-to-ui-order";

type LastOrder = Omit<ImageToUiGenerateRequest, "jobId" | "inputIds" | "selection" | "parentRevisionId">;

export function keepOrder({ prompt, stack, inputMode, variantCount, assetBudget, documentId }: LastOrder): void {
  writeStoredJson(KEY, { prompt, stack, inputMode, variantCount, assetBudget, documentId });
}

export const forgetOrder = (): unknown => writeStoredJson(KEY, null);

/** The project that the order changes; none when it begins one. */
export const orderedDocumentId = (): string | undefined => readOrder()?.documentId;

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
  const { prompt, stack, inputMode, variantCount = 1, assetBudget = 0, documentId } = order;
  if (!documentId) Object.assign(workbench, { stack, mode: inputMode });
  Object.assign(workbench, { variantCount, assetBudget });
  workbench.requirement = prompt;
}

function readOrder(): LastOrder | undefined {
  const order = readStoredJson(KEY);
  return isRecord(order) && isText(order.prompt) ? (order as unknown as LastOrder) : undefined;
}
