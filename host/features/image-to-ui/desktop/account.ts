/*
 * Presents the host's account data and credentials as an ImageToUiAccount. It keeps no copy, so
 * each call asks the host again.
 */
import { velmoraSite } from "../../../../shared/account/sites.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { ImageToUiAccount, ImageToUiAccountSnapshot } from "../models/runtime-port.ts";

/** The gateway account of the workbench, which pays for pages and pictures. */
export function createImageToUiAccount(host: CorvantaBackendHost): ImageToUiAccount {
  async function snapshot(): Promise<ImageToUiAccountSnapshot> {
    const { connection, catalog } = await host.getAccountBootstrap();
    // A connection known only from the offline cache counts as connected. Without a catalog the
    // source is "none" and the model list is empty.
    return {
      connected: connection.status === "connected" || connection.status === "offline_cached",
      siteId: velmoraSite(connection.siteId).id,
      catalogSource: catalog?.source ?? "none",
      models: (catalog?.entries ?? []).map((entry) => ({ ...entry, label: entry.displayName })),
    };
  }
  return {
    snapshot,
    // The snapshot is taken only after the refresh has finished.
    async refreshModels() {
      await host.refreshAccountModels();
      return snapshot();
    },
    readSecret: async () => (await host.velmoraCredentials.read())?.apiKey ?? null,
    readCredential: () => host.velmoraCredentials.read(),
  };
}
