import gateway from "../../../resources/gateway.json" with { type: "json" };
import type { StandIns } from "../../core/stand-ins.ts";

export type CloudflareSettings = typeof gateway.cloudflare & {
  // Only the practice service sets these.
  callbackPort?: string;
  cliPath?: string;
  preloadPath?: string;
  /** Takes the place of "https://" in the address of a site or bucket. */
  practiceSites?: string;
};

export async function readCloudflareSettings(standIns: StandIns | undefined): Promise<CloudflareSettings> {
  return { ...gateway.cloudflare, ...(standIns?.has("cloudflare") && (await standIns.settingsOf("cloudflare"))) };
}

/** What the practice service has "published" exists only on this machine, and its address says so. */
export function reachableAddress({ practiceSites }: CloudflareSettings, address: string): string {
  return practiceSites ? address.replace("https://", practiceSites) : address;
}
