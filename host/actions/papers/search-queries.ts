/*
 * Builds web queries from the best hint available: resources that the paper names, else its title,
 * else the start of the prompt.
 */
import { oneLine } from "../../../shared/text/one-line.ts";
import { textStart } from "../../core/cut-text.ts";

const NO_TITLE =
  /^(abstract|introduction|references|keywords|arxiv|doi|http|www\.|read-pdf)|copyright|license|all rights reserved/i;
/**
 * Up to 40 characters may stand between the keyword and the name, but no line end, semicolon or
 * colon other than the one before the name.
 */
const RESOURCE_MENTION =
  /(?:dataset|data set|benchmark|repository|repo|github|code|数据集|基准|仓库|代码)[^\n。；;:：]{0,40}[:：]?\s*([a-z][\w./ -]{2,80})/gi;

export function inferPaperTitleForResourceSearch(text: string): string | null {
  const lines = text.split("\n").map((line) => line.trim());
  return lines.find((line) => line.length >= 8 && line.length <= 180 && !NO_TITLE.test(line)) ?? null;
}

/** One to three web searches for a paper's repositories. */
export function derivePaperResourceSearchQueries(prompt: string, text: string): string[] {
  const names = [...text.matchAll(RESOURCE_MENTION)]
    .map(([, name = ""]) => oneLine(name))
    .filter((name) => name.length >= 3 && name.length <= 80 && !/^http/i.test(name));
  // Repeated names are removed before the cut, so they don't use up the three searches.
  if (names.length > 0) return [...new Set(names)].slice(0, 3).map((name) => `${name} github repository`);
  const title = inferPaperTitleForResourceSearch(text);
  if (title) return [`${title} github dataset repository`];
  return [`${textStart(oneLine(prompt), 80)} github repository dataset`];
}
