import { nowIso } from "../../../core/clock.ts";
import { slugForArticle } from "../vault/article-id.ts";
import { contentDigest } from "../vault/vault-files.ts";
import { composerNote, type KnowledgeWriteIntent, shortLine } from "./write-intent.ts";

const rememberRequests = [
  /^(?:remember|store|save|record)(?:\s*(?:this|to\s+(?:my\s+)?(?:wiki|knowledge\s*base|library)))?\s*[:：]\s*(\S.*)$/i,
  /^(?:记住|记录|保存|写入)[到进]?(?:我的)?(?:知识库|资料库|wiki)?\s*[:：]\s*(\S.*)$/i,
];

// These also judge the articles that a model proposes, so they look for statements and not for mere topics.
const decisionMemory =
  /(?:我们?|团队|已经?|最终|最近|重要)决定|^决定|决[定策][:：]|拍板|敲定|\b(?:i|we|team)(?:'ve| have| has)? decided\b|^decided\b|\bdecision:/im;
const profilePreferenceMemory =
  /我(?:更|比较|不)?(?:偏好|喜欢|习惯)|我的.{0,4}偏好|(?:回答|工作)偏好|我希望你|以后.{0,8}(?:回答|回复|输出)|\bi (?:prefer|(?:don't )?like)\b|\bmy preferences?\b|\balways (?:answer|reply|respond)\b/i;
const answerPreference = /回答|回复|输出|语气|\b(?:answer|repl(?:y|ies)|respon[ds]|tone)/i;
const workPreference =
  /工作|开会|会议|代码|开发|流程|工具|协作|提交|\b(?:work|meeting|cod(?:e|ing)|commit|review|tool)/i;

const shortTitle = (fact: string) => shortLine(fact, 36).trimEnd();

export function extractLlmWikiRememberContent(text: string): string | null {
  return rememberRequests.map((pattern) => pattern.exec(text)?.[1]?.trim()).find(Boolean) ?? null;
}

/** Decisions and preferences each have one article; null for any other fact. `judged` may add what surrounds the fact. */
export function buildCanonicalLlmWikiRememberIntent(content: string, judged = content) {
  const append = (articleId: string, topic: string, heading: string, tags: string[]) => ({
    title: `更新${topic}：${shortTitle(content)}`,
    articleId,
    content,
    mode: "append" as const,
    heading,
    tags,
  });
  if (decisionMemory.test(judged)) return append("20_Decisions/03-recent-decisions", "最近决定", "决定", ["decision"]);
  if (!profilePreferenceMemory.test(judged)) return null;
  const heading = workPreference.test(judged) && !answerPreference.test(judged) ? "工作偏好" : "回答偏好";
  return append("00_Profile/01-about-me", heading, heading, ["profile", "preference"]);
}

export function buildRememberedFactIntent(fact: string): KnowledgeWriteIntent {
  const now = nowIso();
  const title = shortTitle(fact);
  const slug = slugForArticle(title);
  // Two facts of one day may begin alike, or differ in their signs alone, as "C++" and "C#" do.
  const isWhole = slug === fact.toLowerCase().replaceAll(" ", "-");
  const distinction = isWhole ? "" : `-${contentDigest(fact).slice(0, 6)}`;
  return {
    title: `记入我的知识库：${title}`,
    articleId: `40_AgentRuns/${now.slice(0, 10)}-remember-${slug}${distinction}`,
    content: composerNote(`记住：${title}`, ["memory", "agentrun"], now, `# 记住：${title}\n\n${fact}\n`),
  };
}
