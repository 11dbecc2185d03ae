/*
 * Gives texts that were recorded in one language in the other one. A text is first looked up whole
 * in the current language's table. If it isn't there, English tries the WeCom sentences, while
 * Chinese rewords an install prefix and then a command's ending, in that order. The ending's label
 * goes through the same table again, so a known command name is translated along with its outcome.
 * Text that no step recognizes comes back unchanged, which lets callers pass in names and foreign
 * output without checking them first.
 */
import type { Language } from "../../shared/preferences/desktop-preferences.ts";
import { RENDER_FAILURES } from "../../shared/video/render-failure.ts";
import { wecomSentenceInEnglish } from "../../shared/wecom/english.ts";
import { runtimeSentences } from "./runtime-sentences.ts";
import { currentLanguage } from "./texts.ts";

/** Records carry some texts in one language, whichever the user reads: what they say in the other one. */
const translations: Readonly<Record<Language, Readonly<Record<string, string>>>> = {
  "zh-CN": {
    ...runtimeSentences,
    "Library file access denied by Security Center.": "安全中心的文件规则不允许写入这个位置。",
    "Library file authority changed before write.": "写入之前，文件权限发生了变化。",
    Draft: "草稿",
    Ready: "就绪",
    Planning: "规划中",
    Executing: "执行中",
    Verifying: "验证中",
    "Awaiting approval": "等待批准",
    Completed: "已完成",
    Failed: "失败",
    Cancelled: "已取消",
    Paused: "已暂停",
    "Verifying command result": "正在验证命令结果",
    "Verification passed": "验证已通过",
    Stopping: "正在停止",
    Running: "运行中",
    Connected: "已连接",
    Fallback: "本地备用",
    Offline: "离线",
    "The last request could not reach the model service, or was cut off.":
      "最近一次请求未能连上模型服务，或中途断开了。",
    "The last request to the model service failed.": "最近一次模型请求失败了。",

    "Run command": "运行命令",
    "Write file": "写入文件",
    "Edit file": "修改文件",
    "Render video": "渲染视频",
    "Copy file": "复制文件",
    "Move file": "移动文件",
    "Copy folder": "复制目录",
    "Move folder": "移动目录",
    "Filesystem action": "文件操作",

    Interrupted: "操作中断",
    "Video render": "视频渲染",
    "Video render started": "开始渲染视频",
    "Video render complete": "视频渲染完成",
    "Video render partial": "视频只完成了一部分",
    "Video render cancelled": "视频渲染已停止",
    "Video render failed": "视频渲染失败",
    "Video render recovered": "已找回渲染好的视频",
    "Prompt Corvanta image started": "开始生成图片",
    "Prompt Corvanta image completed": "图片已生成",
    "Prompt Corvanta image failed": "图片生成失败",
    "Prompt Corvanta video started": "开始生成视频",
    "Prompt Corvanta video completed": "视频已生成",
    "Prompt Corvanta video failed": "视频生成失败",
    "The render produced no verified MP4 file.": "这次渲染没有得到可用的视频。",
    "Video render completed with partial verification.": "视频可以播放，但工程或预览页没有通过检查。",
    "Video render cancelled.": "视频渲染已停止。",
    "Video render failed.": "视频渲染失败。",
    "Preparing the confirmed video render.": "正在准备渲染。",
    "The Host completed the bounded render request.": "渲染已结束。",
    "The Host could not complete the bounded render request.": "渲染没能完成。",
    "The verified MP4 is ready to preview or open in its folder.": "视频已通过检查，可以播放，或在文件夹中打开。",
    [RENDER_FAILURES.scene_refused]: "模型写的场景没有通过安全检查，没有生成视频。",
    [RENDER_FAILURES.scene_threw]: "模型写的场景在绘制时出错，没有生成视频。",
    [RENDER_FAILURES.scene_hung]: "场景中有一帧迟迟画不完，没有生成视频。",
    [RENDER_FAILURES.scene_reached_out]: "场景试图加载素材以外的内容，已被拦下，没有生成视频。",
    [RENDER_FAILURES.blank_frame]: "第一帧、中间帧或最后一帧是一片纯色，没有生成视频。",
    [RENDER_FAILURES.browser_ended]: "绘制画面的浏览器意外退出，没有生成视频。启动 Corvanta 的终端中有它的输出。",
    [RENDER_FAILURES.material_changed]: "有图片或文件在确认之后被移动或修改了，没有生成视频。",
    [RENDER_FAILURES.stopped]: "渲染在完成之前停止了，没有生成视频。可在这个对话里输入 /clip-corvanta 打开后重新生成。",

    "Describe the first task.": "描述第一个任务。",
    "Select a project or describe the first task.": "选择一个项目，或描述第一个任务。",
    "Describe the next task to begin planning.": "描述下一个任务，然后开始规划。",
    "Create or open a thread to turn the shell into an active task runtime.": "新建或打开一个对话来开始任务。",
    "Review the proposed path and choose the first action.": "查看建议的步骤，并选择第一个操作。",
    "Wait for the current workspace action to finish.": "等待当前操作完成。",
    "Inspect the latest result and confirm whether to continue.": "检查最新结果，确认是否继续。",
    "Review the blocking action and decide whether to proceed.": "查看待批准的操作，决定是否继续。",
    "Start a follow-up task or open a new thread.": "继续提出要求，或新建一个对话。",
    "Inspect the blocking reason and choose a recovery action.": "查看原因，再决定如何恢复。",
    "Review the completed task.": "查看完成的任务。",
    "Review the failed task before retrying.": "查看失败的原因，然后重试。",
    "Start a new request when ready.": "准备好后可以提出新的要求。",
    "Resume the task when ready.": "准备好后可以继续任务。",
    "Wait for the current turn to exit.": "等待当前回合结束。",
    "Review the refreshed workspace context.": "查看刷新后的工作区。",
    "Continue with the local planner path.": "继续使用本地规划。",
    "Continue the task after clearing command history.": "命令历史已清除，可以继续任务。",

    "Approval is required before the next runtime action can continue.": "下一个操作需要你的批准。",
    "The latest runtime action failed.": "最近的操作失败了。",
    "Marked as failed by the user.": "你把对话标记为失败。",
    "Checkpoint restored": "已恢复检查点",
    "Paused by the user.": "你暂停了任务。",
    "No workspace is currently selected.": "当前没有选择工作区。",

    "A different expert is selected. This prompt stays queued as a separate follow-up after the current turn.":
      "已选择其他专家。这条提示会留在队列中，在当前轮次结束后单独处理。",

    "Workspace context was refreshed from disk.": "已从磁盘刷新工作区。",
    "A fresh thread was created and set as active.": "已新建对话并切换过去。",
    "Command history was cleared for this local shell.": "已清除命令历史。",
    "Provider routing was reset to the account's model.": "模型路由已重置为账户的模型。",
    "Provider routing was reset to local fallback.": "模型路由已重置为本地备用。",

    "Failed to boot the desktop workbench": "无法启动工作台",
    "Failed to create a new session from the selected workspace": "无法在所选工作区中新建对话",
    "Failed to delete the selected thread": "无法删除对话",
    "Failed to remove the project": "无法移除项目",
    "Failed to disconnect Velmora": "无法退出 Velmora",
    "Failed to load the workbench": "无法读取工作台",
    "Failed to open Velmora": "无法打开 Velmora",
    "Failed to open the selected thread": "无法打开对话",
    "Failed to refresh compacted context": "无法刷新压缩后的上下文",
    "Failed to refresh completed task": "无法刷新完成的任务",
    "Failed to refresh the thread list": "无法刷新对话列表",
    "Failed to rename the selected thread": "无法重命名对话",
    "Failed to save desktop preferences": "无法保存设置",
    "Failed to save Developer Mode settings": "无法保存高级功能设置",
    "Failed to save language preference": "无法保存语言设置",
    "Failed to save MCP registry": "无法保存 MCP 服务",
    "Failed to save provider settings": "无法保存模型服务设置",
    "Failed to save web search relay settings": "无法保存联网搜索中转设置",
    "Failed to test MCP route": "无法测试 MCP 服务",
    "Failed to test provider connection": "无法测试模型服务连接",
    "Failed to test web search relay": "无法测试联网搜索中转",
    "Failed to update the Velmora model preference": "无法切换模型",
    "Failed to select a project for the new session": "无法为新对话选择项目",
    "Failed to switch workspace": "无法切换工作区",
    "Recovery action failed": "恢复操作失败",
    "Failed to open the panel": "无法打开面板",

    "Velmora connected.": "已连接 Velmora。",
    "Unsaved provider changes.": "服务商的改动尚未保存。",
    "Provider settings saved.": "服务商设置已保存。",
    "Provider settings could not be saved.": "服务商设置未能保存。",
    "Developer mode settings saved.": "高级功能设置已保存。",
    "Developer settings could not be saved.": "高级功能设置未能保存。",
    "Web search relay settings saved.": "中转设置已保存。",
    "MCP registry saved.": "MCP 服务已保存。",
    "MCP registry could not be saved.": "MCP 服务未能保存。",
    "MCP test completed.": "MCP 检查已完成。",
    "MCP test failed.": "MCP 检查失败。",
    "MCP invocation completed.": "MCP 调用检查已完成。",
    "MCP invocation failed.": "MCP 调用检查失败。",

    You: "你",
    "built-in": "内置",
    Thinking: "正在思考",
    "Running command": "正在运行命令",
    Working: "正在工作",
  },
  "en-US": {
    "Prompt Corvanta image started": "Image started",
    "Prompt Corvanta image completed": "Image ready",
    "Prompt Corvanta image failed": "Image failed",
    "Prompt Corvanta video started": "Video started",
    "Prompt Corvanta video completed": "Video ready",
    "Prompt Corvanta video failed": "Video failed",
    操作中断: "Interrupted",
    内容确认: "Content review",
    交付未完成: "The delivery is incomplete",
    本地文件系统操作审批: "Local filesystem action approval",
    安装列出的技能: "Install the listed skills",
    安装或启用列出的技能: "Install or enable the listed skills",
    整理资料并入库: "Add documents to your knowledge base",
    "没有可入库的资料。": "There is nothing to add.",
    "DOZ Ariz 写入审批": "DOZ Ariz write approval",
    "PPT Corvanta 阶段 1/3": "PPT Corvanta, step 1 of 3",
    "PPT Corvanta 阶段 2/3": "PPT Corvanta, step 2 of 3",
    "PPT Corvanta 阶段 3/3": "PPT Corvanta, step 3 of 3",
    正在等待压缩上下文: "Waiting to compact the context",
    正在等待重试压缩上下文: "Waiting to compact the context again",
    正在重试压缩上下文: "Compacting the context again",
    "用量已刷新。": "The usage is up to date.",
    "暂时无法同步用量。": "The usage can't be read at the moment.",
    "大模型接口尚未配置，请配置后重试": "No model is set up yet. Set one up, then try again.",
    知识库检索范围: "How your knowledge base was searched",
    "本次未能完整读取知识库资料，请检查资料和检索设置；不能据此判断记忆不存在。":
      "The knowledge base could not be read in full, so it may hold more than was found. Check its documents and search settings.",
    "已核对本地资料：当前知识库没有可搜索的记忆。": "The knowledge base holds nothing to search yet.",
    "本次使用本地文字检索，未找到相关线索；语义检索尚未启用或暂不可用，不代表从未保存过这些信息。":
      "A search by words found nothing. Search by meaning is off or unavailable, so it may be stored in other words.",
    "本次使用本地文字检索；语义检索尚未启用或暂不可用。": "Searched by words. Search by meaning is off or unavailable.",
    "本次使用语义与本地文字混合检索。": "Searched by meaning and by words.",
    "本次使用语义检索。": "Searched by meaning.",
    飞书文档已创建: "Feishu document created",
    飞书文档未创建: "Feishu document not created",
    飞书创建待核查: "Check Feishu for the document",
    企业微信操作待核查: "Check WeCom",
    操作准备失败: "The action could not be prepared",
    "请核对操作目标后重新发起。": "Check what the action is for, then ask again.",
    正在排队: "Waiting in line",
    "任务会在可用执行槽中开始。": "It begins as soon as there is room.",
    生成已完成: "Finished",
    "预览或保存作品。": "Preview or save the result.",
    生成未成功: "Not made",
    "可查看原任务状态；请勿重复提交未知扣费任务。":
      "Look at the order's state. Don't repeat an order that may have been charged.",
    正在生成: "Being made",
    "等待原任务完成。": "Wait for the order to finish.",
    视频正在排队: "Video waiting in line",
    "任务会在可用执行槽中自动开始。": "It begins by itself as soon as there is room.",
    视频生成失败: "Video failed",
    "检查参考素材和视频次数后重试。": "Check the references and your remaining videos, then try again.",
    正在生成视频: "Making the video",
    "安装 Node.js LTS 后重新发起构建验证。": "Install Node.js LTS, then verify the build again.",
    "本机未检测到 npm，无法执行 npm install / npm run build。":
      "npm isn't installed, so that the project can't be built.",
    "在项目目录运行 npm install 与 npm run build 完成构建验证后，方可发布。":
      "Run npm install and npm run build in the project folder before you publish it.",
    "原任务材料已保留，请检查错误后重试。": "What the task had is kept. Look at the error, then try again.",
    任务已中断: "Task interrupted",
    "检查已保留的结果后重试。": "Look at what is there, then try again.",
    "已开始执行的原任务没有可安全重放的检查点。": "The task had begun and can't be repeated safely.",
    等待用户授权: "Waiting for authorization",
    "请完成企业微信授权，生效后自动继续当前任务。":
      "Complete the WeCom authorization. The task goes on by itself afterwards.",
  },
};

