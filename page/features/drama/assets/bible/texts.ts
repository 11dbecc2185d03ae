/*
 * Holds the Chinese and English texts for editing an asset's settings and for choosing the shots
 * that move to them. The exported t takes a key and the values for the names in braces. Some keys
 * are computed by callers: the view passes each name in BIBLE_FIELDS as a key, so a new field
 * there needs a text here under the same name.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * The names in braces must match what callers pass: "line" with the label "Appearance" gives
 * "Appearance: ". The text "shot.numbered" replaces the Chinese start of a host's label, so "镜头 01
 * · 站台" becomes "Shot 01 · 站台" in English and stays the same in Chinese. The check runs once the
 * new revision exists, which is why "checking" and "check.failed" both say first that the settings
 * are saved. The English "applied" puts the count after a colon, so it reads well for one shot and
 * for many.
 */
export const t = defineTexts({
  label: { "zh-CN": "角色 / 场景设定", "en-US": "Settings of a character or scene" },
  title: { "zh-CN": "{name} · 设定", "en-US": "{name} · settings" },
  help: {
    "zh-CN": "保存为新设定，原设定和旧结果保留。下一步可选择要更新的镜头。",
    "en-US": "This saves new settings; the old ones and their results stay. Next, you choose the shots to update.",
  },
  appearance: { "zh-CN": "外观特征", "en-US": "Appearance" },
  wardrobe: { "zh-CN": "服装与道具", "en-US": "Wardrobe and props" },
  environment: { "zh-CN": "环境与空间", "en-US": "Surroundings" },
  style: { "zh-CN": "视觉风格", "en-US": "Visual style" },
  locked: { "zh-CN": "锁定设定，AI 保持不变", "en-US": "Lock the settings, so that the AI keeps them" },
  "locked.hint": {
    "zh-CN": "锁定后仍可在这里手动修改并保存新版。",
    "en-US": "You can still change them here and save a new version.",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  save: { "zh-CN": "保存设定", "en-US": "Save settings" },
  saving: { "zh-CN": "保存中…", "en-US": "Saving…" },

  "impact.title": { "zh-CN": "将新设定用于哪些镜头？", "en-US": "Which shots should use the new settings?" },
  "impact.help": {
    "zh-CN": "只更新勾选镜头的参考设定，不自动生成；已有片段和历史交付保留。",
    "en-US": "Only the ticked shots refer to the new settings. Nothing is generated; existing clips and films stay.",
  },
  old: { "zh-CN": "旧设定", "en-US": "Old settings" },
  new: { "zh-CN": "新设定", "en-US": "New settings" },
  empty: { "zh-CN": "未填写", "en-US": "Empty" },
  line: { "zh-CN": "{label}：", "en-US": "{label}: " },
  "ai.keeps": { "zh-CN": "AI 保持设定不变", "en-US": "The AI keeps these settings" },
  "ai.extends": { "zh-CN": "允许 AI 补充设定", "en-US": "The AI may add to these settings" },
  later: { "zh-CN": "暂不应用", "en-US": "Not now" },
  recheck: { "zh-CN": "重新检查影响", "en-US": "Check again" },
  apply: { "zh-CN": "更新所选镜头", "en-US": "Update chosen shots" },
  checking: { "zh-CN": "新设定已保存，正在检查影响…", "en-US": "The new settings are saved. Looking for shots…" },
  "check.noService": {
    "zh-CN": "影响预览暂不可用，可先保留新设定。",
    "en-US": "The shots can't be looked up right now. The new settings are kept.",
  },
  "check.failed": { "zh-CN": "新设定已保存。{reason}", "en-US": "The new settings are saved. {reason}" },
  choose: {
    "zh-CN": "勾选要使用新设定的镜头。未选镜头和旧结果保持不变。",
    "en-US": "Tick the shots that should use the new settings. The others and old results stay as they are.",
  },
  unused: {
    "zh-CN": "没有镜头引用原设定，新设定已保存在素材库。",
    "en-US": "No shot refers to the old settings. The new ones are in the library.",
  },
  "shot.numbered": { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  shot: { "zh-CN": "受影响镜头 {position}", "en-US": "Affected shot {position}" },
  applying: { "zh-CN": "正在更新所选镜头…", "en-US": "Updating the chosen shots…" },
  applied: {
    "zh-CN": "已更新 {count} 个镜头的设定，请核对后再生成。旧结果与历史交付保留。",
    "en-US": "Shots with the new settings: {count}. Check them before you generate. Old results and films stay.",
  },
});
