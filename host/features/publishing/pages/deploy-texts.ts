import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { PagesDeployResult } from "../../../../shared/publishing/runs.ts";
import { type TextCatalogue, textReader } from "../../../../shared/text/texts.ts";
import { showsNetworkFailure } from "../wrangler/read-output.ts";
import { MAX_CAPTURED_OUTPUT_LENGTH } from "../wrangler/run-command.ts";

const MAX_NAME_LENGTH = 58;

export const DEPLOYMENT_RECORD = "DEPLOYMENT.md";

const texts = {
  "no-wrangler": {
    "zh-CN": "Cloudflare 部署运行时未就绪：未找到打包的 wrangler。",
    "en-US": "The Cloudflare runtime isn't ready: wrangler wasn't found.",
  },
  auth: {
    "zh-CN": "无法确认 Cloudflare 登录状态，请检测状态或重新授权后重试。",
    "en-US": "The Cloudflare sign-in can't be confirmed. Check the status or authorize again, then retry.",
  },
  create: { "zh-CN": "创建 Pages 项目失败：{output}", "en-US": "The Pages project wasn't created: {output}" },
  deploy: { "zh-CN": "上传到 Pages 失败：{output}", "en-US": "The upload to Pages failed: {output}" },
  network: {
    "zh-CN": `无法连接 Cloudflare —— 这是网络问题，不是你站点或构建的问题。

站点已在本地成功构建完成，失败发生在设备连接 Cloudflare 服务器这一步（连接超时/被中断）。

请依次尝试：
1. 直接重试——此类错误多为间歇性，重试一两次常可通过。
2. 检查网络 / 开启稳定代理或 VPN 后重试——大陆/企业/校园网直连 Cloudflare 常被限速或拦截，本插件为系统直连，跨境不稳时易超时。
3. 若持续失败，可在浏览器登录 Cloudflare Dashboard，用 Pages「直接上传」把本地 out/ 目录拖拽部署作为兜底。

（原始报错：{output}）`,
    "en-US": `Cloudflare can't be reached. The network is at fault, not your site or its build.

The site was built on this computer. The connection to Cloudflare's servers timed out or was cut.

Try these in turn:
1. Try again. Such failures often pass after a moment.
2. Check your network, or use a stable proxy or VPN. Company and campus networks often slow or block Cloudflare.
3. If it keeps failing, sign in to the Cloudflare dashboard and drop the local out/ folder on Pages' direct upload.

(Original error: {output})`,
  },
} satisfies TextCatalogue;

/** Every deploy makes a project of its own. */
export function createFreshCloudflarePagesProjectName(input: string, timestamp = Date.now()): string {
  const suffix = timestamp.toString(36);
  const slug = input
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-/, "");
  const base = slug.slice(0, MAX_NAME_LENGTH - suffix.length - 1).replace(/-$/, "");
  return `${base || "corvanta-pages"}-${suffix}`;
}

export function formatCloudflarePagesFailure(
  failure: Exclude<keyof typeof texts, "network">,
  language: Language,
  rawOutput = "",
): string {
  const t = textReader(texts, () => language);
  const output = rawOutput.trim();
  return showsNetworkFailure(output)
    ? t("network", { output: output.replace(/\s+/g, " ").slice(0, 300) })
    : t(failure, { output });
}

export function deploymentRecord(result: PagesDeployResult, output: string): string {
  return [
    "# Cloudflare Pages Deployment",
    "",
    `- Project: ${result.projectName}`,
    `- Source kind: ${result.sourceKind}`,
    `- Source origin: ${result.sourceOrigin}`,
    `- Source path: ${result.sourcePath}`,
    `- Source HTML: ${result.sourceHtmlPath ?? "n/a"}`,
    `- Build command: ${result.buildCommand ?? "n/a"}`,
    `- Build output directory: ${result.buildOutputDirectory ?? "n/a"}`,
    `- Public directory: ${result.publicDirectory}`,
    `- URL: ${result.url}`,
    `- Smoke status: ${result.smokeStatus}`,
    `- Deployed at: ${new Date().toISOString()}`,
    "",
    "## Redeploy",
    "",
    "```powershell",
    `wrangler pages deploy "${result.publicDirectory}" --project-name ${result.projectName}`,
    "```",
    "",
    "## Wrangler output",
    "",
    "```text",
    output.slice(0, MAX_CAPTURED_OUTPUT_LENGTH),
    "```",
  ].join("\n");
}
