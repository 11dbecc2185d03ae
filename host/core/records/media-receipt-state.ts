import { hasExactKeys, isRecord } from "../../../shared/rules.ts";

/** The receipts of all media that the gateway was asked to make, as they are stored. */
export interface VelmoraMediaReceiptState {
  schemaVersion: 1;
  receipts: Record<string, unknown>[];
}

const MAX_RECEIPTS = 10_000;

export const createEmptyMediaReceipts = (): VelmoraMediaReceiptState => ({ schemaVersion: 1, receipts: [] });

/** Tests the frame alone: nothing in the host writes or acts on a receipt yet. */
export function isVelmoraMediaReceiptState(value: unknown): value is VelmoraMediaReceiptState {
  return (
    isRecord(value) &&
    hasExactKeys(value, ["schemaVersion", "receipts"]) &&
    value.schemaVersion === 1 &&
    Array.isArray(value.receipts) &&
    value.receipts.length <= MAX_RECEIPTS &&
    value.receipts.every(isRecord)
  );
}
