/*
 * Holds the wording for a meeting summary in Chinese and English: the wait while it is written,
 * editing and saving, the question before it is replaced, and adding it to the knowledge base. The
 * table has no logic of its own. A caller names a key through `t` and passes the values for the
 * placeholders in braces, such as `name` or `reason`.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A placeholder must be spelled the same in both languages, because one call has to fill whichever
 * is shown. `kept` sets a full stop after its reason, so the reason should come without one:
 * "offline" gives "offline. The last saved summary is kept." `notStaged` tells the user that the
 * summary is saved, so it is true only after a save has succeeded; `stageFailed` makes no such
 * promise and carries a reason instead. `done` names no meeting, while `doneElsewhere` does.
 */
export const t = defineTexts({
  busy: { "zh-CN": "已有总结任务进行中，请稍候再试", "en-US": "Another summary is being written. Try again later." },
  waiting: { "zh-CN": "等待上一个总结完成…", "en-US": "Waiting for the summary before this one…" },
  summarizing: { "zh-CN": "总结中…", "en-US": "Summarizing…" },
  resummarizing: { "zh-CN": "重新总结中…", "en-US": "Summarizing again…" },
  summarizingTitle: { "zh-CN": "正在总结《{name}》", "en-US": "Summarizing “{name}”" },
  resummarizingTitle: { "zh-CN": "正在重新总结《{name}》", "en-US": "Summarizing “{name}” again" },
  wait: { "zh-CN": "正在总结，请等待…", "en-US": "Writing the summary…" },
  waitAgain: { "zh-CN": "正在重新总结，请等待…", "en-US": "Writing a new summary…" },
  background: { "zh-CN": "在后台继续", "en-US": "Continue in background" },
  done: {
    "zh-CN": "总结完成，可编辑后直接发起入库审批",
    "en-US": "The summary is ready to edit and add to the knowledge base",
  },
  doneElsewhere: { "zh-CN": "《{name}》的总结已完成。", "en-US": "The summary of “{name}” is ready." },
  untranscribed: {
    "zh-CN": "部分录音没有转写，这份总结不包含那部分内容。在语音库点“转写”可以补全，并重新总结。",
    "en-US":
      "Some of the recording wasn't transcribed and is missing here. Press “Transcribe” in the library to complete the text and the summary.",
  },
  newer_transcript: {
    "zh-CN": "这份总结写成之后，转写文本有了更新。请重新总结，再入库。",
    "en-US": "The transcript has changed since this summary was written. Summarize again before you add it.",
  },
  kept: { "zh-CN": "{reason}。已保留上一次保存的总结。", "en-US": "{reason}. The last saved summary is kept." },
  title: { "zh-CN": "《{name}》转写总结完成", "en-US": "Summary of “{name}”" },
  help: {
    "zh-CN": "请核对人名、数字和日期。关闭时会自动保存；入库前还会请你确认一次。",
    "en-US":
      "Check names, numbers and dates. Your edits are saved when you close this, and you confirm once more before anything is added.",
  },
  label: { "zh-CN": "会议总结", "en-US": "Meeting summary" },
  resummarize: { "zh-CN": "重新总结", "en-US": "Summarize again" },
  replaceTitle: { "zh-CN": "重新总结《{name}》？", "en-US": "Summarize “{name}” again?" },
  replaceText: {
    "zh-CN": "你修改过这份总结。新的总结会替换它，包括你的修改。",
    "en-US": "You have edited this summary. A new one replaces it, with your changes.",
  },
  keep: { "zh-CN": "保留现有总结", "en-US": "Keep it" },
  replace: { "zh-CN": "替换并重新总结", "en-US": "Replace it" },
  later: { "zh-CN": "稍后处理", "en-US": "Later" },
  promote: { "zh-CN": "保存并入库", "en-US": "Add to knowledge base" },
  emptySummary: { "zh-CN": "总结内容不能为空，请补充后再入库。", "en-US": "An empty summary can't be added." },
  saving: { "zh-CN": "正在保存总结…", "en-US": "Saving the summary…" },
  saveFailed: { "zh-CN": "保存失败：{reason}", "en-US": "Saving failed: {reason}" },
  readFailed: { "zh-CN": "读取总结失败：{reason}", "en-US": "The summary couldn't be read: {reason}" },
  staging: { "zh-CN": "正在创建入库审批，请稍候…", "en-US": "Preparing the approval…" },
  notStaged: {
    "zh-CN": "现在无法入库。总结已保存，请先处理当前会话的任务或审批，再从语音库重试。",
    "en-US":
      "It can't be added now. The summary is saved: finish the current chat's task or approval, then try again from the library.",
  },
  stageFailed: { "zh-CN": "入库失败：{reason}", "en-US": "Adding it failed: {reason}" },
});
