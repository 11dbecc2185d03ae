/*
 * Holds the wording of the bell, its popover, the toast and the result views in Chinese and
 * English, and makes from it the lookup `t` that the drawing code calls with a key and, where
 * needed, values. The shared record texts are spread into the same table, so keys such as
 * `approvalTitle`, which the toast uses, are found here too.
 */
import { recordTexts } from "../../../shared/attention/record-texts.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * Names in braces are filled from the values given to `t`, so both languages of an entry must use
 * the same names, and callers must match them. `count` may be a finished label rather than a
 * number: ten reminders read as `9+`. An entry below the spread replaces a record text with the
 * same key, and a record text replaces an entry above it. The page tests compare some of the
 * Chinese texts word for word.
 */
export const t = defineTexts({
  bell: { "zh-CN": "任务提醒", "en-US": "Task reminders" },
  bellQuiet: { "zh-CN": "任务提醒，暂无待处理事项", "en-US": "Task reminders, nothing waiting" },
  bellCount: { "zh-CN": "任务提醒，{count} 个待处理事项", "en-US": "Task reminders, {count} waiting" },
  heading: { "zh-CN": "通知消息", "en-US": "Notifications" },
  closePopover: { "zh-CN": "关闭通知消息", "en-US": "Close notifications" },
  nothingWaits: { "zh-CN": "暂无待处理事项", "en-US": "Nothing is waiting for you" },
  expand: { "zh-CN": "展开查看剩余{count}条", "en-US": "Show {count} more" },
  expandLabel: { "zh-CN": "展开更多任务提醒，剩余{count}条", "en-US": "Show more reminders, {count} left" },
  collapse: { "zh-CN": "收起", "en-US": "Show fewer" },
  collapseLabel: { "zh-CN": "收起任务提醒", "en-US": "Show fewer reminders" },
  rowLabel: { "zh-CN": "{title}，{message}", "en-US": "{title}, {message}" },
  closeToast: { "zh-CN": "关闭提醒", "en-US": "Dismiss" },

  unreadTab: { "zh-CN": "{label}，{count} 个未读结果", "en-US": "{label}, {count} unread" },

  ...recordTexts,
  taskEnded: { "zh-CN": "任务已结束", "en-US": "A task has ended" },
  seeDetails: { "zh-CN": "点击查看详情。", "en-US": "Open it for details." },

  resultOpened: { "zh-CN": "已打开任务结果", "en-US": "The result is open" },
  approvalOpened: { "zh-CN": "已打开确认请求", "en-US": "The approval is open" },
  approvalUnavailable: { "zh-CN": "该确认请求暂时无法打开", "en-US": "This approval can't be opened right now" },
  resultUnavailable: {
    "zh-CN": "该结果暂时无法打开，请稍后重试。",
    "en-US": "This result can't be opened right now. Try again later.",
  },
  goneAndCleared: {
    "zh-CN": "这条历史结果已不再保留，提醒已清除。",
    "en-US": "This result is no longer kept. Its reminder was cleared.",
  },
  goneNotCleared: {
    "zh-CN": "这条历史结果已不再保留，提醒暂未清除，请稍后重试。",
    "en-US": "This result is no longer kept. Its reminder could not be cleared; try again later.",
  },
  enableImageToUi: { "zh-CN": "请先启用 Tessarin", "en-US": "Enable Tessarin first" },
  back: { "zh-CN": "返回", "en-US": "Back" },
  openDrama: { "zh-CN": "打开短剧", "en-US": "Open the drama" },
  noVideo: { "zh-CN": "这个镜头没有可播放的视频。", "en-US": "This shot has no video to play." },
});
