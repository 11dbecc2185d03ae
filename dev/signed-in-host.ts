import { join } from "node:path";
import { createSecretBox, type TextEncryption } from "../host/core/storage/secret-box.ts";
import { CorvantaBackendHost } from "../host/corvanta-backend-host.ts";
import type { HostOptions } from "../host/host-options.ts";
import { createVelmoraCredentialStore } from "../host/velmora/stores/credential-store.ts";
import { useGatewayOrigin } from "../shared/account/sites.ts";
import type { RuntimeEvent } from "../shared/session/progress/runtime-event.ts";
import { practiceKey } from "./gateway/stand-in-gateway.ts";

/** It only ever holds the practice key, which is no secret. */
const secureStorage: TextEncryption = {
  available: true,
  encrypt: (text) => Buffer.from(text),
  decrypt: (bytes) => Buffer.from(bytes).toString(),
};

/** A real host without a window, signed in to a stand-in gateway. A second start on the folder finds the account. */
export async function openSignedInHost(
  folder: string,
  gatewayOrigin: string,
  onEvent?: (event: RuntimeEvent) => void,
  options: HostOptions = {},
): Promise<CorvantaBackendHost> {
  useGatewayOrigin(gatewayOrigin);
  const host = new CorvantaBackendHost(join(folder, "state"), onEvent, {
    secretBox: createSecretBox(secureStorage),
    velmoraCredentials: createVelmoraCredentialStore(join(folder, "credential.json"), { secureStorage }),
    defaultAccountWorkspace: async () => folder,
    backgroundAutomationEnabled: false,
    ...options,
  });
  const account = await host.getAccountBootstrap();
  if (account.connection.status !== "connected")
    await host.connectAccount({ apiKey: practiceKey, siteId: "production" });
  return host;
}
