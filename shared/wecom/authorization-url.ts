import { wecomHosts } from "./hosts.ts";

const authorizationHosts = [wecomHosts.work, wecomHosts.openWork];

/** Shown when the service gives no link of its own. */
export const WECOM_AUTHORIZATION_HELP_URL = `https://${wecomHosts.openWork}/help2/pc/21676`;

/** True for a link that may be stored, shown or opened as a WeCom authorization. */
export function isWecomAuthorizationUrl(value: unknown): value is string {
  if (typeof value !== "string" || value.length > 8192 || /[\s\p{Cc}]/u.test(value)) return false;
  const url = URL.parse(value);
  // `host` holds the port, unless that is the default one.
  return (
    url?.protocol === "https:" && url.username === "" && url.password === "" && authorizationHosts.includes(url.host)
  );
}

/** Returns the first link to a login's QR code in the text, normalised. */
export function parseWecomAuthorizationUrl(text: string): string | null {
  const isQrLink = ({ origin, pathname, searchParams }: URL) =>
    origin === `https://${wecomHosts.work}` && pathname === "/ai/qc/gen" && Boolean(searchParams.get("scode"));
  const links = (text.match(/https:\/\/[^\s"'<>]+/g) ?? []).flatMap((link) => URL.parse(link) ?? []);
  return links.find(isQrLink)?.href ?? null;
}
