/*
 * Holds the sentences about an install and translates them for the reader. installNotice turns a
 * key into the Chinese sentence, and installNoticeIn finds the entry again by that sentence and
 * gives its wording in the language asked for. The Chinese text is thus the link between the two,
 * so no two entries may share it.
 */
import type { Language } from "../preferences/desktop-preferences.ts";

/** What the plan of an install can warn of or object to. A plan carries the Chinese sentence. */
const installNotices = {
  scripts: {
    "zh-CN": "包含脚本；安装不会执行脚本，运行环境需另行核对。",
    "en-US": "It has scripts. Installing doesn't run them, and their runtime is checked separately.",
  },
  edited: {
    "zh-CN": "这个技能在安装后被改动过；更新会覆盖这些改动。",
    "en-US": "This skill was changed after it was installed. The update replaces the changes.",
  },
  systemName: { "zh-CN": "该名称属于系统技能。", "en-US": "A built-in skill has this name." },
  exists: {
    "zh-CN": "同名技能已存在，请选择更新该技能。",
    "en-US": "A skill of this name exists already. Update that one instead.",
  },
  external: {
    "zh-CN": "现有目录由外部管理，不能自动接管或覆盖。",
    "en-US": "Corvanta didn't install the existing folder, and won't take it over or overwrite it.",
  },
  wholePackage: {
    "zh-CN": "完整包更新必须导入完整目录或ZIP，不能只替换正文。",
    "en-US": "This skill is a whole package. Update it from a folder or ZIP, not by its text alone.",
  },
  unverified: {
    "zh-CN": "该目录不是可验证的受管技能，不能覆盖。",
    "en-US": "The folder can't be verified as an installed skill, so it can't be overwritten.",
  },
  renamed: {
    "zh-CN": "更新不能改变技能名称或安装范围。",
    "en-US": "An update can't change a skill's name or where it is saved.",
  },
  namesake: {
    "zh-CN": "另一个范围存在同名调用，请先改名。",
    "en-US": "A skill that is saved elsewhere has the same name. Rename one of them first.",
  },
} as const;

export type InstallNotice = keyof typeof installNotices;

export const installNotice = (notice: InstallNotice): string => installNotices[notice]["zh-CN"];

/**
 * The match is exact. A sentence that belongs to no entry comes back unchanged, and so does one
 * written before its entry was reworded.
 */
export function installNoticeIn(language: Language, sentence: string): string {
  return Object.values(installNotices).find((notice) => notice["zh-CN"] === sentence)?.[language] ?? sentence;
}
