// A wrong yes takes the turn away from the model, so only a chosen skill or a clear wish counts.
import { extractWebsiteClonerUrl } from "./evidence/target-address.ts";

const skillCalledBy = (prompt: string) => /^\s*[/$](\S+)/.exec(prompt)?.[1]?.toLowerCase();

export const isGameLiveDemoPrompt = (prompt: string, skillId = skillCalledBy(prompt)): boolean =>
  skillId === "game-live-demo";

/** A repository is cloned too, and a file's name looks like a domain. */
const isNoSite =
  /^https?:\/\/(?:(?:github|gitee|gitlab|bitbucket|codeberg)\.(?:com|org)\/.|git\w*\.|[^/]+\.(?:html?|md|txt|json|[jt]sx?|css|png|jpe?g|pdf)$)|\.git$/i;

const MOST_READ = 4_000;

// In the patterns, § stands for the site's address.
const address = /https?:\/\/[!-~]+|(?<![\w.@-])(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/[!-~]*)?/gi;
const site = String.raw`(?:网站|网页|网址|官网|站点|页面|主页|首页|落地页|\b(?:web ?|home ?|landing )?(?:site|page)\b)`;
const few = String.raw`[^。！？!?\n]{0,40}`;
const chineseClone = "(?:复刻|克隆|仿站|仿(?![佛真宋])|1[:：]1|一比一)";
const clone = String.raw`(?:${chineseClone}|\b(?:clone|replicate)\b)`;
const copy = "(?:复制|拷贝|照搬|还原|重建|重现|再现|模仿|抄|扒)";
const make = "(?:做|建|搭|写|弄|生成|开发|制作)";
const alike = "(?:的样子|一模一样|一样|相同|同款|原样)";

const wishes = [
  // "clone §", "把 § 克隆下来", "把这个网页复刻下来 §"
  `${clone}(?:一下|一个|一份|下|这个|这|站|\\bthis\\b|\\bfor me\\b|[\\s:：,，])*§`,
  `[把将]\\s*§\\s*${few}${clone}`,
  `${clone}${few}(?:${site}|§${few}${site})`,
  `${site}${few}${chineseClone}`,
  `^\\s*§\\s*${clone}`,
  // "照着 § 做一个网站", "做一个和 § 一样的网站"
  `(?:照着|仿照|比照)${few}§${few}${make}${few}${site}`,
  `§\\s*的?${alike}${few}${site}`,
  `${make}${few}${site}${few}${alike}`,
  // "复制这个网站 §", but not "复制这个网站的标题"
  `${copy}(?:一下|一个|一份|下|这个|整个|[\\s:：])*(?:§\\s*(?:这个|的)?\\s*)?${site}(?![的里上中内])`,
  `[把将]${few}(?:${site}|§)[^的里上中内。！？\\n]{0,12}${copy}(?:下来|出来|过来|一份|一下)`,
  `\\b(?:copy|recreate|rebuild|reproduce|duplicate)\\b(?: (?!(?:from|in|on|of|at|to|first|second|last)\\b)[\\w'’]+){0,4} ${site}`,
  "\\b(?:recreate|rebuild|reproduce|duplicate) §",
  `\\b(?:make|build|create|design|want|need)\\b(?: (?!(?:of|in|on|to)\\b)[\\w'’-]+){0,5} ${site}${few}\\b(?:like|identical to|same as)\\b${few}§`,
  `\\b(?:make|want|need|create|build)\\b${few}\\b(?:copy|clone|replica) of\\b${few}(?:§|${site})`,
].map((wish) => new RegExp(wish, "i"));

const noWishes = [
  /^\s*(?:how|why|what|is|can i|should)\b|\bhow (?:to|do|does|can)\b|怎么(?!样)|如何|为什么|是不是|是否|合法|侵权|多久|多少钱/i,
  /(?:不要|不用|不必|无需|别)(?:再|去|直接)?(?:复刻|克隆|仿|复制|照搬|抄)|\b(?:don't|do not|never|without|instead of) (?:clon|replicat|copy|recreat|rebuil)/i,
  // Something that has been cloned already, or is no site.
  /(?:已经?|刚才?|刚刚|之前|上次)[^。！？\n]{0,8}(?:复刻|克隆|仿)|(?:复刻|克隆|仿)(?:好|完|过)|\b(?:cloned|copied)\b|\b(?:the|my|our|your) clone\b/i,
  /\bclone\(|仓库|代码库|声音|音色|\b(?:git|repo|repository|voice)\b/i,
];

export function isWebsiteClonerPrompt(prompt: string, skillId = skillCalledBy(prompt)): boolean {
  if (skillId) return skillId === "website-cloner";
  const start = prompt.slice(0, MOST_READ);
  const target = extractWebsiteClonerUrl(start);
  if (!target || isNoSite.test(target)) return false;
  const words = start.replace(address, " § ").replace(/ {2,}/g, " ");
  return wishes.some((wish) => wish.test(words)) && !noWishes.some((other) => other.test(words));
}
