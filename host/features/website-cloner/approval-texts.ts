/*
 * Words the detail text of two approval cards as Chinese sentences joined by newlines; a null URL
 * or workspace becomes a bracketed placeholder.
 */
import { GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES } from "./generation/game-prompts.ts";

export const WEBSITE_CLONER_LABEL = "Website Cloner";

export function buildWebsiteClonerEvidenceApprovalDetail(
  targetUrl: string | null,
  evidenceFiles: readonly string[],
): string {
  return [
    `目标站：${targetUrl ?? "（请求里没有网址）"}`,
    "批准后会用不带登录信息的隐藏浏览器，以桌面、平板和手机三种尺寸打开这个页面，截图，并下载它的图片和字体。",
    "这一步不改动工作区；看过截图后，生成项目还会再问你一次。",
    `随项目写入的取证文档：${evidenceFiles.join("、")}`,
  ].join("\n");
}

export function buildGameLiveDemoPreapprovalDetail(workspacePath: string | null): string {
  // The card's count and its names both come from this list, so they can't disagree.
  const files = GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES;
  return [
    "批准后将生成并写入一个能在浏览器里试玩的 Node/React/Vite 项目。",
    `目标工作区：${workspacePath ?? "（尚未选择）"}`,
    `共 ${files.length} 个文件：${files.join("、")}`,
    "如果要替换已有的文件，或写到工作区之外，会先列出它们再问你一次。",
  ].join("\n");
}
