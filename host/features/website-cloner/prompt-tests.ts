// A wrong yes takes the turn away from the model, so only a chosen skill or a clear wish counts.
import { extractWebsiteClonerUrl } from "./evidence/target-address.ts";

const skillCalledBy = (prompt: string) => /^\s*[/$](\S+)/.exec(prompt)?.[1]?.toLowerCase();

export const isGameLiveDemoPrompt = (prompt: string, skillId = skillCalledBy(prompt)): boolean =>
  skillId === "game-live-demo";

const cloningWord = /复刻|克隆|仿(?![佛真宋])|\b(?:clone|replicate)\b/i;
const siteWord = /网站|官网|\b(?:web)?site\b/i;
const onlyTheWish = /^(?:请|帮我|\s)*复刻(?:一下)?[\s:：]*https?:\/\//;
const isQuestion = /^\s*(?:how|why|what|is|can i|should)\b|怎么|如何|为什么|是不是|是否/i;
/** A repository is cloned too, and a file's name looks like a domain. */
const isNoSite =
  /^https?:\/\/(?:(?:github|gitee|gitlab)\.com\/.|[^/]+\.(?:html?|md|txt|json|[jt]sx?|css|png|jpe?g|pdf)$)|\.git$/i;

export function isWebsiteClonerPrompt(prompt: string, skillId = skillCalledBy(prompt)): boolean {
  if (skillId) return skillId === "website-cloner";
  const address = cloningWord.test(prompt) && extractWebsiteClonerUrl(prompt);
  if (!address || isNoSite.test(address)) return false;
  const words = prompt.replace(/https?:\/\/[!-~]+/gi, " ");
  return !isQuestion.test(words) && cloningWord.test(words) && (siteWord.test(words) || onlyTheWish.test(prompt));
}
