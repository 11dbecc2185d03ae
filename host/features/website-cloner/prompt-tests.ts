// A wrong yes takes the turn away from the model, so only a chosen skill or a clear wish counts.
import { extractWebsiteClonerUrl } from "./evidence/target-address.ts";

const skillCalledBy = (prompt: string) => /^\s*[/$](\S+)/.exec(prompt)?.[1]?.toLowerCase();

export const isGameLiveDemoPrompt = (prompt: string, skillId = skillCalledBy(prompt)): boolean =>
  skillId === "game-live-demo";

/** A repository is cloned too. */
const isNoSite =
  /^https?:\/\/(?:(?:github|gitee|gitlab|bitbucket|codeberg|huggingface)\.(?:com|org|co)\/.|git\w*\.)|\.(?:git|pdf|zip|iso|mp[34])$/i;

const MOST_READ = 4_000;

// In the patterns, § stands for the site's address.
const address = /https?:\/\/[!-~]+|(?<![\w.@-])(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/[!-~]*)?/gi;
/** Before an address in quotation marks or brackets, or behind a link's text. */
const opening = /(?:\[[^\]\n]*\]\(|["'“「『<(（《]) *§/g;
const site = String.raw`(?:网站|网页|网址|官网|站点|页面|主页|首页|落地页|\b(?:web ?|home ?|landing )?(?:site|page)\b)`;
const few = String.raw`[^。！？!?\n]{0,40}`;
const fewInClause = String.raw`[^，。！？,!?\n]{0,40}`;
const chineseClone = "(?:复刻|克隆|仿站|(?<!模)仿(?![佛真宋生冒制])|1[:：]1|一比一)";
const clone = String.raw`(?:${chineseClone}|\b(?:clone|replicate)\b)`;
const copy = "(?:复制|拷贝|照搬|搬|还原|重建|重现|再现|模仿|抄|扒)";
const make = "(?:做|建|搭|写|弄|生成|开发|制作)";
const alike = "(?:的样子|一模一样|一样|相同|同款|原样)";
const rebuild = String.raw`\b(?:recreate|rebuild|reproduce|duplicate|mirror)\b`;

const wishes = [
  // "clone §", "把 § 克隆下来", "把这个网页复刻下来 §"
  `${clone}(?:一下|一个|一份|下|这个|这|站|\\bthis\\b|\\bfor me\\b|[\\s:：,，])*§`,
  `[把将]\\s*§\\s*${few}${clone}`,
  `${clone}${few}(?:${site}|§${few}${site})`,
  `${site}${few}${chineseClone}`,
  `^\\s*§\\s*${clone}`,
  `§[，,\\s]*(?:请|帮我|给我|把它)+${chineseClone}`,
  // "照着 § 做一个网站", "做一个和 § 一样的网站"
  `(?:照着|仿照|比照)${few}§${few}${make}${few}${site}`,
  `§\\s*的?${alike}${few}${site}`,
  `${make}${few}${site}(?![上里])${few}${alike}`,
  `${make}${fewInClause}一样的${site}`,
  // "复制这个网站 §", but not "复制这个网站的标题"
  `${copy}(?:一下|一个|一份|下|这个|整个|[\\s:：])*(?:§\\s*(?:这个|的)?\\s*)?${site}(?![的里上中内])`,
  `${copy}(?:一下|一个|一份|下来?|个|[\\s:：])*§(?!\\s*(?:这[张段道首句]|(?:这[个篇]?${fewInClause})?[的里上中内到给]))`,
  `[把将]${few}(?:${site}|§)[^的里上中内。！？\\n]{0,12}${copy}(?:下来|出来|过来|一份|一下)`,
  `(?:\\bcopy\\b|${rebuild})(?: (?!(?:from|in|on|of|at|to|first|second|last)\\b)[\\w'’]+){0,4} ${site}(?! (?:cache|count|index|title)\\b)`,
  `${rebuild}(?: this)?:? §`,
  "(?<!\\b(?:that|which|who) )\\bcopy(?: this)?:? §(?: for me)?[\\s.!?]*$",
  `(?:\\b(?:clone|copy|replicate)\\b|${rebuild}) the (?:[\\w-]+ ){0,2}(?:design|look|layout) of §(?! (?:in|into|to)\\b)`,
  `\\b(?:make|build|create|design|want|need)\\b(?: (?!(?:of|in|on|to)\\b)[\\w'’-]+){0,5} ${site}${fewInClause}\\b(?:like|identical to|same as)\\b(?: [\\w'’-]+){0,4} ?:? §`,
  `\\b(?:make|want|need|love|create|build)\\b${few}\\b(?:copy|clone|replica) of\\b${few}(?:§|${site})`,
].map((wish) => new RegExp(wish, "i"));

const anyClone = String.raw`(?:${chineseClone}|${copy}|\b(?:clon|cop[iy]|replicat|recreat|rebuil|reproduc))`;

const noWishes = [
  // Questions about cloning
  /^\s*(?:how|why|what|is|can i|should)\b|怎么(?:做|办|弄|收费)|是不是|是否|合法|侵权|多久|多少钱/i,
  `(?:怎么(?!样)|怎样|如何|为什么|\\b(?:how|why|whether)\\b)${fewInClause}${anyClone}`,
  // "不要复刻 §", but not "复刻 §，不要复制弹窗"
  `(?:不要|不用|不必|无需|别)(?:再|去|直接)?${anyClone}${fewInClause}(?:§|${site})`,
  `\\b(?:don't|do not|never|without|instead of) ${anyClone}${fewInClause}(?:§|${site})`,
  // What has been cloned already, or by somebody else
  /(?:已经?|刚才?|刚刚|之前|上次)[^。！？\n]{0,8}(?:复刻|克隆|仿)|(?:复刻|克隆|仿)(?:好|完|过)|\b(?:cloned|copied)\b/i,
  `(?:被|有人|别人|对手)[^，。]{0,8}${anyClone}`,
  /\b(?:the|my|our|your|its|their|phishing) clone\b|\bis an? (?:\w+ )?clone\b|\b(?:somebody|someone|people|competitors?|made)\b[^.,]{0,30}\bclone\b/i,
  // What is no site
  /\bclone\(|仓库|代码库|\b(?:git|repo|repository)\b|克隆(?:人(?!家)|羊|技术|动物)|关于[^，。]{0,6}(?:克隆|复刻)/i,
  `${anyClone}[^§，。,.]{0,20}(?:声音|音色|\\bvoice\\b|的(?:脚本|爬虫|程序|工具|软件))`,
  /(?:clone|replicate|reproduce|copy|recreate) (?:(?:the|this|that|an?|my) )?(?:\w+ )?(?:bug|error|issue|problem|crash|results?|database)\b/i,
  // "照这张图做一个一样的网页，链接到 §", "找一个和 § 一样的网站"
  `(?:图|照片|设计稿|附件|文件)${fewInClause}一样的${site}`,
  `(?:搜索?|找|推荐)(?:(?!${make})[^，。！？,!?\\n]){0,40}§\\s*的?${alike}`,
  // "模仿 § 的语气写一篇文章"
  `§${fewInClause}(?:语气|文风|口吻|写一?[篇封首段])`,
].map((other) => new RegExp(other, "i"));

/** A wish without an address is asked for it, and the answer may be nothing else. */
export function websiteClonerWish(prompt: string, promptBefore: string): string {
  const isAnswer =
    /^\s*\S+\s*$/.test(prompt) && extractWebsiteClonerUrl(prompt) && !extractWebsiteClonerUrl(promptBefore);
  return isAnswer ? `${promptBefore} ${prompt}` : prompt;
}

export function isWebsiteClonerPrompt(prompt: string, skillId = skillCalledBy(prompt)): boolean {
  const start = prompt.slice(0, MOST_READ);
  const target = extractWebsiteClonerUrl(start);
  // The model asks for it, as the skill tells it to.
  if (!target) return false;
  if (skillId) return skillId === "website-cloner";
  if (isNoSite.test(target)) return false;
  const words = start.replace(address, " § ").replace(opening, " § ").replace(/ {2,}/g, " ");
  return wishes.some((wish) => wish.test(words)) && !noWishes.some((other) => other.test(words));
}
