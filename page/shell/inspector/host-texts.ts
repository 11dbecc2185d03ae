// The host words its outlines in English; these are the Chinese forms of the texts that it writes most.
import { localizeApprovalTitle } from "../../approvals/approval-texts.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { currentLanguage } from "../../texts/texts.ts";

/**
 * Keys are matched as whole strings, so case, punctuation and the final full stop all count:
 * "Retry safely" is found, "Retry safely." is not. A text whose wording differs at all from its
 * key therefore misses this table and goes on to the general translation in hostText. Being a Map,
 * it finds only the entries listed here; a lookup in a plain object would also find inherited
 * names such as "constructor". Texts with a changing part, such as a label or a branch, can't be
 * listed here and belong in the sentence patterns below.
 */
const texts = new Map(
  Object.entries({
    "Confirm the current branch and whether the working tree is already dirty.":
      "确认当前分支，以及是否已有未提交的改动。",
    "See whether the task should build on existing uncommitted changes.": "看看任务是否要接着已有的改动进行。",
    "Find the code paths most likely related to the requested review.": "找出与本次审查最相关的代码。",
    "Search for the feature, error string, or failing module referenced in the prompt.":
      "搜索提示中提到的功能、错误信息或模块。",
    "Validate the project after editing or when reviewing likely breakage.":
      "修改之后或怀疑有问题时，验证项目能否构建。",
    "Run a quick verification build after the last command.": "在上一条命令之后快速构建一次。",
    "Confirm exactly what changed before continuing or committing.": "继续或提交之前，确认改了什么。",
    "Check branch state and remaining uncommitted changes.": "检查分支状态和尚未提交的改动。",
    "No standard verification command was detected for this workspace.": "没有在这个工作区中找到常规的验证命令。",
    "Retry a basic build to narrow the failing area.": "重新构建，以缩小出错的范围。",
    "Review workspace state before retrying a failed loop step.": "重试之前先查看工作区的状态。",

    "Already changed in the working tree.": "已有未提交的改动。",
    "Matches keywords from the current task.": "与当前任务的关键词相符。",
    "Likely entry point or top-level file in the selected workspace.": "可能是入口文件或顶层文件。",
    "Nearby workspace file worth inspecting before implementation.": "动手之前值得一看的相邻文件。",

    "Capture the task, inspect the workspace, and prepare an execution path.": "明确任务，查看工作区，再准备执行步骤。",
    "Verification passed. Review the result and choose the next work item.": "验证已通过。查看结果，再决定下一项工作。",
    "Run the project build or typecheck to actually verify the workspace.": "运行构建或类型检查，才能真正验证项目。",
    "Verification failed. Inspect the result and recover before continuing.": "验证未通过。查看结果，修复后再继续。",
    "Before command execution": "运行命令之前",
    "Before verification agent": "验证之前",
    "Confirm scope": "确认范围",
    "Lock the first slice of work before changing files.": "修改文件之前，先定下第一步要做什么。",
    "Inspect workspace": "查看工作区",
    "Choose a project and review the likely files before executing.": "执行之前，选择项目并查看相关文件。",
    "Scope the first change": "确定第一处改动",
    "Choose one concrete file or flow to modify before broadening the task.": "先选定一个文件或流程，再扩大范围。",
    "Validate repository state": "核对仓库状态",
    "No git repository detected, so rely on manual file review before editing.":
      "这里不是 Git 仓库，修改之前请自行核对文件。",
    "Run a verification pass": "验证一遍",
    "Build, test, or at least inspect the affected path before calling the task done.":
      "结束之前，构建、测试，或至少查看受影响的部分。",
    "Look for regressions": "留意功能退化",
    "Prioritize behavior changes, hidden assumptions, and missing tests over style issues.":
      "先看行为变化、隐含假设和缺失的测试，再看风格。",
    "Reproduce before patching": "先复现，再修复",
    "Confirm the failing path or symptom before deciding on the fix.": "确定修法之前，先确认出错的路径或现象。",
    "Inspect command output": "查看命令输出",
    "Confirm whether the previous command outcome matches the task intent.": "确认上一条命令的结果是否符合任务的意图。",
    "Validate workspace state": "核对工作区状态",
    "Review changed files and branch state before selecting the next action.":
      "决定下一步之前，查看改动的文件和分支状态。",
    "Choose next loop step": "决定下一步",
    "Continue execution, rewind, or prepare commit based on verification findings.":
      "根据验证结果继续执行、回退或准备提交。",

    "Workspace picker and recent projects": "选择工作区与最近的项目",
    "Persistent task threads with history": "保留历史的任务对话",
    "Plan panel with execution timeline": "计划与执行时间线",
    "Suggested command execution and output trail": "运行建议的命令并保留输出",
    "Developer mode with gated labs": "开发者模式与实验功能",
    "Multi-provider settings for future LLM routing": "多个模型供应商的设置",
    "Session history plus diff and commit helper": "对话历史、改动摘要与提交助手",

    "Shell foundation": "基础界面",
    "Backend integration": "接入后端",
    "Task loop persistence": "保存任务进度",
    "Developer workflow": "开发流程",
    "Capture task intent": "明确任务",
    "Draft plan and scope": "拟定计划与范围",
    "Prepare execution path": "准备执行步骤",
    "Review and iterate": "检查并改进",
    "Select command from runbook": "选择命令",
    "Execute inside workspace": "在工作区中执行",
    "Run verification loop": "验证结果",
    "Choose next task step": "决定下一步",
    "Inspect failure and recover": "查看失败原因并恢复",
    "Retry the loop safely": "稳妥地重试",
    "Review workspace changes": "查看工作区的改动",
    "Prepare commit message": "准备提交说明",
    "Create local commit": "创建本地提交",
    "Continue next task": "继续下一项任务",
    "Interpret request": "理解要求",
    "Refresh execution plan": "更新执行计划",
    "Prepare GUI output": "准备显示结果",
    "Ready to surface updated plan, signals, and conversation history in the shell.":
      "更新后的计划、状态和对话即将显示。",
    "Capture command output": "记录命令输出",
    "Refresh workspace context": "刷新工作区",
    "Updated files, git status, and execution guidance after the command finished.":
      "命令结束后，已更新文件、Git 状态和执行建议。",
    "Verification feedback loop": "验证反馈",

    "Capture verified outcome": "记录验证结果",
    "Document the successful verification result in the thread.": "在对话中记下验证已通过。",
    "Choose next task": "选择下一项任务",
    "Open a new thread or continue with the next planned slice.": "新建对话，或继续计划中的下一步。",
    "Inspect failing verification": "查看未通过的验证",
    "Read command output and identify the blocking issue.": "阅读命令输出，找出问题所在。",
    "Recover and retry": "修复后重试",
    "Use recovery actions or another loop step before continuing.": "继续之前先修复，或再试一步。",
    "Inspect failure output": "查看失败的输出",
    "Read stdout and stderr before deciding on the next command.": "决定下一条命令之前，先看输出和错误信息。",
    "Check repository or file state before retrying the loop.": "重试之前，检查仓库或文件的状态。",
    "Retry safely": "稳妥地重试",
    "Use recovery commands or a safer follow-up action before resuming the main task.":
      "回到主任务之前，先修复，或换一个更稳妥的做法。",
    "Verification completed successfully and the thread is ready for the next task.":
      "验证已通过，可以开始下一项任务。",
    "Verification failed; recovery and retry are required before continuing.": "验证未通过，需要修复后重试。",
    "Print local read result": "显示读取结果",
    "Captured grounded read or web route output without triggering repository verification.":
      "已记录读取的内容，无需验证仓库。",
    "Commit helper": "提交助手",
    "Stage tracked changes": "暂存改动",
    "Added current workspace changes for commit.": "已暂存工作区当前的改动。",
    "Commit failed. Review output and retry after fixes.": "提交失败。查看输出，修复后重试。",
    "No git repository is available for this workspace.": "这个工作区不是 Git 仓库。",
    "Draft created. The next prompt will shape plan, execution, and review output.": "草稿已创建，发送提示后开始。",
    "Ready for the first task.": "等待第一个任务。",
    "Capture repo context": "了解仓库",
    "Prepare commit helper": "准备提交",
    "Stage review workflow": "准备审查",
    "Validate output trail": "核对输出",
    "Interpret grounded fetch/read request": "理解读取要求",
    "Execute grounded read route": "读取内容",
    "Print grounded result into thread": "在对话中显示结果",
    "Inspect local request shape": "查看要求",
    "Choose follow-up action": "决定后续操作",
    "Write generated file": "写入生成的文件",
    "Detect runnable artifact": "检查能否运行",
    "Approve one-time run": "批准运行一次",
    "Run generated file": "运行生成的文件",
    "Capture run output": "记录运行输出",
    "Review workspace context in the desktop shell": "查看工作区",
  }),
);

