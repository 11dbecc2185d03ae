/*
 * Holds the add menu's wording in Chinese and English behind one lookup by key. The empty-list
 * keys are put together at run time from the tab's name, as "skills" and ".noMatch", so a renamed
 * tab or key has to change here and in capability-list.ts alike.
 */
import { defineTexts } from "../../texts/texts.ts";

export const t = defineTexts({
  add: { "zh-CN": "添加", "en-US": "Add" },
  general: { "zh-CN": "添加文件", "en-US": "Add files" },
  back: { "zh-CN": "返回", "en-US": "Back" },
  unavailable: { "zh-CN": "暂不可用", "en-US": "Currently unavailable" },

  experts: { "zh-CN": "专家", "en-US": "Experts" },
  "experts.search": { "zh-CN": "搜索专家", "en-US": "Search experts" },
  "experts.more": { "zh-CN": "更多专家", "en-US": "More experts" },
  "experts.noMatch": { "zh-CN": "没有匹配的专家", "en-US": "No matching experts" },
  "experts.none": { "zh-CN": "暂无专家", "en-US": "No experts available" },

  skills: { "zh-CN": "技能", "en-US": "Skills" },
  "skills.search": { "zh-CN": "搜索技能", "en-US": "Search skills" },
  "skills.more": { "zh-CN": "更多技能", "en-US": "More skills" },
  "skills.noMatch": { "zh-CN": "没有匹配的技能", "en-US": "No matching skills" },
  "skills.none": { "zh-CN": "暂无可用技能", "en-US": "No skills available" },
});
