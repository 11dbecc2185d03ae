/*
 * Holds the task centre's wording in Chinese and English and exports it as the lookup function t.
 * The centre and its rows ask for a text by key, partly with keys they compute: the filter chips
 * pass the filter value itself, such as "video", and an episode's button takes its key from a
 * table in task-rows.ts. Renaming such a key here means changing those places too.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Words in braces are placeholders and have to be the same in both languages: with number 3, "Shot
 * {number}" reads "Shot 3". Some keys differ by a case the caller picks: logs.none is for no logs
 * at all, logs.noneOfType for a filter that matches none, logs.partly for a round in which some
 * logs could not be read, and logs.unreadable for a round that failed.
 */
export const t = defineTexts({
  title: { "zh-CN": "任务中心", "en-US": "Tasks" },
  close: { "zh-CN": "关闭任务中心", "en-US": "Close tasks" },
  none: { "zh-CN": "暂无生成任务", "en-US": "Nothing has been generated yet" },

  progress: { "zh-CN": "镜头生成进度", "en-US": "Shots generated" },
  working: { "zh-CN": "生成中", "en-US": "generating" },
  writing: { "zh-CN": "AI 编辑中", "en-US": "AI is writing" },
  written: { "zh-CN": "AI 编辑", "en-US": "Written by AI" },
  openPlan: { "zh-CN": "查看拆场提案", "en-US": "Show plan" },
  openResults: { "zh-CN": "查看结果", "en-US": "Show results" },
  openShots: { "zh-CN": "查看镜头", "en-US": "Show shots" },
  openCanvas: { "zh-CN": "返回画布", "en-US": "Back to canvas" },
  history: { "zh-CN": "生成记录", "en-US": "History" },
  preview: { "zh-CN": "预览", "en-US": "Preview" },
  authoringLog: { "zh-CN": "诊断日志", "en-US": "Diagnostic log" },

  "task.settlement": { "zh-CN": "AI 补充 · {section}", "en-US": "AI addition · {section}" },
  "task.overview": { "zh-CN": "总览", "en-US": "Overview" },
  "task.shot": { "zh-CN": "AI 修订镜头 {number}", "en-US": "AI revision of shot {number}" },
  "task.plan": { "zh-CN": "智能拆场", "en-US": "Scene plan" },
  "task.continuity": { "zh-CN": "连续性检查", "en-US": "Continuity check" },
  "task.script": { "zh-CN": "精修本集分镜", "en-US": "Refined storyboard" },
  "task.running": { "zh-CN": "处理中", "en-US": "Running" },
  "task.succeeded": { "zh-CN": "已完成", "en-US": "Done" },
  "task.failed": { "zh-CN": "失败", "en-US": "Failed" },

  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  logs: { "zh-CN": "生成日志", "en-US": "Generation logs" },
  "logs.filter": { "zh-CN": "筛选生成日志", "en-US": "Filter the logs" },
  all: { "zh-CN": "全部", "en-US": "All" },
  authoring: { "zh-CN": "剧本与分镜", "en-US": "Writing" },
  image: { "zh-CN": "图片", "en-US": "Pictures" },
  video: { "zh-CN": "视频", "en-US": "Videos" },
  delivery: { "zh-CN": "成片导出", "en-US": "Exports" },
  "logs.none": { "zh-CN": "暂无生成日志", "en-US": "No logs yet" },
  "logs.noneOfType": { "zh-CN": "此分类暂无生成日志", "en-US": "No logs of this type yet" },
  "logs.open": { "zh-CN": "查看日志", "en-US": "Show log" },
  "logs.noFile": { "zh-CN": "暂无可查看日志", "en-US": "There is no log file" },
  "logs.partly": {
    "zh-CN": "部分生成日志暂时无法加载，请稍后刷新。",
    "en-US": "Some logs can't be read right now. They are tried again.",
  },
  "logs.unreadable": {
    "zh-CN": "生成日志暂时无法加载，请稍后刷新。",
    "en-US": "The logs can't be read right now. They are tried again.",
  },

  "authoringLog.none": {
    "zh-CN": "此历史任务未记录独立日志；重新执行后可查看。",
    "en-US": "This task has no log of its own. Run it again to get one.",
  },
  "log.notShown": {
    "zh-CN": "暂时无法打开日志位置，请重试。",
    "en-US": "The log's folder can't be opened right now. Try again.",
  },
  "generationLog.none": { "zh-CN": "此记录暂无可查看日志。", "en-US": "This entry has no log file." },
});
