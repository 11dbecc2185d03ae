// A model can name any address, and any page can redirect: neither may reach this machine or its network unasked.
import { lookup } from "node:dns/promises";
import { BlockList, isIP } from "node:net";
import { networkInterfaces } from "node:os";
import { securityDomainMatches } from "../../../../shared/approvals/domain-rules.ts";
import { words } from "../../../../shared/text/words.ts";
import type { ServerFilter } from "../../../core/http/checked-connections.ts";

const privateRanges = new BlockList();
for (const range of words(`
  0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.168.0.0/16
  ::/96 fc00::/7 fe80::/10 fec0::/10
`)) {
  const [network = "", bits] = range.split("/");
  privateRanges.addSubnet(network, Number(bits), familyOf(network));
  // A gateway between IPv6 and IPv4 takes the IPv4 address from the end of such a one.
  if (isIP(network) === 4) privateRanges.addSubnet(`64:ff9b::${network}`, 96 + Number(bits), "ipv6");
}

/** What the user has opened to requests. */
export interface PrivateHostConsent {
  /** The allow rules of the Security Center. */
  allowed: readonly string[];
  /** The user's own words; a host that they name, with its port, may be reached. */
  personText: string;
}

/** Returns the servers that the request may reach, since the name can lead elsewhere by then. */
export async function assertPublicOrConsented(
  url: URL,
  { allowed, personText }: PrivateHostConsent,
): Promise<ServerFilter> {
  const host = plainHostName(url);
  if (!(await isPrivateHost(host))) return isPublicAddress;
  const isNamed = personText
    .toLowerCase()
    .match(/[\w.:[\]-]+/g)
    ?.some((word) => word.replace(/[.:]+$/, "") === url.host);
  if (isNamed || allowed.some((rule) => securityDomainMatches(host, rule))) return () => true;
  throw new Error(
    `Web security refuses the local or private address ${url.host}, which the user has not named or allowed.`,
  );
}

/** The host without brackets; an IPv4 address that is written as IPv6 comes back in its usual form. */
export function plainHostName({ hostname }: URL): string {
  const mapped = /^\[::ffff:([\da-f]{1,4}):([\da-f]{1,4})\]$/.exec(hostname);
  if (!mapped) return hostname.replace(/^\[|\]$/g, "");
  const halves = mapped.slice(1).map((half) => Number.parseInt(half, 16));
  return halves.flatMap((half) => [half >> 8, half & 0xff]).join(".");
}

export async function isPrivateHost(host: string): Promise<boolean> {
  if (securityDomainMatches(host, "localhost")) return true;
  // A name that can't be resolved fails in the request itself, with a better message.
  const addresses = isIP(host) ? [{ address: host }] : await lookup(host, { all: true }).catch(() => []);
  return addresses.some(({ address }) => isPrivateAddress(address));
}

/** A service that listens everywhere also answers at the machine's public address. */
function isOwnAddress(ipAddress: string): boolean {
  // Unlike a comparison, the list also knows an IPv4 address that is written as IPv6.
  const own = new BlockList();
  for (const { address } of Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []))
    own.addAddress(address, familyOf(address));
  return own.check(ipAddress, familyOf(ipAddress));
}

export const isPrivateAddress = (ipAddress: string): boolean =>
  privateRanges.check(ipAddress, familyOf(ipAddress)) || isOwnAddress(ipAddress);
export const isPublicAddress: ServerFilter = (ipAddress) => !isPrivateAddress(ipAddress);

function familyOf(address: string): "ipv4" | "ipv6" {
  return isIP(address) === 4 ? "ipv4" : "ipv6";
}