/** A text may be foreign, such as a file's name, and "constructor" is one too. */
function fixedText(text: string): string | undefined {
  // The outer key is the language to show, not the one the text is written in: the zh-CN table is
  // keyed mainly by English sentences and the en-US table by Chinese ones. It is chosen anew at
  // each lookup, so a change of language takes effect with the next call, but text already on the
  // page stays until it is asked for again.
  const fixed = translations[currentLanguage()];
  // A plain lookup would also find what objects inherit and return a function where a string is
  // promised. A miss gives undefined and not the text itself, because both callers need to tell
  // the two apart: translated goes on to its sentence rules, and outcomeInChinese falls back to
  // the label it has.
  return Object.hasOwn(fixed, text) ? fixed[text] : undefined;
}

/** A fixed text in the user's language; any other text as it is. */
export const translated = (text: string): string =>
  fixedText(text) ??
  (currentLanguage() === "en-US" ? wecomSentenceInEnglish(text) || text : outcomeInChinese(installInChinese(text)));

/**
 * The keys have to match the kinds named in the pattern of installInChinese. A kind added to the
 * pattern alone would put the word "undefined" into the sentence, since the index type doesn't
 * reveal a missing key.
 */
const installable: Readonly<Record<string, string>> = { Python: "Python 依赖", Node: "Node 依赖", runtime: "运行环境" };

