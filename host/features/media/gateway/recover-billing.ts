import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isBillingDue } from "../../../velmora/media-execution/receipt-rules.ts";
import { isMediaPaused } from "./execution-context.ts";

const FIRST_PASS_MS = 15_000;
const PASS_INTERVAL_MS = 60_000;

/** Looks up what the current account's generations cost. */
export async function recoverVelmoraMediaBilling(host: CorvantaBackendHost): Promise<void> {
  const now = Date.now();
  if (host.velmoraBillingRunning || isMediaPaused(host)) return;
  if (!host.velmoraMediaReceipts.receipts.some((receipt) => isBillingDue(receipt, now))) return;
  host.velmoraBillingRunning = true;
  try {
    const credential = await host.velmoraCredentials.read();
    if (!credential) return;
    const { apiKey, siteId } = credential;
    await host.velmoraMediaExecution.recoverBilling(apiKey, host.velmoraProviderForSite(siteId), now, siteId);
  } catch {
    // What is still due is taken by the next pass.
  } finally {
    host.velmoraBillingRunning = false;
  }
}

export function startBillingTimer(host: CorvantaBackendHost, delayMs = FIRST_PASS_MS): void {
  host.velmoraBillingTimer = setTimeout(() => {
    if (host.disposed) return;
    void host.recoverVelmoraMediaBilling();
    // An image that a full disk refused would be lost with the process.
    if (host.velmoraMediaExecution.holdsUnwrittenImages) void host.recoverPendingVelmoraImages();
    startBillingTimer(host, PASS_INTERVAL_MS);
  }, delayMs).unref();
}
