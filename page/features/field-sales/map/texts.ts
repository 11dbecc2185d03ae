/*
 * Holds the sentences and labels of the map tab in Chinese and English, and gives back the
 * function that looks them up by key. Callers pass the values for the names in braces: `located`
 * with a count of 12 reads "12 located". Some keys are picked at run time, by the colouring or by
 * the level of regions being loaded, so a renamed key has to be followed there too. Labels for
 * tiers and stages on the markers come from the panel's general texts instead.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry must use the same names in braces, and these must match what the
 * callers pass. A `{reason}` may itself be one of these sentences: when the settings can't be
 * read, `configFailed` is put into `failed`. That text adds its own full stop after the reason and
 * goes on with another sentence, so a reason reads best without a final stop.
 */
export const t = defineTexts({
  colorByTier: { "zh-CN": "客户分级", "en-US": "By tier" },
  colorByStage: { "zh-CN": "客户阶段", "en-US": "By stage" },
  colorHint: { "zh-CN": "切换标记颜色", "en-US": "Change what the colors mean" },
  locate: { "zh-CN": "GPS 定位", "en-US": "Locate customers" },
  locateAgain: { "zh-CN": "再点一次 GPS定位", "en-US": "Locate again" },
  located: { "zh-CN": "已定位 {count}", "en-US": "{count} located" },
  pending: { "zh-CN": "待定位 {count}", "en-US": "{count} not located" },
  locateUnfinished: { "zh-CN": "未定位完？", "en-US": "Not all found?" },
  locating: { "zh-CN": "GPS定位中… {done}/{total}", "en-US": "Locating… {done}/{total}" },
  stop: { "zh-CN": "停止", "en-US": "Stop" },
  runNote: { "zh-CN": "本次定位 {located} 家", "en-US": "{located} found this time" },
  runNoteFailed: {
    "zh-CN": "本次定位 {located} 家，{failed} 家未找到",
    "en-US": "{located} found this time, {failed} not",
  },
  runNoteRefused: {
    "zh-CN": "本次定位 {located} 家，{failed} 家未定位：{reason}",
    "en-US": "{located} found this time, {failed} not: {reason}",
  },
  noTargets: {
    "zh-CN": "没有可自动编码的客户（缺地址的请手动 pin）",
    "en-US": "No customer is left to locate; those without an address can't be found",
  },
  testing: {
    "zh-CN": "正在测试地理编码服务（首家：{address}）…",
    "en-US": "Testing the address search with {address}…",
  },
  noAnswer: {
    "zh-CN":
      "地理编码服务无响应：高德 key 多半未开通「Web服务」或 XHR 被环境拦截。请开 DevTools(Ctrl+Shift+I)→Network 看 {host} 的请求（403=key/白名单问题，pending=网络/CORS）。缺地址客户可手动 pin。",
    "en-US":
      "The address search doesn't answer. The AMap key probably lacks the “Web service”, or the network blocks it. The requests to {host} in the developer tools (Ctrl+Shift+I → Network) tell: 403 is the key, pending is the network.",
  },
  runFailed: { "zh-CN": "地理编码失败：{reason}", "en-US": "Couldn't locate the customers: {reason}" },

  readFailed: { "zh-CN": "读取客户数据失败：{reason}", "en-US": "Couldn't read the customers: {reason}" },
  configFailed: { "zh-CN": "读取地图配置失败：{reason}", "en-US": "Couldn't read the map's settings: {reason}" },
  loading: { "zh-CN": "正在加载高德地图…", "en-US": "Loading the map…" },
  failed: {
    "zh-CN": "地图加载失败：{reason}。名册与导入不受影响。",
    "en-US": "The map can't be shown: {reason}. Customers and imports work without it.",
  },

  enterKeys: { "zh-CN": "填写地图 key", "en-US": "Enter the map's keys" },

  country: { "zh-CN": "全国", "en-US": "China" },
  wholeCountry: { "zh-CN": "全部（全国）", "en-US": "All of China" },
  province: { "zh-CN": "省份", "en-US": "Province" },
  regions: { "zh-CN": "下级区划", "en-US": "Regions" },
  path: { "zh-CN": "当前区划", "en-US": "Region shown" },
  loadingProvinces: { "zh-CN": "正在加载「{name}」的省级区划…", "en-US": "Loading the provinces of {name}…" },
  loadingCities: { "zh-CN": "正在加载「{name}」的市级区划…", "en-US": "Loading the cities of {name}…" },
  loadingDistricts: { "zh-CN": "正在加载「{name}」的区县级区划…", "en-US": "Loading the districts of {name}…" },
  noRegions: {
    "zh-CN": "未取到「{name}」的下级区划（可能检索为空）",
    "en-US": "No regions of {name} were found",
  },
  reload: { "zh-CN": "刷新「{name}」的下级区划", "en-US": "Load the regions of {name} again" },
  goBack: { "zh-CN": "返回「{name}」", "en-US": "Back to {name}" },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
});
