// The last order, until its pages are there. What it has paid for is used by the same order only, so the next try finds the
// text and the settings filled in, also after the window was closed.
import type { ImageToUiGenerateRequest } from "../../../../shared/image-to-ui/operations.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { typedRequirement } from "./typed-texts.ts";
import type { Workbench } from "./workbench.ts";

const KEY = "corvanta.image-to-ui-order";

type LastOrder = Omit<ImageToUiGenerateRequest, "jobId" | "inputIds" | "selection">;

export function keepOrder(order: LastOrder): void {
  const { prompt, stack, inputMode, variantCount, assetBudget, documentId, parentRevisionId } = order;
  writeStoredJson(KEY, { prompt, stack, inputMode, variantCount, assetBudget, documentId, parentRevisionId });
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
  const { prompt, stack, inputMode, variantCount = 1, assetBudget = 0, documentId } = order;
  if (!documentId) Object.assign(workbench, { stack, mode: inputMode });
  Object.assign(workbench, { variantCount, assetBudget });
  workbench.requirement = prompt;
}

function readOrder(): LastOrder | undefined {
  const order = readStoredJson(KEY);
  return isRecord(order) && isText(order.prompt) ? (order as unknown as LastOrder) : undefined;
}