/** The host's offers name what they install. */
function installInChinese(text: string): string {
  // Only the prefix is replaced, so the dependency's name and any ending stay for
  // outcomeInChinese. "Install Python dependency: tabulate finished successfully." becomes "安装
  // Python 依赖 tabulate finished successfully.", and the next step turns the ending into "已完成。".
  // That is why this runs first: afterwards the label is already Chinese and needs no entry in the
  // table. Text without the prefix passes through unchanged.
  return text.replace(/^Install (Python|Node|runtime) dependency: /, (_, kind: string) => `安装 ${installable[kind]} `);
}

/**
 * Group 1 is the command's label in each pattern, and group 2, where there is one, is the detail
 * that the Chinese repeats as $2. The greedy label reaches to the last possible ending, so a name
 * that contains such words itself stays whole. In the first four patterns the dot stops at a line
 * break, so text of several lines doesn't match them. The last one has the s flag because a
 * failure message may span lines, and it names its labels because " failed: " can occur in the
 * middle of ordinary text.
 */
const outcomes: readonly [pattern: RegExp, told: string][] = [
  [/^(.+) finished successfully\.$/, "已完成。"],
  [/^(.+) finished with exit code (-?\d+)\.$/, "失败，退出代码 $2。"],
  [/^(.+) was stopped before it finished\.$/, "在完成之前被停止。"],
  [/^(.+) timed out after (\d+)s\.$/, "超过 $2 秒的时限，已停止。"],
  [/^((?:Write|Edit|Copy|Move) (?:file|folder)|Filesystem action) failed: (.+)$/s, "失败：$2"],
];

/** How a command ended, behind its name. */
function outcomeInChinese(text: string): string {
  // The first pattern that fits decides, and the rest aren't tried. None of them may get the g
  // flag: exec would then remember its position between calls, and a later text could be missed.
  for (const [pattern, told] of outcomes) {
    // Group 1 can't match an empty string, so a missing label means that the pattern didn't fit,
    // and the loop goes on.
    const label = pattern.exec(text)?.[1];
    // The pattern covers the whole text, so replace leaves only the told part with its $2 filled
    // in, and the label has to be put back in front. For "Run command finished with exit code 3."
    // the label is "Run command", the table gives "运行命令", and the rest becomes "失败，退出代码 3。". A
    // label without an entry, such as a user's own command or an install already reworded, is kept
    // as it is.
    if (label) return `${fixedText(label) ?? label}${text.replace(pattern, told)}`;
  }
  // Reached by text without a known ending. "42 tests finished" returns untouched, and an install
  // offer that hasn't run yet keeps its Chinese prefix and its name.
  return text;
}
