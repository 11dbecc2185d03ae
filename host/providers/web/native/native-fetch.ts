/*
 * Fetches one web page and returns its title and readable content, with warnings about what was
 * lost. A response is refused by its status or declared length before the body is read; after that
 * its content type decides whether it is read as HTML, indented as JSON or just trimmed. The
 * warnings travel in one array, from the reading of the body to the reading of the HTML.
 */
import { extractReadableTextFromHtml } from "./html-text.ts";
import { readPageText, requestPage, WEB_FETCH_MAX_BYTES } from "./page-request.ts";
import type { TargetCheck, WebPolicy } from "./web-target-policy.ts";

export interface NativeWebFetchResult {
  requestedUrl: string;
  finalUrl: string;
  /** Empty when there is none. */
  title: string;
  contentMarkdown: string;
  /** What the reader should know about the content, in the order in which it was found. */
  warnings: string[];
}

type PageContent = Pick<NativeWebFetchResult, "title" | "contentMarkdown" | "warnings">;

const noContent = "(No readable content returned from native web fetch.)";

export async function fetchWebNative(
  requestedUrl: string,
  timeoutMs: number,
  policy?: WebPolicy,
  checkTarget?: TargetCheck,
): Promise<NativeWebFetchResult> {
  const response = await requestPage(requestedUrl, timeoutMs, policy, checkTarget);
  const refusal = refusalOf(response);
  if (refusal) {
    // An unread body would keep its connection busy.
    await response.body?.cancel();
    throw Object.assign(new Error(refusal), { status: response.status });
  }
  return { requestedUrl, finalUrl: response.url || requestedUrl, ...(await readContent(response)) };
}

function refusalOf({ ok, status, statusText, headers }: Response): string | undefined {
  if (!ok) return `Native web fetch failed: ${status} ${statusText}`;
  const length = headers.get("content-length");
  // A missing header becomes 0 and a malformed one NaN, and neither is greater than the limit.
  // Such pages pass here and are cut by `readPageText` instead.
  return Number(length) > WEB_FETCH_MAX_BYTES
    ? `Native web fetch refused ${length} bytes; limit is ${WEB_FETCH_MAX_BYTES} bytes.`
    : undefined;
}

async function readContent(response: Response): Promise<PageContent> {
  const type = response.headers.get("content-type")?.toLowerCase() ?? "";
  if (type && !/text\/html|application\/xhtml|text\/plain|application\/json|text\/markdown/.test(type)) {
    await response.body?.cancel();
    return {
      title: "",
      contentMarkdown: "(Non-text content; native fetch cannot extract readable text.)",
      warnings: [`Native fetch received non-text content type "${type}".`],
    };
  }
  const { text, truncated } = await readPageText(response);
  const warnings = truncated ? [`Native fetch truncated response to ${WEB_FETCH_MAX_BYTES} characters.`] : [];
  // The markup is consulted just when no type was sent. Otherwise plain text or JSON that mentions
  // `<title>` would lose its tags.
  if (/text\/html|application\/xhtml/.test(type) || (!type && /<(?:html|body|title)/i.test(text))) {
    return readHtml(text, warnings);
  }
  const content = type.includes("application/json") ? indentedJson(text) : text.trim();
  return { title: "", contentMarkdown: content || noContent, warnings };
}

function readHtml(html: string, warnings: string[]): PageContent {
  const { title, text, truncated } = extractReadableTextFromHtml(html);
  if (truncated) warnings.push("Native fetch truncated readable content.");
  if (text.length < 200 && html.length > 5_000) {
    warnings.push("Page may require JavaScript rendering; native fetch returned limited content.");
  }
  return { title, contentMarkdown: text || noContent, warnings };
}

/** As it came when it is no JSON, or nests so deep that the indentation would outgrow every page. */
function indentedJson(text: string): string {
  // Adds up the spaces that indenting would insert, before anything is parsed. `{"a":[1]}` gives 2
  // + 4 + 2 + 0 = 8, while 2,000 nested arrays give 8,000,000, more than the limit of 2,097,152,
  // and stay as they came.
  let depth = 0;
  let indentation = 0;
  for (const character of text) {
    if (character === "[" || character === "{") depth += 1;
    else if (character === "]" || character === "}") depth -= 1;
    else if (character !== ",") continue;
    indentation += 2 * depth;
  }
  if (indentation > WEB_FETCH_MAX_BYTES) return text.trim();
  try {
    return JSON.stringify(JSON.parse(text, keepDigits), null, 2);
  } catch {
    return text.trim();
  }
}

/** Numbers are written back as they came: a large id would otherwise be rounded. */
function keepDigits(_key: string, value: unknown, parsed?: { source?: string }): unknown {
  const { rawJSON } = JSON as JSON & { rawJSON(text: string): unknown };
  // 1234567890123456789 would otherwise come back as 1234567890123456800. A runtime that passes no
  // source text to the reviver gets the parsed number.
  return typeof value === "number" && parsed?.source ? rawJSON(parsed.source) : value;
}
