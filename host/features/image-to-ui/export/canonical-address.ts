import { posix } from "node:path";

const isRemote = (address: string) => /^https?:\/\//i.test(address);
const privateHost = /^(?:localhost|127\.|10\.|192\.168\.|172\.(?:1[6-9]|2\d|3[01])\.|0\.|\[)/i;

/**
 * The one form of a reference that a page or a style sheet makes: an https address, or a path that begins with "./". Data
 * addresses and fragments are returned as they are. Fails for whatever an exported page must not name.
 */
export function canonical(reference: string, source: string): string {
  if (/^(?:data:|#)/i.test(reference)) return reference;
  if (/^(?:javascript|vbscript|file|blob):/i.test(reference) || reference.includes("\\")) refuseUnsafe();
  if (isRemote(source) || isRemote(reference) || reference.startsWith("//")) return remoteAddress(reference, source);
  if (/^[a-z][a-z\d+.-]*:/i.test(reference) || reference.startsWith("/")) refuseUnsafe();

  const path = posix.join(posix.dirname(source), reference.replace(/[?#].*$/s, ""));
  if (path === ".." || path.startsWith("../")) throw new Error("Offline export resource path traversal is not allowed");
  return `./${path}`;
}

function remoteAddress(reference: string, source: string): string {
  const url = URL.parse(reference, isRemote(source) ? source : "https://page.invalid/") ?? refuseUnsafe();
  if (url.username || url.password) throw new Error("Offline export resource URL credentials are not allowed");
  if (url.protocol !== "https:" || privateHost.test(url.hostname))
    throw new Error("Offline export private network resource URL is not allowed");
  return url.href;
}

function refuseUnsafe(): never {
  throw new Error("Offline export unsafe resource URL");
}
