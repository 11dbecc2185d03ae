/*
 * Holds the texts for appearance, theme, language and version; "satisfies" checks them against the
 * catalogue's shape but keeps their keys exact, and {version} has to be spelled alike in both
 * languages.
 */
import type { TextCatalogue } from "./texts.ts";

export const frameTexts = {
  appearance: { "zh-CN": "外观", "en-US": "Appearance" },
  theme: { "zh-CN": "主题", "en-US": "Theme" },
  "theme.system": { "zh-CN": "跟随系统", "en-US": "System" },
  "theme.light": { "zh-CN": "浅色", "en-US": "Light" },
  "theme.dark": { "zh-CN": "深色", "en-US": "Dark" },
  language: { "zh-CN": "语言", "en-US": "Language" },
  "build.version": { "zh-CN": "版本 {version}", "en-US": "Version {version}" },
} satisfies TextCatalogue;
