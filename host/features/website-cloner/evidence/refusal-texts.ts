import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import type { WebsiteClonerCrawlability } from "../capture/capture-records.ts";

const texts = {
  "challenge-wall": {
    "zh-CN": "目标网站启用了人机验证/反爬安全策略，浏览器无法取得真实页面内容",
    "en-US": "the site checks whether its visitor is human, and shows the browser nothing else",
  },
  "login-wall": { "zh-CN": "目标页面需要登录后才能访问", "en-US": "the page asks its visitors to sign in" },
  "error-page": {
    "zh-CN": "目标返回错误页（如 4xx/5xx）",
    "en-US": "the site answered with an error page, such as “not found”",
  },
  "blank-screenshot": {
    "zh-CN": "页面渲染为空白，无可复刻内容",
    "en-US": "the page is blank, and there is nothing to clone",
  },
  "empty-capture": { "zh-CN": "未能采集到任何有效素材/区块", "en-US": "no sections or pictures were found" },
  blocked: {
    "zh-CN":
      "无法复刻该网站：目标站点存在安全策略/访问限制，爬取被拦截。检测到：{found}。已停止生成，避免产出与目标不符的半成品。你可以换一个可公开访问的目标站重试。",
    "en-US": "This site can't be cloned, since it restricts access: {found}. Try one that is open to everybody.",
  },
  unusable: {
    "zh-CN": "无法复刻该网页：{found}。请检查网址后重试。",
    "en-US": "This page can't be cloned: {found}. Check the address, and try again.",
  },
  noAddress: {
    "zh-CN": "请求里没有要复刻的网址。请带上网址再试，例如：复刻 https://example.com",
    "en-US": "The request names no site. Try again with its address, for example: clone https://example.com",
  },
  unreachable: { "zh-CN": "无法打开目标站：{reason}", "en-US": "The site couldn't be opened: {reason}" },
  insufficient: {
    "zh-CN": "采集到的内容不足以复刻这个页面，已停止生成。{reason}",
    "en-US": "Too little of the page could be read to clone it. {reason}",
  },
};

export const refusalTexts = (language: Language) => textReader(texts, () => language);

export function buildWebsiteClonerCrawlabilityBlockedReason(
  { reasons }: WebsiteClonerCrawlability,
  language: Language,
): string {
  const t = refusalTexts(language);
  const found = reasons.map((reason) => t(reason)).join(language === "zh-CN" ? "；" : "; ");
  return t(reasons.some((reason) => reason.endsWith("-wall")) ? "blocked" : "unusable", { found });
}
