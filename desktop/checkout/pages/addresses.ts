// The browser can neither fetch registered schemes nor seek in them, so each is served by interception under an https
// origin of its own that no server answers. Host and pages go on using the scheme's own addresses.

const domain = "corvanta.localhost";

export const schemeOrigin = (scheme: string) => `https://${scheme}.${domain}`;

/** A local server of somebody else's may answer under the same names, but has a port or no https. */
export const isServedAddress = ({ protocol, host }: URL) => protocol === "https:" && host.endsWith(`.${domain}`);

/** "corvanta-media://video/a" → the https address under which the browser asks for it. */
export function servedAddress(own: string): string {
  const [scheme = "", rest = ""] = own.split("://", 2);
  return `${schemeOrigin(scheme)}/${rest}`;
}

export function ownAddress(served: string): string {
  if (!URL.canParse(served)) return served;
  const address = new URL(served);
  if (!isServedAddress(address)) return served;
  const scheme = address.hostname.slice(0, -domain.length - 1);
  return `${scheme}:/${served.slice(address.origin.length)}`;
}
