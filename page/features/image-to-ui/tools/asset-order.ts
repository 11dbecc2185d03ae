// The single picture that is being made, until the window that has ordered it hears of it. A window that is opened or loaded
// meanwhile finds the page for which it was meant, and says what became of it.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";

const KEY = "corvanta.image-to-ui-asset-order";

export interface AssetOrder {
  jobId: string;
  prompt: string;
  documentId: string | null;
  revisionId: string | null;
}

export const keepAssetOrder = (order: AssetOrder): unknown => writeStoredJson(KEY, order);

export const forgetAssetOrder = (): unknown => writeStoredJson(KEY, null);

export function readAssetOrder(): AssetOrder | undefined {
  const order = readStoredJson(KEY);
  return isRecord(order) && isText(order.jobId) && isText(order.prompt) ? (order as unknown as AssetOrder) : undefined;
}
