/*
 * Holds the wording of the log settings in Simplified Chinese and English, so the code that draws
 * them can ask for a text by key. The first block serves the page as a whole: its intro, buttons,
 * recent log and recovery lead. The second describes the interface, task and evaluation logs, each
 * with a title, a `.purpose` and a `.when` under the same prefix. The last names the recording
 * states under `status.` and adds, for some pairs of log and state, a hint about what to do next.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Dotted keys are flat names, not nested objects, so renaming a prefix means changing each key
 * that carries it. The hints don't cover each pair: `backend` has one for `starting` and `off`,
 * `evaluation` also for `stopping` and `recording`, and `shell` has none, so `backend.recording`
 * is not a key that can be looked up. In `line` both languages must keep the placeholders
 * `{title}`, `{status}` and `{path}` spelled alike, while the punctuation around them may differ,
 * as the full-width Chinese brackets do. Both languages of an entry should change together.
 */
export const t = defineTexts({
  locations: { "zh-CN": "日志位置", "en-US": "Log locations" },
  intro: {
    "zh-CN": "反馈问题时，请按下面的说明提交对应的日志。",
    "en-US": "When you report a problem, send the log that fits it.",
  },
  sameRoot: {
    "zh-CN": "界面日志和任务日志在同一个文件夹里。",
    "en-US": "The interface log and the task log share a folder.",
  },
  noDiagnostics: { "zh-CN": "诊断信息尚未加载。", "en-US": "The diagnostics haven't been read yet." },
  line: { "zh-CN": "{title}（{status}）：{path}", "en-US": "{title} ({status}): {path}" },
  copyPath: { "zh-CN": "复制路径", "en-US": "Copy path" },
  "open.file": { "zh-CN": "打开所在文件夹", "en-US": "Open its folder" },
  "open.folder": { "zh-CN": "打开日志目录", "en-US": "Open the folder" },
  recent: { "zh-CN": "最近的界面日志", "en-US": "Recent interface log" },
  "recent.none": { "zh-CN": "还没有日志。", "en-US": "Nothing has been logged yet." },
  "recovery.lead": {
    "zh-CN": "一般用户无需使用；用于调试模型路由或重置会话状态。",
    "en-US": "Rarely needed: for debugging model routing or resetting a chat's state.",
  },

  shell: { "zh-CN": "界面日志", "en-US": "Interface log" },
  "shell.purpose": {
    "zh-CN": "记录窗口、界面渲染与前端异常。",
    "en-US": "Records the window, its drawing and its errors.",
  },
  "shell.when": {
    "zh-CN": "界面卡住、白屏、按钮没反应、显示错乱时提交这一份。",
    "en-US": "Send it when the window hangs, stays blank, ignores a button or looks wrong.",
  },
  backend: { "zh-CN": "任务日志", "en-US": "Task log" },
  "backend.purpose": {
    "zh-CN": "记录任务步骤、模型调用、审批与工具执行。",
    "en-US": "Records steps, model calls, approvals and tool runs.",
  },
  "backend.when": {
    "zh-CN": "任务不执行、卡在某一步、结果不对、模型报错时提交这一份。",
    "en-US": "Send it when a task doesn't run, gets stuck, ends wrongly or the model fails.",
  },
  evaluation: { "zh-CN": "评测日志", "en-US": "Evaluation log" },
  "evaluation.purpose": {
    "zh-CN": "保存完整模型请求、上下文和工具结果，供评测使用。",
    "en-US": "Keeps whole model requests, contexts and tool results for evaluation.",
  },
  "evaluation.when": {
    "zh-CN": "只有在需要评测或复现上下文问题时提交；它可能包含完整任务内容。",
    "en-US": "Send it only to evaluate or to reproduce a context problem; it may hold whole tasks.",
  },
  "evaluation.warning": {
    "zh-CN":
      "仅供评测和复现上下文问题使用，平时不要打开。打开后，每次模型请求的完整内容（对话、文件内容、工具结果）都会写进本机的评测日志目录，占用空间大，并可能包含敏感信息。用完请立即关闭。",
    "en-US":
      "Only for evaluation and for reproducing context problems. It writes every model request in full (conversation, file contents, tool results) to this computer, takes much space and may hold sensitive information. Turn it off right afterwards.",
  },

  "status.always": { "zh-CN": "持续记录", "en-US": "Always recording" },
  "status.recording": { "zh-CN": "正在记录", "en-US": "Recording" },
  "status.starting": { "zh-CN": "已开启，重启后开始记录", "en-US": "On after a restart" },
  "status.stopping": { "zh-CN": "正在记录，重启后关闭", "en-US": "Recording until a restart" },
  "status.off": { "zh-CN": "未开启", "en-US": "Off" },
  "status.offByDefault": { "zh-CN": "未开启（默认关闭）", "en-US": "Off (the default)" },
  "backend.starting": {
    "zh-CN": "请重启 Corvanta，然后重现一次问题，任务日志才会写入。",
    "en-US": "Restart Corvanta and reproduce the problem; only then is the task log written.",
  },
  "backend.off": {
    "zh-CN": "打开上面的「记录任务日志」开关并重启 Corvanta，再重现一次问题。当前目录里没有任务日志。",
    "en-US": "Turn this on, restart Corvanta and reproduce the problem. The folder holds no task log now.",
  },
  "evaluation.stopping": {
    "zh-CN": "已关闭评测日志，重启 Corvanta 后停止写入。",
    "en-US": "The evaluation log is off and stops when Corvanta restarts.",
  },
  "evaluation.recording": {
    "zh-CN": "评测结束后请到「高级：评测日志」里关掉它。",
    "en-US": "Turn it off here when the evaluation is over.",
  },
  "evaluation.starting": {
    "zh-CN": "请重启 Corvanta，评测日志才会写入。",
    "en-US": "Restart Corvanta; only then is the evaluation log written.",
  },
  "evaluation.off": {
    "zh-CN": "评测日志包含完整模型请求和工具结果，只在评测时开启。",
    "en-US": "It holds whole model requests and tool results. Turn it on only to evaluate.",
  },
});
