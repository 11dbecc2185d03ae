import { isDeepStrictEqual } from "node:util";
import type { VelmoraBilling } from "../../../shared/account/media-billing.ts";
import { type VelmoraSiteId, velmoraSite } from "../../../shared/account/sites.ts";
import type { VelmoraMediaProvider } from "../media-client/media-provider.ts";
import { velmoraCredentialFingerprint } from "../stores/velmora-credential.ts";
import { type ExecutionServices, isCurrentOwner } from "./generation.ts";
import type { VelmoraMediaReceiptStore } from "./receipt-store.ts";

const RECEIPTS_PER_PASS = 8;
const FIRST_DELAY_MS = 15_000;
const LONGEST_DELAY_MS = 3_600_000;

/** Looks up what the owner's due generations cost. The gateway's log lags, so each is asked for again with a growing delay. */
export async function recoverBilling(
  services: ExecutionServices,
  credential: string,
  provider: VelmoraMediaProvider,
  now: number,
  siteId: VelmoraSiteId,
): Promise<void> {
  const { store } = services;
  const owner = velmoraCredentialFingerprint(credential, siteId);
  const isOwner = () => isCurrentOwner(services, { credential, siteId, ownerFingerprint: owner });
  if (provider.siteId !== siteId) throw new Error("velmora_owner_unavailable");
  const found = new Map<string, VelmoraBilling>();
  try {
    for (const { logicalTaskId: id, siteId: receiptSite } of store.billingDue(owner, now, RECEIPTS_PER_PASS)) {
      if (velmoraSite(receiptSite).id !== siteId) continue;
      // A generation that still runs may have changed its receipt during the lookups before.
      const { version, billingAttempts, support } = store.get(owner, id)!;
      if (!(await isOwner())) return;
      const nextAt = now + Math.min(LONGEST_DELAY_MS, FIRST_DELAY_MS * 2 ** billingAttempts);
      if (!store.claimBilling(owner, id, version, now, nextAt)) continue;
      try {
        const identity = { taskId: support.velmoraTaskId, requestId: support.velmoraRequestId };
        const billing = await provider.lookupBilling(credential, identity);
        if (!(await isOwner())) return;
        found.set(id, billing);
      } catch {
        // The attempt is counted, and the receipt is due again at its next time.
      } finally {
        store.releaseBillingClaim(owner, id);
      }
    }
  } finally {
    // Together, since each save writes the whole workbench.
    for (const [id, billing] of found) keepBilling(store, owner, id, billing);
  }
}

function keepBilling(store: VelmoraMediaReceiptStore, owner: string, id: string, billing: VelmoraBilling): void {
  const receipt = store.get(owner, id);
  if (!receipt || isDeepStrictEqual(receipt.billing, billing)) return;
  try {
    store.patch(owner, id, receipt.version, { billing });
  } catch {
    // What the gateway reported once stands.
  }
}
