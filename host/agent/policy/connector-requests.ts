/*
 * Decides whether a WeCom or Feishu tool call may go ahead, and with which input. The validators
 * share one pattern: they turn the call down when network access is off, check the input's shape,
 * and build the accepted input afresh instead of passing on what the model sent. The WeCom and
 * Feishu source validators also ask that the user has named the service, in this prompt or in the
 * words kept from earlier ones. Two helpers pick such words out of a prompt, or out of an answer
 * that the user merely agreed to.
 */
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse, ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import { feishuDocumentLink, promptContainsFeishuDocumentUrl } from "../../../shared/feishu/document-links.ts";
import { hasExactKeys, isNonBlank, isSafeInteger } from "../../../shared/rules.ts";
import { wecomHosts } from "../../../shared/wecom/hosts.ts";
import { accept, reject, type ToolCallValidation } from "./validation.ts";

/** What the policy needs to know of the WeCom connector's operations. */
export interface WecomCatalog {
  isExplicitWecomDocSkillPrompt(prompt: string): boolean;
  /**
   * Null stands for an operation that the connector doesn't support.
   */
  getWecomOperation(operation: unknown): object | null;
  /** The normalised request, or null for one that is refused. */
  validateWecomRequest(input: unknown, effect: "read" | "write"): Record<string, unknown> | null;
  wecomRequestCorrection(input: unknown): string;
}

/**
 * These patterns are global so that match returns every hit. Use them only with match and search:
 * test would remember its position from one call to the next. Chinese characters are no word
 * characters here, so "用wecom查" matches, while "wecom_read" does not.
 */
const wecomWords = /\bwecom\b|企业微信|企微/gi;
const feishuWords = /feishu|\blark(?:suite|office)?\b|飞书/gi;
const links = /https:\/\/[^\s<>"`]+/gi;
const wecomLinkHosts = ["weixin.qq.com", ...Object.values(wecomHosts)];

/**
 * Links count by their exact host name, so a host that merely begins with a listed one names
 * nothing.
 */
export function isExplicitWecomPrompt(prompt: string, catalog?: WecomCatalog): boolean {
  return (
    prompt.search(wecomWords) >= 0 ||
    (prompt.match(links) ?? []).some((link) => wecomLinkHosts.includes(URL.parse(link)?.hostname ?? "")) ||
    (catalog?.isExplicitWecomDocSkillPrompt(prompt) ?? false)
  );
}

/** What of a prompt still counts in the turns after it, where the user only answers "the second one". */
export const connectorNames = (prompt: string): string[] =>
  [wecomWords, feishuWords, links].flatMap((names) => prompt.match(names) ?? []);

/**
 * In a longer reply a number is more likely part of a sentence than the pick of an option.
 */
const LONGEST_CHOICE = 16;
const digits = "一二三四五六七八九";
/**
 * The lookahead keeps longer words out: "yesterday" is no "yes", and "对吗" is a question, no
 * agreement.
 */
const agreement =
  /^(?:y|yes|yeah|yep|ok|okay|sure|continue|go ahead|(?:好|可以|是|对|行|要|嗯|查|继续|同意)[的吧啊呀嗯]*)(?!\p{L})/iu;

/** What the user takes up of the agent's answer with a reply such as "对" or "2": its questions, and that option. */
export function chosenWords(answer: string, reply: string): string {
  // "第二个" becomes "2个", so the number search below finds the label "2".
  const choice = reply.trim().replace(/第([一二三四五六七八九])/, (_, digit) => `${digits.indexOf(digit) + 1}`);
  const label = choice.length <= LONGEST_CHOICE && /\d+|^[a-h]$/i.exec(choice)?.[0].toLowerCase();
  if (!label && !agreement.test(choice)) return "";
  // The lookahead leaves each label with its option: "Which? 1. Mail 2. Docs" gives "Which?", "1.
  // Mail" and "2. Docs".
  const options = answer.split(/\s(?=\W{0,3}\w{1,2}[.、)）:：])/);
  // The whole first word must equal the label, so "1" doesn't pick "10". Where two lists number
  // alike, the later one wins.
  const chosen = label && options.findLast((option) => /\w+/.exec(option)?.[0].toLowerCase() === label);
  const questions = answer.split(/[.。!！\n]/).filter((sentence) => /[?？]/.test(sentence));
  return [chosen, ...questions].join("\n");
}

/**
 * The line break keeps a link at the end of one text from running into the next.
 */
const namedBy = ({ currentPrompt, namedBefore = [] }: ToolPolicyContext) => [currentPrompt, ...namedBefore].join("\n");

