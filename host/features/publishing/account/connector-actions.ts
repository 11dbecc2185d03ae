/*
 * Finds the host's one Cloudflare connector, creating it when it is first needed, and carries its
 * state into the configuration. Refreshing and acting both get the connector first and then apply
 * the snapshot it returns. Without a connector, a refresh returns the configuration as it is,
 * while an action fails.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import {
  type CloudflareConfig,
  type CloudflareConnectorSnapshot,
  CONNECTOR_UNAVAILABLE,
} from "../../../../shared/publishing/cloudflare.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { readCloudflareSettings } from "../settings.ts";
import type { CloudflareConnector, ConnectorAction } from "./connector/connector.ts";
import { credentialFile } from "./credential-files.ts";
import { createCloudflareCredentialStore } from "./credential-store.ts";

/** Made at its first use. Null while the settings name no OAuth client: then wrangler's own login serves. */
export async function findCloudflareConnector(host: CorvantaBackendHost): Promise<CloudflareConnector | null> {
  const { desktop, standIns } = host.options;
  // Without a desktop none can be made, so the host's present value is returned, even if it is
  // null.
  if (host.cloudflareConnector || !desktop) return host.cloudflareConnector;
  const settings = await readCloudflareSettings(standIns);
  if (!settings.clientId) return null;
  const { createCloudflareConnectorService } = await import("./connector/connector.ts");
  // Without the picture the result page shows a letter.
  const icon = await readFile(join(desktop.folders.resources, "brand", "mark.png"), "base64").catch(() => "");
  // Two callers may both get past the check above while the settings or the icon are being read.
  // The one that gets here first creates the connector and the other takes it over, so both share
  // one state.
  host.cloudflareConnector ??= createCloudflareConnectorService({
    settings,
    store: createCloudflareCredentialStore(credentialFile(host, "oauth"), { safeStorage: desktop.secureStorage }),
    async openExternal(address) {
      // `openAddress` tells of a failure by its result; the connector needs a rejection to notice
      // it.
      if (!(await desktop.openAddress(address))) throw new Error("The browser could not be opened.");
    },
    // A function, so a language chosen later is used without making the connector anew.
    language: () => host.preferences.language,
    corvantaIconDataUrl: `data:image/png;base64,${icon}`,
    ...(settings.callbackPort && { callbackPort: Number(settings.callbackPort) }),
  });
  return host.cloudflareConnector;
}

/** The configuration with the connector's present state; a connected account is probed once. */
export async function refreshCloudflareConfig(host: CorvantaBackendHost): Promise<CloudflareConfig> {
  const connector = await host.findCloudflareConnector();
  if (!connector) return host.getCloudflareConfig();
  const snapshot = await connector.getSnapshot();
  // `checkedAt` is empty until an account has been probed, so later refreshes take the snapshot as
  // it is and make no further check.
  const isUnprobed = snapshot.phase === "connected" && !snapshot.checkedAt;
  return host.applyCloudflareConnectorSnapshot(isUnprobed ? await connector.check() : snapshot);
}

export async function cloudflareAction(
  host: CorvantaBackendHost,
  action: ConnectorAction | "selectAccount",
  accountId = "",
): Promise<CloudflareConnectorSnapshot> {
  const connector = await host.findCloudflareConnector();
  if (!connector) throw new Error(CONNECTOR_UNAVAILABLE);
  // Every action is given the account, which is an empty string if the caller named none. If the
  // action throws, the configuration stays as it was.
  const snapshot = await connector[action](accountId);
  host.applyCloudflareConnectorSnapshot(snapshot);
  return snapshot;
}
