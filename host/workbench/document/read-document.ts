import { existsSync, readFileSync } from "node:fs";
import { isRecord } from "../../../shared/rules.ts";
import { isVelmoraMediaDraftOwners } from "../../core/records/media-draft-owners.ts";
import { createEmptyMediaReceipts, isVelmoraMediaReceiptState } from "../../core/records/media-receipt-state.ts";

/** A document as it was stored, perhaps by an older release: every member may be missing or of another form. */
export type StoredWorkbenchState = Record<string, unknown>;

/** The document of a file, fit to be written again; nothing when there is none or it is damaged. */
export function readPersistedWorkbenchState(file: string): StoredWorkbenchState | undefined {
  const document = readStoredRecord(file);
  return document && withValidMediaRecords(document);
}

/** The content of a file; nothing when there is none or its content is damaged. Any other read error is thrown. */
export function readStoredRecord(file: string): StoredWorkbenchState | undefined {
  if (!existsSync(file)) return undefined;
  // By way of a buffer a large file is read in half the time.
  const text = readFileSync(file).toString();
  try {
    const document: unknown = JSON.parse(text);
    return isRecord(document) ? document : undefined;
  } catch {
    // The caller decides what a damaged file costs.
    return undefined;
  }
}

/**
 * Broken records of paid media must neither cost the threads nor be taken for an empty list: what they should have said
 * may have been paid for. They are emptied, and nothing is generated until somebody has looked at them.
 */
export function withValidMediaRecords(document: StoredWorkbenchState): StoredWorkbenchState {
  const { velmoraMediaReceipts: receipts, velmoraMediaDraftOwners: owners } = document;
  const areReceiptsValid = receipts === undefined || isVelmoraMediaReceiptState(receipts);
  const areOwnersValid = owners === undefined || isVelmoraMediaDraftOwners(owners);
  if (areReceiptsValid && areOwnersValid) return document;
  return {
    ...document,
    ...(!areReceiptsValid && {
      velmoraMediaReceipts: createEmptyMediaReceipts(),
      velmoraMediaReceiptsBlocked: true,
    }),
    ...(!areOwnersValid && { velmoraMediaDraftOwners: {}, velmoraMediaDraftOwnersBlocked: true }),
  };
}
