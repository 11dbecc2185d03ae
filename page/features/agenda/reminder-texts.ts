/*
 * Holds the wording of a reminder and the length of a snooze; with the 10 of `SNOOZE_MINUTES`,
 * `snooze` reads "Snooze 10 min".
 */
import { defineTexts } from "../../texts/texts.ts";

export const SNOOZE_MINUTES = 10;

export const reminderText = defineTexts({
  due: { "zh-CN": "提醒已到 {title}", "en-US": "Reminder: {title}" },
  view: { "zh-CN": "查看事项", "en-US": "View item" },
  snooze: { "zh-CN": "{minutes} 分钟后提醒", "en-US": "Snooze {minutes} min" },
  dismiss: { "zh-CN": "忽略", "en-US": "Dismiss" },
  failed: { "zh-CN": "提醒未能更新", "en-US": "The reminder could not be changed" },
});
