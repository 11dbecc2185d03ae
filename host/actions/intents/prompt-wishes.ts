// Loose word tests on a prompt; most match inside longer words.
import { anyOf } from "./word-tests.ts";

const READ_CONTENT = anyOf(
  /总结|概括|提炼|分析|中心思想|翻译|打印|读取|阅读|论文|文献|提取|数据集|仓库|代码库|内容/,
  /summary|summarize|analy[sz]e|extract|read|paper|article|dataset|repo|translate|content|document/,
);
const NO_NETWORK = anyOf(
  /(不要?|不用|无需|不需要|禁止|别)(联网|上网|使用网络|网络搜索|搜索网[络页])/,
  /(do\s+not|don't|never)\s+(search\s+(the\s+web|online)|browse|go\s+online|use\s+the\s+(web|internet|network))/,
  /\b(no|without)\s+(the\s+)?(internet|network|web\s+search)/,
);
const NETWORK_SEARCH = anyOf(
  /联网|搜索|查找|找到|检索|更多信息/,
  /web search|search online|search the web|look up|find online|search more|continue search/,
);
const NO_WRITE = anyOf(
  /(不要?|无需|不用)写入|(不要?|无需)保存|不要?(生成文件|创建文件|导出|输出到文件)/,
  /no\s+file|(do\s+not|don't)\s+(write|save)|without\s+writing/,
);
/**
 * Used with replace, where g takes out every refusal; otherwise 不要保存 would count as a wish to
 * save, since SAVE matches its 保存. Calling test on this pattern would carry lastIndex over from
 * one prompt to the next.
 */
const REFUSED_SAVE =
  /(?:不要|不用|不需要|无需|不必|别)(?:保存|另存|存[到为成入]|写[入到进]|导出)|\b(?:do not|don't)\s+(?:save|write|export|store)\b/gi;
/**
 * The Chinese words suffice alone. An English verb needs a preposition within 60 characters and
 * then, within 60 more, a place, a slash or a file ending: “save it to notes.md” counts, “write a
 * poem” doesn't.
 */
const SAVE =
  /保存|另存|存[到为成入]|写[入到进]|导出|\b(?:save|write|export|store)\b[^.\n]{0,60}\b(?:to|into|as|in)\b[^\n]{0,60}(?:\b(?:file|folder|directory|desktop|workspace)\b|[\\/]|\.\w{1,5}\b)/i;
const CHAT_ANSWER = anyOf(
  /解释|说明|总结|是什么|做了?什么|只在聊天里|列出/,
  /describe|explain|summarize|what does|what is|chat only/,
);
const CODE_SEARCH = anyOf(
  /工作区|项目里|代码里|项目源码|在仓库|搜索代码|定义位置|找出.*定义|搜索.*(函数|类|symbol)/,
  /this codebase|in this repo|find in code|definition|where is/,
);
const TABLE_OUTPUT = /csv|\.xls\b|xlsx|excel|电子表格|spreadsheet|数据表|汇总表|透视表|pivot\s*table/i;
const AGGREGATION =
  /统计|聚合|汇总|计算|求和|分组|透视|平均|计数|去重|累加|sum|aggregate|group\s*by|pivot|count|average|tally/i;
/**
 * One of three lists that wantsPriorContentSave wants matched together: “把上面的总结保存到 a.md” has 上面
 * from this one, 总结 from CONTENT and 保存 from SAVE_VERB.
 */
const EARLIER = anyOf(
  /这段|这些|这条|这个总结|上面|上述|以上|前面|刚才|刚刚|之前/,
  /above|previous|earlier|that\s+(text|summary|content|message)/,
);
const CONTENT =
  /文字|文本|内容|总结|摘要|结果|回答|回复|输出|这段话|text|content|summary|result|answer|response|output|message/i;
const SAVE_VERB = /保存|写入|存[为到成]|另存|save|write|store|export/i;

export const wantsAttachmentFirstRead = (prompt: string): boolean => READ_CONTENT.test(prompt);

export const hasExplicitNoNetworkIntent = (prompt: string): boolean => NO_NETWORK.test(prompt);

/**
 * The refusal has to be ruled out as well, because “不要联网” contains 联网 and would pass as a wish to
 * search.
 */
export const wantsNetworkSearch = (prompt: string): boolean => !NO_NETWORK.test(prompt) && NETWORK_SEARCH.test(prompt);

export const hasExplicitNoWriteIntent = (prompt: string): boolean => NO_WRITE.test(prompt);

/** True for a prompt that asks outright to have the result saved in a file. */
export const hasExplicitSaveIntentText = (prompt: string): boolean => SAVE.test(prompt.replace(REFUSED_SAVE, ""));

/** True when the prompt only asks for an answer in the chat. */
export const isReadOnlyIntentPrompt = (prompt: string): boolean =>
  NO_WRITE.test(prompt) || (CHAT_ANSWER.test(prompt) && !hasExplicitSaveIntentText(prompt));

export const isLocalCodeSearchPrompt = (prompt: string): boolean => CODE_SEARCH.test(prompt);

/**
 * It takes both a table and a calculation: “统计 a.xlsx 的平均值” counts, “打开 a.xlsx” doesn't.
 */
export const wantsDataAnalysisOutput = (prompt: string): boolean =>
  TABLE_OUTPUT.test(prompt) && AGGREGATION.test(prompt);

export const wantsPriorContentSave = (prompt: string): boolean =>
  EARLIER.test(prompt) && CONTENT.test(prompt) && SAVE_VERB.test(prompt);

/**
 * A refusal to write outweighs the word csv, and the scan then gets no output path.
 */
export const wantsDirectoryScanCsvOutput = (prompt: string): boolean => /csv/i.test(prompt) && !NO_WRITE.test(prompt);
