// What the browser shows when an authorization has ended. It loads nothing from anywhere.
import type { ServerResponse } from "node:http";
import type { Language } from "../../../../../shared/preferences/desktop-preferences.ts";
import { type TextCatalogue, textReader } from "../../../../../shared/text/texts.ts";

/**
 * Shared by the success line, the heading and the letter that stands in for the icon.
 */
const PRIMARY = "#006df6";

/**
 * The keys are the source of `Outcome`. A further outcome needs a colour here and, by the type of
 * `texts`, a title and a line there.
 */
const colours = { success: PRIMARY, cancelled: "#717982", failure: "#a53d35" };
export type Outcome = keyof typeof colours;

const texts: TextCatalogue<Outcome | `${Outcome}.line` | "label"> = {
  label: { "zh-CN": "Cloudflare 授权结果", "en-US": "Result of the authorization" },
  success: { "zh-CN": "授权成功", "en-US": "Authorized" },
  "success.line": {
    "zh-CN": "现在可以返回 Corvanta，继续使用 Cloudflare 连接器。",
    "en-US": "Return to Corvanta and go on with the Cloudflare connector.",
  },
  cancelled: { "zh-CN": "已取消授权", "en-US": "Authorization cancelled" },
  "cancelled.line": {
    "zh-CN": "你可以返回 Corvanta，稍后再连接。",
    "en-US": "You can return to Corvanta and connect later.",
  },
  failure: { "zh-CN": "授权未完成", "en-US": "Authorization not finished" },
  "failure.line": {
    "zh-CN": "请返回 Corvanta，重新发起连接。",
    "en-US": "Return to Corvanta and connect again.",
  },
};

/**
 * Must stay within Latin-1, because `btoa` throws on any character above U+00FF.
 */
const cloud = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><path fill="#f6821f" d="M24 70a16 16 0 0 1-2-31.9A22 22 0 0 1 64 34a18 18 0 0 1 8 36z"/></svg>`;

export interface PageLook {
  corvantaIconDataUrl?: string;
  /**
   * A function, so the language is the one in force when the page is made, not when the attempt
   * began.
   */
  language?(): Language;
}

export function respond(response: ServerResponse, outcome: Outcome, look: PageLook): void {
  // The browser may have hung up, or the answer may have been given already. Writing a head after
  // that would throw, so a second call does nothing.
  if (response.writableEnded || response.destroyed) return;
  // Only a failure answers 400; a cancelled authorization is a regular end and gets 200. The
  // policy allows just what the page uses, inline styles and images from data addresses, so a
  // script or a remote image added to the page wouldn't load.
  response
    .writeHead(outcome === "failure" ? 400 : 200, {
      "Content-Type": "text/html; charset=utf-8",
      "Cache-Control": "no-store",
      "Referrer-Policy": "no-referrer",
      "X-Content-Type-Options": "nosniff",
      "Content-Security-Policy":
        "default-src 'none'; img-src data:; style-src 'unsafe-inline'; base-uri 'none'; frame-ancestors 'none'; form-action 'none'",
      // A connection that the browser kept would bring the next attempt's callback to this attempt's server.
      Connection: "close",
    })
    .end(renderCloudflareAuthorizationPage(outcome, look));
}

function renderCloudflareAuthorizationPage(
  outcome: Outcome,
  { corvantaIconDataUrl: iconDataUrl = "", language = () => "zh-CN" }: PageLook,
): string {
  const t = textReader(texts, language);
  const status = t(outcome);
  // Only a PNG in base64 gets into the markup. Its alphabet has no quote or angle bracket, so the
  // value can't end the `src` attribute. Anything else falls back to the letter C.
  const mark = /^data:image\/png;base64,[A-Za-z0-9+/=]+$/.test(iconDataUrl)
    ? `<img src="${iconDataUrl}" width="72" height="72" alt="Corvanta">`
    : `<b role="img" aria-label="Corvanta" style="font-size:56px;color:${PRIMARY}">C</b>`;
  // The texts go in unescaped, which works because they come from the catalogue above. A text with
  // `<` or `&`, or one from elsewhere, would have to be escaped first.
  return `<!DOCTYPE html>
<html lang="${language()}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="referrer" content="no-referrer">
<title>${status} | Corvanta x Cloudflare</title>
<body style="margin:0;min-height:100vh;display:grid;place-items:center;background:#f7f8fa;color:#4a515a;font:16px/1.6 system-ui,sans-serif">
<section aria-label="${t("label")}" style="padding:32px;text-align:center">
  <div style="display:flex;align-items:center;justify-content:center;gap:24px">
    ${mark}<span aria-hidden="true">x</span>
    <img src="data:image/svg+xml;base64,${btoa(cloud)}" width="96" height="96" alt="Cloudflare">
  </div>
  <h1 style="color:${PRIMARY};font-size:28px">Corvanta x Cloudflare</h1>
  <p role="status" style="color:${colours[outcome]};font-size:20px;font-weight:600">${status}</p>
  <p>${t(`${outcome}.line`)}</p>
</section>`;
}
