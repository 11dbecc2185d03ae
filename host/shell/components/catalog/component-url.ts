/*
 * Joins the base address of a download source with a path from the catalog and refuses what leads
 * elsewhere. The path is checked first, then the base, then the joined result, and each refusal
 * throws.
 */
import { isIPv4, isIPv6 } from "node:net";
import { isLoopbackHost, isTrustedIntranetSource } from "../../updates/source/endpoints.ts";
import { requireRelativePath } from "./relative-paths.ts";

/**
 * The test for an address comes first, so a name like "10.example" does not count as private.
 */
export const isPrivateIpv4 = (host: string): boolean =>
  isIPv4(host) && /^(0|10|127|169\.254|172\.(1[6-9]|2\d|3[01])|192\.168)\./.test(host);

/** Judges addresses only: a name is never looked up. */
export function isPrivateHost(hostname: string): boolean {
  // The URL class keeps the brackets of an IPv6 host, which isIPv6 does not accept.
  const host = hostname.toLowerCase().replace(/^\[|\]$/g, "");
  return isIPv6(host) ? /^(::1$|fe80:|fc|fd)/.test(host) : isPrivateIpv4(host);
}

export function resolveComponentResourceUrl(
  baseUrl: string,
  relativeUrl: string,
  { allowTrustedIntranetHttp = false } = {},
): string {
  requireRelativePath(relativeUrl, "archive path");
  const base = new URL(baseUrl);
  // Without the final slash the last folder would be replaced: "/a/b" and "c" would give "/a/c".
  if (!base.pathname.endsWith("/")) base.pathname += "/";
  if (base.username || base.password) throw new Error("Component resource base URL must not contain credentials.");
  const mayUseHttp = isLoopbackHost(base.hostname) || (allowTrustedIntranetHttp && isTrustedIntranetSource(base));
  if (base.protocol !== "https:" && !(base.protocol === "http:" && mayUseHttp)) {
    throw new Error(
      "Component resource base URL must use HTTPS except for approved local fixtures and intranet sources.",
    );
  }
  if (base.protocol === "https:" && isPrivateHost(base.hostname)) {
    throw new Error("Component resource base URL must not target a private host.");
  }
  const url = new URL(relativeUrl, base);
  if (url.origin !== base.origin || !url.pathname.startsWith(base.pathname)) {
    throw new Error("Component resource archive escaped its target directory.");
  }
  return url.href;
}
