import type { PagesDeployResult } from "../../../../shared/publishing/runs.ts";
import { showsNetworkFailure } from "../wrangler/read-output.ts";
import { MAX_CAPTURED_OUTPUT_LENGTH } from "../wrangler/run-command.ts";

const MAX_NAME_LENGTH = 58;

export const DEPLOYMENT_RECORD = "DEPLOYMENT.md";

const failurePrefixes = {
  auth: "无法确认 Cloudflare 登录状态，请检测状态或重新授权后重试。",
  create: "创建 Pages 项目失败：",
  deploy: "上传到 Pages 失败：",
};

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

export function formatCloudflarePagesFailure(stage: keyof typeof failurePrefixes, rawOutput = ""): string {
  const output = rawOutput.trim();
  if (!showsNetworkFailure(output)) return failurePrefixes[stage] + (stage === "auth" ? "" : output);
  return [
    "无法连接 Cloudflare —— 这是网络问题，不是你站点或构建的问题。",
    "",
    "站点已在本地成功构建完成，失败发生在设备连接 Cloudflare 服务器这一步（连接超时/被中断）。",
    "",
    "请依次尝试：",
    "1. 直接重试——此类错误多为间歇性，重试一两次常可通过。",
    "2. 检查网络 / 开启稳定代理或 VPN 后重试——大陆/企业/校园网直连 Cloudflare 常被限速或拦截，本插件为系统直连，跨境不稳时易超时。",
    "3. 若持续失败，可在浏览器登录 Cloudflare Dashboard，用 Pages「直接上传」把本地 out/ 目录拖拽部署作为兜底。",
    "",
    `（原始报错：${output.replace(/\s+/g, " ").slice(0, 300)}）`,
  ].join("\n");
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
