/*
 * Holds the wording of the settings tab in Chinese and English, behind one lookup function that
 * the tab and the locating code share. Callers pass a key and, where the text has placeholders in
 * braces, the values for them. Several keys are also identifiers in the code: section names,
 * origin ids and the two key fields are handed to t as they are, so renaming one here means
 * renaming it there.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry need the same placeholders, since the caller passes one set of
 * values. Some texts are nested: t("addressOf", { name: t("home") }) gives "家地址" or "Home:
 * address". located takes longitude first, each with four decimals, so lng 2 and lat 1 read
 * "2.0000, 1.0000". The browser test finds its controls by "家地址" and "保存", and fails if those
 * change.
 */
export const t = defineTexts({
  sections: { "zh-CN": "设置分区", "en-US": "Sections" },
  origins: { "zh-CN": "常用出发点", "en-US": "Starting points" },
  originsHint: {
    "zh-CN": "规划路线时可以从这里出发，也可以返回这里。",
    "en-US": "Routes can start here and lead back here.",
  },
  company: { "zh-CN": "公司", "en-US": "Office" },
  home: { "zh-CN": "家", "en-US": "Home" },
  addressOf: { "zh-CN": "{name}地址", "en-US": "{name}: address" },
  addressHint: { "zh-CN": "城市、街道与门牌号", "en-US": "City, street and number" },
  locate: { "zh-CN": "定位", "en-US": "Locate" },
  locateOf: { "zh-CN": "定位{name}", "en-US": "Locate {name}" },
  defaultOrigin: { "zh-CN": "默认出发点", "en-US": "Default" },
  noDefault: { "zh-CN": "无默认", "en-US": "No default" },
  addressNeeded: { "zh-CN": "请先填写地址", "en-US": "Enter the address first" },
  notLocated: { "zh-CN": "未定位", "en-US": "Not located" },
  located: { "zh-CN": "已定位 · {lng}, {lat}", "en-US": "Located · {lng}, {lat}" },
  locating: { "zh-CN": "定位中…", "en-US": "Locating…" },
  notFound: { "zh-CN": "定位失败，请检查地址", "en-US": "Not found; check the address" },
  locateFailed: { "zh-CN": "定位失败：{reason}", "en-US": "Couldn't locate it: {reason}" },
  keyChanged: {
    "zh-CN": "检测到 key 变更：请先保存并重新打开插件面板后再定位（高德 SDK 的 key 全局生效，无法热切换）",
    "en-US": "The key has changed. Save it and open this panel again first: the map takes a new key only then.",
  },

  service: { "zh-CN": "地图服务", "en-US": "Map service" },
  serviceHint: {
    "zh-CN": "填写你自己的高德 key 后，地图与路线都用它。密钥加密保存在本机。",
    "en-US": "With your own AMap keys, the map and routes use them. They are kept encrypted on this computer.",
  },
  lent: { "zh-CN": "正在使用内置 key，无需填写。", "en-US": "The built-in key is in use; you need none of your own." },
  key: { "zh-CN": "高德 JS API key", "en-US": "AMap JS API key" },
  code: { "zh-CN": "安全密钥", "en-US": "Security code" },
  clearKey: { "zh-CN": "清除自定义 key", "en-US": "Remove my keys" },
  clearHint: { "zh-CN": "清除后改用内置 key。", "en-US": "The built-in key is used then." },
  keyCleared: {
    "zh-CN": "已清除自定义 key，重新打开插件面板后地图将使用内置 key",
    "en-US": "Your keys are removed. The map uses the built-in key when you open this panel again.",
  },
  clearFailed: { "zh-CN": "清除失败：{reason}", "en-US": "Couldn't remove the keys: {reason}" },

  save: { "zh-CN": "保存", "en-US": "Save" },
  saved: { "zh-CN": "已保存", "en-US": "Saved" },
  saveFailed: { "zh-CN": "保存失败：{reason}", "en-US": "Couldn't save: {reason}" },
  readFailed: { "zh-CN": "读取配置失败：{reason}", "en-US": "Couldn't read the settings: {reason}" },
});
