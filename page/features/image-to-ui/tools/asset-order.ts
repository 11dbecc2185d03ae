// The single picture that was ordered, until it is put into a page. A window that is opened or loaded meanwhile shows it. If
// it was still being made, that window also finds the page for which it was meant, and says what became of it.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";

const KEY = "corvanta.image-to-ui-asset-order";

export interface AssetOrder {
  jobId: string;
  prompt: string;
  /** The window that has ordered it has shown it. */
  isShown?: boolean;
  documentId: string | null;
  revisionId: string | null;
}

export const keepAssetOrder = (order: AssetOrder): unknown => writeStoredJson(KEY, order);

export function forgetAssetOrder(): void {
  writeStoredJson(KEY, null);
}

export function readAssetOrder(): AssetOrder | undefined {
  const order = readStoredJson(KEY);
  return isRecord(order) && isText(order.jobId) && isText(order.prompt) ? (order as unknown as AssetOrder) : undefined;
}
