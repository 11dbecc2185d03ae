// What a server dislikes about a request as such, told from its own words: they are all that servers have in common.
import { errorMessage } from "../../shared/text/error-message.ts";
import { failedRequestStatus } from "./transient-failure.ts";

const toolSubject =
  /(?<![\w.])tools(?![\w[]|\.\w)|\btools? (?:param|use\b|usage|support|calls?\b|calling|choice requires)|function[ _-]?call(?:s|ing)?\b|工具|函数调用/i;
const refusal =
  /(?:\bnot|n't|\bno|\bcannot) (?:(?:yet|currently|been|have|the) )*(?:support|enabled|permitted|allowed|available|compatible|use\b|tool (?:support|use))|unsupported|unrecogni[sz]ed|unknown|unexpected|extra_forbidden|cannot find field|must be verified|requires? --|no endpoints found|不支持|未启用|未开启/i;
/** What else a server can dislike about tools. Without them the same request would pass, and the user would lose them. */
const partOfTools =
  /\b(?:parallel|multiple|single|images?|schemas?|results?|mime|types?:|(?:call|tool)[ _]ids?)\b|tool[_ ]choice(?! requires)|tools?[.[]\d/i;

/** The model, or its server, takes no tools at all. */
export function isToolUnsupportedError(failure: unknown): boolean {
  const message = errorMessage(failure);
  return toolSubject.test(message) && refusal.test(message) && !partOfTools.test(message);
}

/** Some servers answer whatever they don't know with 500. */
const refusingStatuses = new Set<unknown>([400, 422, 500]);

/** Members that a request can do without, by how a refusal speaks of them. */
const dispensableMembers: Readonly<Record<string, RegExp>> = {
  tool_choice: /\btool_choice\b/i,
  reasoning_effort: /\breasoning[_ ]effort\b|\bthinking\b/i,
  reasoning: /\breasoning\b/i,
  include: /['"`]include\b|\bencrypted[_ ]content\b/i,
  prompt_cache_key: /\bprompt_cache_key\b/i,
  // Some models know them by another name, which others don't know.
  max_tokens: /\bmax_tokens\b/i,
  max_output_tokens: /\bmax_output_tokens\b/i,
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
  if (!refusingStatuses.has(failedRequestStatus(failure)) || !refusal.test(message)) return undefined;
  if (systemRole.test(message) && systemMessageOf(body)) return SYSTEM_ROLE;
  return Object.keys(dispensableMembers).find((name) => name in body && dispensableMembers[name]?.test(message));
}
