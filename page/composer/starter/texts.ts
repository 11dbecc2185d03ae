/*
 * Holds the starter's wording in Chinese and English, one pair of texts per key. The view's
 * templates get a text by calling the exported function with its key, so renaming a key here means
 * changing those calls too. The category row passes "previous" and "next" through a variable,
 * which means a search for the quoted call finds neither of them.
 */
import { defineTexts } from "../../texts/texts.ts";

export const t = defineTexts({
  heading: { "zh-CN": "给Corvanta，派个活", "en-US": "Give Corvanta a task" },
  help: { "zh-CN": "使用帮助", "en-US": "Help" },
  modes: { "zh-CN": "任务类型", "en-US": "Task type" },
  office: { "zh-CN": "日常办公", "en-US": "Everyday work" },
  design: { "zh-CN": "设计创意", "en-US": "Creative design" },

  categories: { "zh-CN": "任务分类", "en-US": "Task categories" },
  previous: { "zh-CN": "上一页分类", "en-US": "Previous categories" },
  next: { "zh-CN": "下一页分类", "en-US": "Next categories" },
  cards: { "zh-CN": "任务示例", "en-US": "Example tasks" },
  picker: { "zh-CN": "全部示例", "en-US": "All examples" },
  preview: { "zh-CN": "预览", "en-US": "Preview" },
  undo: { "zh-CN": "撤销替换", "en-US": "Undo replacement" },

  destination: { "zh-CN": "发送到图片创作", "en-US": "Sends to the image creator" },
  cancelDestination: { "zh-CN": "取消图片创作跳转", "en-US": "Cancel image creator destination" },
  skillUnavailable: {
    "zh-CN": "该技能当前不可用，请在技能列表中启用",
    "en-US": "Enable this skill in the skill list first",
  },
  appUnavailable: { "zh-CN": "该应用当前不可用，请在应用列表中启用", "en-US": "Enable this app in the app list first" },
  creatorDisabled: { "zh-CN": "请先启用 Prompt Corvanta", "en-US": "Enable Prompt Corvanta first" },
});