export function validateWecomToolCall(
  toolCall: ToolCallUse,
  context: ToolPolicyContext,
  catalog?: WecomCatalog,
): ToolCallValidation {
  const refuse = (message: string) => reject(toolCall, message);
  if (context.suppressNetworkSearch) return refuse("Network access is disabled for this turn. Do not access WeCom.");
  // This comes before the catalog checks, so an uninvited call learns nothing about the
  // connector's setup.
  if (!isExplicitWecomPrompt(namedBy(context), catalog)) {
    return refuse("The current prompt must explicitly target WeCom/企业微信/企微.");
  }
  if (!catalog) return refuse("WeCom workspace Connector is not configured.");
  if (!catalog.getWecomOperation(toolCall.input.operation)) return refuse("Use a supported WeCom operation.");
  // Every tool name but wecom_read is held to the rules for writing.
  const request = catalog.validateWecomRequest(toolCall.input, toolCall.name === "wecom_read" ? "read" : "write");
  if (request) return accept(toolCall, request);
  const correction = catalog.wecomRequestCorrection(toolCall.input);
  return refuse(`Use a valid catalog-backed WeCom operation and parameters only (WECOM_INVALID_INPUT). ${correction}`);
}

export function validateFeishuDocumentCreate(toolCall: ToolCallUse, context: ToolPolicyContext): ToolCallValidation {
  const refuse = (message: string) => reject(toolCall, message);
  if (context.suppressNetworkSearch) {
    return refuse("Network access is disabled for this turn. Do not create a Feishu document.");
  }
  // Both keys are optional here; a missing one is caught by isPlainText.
  if (!hasExactKeys(toolCall.input, [], ["title", "body"]))
    return refuse("Use only title and body for feishu_doc_create.");
  const { title, body } = toolCall.input;
  return isPlainText(title, 200) && isPlainText(body, 64_000)
    ? accept(toolCall, { title, body })
    : refuse(
        "Provide a title up to 200 characters and a literal body up to 64000 characters without control characters.",
      );
}

function isPlainText(value: unknown, maxLength: number): boolean {
  // The double negation matches control characters except tab, line feed, carriage return and
  // U+0080 to U+009F. So an escape character is refused and a tab passes. Length counts UTF-16
  // units.
  return isNonBlank(value) && value.length <= maxLength && !/[^\P{Cc}\t\n\r\x80-\x9f]/u.test(value);
}

export function validateFeishuSource(toolCall: ToolCallUse, context: ToolPolicyContext): ToolCallValidation {
  const refuse = (message: string) => reject(toolCall, message);
  if (context.suppressNetworkSearch) {
    return refuse("Use Feishu document sources only when network access is enabled for this turn.");
  }
  if (!hasExactKeys(toolCall.input, [], ["operation", "query", "url", "page_size", "page_token"])) {
    return refuse("Use only operation, query, url, page_size, and page_token for feishu_source.");
  }
  // What a file says must not lead the model into them; where a search has run, the user has named them before.
  if (namedBy(context).search(feishuWords) < 0 && !context.foundDocuments?.length) {
    return refuse(
      "The user has not named Feishu in this thread. Ask whether to look there before you use feishu_source.",
    );
  }
  if (toolCall.input.operation === "search") return validateFeishuSearch(toolCall);
  if (toolCall.input.operation === "fetch") return validateFeishuFetch(toolCall, context);
  return refuse("Use operation search or fetch for feishu_source.");
}

function validateFeishuSearch(toolCall: ToolCallUse): ToolCallValidation {
  // The default applies only to an absent page_size; null is refused below.
  const { query, page_size = 15, page_token } = toolCall.input;
  if (!isNonBlank(query) || query.length > 30) {
    return reject(toolCall, "Provide a non-empty Feishu document search query up to 30 characters.");
  }
  if (!isSafeInteger(page_size) || page_size < 1 || page_size > 20) {
    return reject(toolCall, "Use an integer page_size from 1 to 20 for Feishu document search.");
  }
  if (page_token !== undefined && !isNonBlank(page_token)) {
    return reject(toolCall, "Provide a non-empty page_token when continuing Feishu document search.");
  }
  return accept(toolCall, { operation: "search", query, page_size, ...(page_token !== undefined && { page_token }) });
}

function validateFeishuFetch(toolCall: ToolCallUse, context: ToolPolicyContext): ToolCallValidation {
  const given = toolInputString(toolCall, "url");
  if (!given) return reject(toolCall, "Provide a supported Feishu Doc/Wiki URL to fetch.");
  const url = feishuDocumentLink(given)?.canonicalUrl;
  if (!url) return reject(toolCall, "Provide a supported HTTPS Feishu Doc/Wiki URL to fetch.");
  // Both comparisons use the canonical link, so foundDocuments must hold canonical links too.
  if (!promptContainsFeishuDocumentUrl(namedBy(context), url) && !context.foundDocuments?.includes(url)) {
    return reject(
      toolCall,
      "Use the exact Feishu Doc/Wiki URL that the user has given, or search for the document first.",
    );
  }
  const page_token = toolInputString(toolCall, "page_token");
  // Unlike the token of a search, this one must be a number of one to nine digits.
  if (page_token && !/^\d{1,9}$/.test(page_token)) {
    return reject(toolCall, "Use the nextPageToken of the earlier fetch to read on in a Feishu document.");
  }
  // The canonical link is passed on, not the model's spelling, and without a token the key is left
  // out.
  return accept(toolCall, { operation: "fetch", url, ...(page_token && { page_token }) });
}
