/*
 * Keeps a host's ledger of side effects by action id and carries it through saving and restoring.
 * The map is written out as a plain object and refilled entry by entry through a validity check;
 * the cut-off request report is hooked to the start.
 */
import {
  type DurableSideEffectLedgerEntry,
  isDurableSideEffectLedgerEntry,
} from "../../core/records/persisted-records.ts";
import { ifValid } from "../../core/storage/stored-records.ts";
import type { Subject } from "../../subject.ts";
import { reportCutOffRequests } from "./cut-off-requests.ts";
import * as operations from "./operations.ts";

export interface SideEffectState {
  /** By action id; entries are never removed. */
  readonly sideEffectActionLedger: Map<string, DurableSideEffectLedgerEntry>;
}

export const sideEffects: Subject<SideEffectState, typeof operations> = {
  operations,
  createState: () => ({ sideEffectActionLedger: new Map() }),
  save: { sideEffectActionLedger: (host) => Object.fromEntries(host.sideEffectActionLedger) },
  // Adds to the host's existing map and never replaces or clears it, so an id already there is
  // overwritten.
  restore(host, stored) {
    for (const [id, entry] of stored.entries("sideEffectActionLedger", ifValid(isDurableSideEffectLedgerEntry))) {
      host.sideEffectActionLedger.set(id, entry);
    }
  },
  start: { others: reportCutOffRequests },
};
