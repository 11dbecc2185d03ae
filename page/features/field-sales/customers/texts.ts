/*
 * Holds the wording of the customer roster in Chinese and English, one entry per key, and exports
 * it as the function `t`. A caller names a key and passes values for the placeholders in braces:
 * t("count", { shown: 0, total: 30 }) reads "0 of 30 customers" in English. Some entries are whole
 * sentences, while others are pieces of a longer message. `skipped` opens with a comma or
 * semicolon and `nothingImported` with a full stop, so these read properly only behind another
 * text.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry must use the same placeholder names, since a caller passes one set of
 * values whatever the language. Their order is free: `imported` names the count first in Chinese
 * and the source first in English. Keys are also chosen by expression, as in the table's t(total ?
 * "noMatch" : "empty") and its loop over the column heads, so a search for a direct call misses
 * such uses. `modeText`, `clearText` and `clearDetail` tell the user what is deleted and what
 * stays, so they have to change along with that behaviour.
 */
export const t = defineTexts({
  search: { "zh-CN": "搜索客户", "en-US": "Search customers" },
  searchHint: { "zh-CN": "公司、行业或地址", "en-US": "Company, industry, address" },
  city: { "zh-CN": "城市", "en-US": "City" },
  allCities: { "zh-CN": "全部城市", "en-US": "All cities" },
  tier: { "zh-CN": "分级", "en-US": "Tier" },
  allTiers: { "zh-CN": "全部分级", "en-US": "All tiers" },
  stage: { "zh-CN": "阶段", "en-US": "Stage" },
  allStages: { "zh-CN": "全部阶段", "en-US": "All stages" },
  importCsv: { "zh-CN": "导入 CSV", "en-US": "Import CSV" },
  more: { "zh-CN": "更多客户数据操作", "en-US": "More for customer data" },
  loadSample: { "zh-CN": "载入样例", "en-US": "Load the sample" },
  clearData: { "zh-CN": "清空数据", "en-US": "Delete all data" },

  customer: { "zh-CN": "客户", "en-US": "Customer" },
  industry: { "zh-CN": "行业", "en-US": "Industry" },
  address: { "zh-CN": "地址", "en-US": "Address" },
  location: { "zh-CN": "地图状态", "en-US": "On the map" },
  regionMissing: { "zh-CN": "地区待补充", "en-US": "Region to be added" },
  industryMissing: { "zh-CN": "未填写", "en-US": "Not given" },
  stageMissing: { "zh-CN": "未分阶段", "en-US": "No stage" },
  addressMissing: { "zh-CN": "地址待补充", "en-US": "Address to be added" },
  located: { "zh-CN": "已定位", "en-US": "Located" },
  pending: { "zh-CN": "待定位", "en-US": "Not located" },
  empty: { "zh-CN": "暂无客户数据", "en-US": "No customers yet" },
  noMatch: { "zh-CN": "没有符合当前筛选的客户", "en-US": "No customer matches these filters" },
  count: { "zh-CN": "显示 {shown} / {total} 家客户", "en-US": "{shown} of {total} customers" },

  readFailed: { "zh-CN": "读取客户失败：{reason}", "en-US": "Couldn't read the customers: {reason}" },
  importing: { "zh-CN": "正在导入…", "en-US": "Importing…" },
  replacing: { "zh-CN": "正在覆盖导入…", "en-US": "Replacing the customers…" },
  imported: {
    "zh-CN": "已导入 {count} 家客户（来源：{source}）",
    "en-US": "Customers imported from {source}: {count}",
  },
  replaced: {
    "zh-CN": "已覆盖导入 {count} 家客户（来源：{source}）",
    "en-US": "All customers replaced from {source}: {count}",
  },
  skipped: {
    "zh-CN": "，跳过 {count} 行：{problems}",
    "en-US": "; lines skipped: {count} – {problems}",
  },
  header: { "zh-CN": "第 {lines} 行的表头不完整", "en-US": "incomplete header: {lines}" },
  company: { "zh-CN": "第 {lines} 行没有公司名称", "en-US": "no company: {lines}" },
  tierProblem: { "zh-CN": "第 {lines} 行的分级不是 A、B 或 C", "en-US": "tier other than A, B or C: {lines}" },
  problemSeparator: { "zh-CN": "；", "en-US": "; " },
  nothingImported: {
    "zh-CN": "。名册没有变化：表头需有「公司」和「分级」两列，分级填 A、B 或 C。",
    "en-US":
      ". The roster is unchanged: the first row must name the columns “company” and “tier”, and a tier is A, B or C.",
  },
  lineSeparator: { "zh-CN": "、", "en-US": ", " },
  importFailed: { "zh-CN": "导入失败：{reason}", "en-US": "The import failed: {reason}" },
  sample: { "zh-CN": "样例名册", "en-US": "the sample" },

  modeTitle: { "zh-CN": "已有客户数据，如何导入？", "en-US": "You have customers already. How should these be added?" },
  modeText: {
    "zh-CN":
      "当前已有客户数据。「追加导入」会把新客户加到现有名册后面，名称和地址都相同的客户会更新；「覆盖导入」会先清空全部现有数据（包括拜访计划）再导入本次文件。",
    "en-US":
      "“Add” puts new customers after the present ones, and updates those with the same name and address. “Replace” first deletes all present data, visit plans included.",
  },
  append: { "zh-CN": "追加导入", "en-US": "Add" },
  replace: { "zh-CN": "覆盖导入", "en-US": "Replace" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },

  clearTitle: { "zh-CN": "确认清空所有客户数据吗？", "en-US": "Delete all customer data?" },
  clearText: {
    "zh-CN": "清空后名册将变为空，可重新导入 CSV。此操作只影响本机数据。",
    "en-US": "The roster will be empty; you can import a CSV file again. Only the data on this computer is affected.",
  },
  clearWarning: { "zh-CN": "此操作不可撤销", "en-US": "This can't be undone" },
  clearDetail: {
    "zh-CN":
      "将永久删除本机上全部客户、地点、联系人、商机与拜访计划数据。地图设置（高德 key）不受影响。存入知识库的拜访计划连同客户名称和地址会保留在它的 55_VisitPlans 文件夹里。",
    "en-US":
      "All customers, places, contacts, opportunities and visit plans on this computer are deleted for good. The map's settings stay. Plans that you saved to the knowledge base stay too, with names and addresses, in its folder 55_VisitPlans.",
  },
  clear: { "zh-CN": "清空", "en-US": "Delete" },
  clearing: { "zh-CN": "正在清空…", "en-US": "Deleting…" },
  cleared: { "zh-CN": "已清空全部客户数据", "en-US": "All customer data is deleted" },
  clearFailed: { "zh-CN": "清空失败：{reason}", "en-US": "Couldn't delete the data: {reason}" },
});
