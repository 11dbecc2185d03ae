/*
 * Places each credential file: "oauth" becomes `cloudflare-oauth.json` in the user's credential
 * folder, or in `storageRoot` without a layout.
 */
import { join } from "node:path";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

export function credentialFile({ options, storageRoot }: CorvantaBackendHost, kind: "oauth" | "workers-ai"): string {
  return join(options.storageLayout?.userCredentialRoot() ?? storageRoot, `cloudflare-${kind}.json`);
}
