// The host's receipts, providers and execution.
import type { VelmoraSiteId } from "../../../shared/account/sites.ts";
import { withMediaOwner } from "../../core/records/media-draft-owners.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { type MediaProviderOptions, VelmoraMediaProvider } from "../media-client/media-provider.ts";
import { VelmoraMediaExecution } from "./media-execution.ts";
import { VelmoraMediaReceiptStore } from "./receipt-store.ts";

/** Both are made by the restore, from the stored receipts. */
export interface MediaExecutionState {
  velmoraMediaReceiptStore: VelmoraMediaReceiptStore;
  velmoraMediaExecution: VelmoraMediaExecution;
}

export interface MediaGatewayOptions extends Omit<MediaProviderOptions, "siteId"> {
  pollIntervalMs?: number;
}

/** A large video on a slow line has to arrive within one call, and a time-out of an image is final. */
const MEDIA_TIMEOUT_MS = 900_000;

export function velmoraProviderForSite(host: CorvantaBackendHost, siteId: VelmoraSiteId): VelmoraMediaProvider {
  return new VelmoraMediaProvider({ timeoutMs: MEDIA_TIMEOUT_MS, ...host.options.mediaGateway, siteId });
}

export function openMediaExecution(host: CorvantaBackendHost): void {
  host.velmoraMediaReceiptStore = new VelmoraMediaReceiptStore({
    state: host.velmoraMediaReceipts,
    persist(state, mayWait) {
      host.velmoraMediaReceipts = state;
      if (host.disposed) return;
      if (mayWait) host.persistWithNext();
      else host.schedulePersist();
    },
    released({ sessionId, kind, logicalTaskId, ownerFingerprint }) {
      // A studio shows a thread only if it knows whose results are in it.
      if (!host.sessions.has(sessionId)) return;
      const identity = [sessionId, kind, logicalTaskId] as const;
      host.velmoraMediaDraftOwners = withMediaOwner(host.velmoraMediaDraftOwners, identity, ownerFingerprint);
    },
  });
  host.velmoraMediaExecution = new VelmoraMediaExecution({
    store: host.velmoraMediaReceiptStore,
    provider: velmoraProviderForSite(host, "production"),
    providerForSite: (siteId) => velmoraProviderForSite(host, siteId),
    async currentCredential() {
      const credential = await host.velmoraCredentials.read();
      // A host that has ended saves nothing, so it must send nothing.
      return host.disposed ? null : credential;
    },
    saved: () => saveReceipts(host),
    protect: (work) => host.paidWork.track(work),
  });
}

/** While the receipts on disk are behind those in memory, no new generation starts. */
async function saveReceipts(host: CorvantaBackendHost): Promise<void> {
  try {
    await host.saved();
  } catch (cause) {
    if (!host.velmoraMediaReceiptsBlocked) host.afterSave(() => liftBlock(host));
    host.velmoraMediaReceiptsBlocked = true;
    throw new Error("velmora_receipt_not_saved", { cause });
  }
}

function liftBlock(host: CorvantaBackendHost): void {
  host.velmoraMediaReceiptsBlocked = false;
  host.schedulePersist();
}
