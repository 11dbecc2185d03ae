/*
 * Two tables, keyed by short names, hold the knowledge panel's messages in Chinese and English:
 * the sentences of its status line and the openings of the error banner. `Workspace` keeps a
 * status as a key with its values, not as finished text, and `say` and `succeed` replace it.
 * `Workspace.fail` uses one key for both tables: it stores the key as the status and passes the
 * banner's opening to `reportError` with the error. A key in `failureLead` therefore needs an
 * entry in `statusText` as well. Names in braces are places for values given beside the key, so
 * both languages of an entry must use the same names.
 */
import { defineTexts } from "../../texts/texts.ts";

/** What the panel's one status line says. */
export const statusText = defineTexts({
  waiting: { "zh-CN": "等待加载。", "en-US": "Waiting to load." },
  loading: { "zh-CN": "正在读取本地资料夹...", "en-US": "Reading the local folder..." },
  loaded: { "zh-CN": "我的资料库已读取。", "en-US": "Your library is up to date." },
  loadFailed: {
    "zh-CN": "资料暂时无法读取，请稍后重试。",
    "en-US": "The documents can't be read right now. Try again later.",
  },

  noQuestion: { "zh-CN": "请输入一个问题后再查找。", "en-US": "Type a question first." },
  checking: { "zh-CN": "正在检查检索方式...", "en-US": "Checking how to search..." },
  "reading-answering": {
    "zh-CN": "正在阅读资料并整理答案...",
    "en-US": "Reading your documents and writing an answer...",
  },
  "local-search": { "zh-CN": "正在使用本地文字检索...", "en-US": "Searching by words on this computer..." },
  "setup-needed": {
    "zh-CN": "语义检索需要连接 Workers AI，也可以使用本地检索。",
    "en-US": "Semantic search needs Workers AI. You can also search locally.",
  },
  "restore-ask-again": {
    "zh-CN": "已回到知识库，请再次点击“查找答案”。",
    "en-US": "You are back. Choose “Find answer” again.",
  },
  insufficient: {
    "zh-CN": "{warning} 已读完资料：当前知识库还不足以回答这个问题。",
    "en-US": "{warning} The knowledge base doesn't hold enough to answer this.",
  },
  answeredLocally: {
    "zh-CN": "已读完资料：已用本地线索整理出答案。",
    "en-US": "Answered from passages found on this computer.",
  },
  answered: { "zh-CN": "已读完资料：答案已整理好。", "en-US": "Your answer is ready." },
  askFailed: {
    "zh-CN": "暂时无法整理答案，请稍后重试。",
    "en-US": "No answer can be given right now. Try again later.",
  },

  addingTemplates: { "zh-CN": "正在放入 3 份示例模板...", "en-US": "Adding 3 sample templates..." },
  templatesAdded: {
    "zh-CN": "已放入 {count} 份示例模板。可以打开本地资料夹继续填写。",
    "en-US": "Templates added: {count}. Open the local folder to fill them in.",
  },
  templatesExist: {
    "zh-CN": "示例模板已经在本地资料夹里。可以打开后继续填写。",
    "en-US": "The templates are already in the local folder. Open it to fill them in.",
  },
  templatesFailed: {
    "zh-CN": "示例模板暂未创建，请稍后重试。",
    "en-US": "The templates were not created. Try again later.",
  },

  checkingHealth: {
    "zh-CN": "正在检查资料库里的链接和更新状态...",
    "en-US": "Checking the library's links and updates...",
  },
  healthIssues: {
    "zh-CN": "资料体检完成：发现 {count} 个需要留意的地方。",
    "en-US": "Health check done. Things to look at: {count}.",
  },
  healthy: {
    "zh-CN": "资料体检完成：这次没有发现需要处理的问题。",
    "en-US": "Health check done. Nothing needs your attention.",
  },
  healthFailed: {
    "zh-CN": "资料体检暂未完成，请稍后重试。",
    "en-US": "The health check did not finish. Try again later.",
  },

  chooseFiles: { "zh-CN": "请选择要整理的资料...", "en-US": "Choose the files to import..." },
  chooseFolder: { "zh-CN": "请选择要整理的资料夹...", "en-US": "Choose the folder to import..." },
  noFilesChosen: { "zh-CN": "没有选择需要导入的资料。", "en-US": "No files were chosen." },
  noFolderChosen: { "zh-CN": "没有选择需要导入的资料夹。", "en-US": "No folder was chosen." },
  normalizingFiles: { "zh-CN": "正在整理 {count} 份资料...", "en-US": "Preparing the chosen files ({count})..." },
  normalizingFolder: {
    "zh-CN": "正在整理资料夹里的支持文件...",
    "en-US": "Preparing the supported files in the folder...",
  },
  normalizing: { "zh-CN": "正在整理 {count} 个资料来源...", "en-US": "Preparing sources ({count})..." },
  normalized: {
    "zh-CN": "已整理 {ready} 份资料。下一步点击“入库”，审批后才会进入正式知识库。",
    "en-US": "{ready} prepared. Choose “Add” next; nothing enters the knowledge base until you approve.",
  },
  normalizedWithIssues: {
    "zh-CN": "已整理 {ready} 份资料，{issues} 份需要处理。可入库资料需审批后才会进入知识库。",
    "en-US": "{ready} prepared, {issues} to fix. Nothing enters the knowledge base until you approve.",
  },
  unchanged: {
    "zh-CN": "{skipped} 份资料没有变化，已跳过。现有 {promotable} 份可入库，{issues} 份需要处理。",
    "en-US": "{skipped} unchanged and skipped. {promotable} ready to add, {issues} to fix.",
  },
  importStopped: {
    "zh-CN": "已停止导入：处理了 {processed} 份，还剩 {remaining} 份。再次导入会从这里继续。",
    "en-US": "Import stopped: {processed} done, {remaining} left. Import again to go on.",
  },
  importInterrupted: {
    "zh-CN": "上次导入 {count} 份资料时 Corvanta 退出了，有些还没有整理。请再次导入，会从中断处继续。",
    "en-US": "Corvanta ended while {count} files were imported, and some are missing. Import them again to go on.",
  },
  filesFailed: {
    "zh-CN": "导入未完成，请检查文件后重试。",
    "en-US": "The import did not finish. Check the files and try again.",
  },
  folderFailed: {
    "zh-CN": "导入未完成，请检查文件夹后重试。",
    "en-US": "The import did not finish. Check the folder and try again.",
  },
  feishuFailed: {
    "zh-CN": "暂时无法检查飞书连接，请重试。",
    "en-US": "The Feishu connection can't be checked right now. Try again.",
  },

  checkOriginal: {
    "zh-CN": "请检查原文件后重新导入，或选择受支持的文件。",
    "en-US": "Check the original and import it again, or choose a supported file.",
  },
  sourcesOpened: { "zh-CN": "已打开资料整理区。", "en-US": "The import folder is open." },
  sourcesNotOpened: { "zh-CN": "资料整理区暂时无法打开。", "en-US": "The import folder can't be opened right now." },
  sourcesFolderFailed: {
    "zh-CN": "资料位置暂时无法打开，请稍后重试。",
    "en-US": "The location can't be opened right now. Try again later.",
  },

  nothingSelected: { "zh-CN": "请选择可入库的资料。", "en-US": "Select documents that are ready to add." },
  staging: {
    "zh-CN": "正在准备 {count} 份资料的入库审批...",
    "en-US": "Preparing the approval for your documents ({count})...",
  },
  awaitingApproval: {
    "zh-CN": "等待你批准 {count} 份资料入库。",
    "en-US": "Waiting for you to approve the documents ({count}).",
  },
  staged: {
    "zh-CN": "已发起入库审批。批准后会写入正式知识库。",
    "en-US": "Approval requested. The documents are written once you approve.",
  },
  not_tagged: {
    "zh-CN": "模型没有给出标签和摘要，条目保持原样。请检查模型和余额后再试。",
    "en-US":
      "The model gave no tags or summaries, and the articles stay as they are. Check the model and your balance, then try again.",
  },
  promotedUntagged: {
    "zh-CN": "已入库，但其中 {count} 篇没有标签和摘要。可在“已入库”中补充。",
    "en-US": "Added, but without tags and summaries ({count}). You can add them under “Added”.",
  },
  nothingToPromote: { "zh-CN": "没有可入库的资料。", "en-US": "There is nothing to add." },
  approval_pending: {
    "zh-CN": "请先处理当前会话中等待确认的操作。",
    "en-US": "Answer the approval that waits in this chat first.",
  },
  thread_busy: {
    "zh-CN": "当前会话还有未完成的任务，请等它完成，或换一个会话再入库。",
    "en-US": "This chat has unfinished work. Wait for it, or go to another chat.",
  },
  promoteFailed: {
    "zh-CN": "入库准备未完成，请稍后重试。",
    "en-US": "The documents could not be prepared. Try again later.",
  },
  rejected: {
    "zh-CN": "已取消入库，资料仍在整理区。",
    "en-US": "Nothing was added. The documents stay in the import folder.",
  },
  approved: { "zh-CN": "已批准，正在刷新资料...", "en-US": "Approved. Refreshing..." },
  promoted: { "zh-CN": "入库完成，知识库已刷新。", "en-US": "Added. The knowledge base is up to date." },
  promotedPartly: {
    "zh-CN": "部分资料未能入库，请在会话中查看原因。",
    "en-US": "Some documents were not added. The chat says why.",
  },
  promotionFailed: {
    "zh-CN": "入库未完成，请在会话中查看原因。",
    "en-US": "Adding did not finish. The chat says why.",
  },
  promotionStopped: {
    "zh-CN": "已停止入库：写入了 {written} 份，其余 {unwritten} 份仍在“待入库”。",
    "en-US": "Stopped: {written} added. The other {unwritten} are still under “To add”.",
  },
  promotedExceptChanged: {
    "zh-CN": "已入库 {written} 份。期间被修改过，已保持原样：{changed}。",
    "en-US": "{written} added. Changed in the meantime and left alone: {changed}.",
  },
  askedAgain: {
    "zh-CN": "知识库的内容有了变化，这次没有写入，请再确认一次。",
    "en-US": "The knowledge base has changed, so nothing was added. Confirm again.",
  },
  refreshFailed: {
    "zh-CN": "入库已提交，但资料刷新未完成，请稍后刷新。",
    "en-US": "Submitted, but the list could not be refreshed. Refresh later.",
  },

  importing: { "zh-CN": "正在整理资料...", "en-US": "Preparing your files..." },
  tagging: { "zh-CN": "正在为资料生成标签和摘要...", "en-US": "Writing tags and summaries..." },
  writing: { "zh-CN": "正在写入知识库...", "en-US": "Writing to the knowledge base..." },
  stopping: { "zh-CN": "正在停止...", "en-US": "Stopping..." },

  clearing: { "zh-CN": "正在清理 {count} 份整理记录...", "en-US": "Clearing import records ({count})..." },
  cleared: {
    "zh-CN": "已清理 {count} 份整理记录，正式知识库内容已保留。",
    "en-US": "Import records cleared: {count}. The knowledge base keeps its articles.",
  },
  nothingToClear: { "zh-CN": "没有需要清理的资料。", "en-US": "There is nothing to clear." },
  clearFailed: { "zh-CN": "清理未完成，请稍后重试。", "en-US": "Clearing did not finish. Try again later." },
});