/**
 * Sentences with one changing part, which the first capture group picks out; further groups would
 * be ignored. Labels go through hostText again, since they may be host texts themselves, while
 * tasks, branches, projects and commit messages are inserted as they are. Patterns without a
 * closing $ drop the rest of the sentence: "Verification pass after Retry safely: see output"
 * keeps only "Retry safely" and gives “稳妥地重试”之后 with the fixed ending. The s flag lets a task,
 * topic or message run over several lines. Don't add a g flag: exec would then remember its
 * position between calls and miss matches.
 */
const sentences: readonly [pattern: RegExp, word: (subject: string) => string][] = [
  [/^\w+ (?:mode )?focus for .+?: (.*)$/s, (task) => `当前任务：${task}`],
  [/^Verification pass after (.+?): /, (label) => `“${hostText(label)}”之后：查看输出，核对仓库状态，再决定是否继续。`],
  [/^Recovery loop after (.+?): /, (label) => `“${hostText(label)}”失败之后：查看原因，核对仓库状态，再重试。`],
  [/^Latest task focus: (.*)$/s, (task) => `当前任务：${task}`],
  [/^Approval requested for (.+)\.$/, (label) => `已请求批准：${hostText(label)}`],
  [/^Created commit with message "(.*)"\.$/s, (message) => `已创建提交“${message}”。`],
  [/^Check branch (.+) and confirm whether/, (branch) => `检查分支 ${branch}，确认是否保留已有的改动。`],
  [/^Parsed the latest prompt for (.+)\.$/, (project) => `已读取关于 ${project} 的最新要求。`],
  [/^Reframed the next engineering steps around "(.*)"\.$/s, (topic) => `已围绕“${topic}”调整后续步骤。`],
  [/^(.+?) finished and verified: /, (label) => `${hostText(label)}已完成，并已核对。`],
];

