import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ProviderItem, ToolDefinition } from "../provider-items.ts";
import { inventToolCallId } from "../tool-call-ids.ts";
import { isQuoted, isRetold, toldTexts } from "./quoted-calls.ts";
import { ReplyReader } from "./reply-reader.ts";
import { beginsWithMarkup, readWrittenCalls } from "./written-calls.ts";

export interface ReadReply {
  text: string;
  toolCalls: ToolCallUse[];
  /** The text ends in the markup of a call of no tool that there is. */
  hasUnknownCall: boolean;
}

/**
 * Takes thinking and tool calls out of a model's text. Calls count only at its end, in code only when announced, and never
 * when they are quoted from what the model was told.
 */
export function readReply(
  content: string,
  tools: readonly ToolDefinition[] = [],
  told: readonly ProviderItem[] = [],
): ReadReply {
  const reader = new ReplyReader();
  reader.push(content);
  const { text, calls } = reader.end();
  const texts = calls || text.includes("```") ? toldTexts(told) : [];
  const quote = texts.length > 0 ? leadingQuote(calls, tools, texts) : "";
  if (quote) {
    const rest = readReply(calls.slice(quote.length), tools, told);
    return { ...rest, text: `${text}${quote}\n\n${rest.text}` };
  }
  const written = readWrittenCalls(calls, tools) ?? [];
  // A quoted call can stand before one of the model's own.
  const own = written.filter((call) => !isRetold(call, texts));
  const isShown =
    demonstration.test(lastLine(text)) || isQuoted(calls, texts) || (written.length > 0 && own.length === 0);
  if (own.length > 0 && !isShown) return { text, toolCalls: withIds(own), hasUnknownCall: false };
  if (tools.length > 0 && !isShown && endsInCall(calls)) {
    const broken = tools.find(({ name }) => new RegExp(`\\b${name}\\b`).test(calls));
    if (!broken) return { text: text + calls, toolCalls: [], hasUnknownCall: true };
    const call = { name: broken.name, input: {}, unreadable: "invalid_json" } as const;
    return { text, toolCalls: withIds([call]), hasUnknownCall: false };
  }
  if (calls) return { text: text + calls, toolCalls: [], hasUnknownCall: false };
  for (const { index } of [...text.matchAll(/```(?:json)?\s*(?=[{[])/g)].slice(-mostCodeBlocks)) {
    const preface = text.slice(0, index).trimEnd();
    const code = text.slice(index);
    const announced = isAnnouncement(preface) ? readWrittenCalls(code, tools) : null;
    if (announced && !isQuoted(code, texts) && !announced.some((call) => isRetold(call, texts)))
      return { text: preface, toolCalls: withIds(announced), hasUnknownCall: false };
  }
  return { text, toolCalls: [], hasUnknownCall: false };
}

const closingTag = /<\/(?:tool_calls?|function_calls?|function|minimax:tool_call)>/g;
/** A call has few of its own, and each costs another look at what stands before it. */
const mostClosingTags = 20;
/** Likewise at what stands behind it. Some models announce the same call until they are stopped. */
const mostCodeBlocks = 50;

/** A quoted call that the answer goes on behind, perhaps to a call of its own; empty when there is none. */
function leadingQuote(calls: string, tools: readonly ToolDefinition[], told: readonly string[]): string {
  for (const { 0: tag, index } of [...calls.matchAll(closingTag)].slice(0, mostClosingTags)) {
    const quote = calls.slice(0, index + tag.length);
    const quoted = readWrittenCalls(quote, tools);
    if (!quoted) continue;
    const goesOn = /^\s*[^\s<]/.test(calls.slice(quote.length));
    return goesOn && quoted.every((call) => isRetold(call, told)) ? quote : "";
  }
  return "";
}

export const withoutThinking = (content: string): string => readReply(content).text;

const withIds = (calls: readonly Omit<ToolCallUse, "id">[]): ToolCallUse[] =>
  calls.map((call, index) => ({ id: inventToolCallId(`written-call-${index}`), ...call }));

const lastLine = (text: string): string => text.slice(text.trimEnd().lastIndexOf("\n") + 1);

/** Behind such words a call is only shown, whatever its form. */
const demonstration =
  /\b(?:looks? like|for example|(?:example|sample) (?:call|of)|(?:is|are) (?:written|formatted)|syntax)\b|例如|示例|举例|格式(?:是|为|如下)|写法/i;

/** "Let me read the file:", and not "Let me show what a call looks like:". */
function isAnnouncement(preface: string): boolean {
  const last = lastLine(preface);
  const isOwnStep =
    /\b(?:I(?:['’]ll| will| need to| am going to|['’]m going to)|let me)\b|我(?:来|将|会|先|需要)|让我/i;
  const isLesson = /\b(?:show|explain|demonstrate|illustrate|would|format)\b|格式|演示|展示|说明|解释/i;
  return isOwnStep.test(last) && !isLesson.test(last) && !demonstration.test(last);
}

/** A text that goes on after the markup only speaks of it. */
function endsInCall(markup: string): boolean {
  if (!beginsWithMarkup(markup) || !/\{|<(?:function=|invoke name=|arg_key>)/.test(markup)) return false;
  const isInParameter = /<(?:parameter|arg_)[^<>]*>[^<]*$/.test(markup);
  const afterwards = markup.slice(Math.max(...[..."}>]"].map((bracket) => markup.lastIndexOf(bracket))) + 1);
  return isInParameter || !/^\s*(?:[.,:;!?)。，：；！？）]|\p{Script=Han}|[\p{L}'’]+\s+\p{L})/u.test(afterwards);
}