/** What the window's error banner says of the failure with the same key. */
export const failureLead = defineTexts({
  loadFailed: { "zh-CN": "无法读取知识库", "en-US": "Failed to load DOZ Ariz" },
  askFailed: { "zh-CN": "无法检索知识库", "en-US": "Failed to search DOZ Ariz" },
  templatesFailed: { "zh-CN": "无法创建示例模板", "en-US": "Failed to create DOZ Ariz starter templates" },
  healthFailed: { "zh-CN": "无法完成资料体检", "en-US": "Failed to health check DOZ Ariz" },
  filesFailed: { "zh-CN": "无法整理导入的资料", "en-US": "Failed to normalize DOZ Ariz sources" },
  folderFailed: { "zh-CN": "无法整理导入的资料夹", "en-US": "Failed to normalize DOZ Ariz source folder" },
  feishuFailed: { "zh-CN": "无法检查飞书连接", "en-US": "Failed to check Feishu import connection" },
  sourcesFolderFailed: { "zh-CN": "无法打开资料整理区", "en-US": "Failed to open DOZ Ariz sources folder" },
  promoteFailed: { "zh-CN": "无法发起入库审批", "en-US": "Failed to promote DOZ Ariz sources" },
  refreshFailed: { "zh-CN": "入库后无法刷新知识库", "en-US": "Failed to refresh DOZ Ariz after source promotion" },
  clearFailed: { "zh-CN": "无法清理整理记录", "en-US": "Failed to clear DOZ Ariz source records" },
});

/**
 * The union of the keys of `statusText`, read from its first parameter, so an entry that is added,
 * renamed or removed changes this type without a second list to maintain. A key must stay the same
 * word wherever a status is set: `workspace.say("loading")` stops compiling if `loading` is
 * renamed here. The values go beside the key, as in `succeed("importInterrupted", { count })`,
 * where a count of 3 takes the place of `{count}` in either language.
 */
export type StatusKey = Parameters<typeof statusText>[0];
/**
 * The failures that `Workspace.fail` accepts, which are fewer than the statuses that sound like
 * failures. `loadFailed` is in both tables and can be passed to it. `promotionFailed` is only in
 * `statusText`, so it can be shown with `say` but not with `fail`, which would find no opening for
 * the banner. To let `fail` take a new failure, add its key to both tables: `fail` assigns the key
 * to `status`, so one that is missing from `statusText` is a type error there.
 */
export type FailureKey = Parameters<typeof failureLead>[0];

/** Kept as a key, so that it follows a change of language. */
export type Status = Parameters<typeof statusText>;