/**
 * Gives the wording of a host text in the current language. For Chinese it tries the sentence
 * patterns, then the table of fixed texts, then the general translations, so an unlisted text
 * still gets an attempt. It calls itself through the label patterns; that ends because a captured
 * label is shorter than the sentence around it. For example, "Approval requested for Inspect
 * workspace." yields the label "Inspect workspace", which the table turns into 查看工作区, giving
 * 已请求批准：查看工作区.
 */
export function hostText(text: string): string {
  // Both tables in this module hold Chinese only, so any other language passes them by. Here the
  // approval wording is applied before the fixed translations, the reverse of the order used for
  // Chinese below.
  if (currentLanguage() !== "zh-CN") return translated(localizeApprovalTitle(text));
  // The first match wins, so order matters where two patterns fit. "Verification pass after Build
  // finished and verified: ok" fits both the second pattern and the last; the second takes it,
  // with "Build finished and verified" as its label.
  for (const [pattern, word] of sentences) {
    // No match gives null, which the optional chaining turns into undefined. The lazy groups stop
    // at the first colon and space: "Review mode focus for demo: Fix: tests" yields "Fix: tests".
    const subject = pattern.exec(text)?.[1];
    // Compared with undefined because an empty capture is still a match: "Latest task focus: "
    // with nothing after it becomes 当前任务： and doesn't fall through to the table.
    if (subject !== undefined) return word(subject);
  }
  // Only a text that is missing from the table reaches the general translation, so an entry here
  // takes precedence over whatever translated or localizeApprovalTitle would give for the same
  // text.
  return texts.get(text) ?? localizeApprovalTitle(translated(text));
}
