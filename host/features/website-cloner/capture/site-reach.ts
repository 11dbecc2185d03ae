// What a captured site may reach: itself, and public addresses that the user's web rules allow.
import { lookup } from "node:dns/promises";
import type { HiddenPageOptions } from "../../../../shared/system/hidden-pages.ts";
import type { ServerFilter } from "../../../core/http/checked-connections.ts";
import { isPrivateHost, isPublicAddress, plainHostName } from "../../../providers/web/native/private-hosts.ts";
import {
  assertWebTargetAllowed,
  type TargetCheck,
  type WebPolicy,
} from "../../../providers/web/native/web-target-policy.ts";

export interface SiteReach extends Required<Pick<HiddenPageOptions, "allowsRequest" | "allowsServer">> {
  check: TargetCheck;
}

/** The user has approved the target, so it may be a private address. No other may, not even another port of it. */
export async function reachOf(targetUrl: string, policy?: WebPolicy): Promise<SiteReach> {
  const target = assertWebTargetAllowed(targetUrl, policy?.());
  // A name that can't be resolved fails in the load itself.
  const ownServers = await lookup(plainHostName(target), { all: true }).catch(() => []);
  const privateHosts = new Map<string, Promise<boolean>>();

  const isOwnServer: ServerFilter = (ip) => ownServers.some(({ address }) => address === ip);

  async function check(url: URL): Promise<ServerFilter> {
    assertWebTargetAllowed(url.href, policy?.());
    if (url.host === target.host) return (ip) => isPublicAddress(ip) || isOwnServer(ip);
    const host = plainHostName(url);
    if (!privateHosts.has(host)) privateHosts.set(host, isPrivateHost(host));
    if (await privateHosts.get(host)) throw new Error(`The site may not reach the private address ${url.host}.`);
    return isPublicAddress;
  }

  return {
    check,
    allowsRequest: ({ address }) => check(new URL(address)).then(() => true),
    allowsServer: (ip) => isPublicAddress(ip) || isOwnServer(ip),
  };
}
