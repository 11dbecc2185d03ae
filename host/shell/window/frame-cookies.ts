import type { ResponseHeaders } from "../../../desktop/desktop-runtime.ts";

/** The outside sites that plugin panels show in frames; each panel brings its own. */
export const EXTERNAL_BROWSER_PLUGIN_URL_PATTERNS: readonly string[] = [];

/** A cookie that the browser also keeps for a site shown inside another one's page. */
export function makeIframeCompatibleSetCookie(cookie: string): string {
  const [pair = "", ...attributes] = cookie.split(";").map((part) => part.trim());
  const kept = attributes.filter((attribute) => !/^(samesite\b|secure$)/i.test(attribute));
  return [pair, ...kept, "SameSite=None", "Secure"].join("; ");
}

export function registerExternalBrowserPluginCookieCompat(headers: ResponseHeaders): void {
  headers.rewriteCookies(EXTERNAL_BROWSER_PLUGIN_URL_PATTERNS, makeIframeCompatibleSetCookie);
}
