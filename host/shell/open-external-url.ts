import type { SystemPrograms } from "../../desktop/desktop-runtime.ts";

/**
 * Hands a web address to the user's browser. The texts come from model answers and remote services, and the
 * desktop's own opener would also start programs and mount shares: only http and https pass.
 */
export async function openExternalUrl(system: Pick<SystemPrograms, "openAddress">, address: unknown): Promise<boolean> {
  if (typeof address !== "string" || !URL.canParse(address)) return false;
  const { protocol, href } = new URL(address);
  return (protocol === "http:" || protocol === "https:") && system.openAddress(href);
}
