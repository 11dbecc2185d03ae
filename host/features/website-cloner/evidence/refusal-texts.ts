import type { WebsiteClonerCrawlability } from "../capture/capture-records.ts";

const reasonTexts = new Map([
  ["challenge-wall", "目标网站启用了人机验证/反爬安全策略，浏览器无法取得真实页面内容"],
  ["login-wall", "目标页面需要登录后才能访问"],
  ["error-page", "目标返回错误页（如 4xx/5xx）"],
  ["blank-screenshot", "页面渲染为空白，无可复刻内容"],
  ["empty-capture", "未能采集到任何有效素材/区块"],
]);

const websiteClonerCrawlabilityReasonText = (reason: string) =>
  reasonTexts.get(reason) ?? `目标站返回无法复刻的访问限制：${reason}`;

export function buildWebsiteClonerCrawlabilityBlockedReason(crawlability?: WebsiteClonerCrawlability | null): string {
  const reasons = crawlability?.reasons.length ? crawlability.reasons : ["empty-capture"];
  const found = reasons.map(websiteClonerCrawlabilityReasonText).join("；");
  return `无法复刻该网站：目标站点存在安全策略/访问限制，爬取被拦截。检测到：${found}。已停止生成，避免产出与目标不符的半成品。你可以换一个可公开访问的目标站重试。`;
}
