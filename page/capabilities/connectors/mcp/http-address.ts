/*
 * Decides whether an address typed for a server may be used, with checks that run from empty input
 * to the scheme and stop at the first that fails. The caller gets either the parsed URL or one
 * message, never both.
 */
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  empty: { "zh-CN": "请输入服务地址。", "en-US": "Enter a server address." },
  invalid: { "zh-CN": "请输入有效的 HTTPS 或 localhost 地址。", "en-US": "Enter a valid HTTPS or localhost address." },
  credentials: { "zh-CN": "服务地址不能包含凭据。", "en-US": "Server addresses cannot include credentials." },
  query: {
    "zh-CN": "服务地址不能包含查询参数或片段。",
    "en-US": "Server addresses cannot include query parameters or fragments.",
  },
  insecure: { "zh-CN": "请使用 HTTPS；仅 localhost 可使用 HTTP。", "en-US": "Use HTTPS, or HTTP only for localhost." },
});

const loopbackHosts = ["localhost", "127.0.0.1", "[::1]"];

/** Returns the parsed address, whose `href` is what is stored and compared, or what is wrong with it. */
export function validHttpUrl(value: string): { url: URL; error?: never } | { url?: never; error: string } {
  if (!value.trim()) return { error: t("empty") };
  const url = URL.parse(value.trim());
  if (!url) return { error: t("invalid") };
  if (url.username || url.password) return { error: t("credentials") };
  if (url.search || url.hash) return { error: t("query") };
  // hostname leaves out the port and keeps the brackets of an IPv6 address, as the list above
  // expects, so plain HTTP on localhost with port 3000 passes.
  const isAllowed = url.protocol === "https:" || (url.protocol === "http:" && loopbackHosts.includes(url.hostname));
  return isAllowed ? { url } : { error: t("insecure") };
}
