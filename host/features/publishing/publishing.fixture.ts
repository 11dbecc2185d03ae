import { onTestFinished, vi } from "vitest";
import { answerConsentPage } from "../../../dev/cloudflare/oauth.ts";
import { startStandInCloudflare } from "../../../dev/cloudflare/stand-in-cloudflare.ts";
import { installPinnedWrangler } from "../../../dev/cloudflare/wrangler-runtime.ts";
import type { StandIns } from "../../core/stand-ins.ts";
import { createTestDesktop } from "../../test-desktop.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";

/** A stand-in Cloudflare that ends with the test, and the `standIns` that lead a host to it. */
export async function startTestCloudflare() {
  const cloudflare = await startStandInCloudflare(createTestFolder());
  // With a folder in this variable, the tests run the pinned wrangler, which is installed there, against the stand-in.
  const { CORVANTA_REAL_WRANGLER: runtimeFolder } = process.env;
  if (runtimeFolder) Object.assign(cloudflare.settings, await installPinnedWrangler(runtimeFolder));
  onTestFinished(cloudflare.close);
  const standIns: StandIns = { has: (name) => name === "cloudflare", settingsOf: async () => cloudflare.settings };
  return { cloudflare, standIns };
}

export async function startPublishingHost() {
  const { cloudflare, standIns } = await startTestCloudflare();
  const desktop = createTestDesktop();
  const folder = createTestFolder();
  const restart = () => createTestHost(folder, { desktop, standIns });
  const host = restart();

  /** Starts an authorization, and returns once the browser has been opened. */
  async function beginConnecting(connected = host) {
    const connecting = connected.cloudflareAction("connect");
    const address = await vi.waitUntil(() => desktop.opened.shift(), { timeout: 20_000, interval: 5 });
    return { connecting, address };
  }

  /** Connects a host to the first of these accounts, in place of its present one. */
  async function connectTo(connected: typeof host, accounts = cloudflare.behaviour.accounts) {
    cloudflare.behaviour.accounts = accounts;
    const { connecting, address } = await beginConnecting(connected);
    await answerConsentPage(address, "allow");
    await connecting;
  }

  async function connect(choice: "allow" | "deny" = "allow") {
    const { connecting, address } = await beginConnecting();
    const page = await (await answerConsentPage(address, choice)).text();
    return { ...(await connecting), page };
  }
  return { host, cloudflare, desktop, folder, restart, beginConnecting, connect, connectTo };
}
