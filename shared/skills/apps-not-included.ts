import type { Language } from "../preferences/desktop-preferences.ts";
import { PLUGIN_IDS } from "./plugin-ids.ts";

/** The one app that stands for all social platforms. */
export const SOCIAL_SOURCE_PLUGIN_ID = "plugin-social-media-source";

/** What the catalog lists although this version doesn't include it. The app's panel and its requests say the same. */
export const appsNotIncluded = {
  [SOCIAL_SOURCE_PLUGIN_ID]: {
    "zh-CN": "这个版本不包含社交媒体搜索。",
    "en-US": "This version doesn't include searching social media.",
  },
  [PLUGIN_IDS.phoneAgent]: {
    "zh-CN": "这个版本不包含手机操作。",
    "en-US": "This version doesn't include operating a phone.",
  },
} as const satisfies Record<string, Record<Language, string>>;

export const isAppIncluded = (pluginId: string): boolean => !(pluginId in appsNotIncluded);
