// Decides which web addresses may be contacted, before the first request and before every redirect.

import { type NetworkRules, securityDomainMatches } from "../../../../shared/approvals/domain-rules.ts";
import { connectionsTo, type ServerFilter } from "../../../core/http/checked-connections.ts";
import { plainHostName } from "./private-hosts.ts";

/** Returns the rules as they are now, so that a change holds from the next request on. */
export type WebPolicy = () => NetworkRules | undefined;

/** A further check of each address, just before it is requested; it throws to refuse, or names the servers to ask. */
export type TargetCheck = (url: URL) => Promise<ServerFilter>;

const redirectStatuses = new Set([301, 302, 303, 307, 308]);
const mostRedirects = 5;

export function networkRestrictionsActive(rules: NetworkRules | undefined): boolean {
  return rules !== undefined && (rules.blockAll || rules.deny.length > 0);
}

export function assertWebTargetAllowed(address: string, rules?: NetworkRules): URL {
  const url = new URL(address);
  if (!/^https?:$/.test(url.protocol) || url.username || url.password) {
    throw new Error("Web security requires an HTTP(S) URL without embedded credentials.");
  }
  const named = (list: readonly string[]) => list.some((rule) => securityDomainMatches(plainHostName(url), rule));
  if (rules && !named(rules.allow) && (rules.blockAll || named(rules.deny))) {
    throw new Error(`Security Center blocked webpage request to ${url.hostname}.`);
  }
  return url;
}

/** Follows redirects by hand, since each can lead to a host that the rules block. */
export async function fetchWithWebPolicy(
  address: string,
  request: RequestInit,
  policy?: WebPolicy,
  checkTarget?: TargetCheck,
): Promise<Response> {
  let url = assertWebTargetAllowed(address, policy?.());
  for (let redirects = 0; ; redirects += 1) {
    const dispatcher = checkTarget && (await connectionsTo(await checkTarget(url)));
    const response = await fetch(url, { ...request, redirect: "manual", dispatcher } as RequestInit);
    if (!redirectStatuses.has(response.status)) return response;
    await response.body?.cancel();
    const location = response.headers.get("location");
    if (!location) throw new Error("Web redirect is missing its Location header.");
    if (redirects === mostRedirects) throw new Error("Web redirect limit exceeded.");
    // Headers are read byte by byte, but servers write addresses in UTF-8.
    const target = Buffer.from(location, "latin1").toString();
    url = assertWebTargetAllowed(new URL(target, url).href, policy?.());
  }
}
