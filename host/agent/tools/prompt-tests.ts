// What a turn reads from the words of a prompt or of a reply.
import { hasExplicitSaveIntentText } from "../../actions/intents/prompt-wishes.ts";

const announcedToolCall =
  /(?:我将使用|我会使用|准备调用|我将调用|我来调用|马上调用)[\s"'`“”‘’「」]*(?:edit_file|write_file|run_command|search_web|fetch_url|read_file|glob_search|grep_search)/;

const promiseOpenings = [
  /^(?:我来|我将|我会|接下来|让我|我先|首先我|现在我|我打算|我准备)/,
  /^搜索结果显示.{0,140}(?:现在|接下来|让我先)/s,
  /^(?:已获取|已找到|已完成|已处理|找到了|拿到了).{0,140}(?:[。.]\s*)?(?:现在|接下来|让我|我将|开始|生成)/s,
];

/** A heading, a list, a table, or a colon at the end of a line: the reply delivers something. */
const conclusionMarker = /[：:]\s*\n|^(?:#|-\s|\d+\.\s|\|)/m;

/** True for a reply that announces work instead of delivering it. */
export function isPromiseLikeAssistantText(text: string | null | undefined): boolean {
  const reply = text?.trim() ?? "";
  if (!reply || reply.length > 600) return false;
  if (announcedToolCall.test(reply)) return true;
  return promiseOpenings.some((opening) => opening.test(reply)) && !conclusionMarker.test(reply);
}

const readingVerb = /抓取|查看|展示|读取|读一下|打开|获取|fetch|scrape|read|show|get/i;
const webObject = /网页|页面|内容|url|链接|http|article|page|完整细节|详情|详细信息|详细内容|信息详情|完整信息/i;

/** True for a prompt that wants to see a web page and nothing made of it. */
export function isFetchDisplayOnlyPrompt(prompt: string): boolean {
  if (hasExplicitSaveIntentText(prompt) || BUILD_REPAIR_PATTERN.test(prompt)) return false;
  return readingVerb.test(prompt) && webObject.test(prompt);
}

/** Matches a prompt that asks to build or repair a generated project. */
export const BUILD_REPAIR_PATTERN =
  /(?:修复|修好|修正|解决|重新|再次|继续)[^。\n]{0,20}(?:构建|编译|打包|build)|(?:构建|编译|打包|build)[^。\n]{0,20}(?:失败|报错|错误|修复)|\b(?:fix|repair|rerun|run)\b[^.\n]{0,40}\bbuild\b|\bbuild\b[^.\n]{0,20}\b(?:fails|failed|failure|errors?)\b/i;

const imageCommand = /(?<=^|[\s\u3400-\u9fff，。！？：；（【])\/imagegen(?=$|[\s\u3400-\u9fff(:：！（）【】])/i;

/** Only the command makes an image; words that ask for a picture don't. */
export function isImageGenerationTriggeredPrompt(prompt: string): boolean {
  return imageCommand.test(prompt.trim());
}
