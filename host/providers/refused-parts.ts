// What a server dislikes about a request as such, told from its own words: they are all that servers have in common.
import { errorMessage } from "../../shared/text/error-message.ts";
import { failedRequestStatus } from "./transient-failure.ts";

/** Tools as such, not a call that the model has made, nor a part of the definitions. */
const tools =
  /['"`]?\b(?:tools|functions|(?:tool|function)(?:[ -]?calls|[ _-]?(?:calling|use|usage))|function[ _-]call)\b['"`]?/
    .source;
const no = /(?:\bnot|n't|\bcannot) (?:(?:yet|currently|been|have) )*/.source;

/** The sentences by which a server says that it takes no tools at all. In doubt the agent keeps its tools. */
const toolRefusals = [
  `(?:${no}(?:support|accept|allow|permit|have|use|take)|unsupported:?|\\bno (?:support for|endpoints found that support)) (?:the )?(?:use of )?${tools}`,
  `(?:${no}(?:have|offer)|\\black(?:s|ing)?|\\bno) tool(?:s| use| calling)? support`,
  `(?<!\\b(?:this|that|the|a|number of) (?=\\w))${tools} (?:param(?:eter)? )?(?:is |are |has |have |does|do)?(?:been )?(?:${no}(?:supported|enabled|permitted|allowed|compatible|available (?:for|with|in|on|by) )|unsupported|disabled)`,
  "\\btools? (?:param|choice|use|call).* requires? --",
  "(?:(?:^|[,:] ?)tool is|\\bthe tools are) not supported (?:for|by|with) this model",
  "parameters? ['\"`]?tools['\"`]? .*\\bnot valid for this model",
  `不(?:支持|接受)(?:使用)? ?(?:工具|函数|${tools})`,
  `(?:工具|函数|${tools}) ?(?:调用|使用)?(?:功能)?(?:不支持|不受支持|未启用|未开启|未开通)`,
  `(?:工具|函数|${tools}) ?参数(?:不支持|不受支持)(?!\\s*[\\w\\u4e00-\\u9fff])`,
].map((sentence) => new RegExp(sentence, "i"));

/** Its words for a member that it doesn't know. What it quotes of the request beside them can hold anything. */
const unknownTools =
  /(?:unsupported|unrecogni[sz]ed|unknown|unexpected) (?:\w+ )*(?:parameter|argument|field|name|key|property|member)s?(?: supplied)?:? ['"`]?tools\b(?!['"`]?(?:\[|\.\w))|(?<![\w.])tools['")\]]*[:,]\D{0,30}extra(?:_forbidden| inputs)/i;

/**
 * What else a server can dislike about tools, or only for now. Without them the same request might pass. Not as a part of
 * a model's name.
 */
const otherTrouble =
  /(?<![-/.\w])(?:parallel|multiple|single|images?|schemas?|results?|outputs?|mime|types?:|named|arguments?|pars(?:e|ing)|json|stream\w*|messages?|roles?|formats?|names?|(?:call|tool)[ _]ids?)(?![-/\w])|tool[_ ]choice(?! requires)|tools?[.[]\d|并行|图片|结果|解析|格式/i;
const forNow = /temporar|at the moment|right now|\blater\b|暂时|稍后/i;

/** The model, or its server, takes no tools at all. */
export function isToolUnsupportedError(failure: unknown): boolean {
  const message = errorMessage(failure);
  if (failedRequestStatus(failure) === 429 || forNow.test(message)) return false;
  const isPlain = (sentence: string) =>
    toolRefusals.some((refusal) => refusal.test(sentence)) && !otherTrouble.test(sentence);
  return unknownTools.test(message) || message.split(/[.;!?]\s|[。；！？\n]/).some(isPlain);
}

/** How a server says that it doesn't take a part of the request. "An unexpected error" says nothing of the kind. */
const refusal =
  /(?:\bnot|n't|\bno|\bcannot) (?:(?:yet|currently|been|have|the) )*(?:support|enabled|permitted|allowed|available|compatible|use\b)|unsupported|unrecogni[sz]ed|(?:unknown|unexpected) (?:\w+ )?(?:parameter|argument|field|name|key|property|member|value|variant|role)|extra_forbidden|extra inputs|cannot find field|invalid value|input should be|must be one of|must be verified|不支持|未启用|未开启/i;

/** Without a limit of its own a request gets the model's. */
const lengthLimit = /\bmax_(?:output_)?tokens\b/i;

/** Some servers answer whatever they don't know with 500. */
const refusingStatuses = new Set<unknown>([400, 422, 500]);

/** Members that a request can do without, by how a refusal speaks of them. */
const dispensableMembers: Readonly<Record<string, RegExp>> = {
  tool_choice: /\btool_choice\b/i,
  reasoning_effort: /\breasoning[_ ]?effort\b|\bthinking\b/i,
  reasoning: /\breasoning\b/i,
  include: /['"`]include\b|\bencrypted[_ ]content\b/i,
  prompt_cache_key: /\bprompt_cache_key\b/i,
  // Some models know them by another name, which others don't know, or take less than is asked for.
  max_tokens: lengthLimit,
  max_output_tokens: lengthLimit,
  thinking: /\bthinking\b/i,
  stream: /['"`]stream\b|\bto stream\b|\bstreaming\b/i,
};

/** Gemma and its kin know only the user and themselves. */
const systemRole = /\bsystem (?:role|message|prompt|instruction)|\bdeveloper instruction|['"`]system['"`]/i;
export const SYSTEM_ROLE = "system role";

interface Message {
  role: string;
  content: string | object[];
}

const messagesOf = (body: object): readonly Message[] =>
  "messages" in body && Array.isArray(body.messages) ? body.messages : [];
const systemMessageOf = (body: object) => messagesOf(body).find(({ role }) => role === "system");

/** The instructions open the user's first message instead. */
export function withoutSystemRole(body: object): object {
  const system = systemMessageOf(body);
  const [first = { role: "user", content: "" }, ...rest] = messagesOf(body).filter((message) => message !== system);
  if (!system) return body;
  const content = Array.isArray(first.content)
    ? [{ type: "text", text: system.content }, ...first.content]
    : `${system.content}\n\n${first.content}`;
  return { ...body, messages: [{ ...first, content }, ...rest] };
}

/** The part of the body for which a server refused it, if the request makes sense without. */
export function refusedMember(failure: unknown, body: object): string | undefined {
  const message = errorMessage(failure);
  const isRefusal = refusal.test(message) || lengthLimit.test(message);
  if (!refusingStatuses.has(failedRequestStatus(failure)) || !isRefusal || forNow.test(message)) return undefined;
  if (systemRole.test(message) && systemMessageOf(body)) return SYSTEM_ROLE;
  return Object.keys(dispensableMembers).find((name) => name in body && dispensableMembers[name]?.test(message));
}
