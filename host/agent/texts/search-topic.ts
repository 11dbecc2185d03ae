// Longer words first, so that "更新日志" doesn't leave "日志" behind.
const fillerWords =
  /更新日志|变更日志|发布说明|发布记录|最新|官方|更新|发布|说明|记录|新闻|网页|页面|资料|信息|详情|搜索|查找/g;

const stopWords = new Set(
  "a an and about for in of on or the to latest newest official news update updates release releases notes changelog info information details search find".split(
    " ",
  ),
);

/** One key for the searches of a turn that ask the same thing in other words. */
export function normalizeSearchWebTopicKey(query: string): string {
  const topic = query
    .toLowerCase()
    .normalize("NFKC")
    .replace(/site:\S+/g, " ")
    .replace(fillerWords, " ");
  const words = (topic.match(/[\p{L}\p{N}]+/gu) ?? []).filter(
    (word) => !stopWords.has(word) && !/^(?:19|20)\d\d$/.test(word),
  );
  return [...new Set(words)].sort().join("|");
}
