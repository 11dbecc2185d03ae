import { defineTexts } from "../../texts/texts.ts";

/** The texts of the panel's frame, and those that several tabs use. */
export const t = defineTexts({
  title: { "zh-CN": "外勤助手", "en-US": "Field sales" },
  subtitle: {
    "zh-CN": "从客户地图安排今天的拜访路线，并把计划留在知识库。",
    "en-US": "Plan today's visits from your customer map, and keep the plans in the knowledge base.",
  },
  mode: { "zh-CN": "切换日程与外勤", "en-US": "Agenda or field sales" },
  agenda: { "zh-CN": "日程", "en-US": "Agenda" },
  field: { "zh-CN": "外勤", "en-US": "Field" },
  refresh: { "zh-CN": "刷新客户与计划", "en-US": "Refresh customers and plans" },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },
  tabs: { "zh-CN": "外勤视图", "en-US": "Field sales views" },
  plan: { "zh-CN": "计划", "en-US": "Plan" },
  roster: { "zh-CN": "客户", "en-US": "Customers" },
  map: { "zh-CN": "地图", "en-US": "Map" },
  settings: { "zh-CN": "设置", "en-US": "Settings" },
  planContext: { "zh-CN": "今日拜访路线", "en-US": "Today's visits" },
  rosterContext: { "zh-CN": "客户名册", "en-US": "All customers" },
  mapContext: { "zh-CN": "客户分布", "en-US": "Where they are" },
  settingsContext: { "zh-CN": "出发点与地图", "en-US": "Starts and map" },

  groupHint: {
    "zh-CN": "点击放大，直到看见每一家客户。",
    "en-US": "Click to come nearer, until each customer is seen.",
  },
  customersHere: { "zh-CN": "{count} 家客户", "en-US": "{count} customers" },

  preparing: { "zh-CN": "准备今天的路线", "en-US": "Getting today's route ready" },
  readFailed: { "zh-CN": "读取失败，请重试", "en-US": "Couldn't read the data; try again" },
  waitingForCustomers: { "zh-CN": "等待导入客户", "en-US": "Waiting for customers" },
  readyToPlan: { "zh-CN": "可以开始规划", "en-US": "Ready to plan" },
  localNote: { "zh-CN": "客户与计划只保存在本机。", "en-US": "Customers and plans stay on this computer." },
  firstUseNote: {
    "zh-CN": "导入客户后即可完成定位并规划路线。",
    "en-US": "Import customers to locate them and plan routes.",
  },
  readyNote: {
    "zh-CN": "客户与计划保存在本机，可随时继续调整。",
    "en-US": "Customers and plans are kept on this computer; change them at any time.",
  },
  failedNote: { "zh-CN": "请检查本机数据后重试。", "en-US": "Check the data on this computer, then try again." },
  accounts: { "zh-CN": "家客户", "en-US": "customers" },
  located: { "zh-CN": "已定位", "en-US": "located" },
  plans: { "zh-CN": "个计划", "en-US": "plans" },
  oneAccount: { "zh-CN": "家客户", "en-US": "customer" },
  onePlan: { "zh-CN": "个计划", "en-US": "plan" },

  firstUseTitle: { "zh-CN": "先把客户带进来", "en-US": "Bring in your customers first" },
  firstUseText: {
    "zh-CN": "导入客户 CSV，或从飞书导入拜访计划。",
    "en-US": "Import a CSV file of customers, or visit plans from Feishu.",
  },
  importCustomers: { "zh-CN": "导入客户 CSV", "en-US": "Import customers" },
  importFeishu: { "zh-CN": "从飞书导入计划", "en-US": "Import plans from Feishu" },
  loadSample: { "zh-CN": "载入样例", "en-US": "Load the sample" },

  keyMissing: {
    "zh-CN": "还没有高德地图的 key，请在「设置」中填写 key 与安全密钥",
    "en-US": "it needs an AMap key and its security code, which you can enter in the settings",
  },
  scriptFailed: {
    "zh-CN": "高德 SDK 加载失败：请检查高德 key 与网络",
    "en-US": "the AMap script didn't load; check the AMap key and the network",
  },
  scriptWithoutMap: {
    "zh-CN": "高德 SDK 加载完成但未暴露 AMap 对象",
    "en-US": "the AMap script loaded but brought no map",
  },
  addressTimeout: { "zh-CN": "地址检索超时", "en-US": "the address search doesn't answer" },
  addressRefused: { "zh-CN": "地址检索未成功（{reason}）", "en-US": "the address search refused ({reason})" },
  mapClosed: { "zh-CN": "地图已关闭", "en-US": "the map was closed" },
  districtTimeout: {
    "zh-CN": "行政区划检索超时：可能是高德 key 未开通「Web服务」或网络受限。可点重试或开 DevTools 看 {host}",
    "en-US":
      "The regions take too long. The AMap key may lack the “Web service”, or the network blocks {host}. Try again, or look into the developer tools.",
  },
  districtUnavailable: { "zh-CN": "行政区划插件初始化失败：{reason}", "en-US": "The regions can't be read: {reason}" },
  districtRefused: {
    "zh-CN": "行政区划检索未成功（status={status}）：请检查高德 key 是否开通「Web服务」及网络",
    "en-US": "The regions didn't come (status={status}). Check the AMap key's “Web service” and the network.",
  },

  tier: { "zh-CN": "分级", "en-US": "Tier" },
  tierLabel: { "zh-CN": "{tier}级", "en-US": "Tier {tier}" },
  stage: { "zh-CN": "阶段", "en-US": "Stage" },
  address: { "zh-CN": "地址", "en-US": "Address" },
  unknownCustomer: { "zh-CN": "未知客户", "en-US": "Unknown customer" },
  addressMissing: { "zh-CN": "地址待补充", "en-US": "Address to be added" },
  addToRoute: { "zh-CN": "＋加入今日路线", "en-US": "＋ Add to today's route" },

  noStops: {
    "zh-CN": "这个计划还没有客户，请先从地图或客户池加入客户",
    "en-US": "This plan has no customers yet. Add some from the map or the list.",
  },
  noLocatedStops: {
    "zh-CN": "计划里的客户都还没有地图定位，无法规划路线（请先为客户完成地图定位）",
    "en-US": "None of the plan's customers is located, so there is no route yet. Locate them on the map first.",
  },
  tooFewStops: {
    "zh-CN": "只有 {located} 家已定位客户：请再加入 {missing} 家客户，或在上方选择一个出发点后重试",
    "en-US": "Only {located} located customer: add {missing} more, or choose a starting point above.",
  },
  routeTotals: {
    "zh-CN": "全程 {kilometres} 公里 · 约 {minutes} 分钟",
    "en-US": "{kilometres} km · about {minutes} minutes",
  },
  noOrigin: { "zh-CN": "不设出发点", "en-US": "No starting point" },
});
