/*
 * Chooses between the connector and wrangler for Cloudflare status checks and logins, and passes
 * either result to the host, which returns the new config. With a connector, its snapshot is the
 * answer and no wrangler is run here. Otherwise a Wrangler object is resolved first, then used for
 * the login and for reading the status. That object carries paths, settings, signal and
 * credentials together, so later runs need nothing else from the host.
 */
import { existsSync } from "node:fs";
import { publishingMembers } from "../../../../bridge/channels/publishing.ts";
import type { CloudflareConfig } from "../../../../shared/publishing/cloudflare.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { WranglerRuntime } from "../../../host-options.ts";
import { whilePublishing } from "../runs.ts";
import { readCloudflareSettings } from "../settings.ts";
import { runWranglerLogin } from "./login.ts";
import { readWranglerStatus } from "./read-status.ts";
import type { Wrangler } from "./runtime.ts";

const CHECKOUT_RUNTIME = "wrangler-runtime";

export interface LoginResult {
  config: CloudflareConfig;
  authUrl: string | null;
}

export async function resolveWranglerRuntimeForUse(
  host: CorvantaBackendHost,
  signal?: AbortSignal,
): Promise<Wrangler | null> {
  const settings = await readCloudflareSettings(host.options.standIns);
  // A cliPath in the settings wins, and then the installed runtime isn't asked, even if
  // preloadPath is empty; that ends in null on the next line.
  const { cliPath, preloadPath } = settings.cliPath ? settings : await installedRuntime(host, signal);
  if (!cliPath || !preloadPath) return null;
  const wrangler = { cliPath, launcherPath: preloadPath, settings, ...(signal && { signal }) };
  const renewCredentials = (await host.findCloudflareConnector())?.resolveCredentials;
  // The credentials may be null here, which is not the same as absent: null stops a run for want
  // of authorization, absent lets wrangler use its own login.
  return renewCredentials ? { ...wrangler, renewCredentials, credentials: await renewCredentials() } : wrangler;
}

/** A checkout into which nobody has put wrangler installs the pinned one at its first use. */
async function installedRuntime(
  { options }: CorvantaBackendHost,
  signal?: AbortSignal,
): Promise<Partial<WranglerRuntime>> {
  const runtime = await options.resolveWranglerRuntime?.();
  // Installs only if a runtime is named, its entry script doesn't exist and the checkout's runtime
  // is on offer. In the other cases the paths go back as they are, or empty.
  if (!runtime || existsSync(runtime.cliPath) || !options.standIns?.has(CHECKOUT_RUNTIME)) return runtime ?? {};
  const tell = (isInstalling: boolean) =>
    options.sendToPage?.(publishingMembers.onCfRuntimeInstalling.channel, isInstalling);
  // Finding an installed one takes no time, and needs no word.
  const timer = setTimeout(tell, 1_000, true);
  // The page gets false at the end in any case, also after a failure or when the second hadn't
  // passed and true was never sent.
  const installing = options.standIns.settingsOf(CHECKOUT_RUNTIME).finally(() => {
    clearTimeout(timer);
    tell(false);
  });
  // A stop doesn't wait for the installation, which goes on for the next use.
  const stopped = new Promise<never>((_, reject) => signal?.addEventListener("abort", () => reject(signal.reason)));
  // Without a signal the second promise never settles, so the installation alone decides.
  return Promise.race([installing, stopped]);
}

export async function checkCloudflareStatus(host: CorvantaBackendHost): Promise<CloudflareConfig> {
  const connector = await host.findCloudflareConnector();
  if (connector) return host.applyCloudflareConnectorSnapshot(await connector.check());
  return host.updateCloudflareConfig(await readWranglerStatus(await host.resolveWranglerRuntimeForUse()));
}

/** A second request joins the login in flight, and opens no second page. */
export async function authorizeCloudflare(
  host: CorvantaBackendHost,
  onAuthUrl: (address: string) => Promise<void>,
): Promise<LoginResult> {
  const connector = await host.findCloudflareConnector();
  if (connector) return { config: host.applyCloudflareConnectorSnapshot(await connector.connect()), authUrl: null };
  return host.wranglerLogin.run(undefined, () =>
    whilePublishing(host, "login", async (signal) => {
      const wrangler = await host.resolveWranglerRuntimeForUse(signal);
      // A null wrangler makes this throw, so the caller sees a failed login and not a status.
      const authUrl = await runWranglerLogin(wrangler, onAuthUrl);
      // A cancelled login has no address; the status isn't read then, and the host gets no
      // changes.
      const changes = authUrl ? await readWranglerStatus(wrangler) : {};
      return { config: host.updateCloudflareConfig(changes), authUrl };
    }),
  );
}
