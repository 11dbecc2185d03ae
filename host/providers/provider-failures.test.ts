/*
 * Pins how a failed model or web call is judged by its status, error code and wording: whether it
 * is tried again, whether the model takes images or tools, how many tokens fit, and what is
 * reported to the user. Most tables feed failures to one classifier and state the verdict for
 * each. The tables on tools and on length come in pairs, the second holding near misses, so
 * loosening a pattern for one table can break its partner. The failures built first are shared by
 * several tests.
 */
import { expect, test } from "vitest";
import {
  answerFailed,
  buildFallbackContent,
  failureOfCall,
  isImageUnsupportedError,
  StructuredProviderError,
  validateProviderRequestOptions,
} from "./provider-errors.ts";
import { isToolUnsupportedError } from "./refused-parts.ts";
import { tooLongRequest } from "./too-long-request.ts";
import { isTransientModelFailure, isTransientWebFailure, shouldRetryStructuredError } from "./transient-failure.ts";
import { requestFailure } from "./transport/http/http-failure.ts";

/**
 * Node's fetch reports a network failure as a bare "fetch failed" and puts the real error into
 * `cause`. Code and reason must therefore be read from there: the expected reason further down is
 * "connect ECONNREFUSED", not "fetch failed".
 */
const refused = new TypeError("fetch failed", {
  cause: Object.assign(new Error("connect ECONNREFUSED"), { code: "ECONNREFUSED" }),
});
/**
 * An expired `AbortSignal.timeout` rejects with an exception of this name.
 */
const timeout = new DOMException("The operation timed out", "TimeoutError");

/**
 * The body is handed over as text, apart from the Response, which has no status text. That is why
 * the reasons expected below keep a blank after the number, as in "502 ".
 */
const refusal = (status: number, body = "") =>
  requestFailure("Provider request failed", new Response(null, { status }), body, "");

// Status and words count together: 429 is worth another call with "slow down" but not with
// "insufficient_quota". Digits inside a text are no status, so "1503-502" and "1503 tokens" must
// not pass for 503 or 502. A refused connection may recover, an expired certificate won't, and a
// bare string is no failure to judge.
test.each([
  [refusal(429, "slow down"), true],
  [refusal(429, "insufficient_quota"), false],
  [refusal(503, "busy"), true],
  [refusal(524), true],
  [refusal(501), false],
  [refusal(401, "request 1503-502"), false],
  [answerFailed("overloaded_error"), true],
  [answerFailed("maximum context length is 1503 tokens"), false],
  [new Error("Bad Gateway"), true],
  [refused, true],
  [new TypeError("fetch failed", { cause: Object.assign(new Error(), { code: "CERT_HAS_EXPIRED" }) }), false],
  [timeout, false],
  ["503", false],
])("%s is worth another model call: %s", (failure, expected) => {
  expect(isTransientModelFailure(failure)).toBe(expected);
});

test("nothing is tried again after an abort, nor after a piece of the answer was delivered", () => {
  // `refused` alone is worth another call, as the table above shows, so false can only come from
  // the option. `AbortSignal.abort()` returns a signal that is already aborted.
  expect(isTransientModelFailure(refused, { abortSignal: AbortSignal.abort() })).toBe(false);
  expect(isTransientModelFailure(refused, { hasDelivered: true })).toBe(false);
  // The same timeout that rules out another model call allows another web call.
  expect(isTransientWebFailure(timeout)).toBe(true);
  expect(isTransientWebFailure(timeout, { abortSignal: AbortSignal.abort() })).toBe(false);
});

// Without a status the request failure is tried again, with one the status decides: 500 yes, 403
// no. `refused` is transient for a model call but carries no structured code, so it is false here.
// The messages are empty, hence rows named by index.
test.each([
  [new StructuredProviderError("provider_request_failed", ""), true],
  [new StructuredProviderError("provider_request_failed", "", 500), true],
  [new StructuredProviderError("provider_request_failed", "", 403), false],
  [new StructuredProviderError("provider_timeout", ""), false],
  [refused, false],
])("the structured failure %# is tried again: %s", (failure, expected) => {
  expect(shouldRetryStructuredError(failure)).toBe(expected);
});

// The number decides between two otherwise equal sentences: at most 0 images means none at all, at
// most 10 means that images are taken. A complaint about one image's size says nothing about the
// model.
test.each([
  ["Unknown variant `image_url`, expected `text`", true],
  ["该模型不支持图片", true],
  ["The model is not a VLM (Vision Language Model). Please use text-only prompts.", true],
  ["At most 0 image(s) may be provided in one prompt.", true],
  ["At most 10 image(s) may be provided in one prompt.", false],
  ["The image was too large", false],
  ["Parameter temperature is not supported", false],
])("%s: the model takes no images: %s", (message, expected) => {
  expect(isImageUnsupportedError(new Error(message))).toBe(expected);
});

// One sentence that plainly refuses tools is enough, even after an unrelated one, as in the row
// that starts with "API". "image" inside a model's name doesn't spoil the match. The last row
// quotes "images" from the request, yet passes because unknown members are looked for in the whole
// message before the check for other trouble.
test.each([
  "registry.ollama.ai/library/llama3.2-vision:latest does not support tools",
  '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set',
  "tools param requires --jinja flag",
  "No endpoints found that support tool use. To learn more, visit: https://example.com",
  "`tool calling` is not supported with this model",
  "Unsupported parameter: 'tools' is not supported with this model.",
  "Unrecognized request argument supplied: tools",
  "tools: Extra inputs are not permitted",
  "Function calling is not enabled for models/gemma-3-27b-it",
  "Tool use has not been enabled, because it is unsupported by this model",
  "This model doesn't support tool use.",
  "当前模型不支持工具调用",
  "该模型的工具调用功能未开启",
  "`tools` is not supported by this model",
  "This model does not support function calling. Remove the tools and try again.",
  "Function call is not supported for this model.",
  "Tools are not supported by this server",
  "The `tools` parameter is not supported",
  "The parameter `tools` specified in the request are not valid for this model. Request id: 0217",
  "API 调用参数有误，请检查文档。tools 参数不支持",
  "tools 参数不支持，请更换模型",
  "该模型 tools 参数不受支持 (request id: 123)",
  "工具参数不支持",
  "the tools are not supported for this model",
  "invalid params, tool is not supported for this model (2013)",
  "Tool calling has been disabled for this model",
  "The selected model doesn't have tool support",
  "Function calling is not enabled for models/gemma-3-flash-image-preview",
  "Unknown parameter: 'tools'.",
  'Invalid JSON payload received. Unknown name "tools": Cannot find field.',
  "create() got an unexpected keyword argument 'tools'",
  `[{"type":"extra_forbidden","loc":["body","tools"],"msg":"Extra inputs are not permitted","input":"images"}]`,
])("%s: the model takes no tools", (message) => {
  expect(isToolUnsupportedError(new Error(message))).toBe(true);
});

// These mention tools but dislike a part of them, a single call or only the moment. "tools 参数不支持
// anyOf" fails because a word follows the refusal, and 'tools[3].strict' because an index follows
// the name. "The requested tool is" means one tool, whereas "tool is" after a comma, in the table
// above, means tools as such.
test.each([
  "This model does not support parallel tool calls",
  "The model does not support this tool_choice",
  "Unknown parameter: 'tools[3].strict'.",
  "tools.0.custom.input_schema: oneOf is not supported",
  "Unsupported tool type: web_search",
  "No tool output found for function call call_1",
  "Invalid 'tools': array too long. Expected at most 128 items.",
  "Images in tool results are not supported",
  `error parsing tool call: raw='{"path":"b.txt', err=unexpected end of JSON input`,
  "Failed to parse tool call arguments as JSON: [json.exception.parse_error.101] unexpected end of input",
  "Failed to parse tool call: Unexpected end of content",
  "An unexpected error occurred while processing the tool call",
  "Tool calls are temporarily not available. Please retry.",
  "Tool calling is not available right now",
  "工具调用暂时不可用，请稍后重试",
  "工具调用参数解析失败：不支持的转义字符",
  "The model called an unknown tool: read_fil",
  "tools 参数不支持 anyOf",
  "工具参数不支持 anyOf",
  "函数参数不支持嵌套对象",
  "'web_search' tool is not supported for this model",
  "The requested tool is not supported for this model",
  "Unknown tool call id: call_1",
  "Unexpected tool call in the last message",
  "Unsupported function call format",
  "tool_calls is not allowed without tools",
  "The number of tools is not supported: at most 128",
  "The tool call is not allowed here",
  "This model doesn't support tool use in streaming mode.",
  "Tool calls are not allowed in user messages",
  '[{"type":"extra_forbidden","loc":["body","tools",0,"function","strict"],"msg":"Extra inputs are not permitted"}]',
  "No tool calls were found, unexpected token <",
])("%s: the model takes tools", (message) => {
  expect(isToolUnsupportedError(new Error(message))).toBe(false);
});

// The limit must be found, not the size of the request, whichever comes first: "188240 + 21333 >
// 200000" gives 200000, and `n_ctx` wins over `n_prompt_tokens`.
test.each([
  ["This model's maximum context length is 8192 tokens. However, your messages resulted in 9001 tokens.", 8192],
  ["prompt is too long: 210,000 tokens > 200,000 maximum", 200_000],
  ["input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000", 200_000],
  ['{"message":"the request exceeds the available context size","n_prompt_tokens":9001,"n_ctx":8192}', 8192],
  ["The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).", 1_048_576],
  ["Prompt contains 40000 tokens, too large for model with 32768 maximum context length", 32_768],
  ["This model's maximum prompt length is 131072 but the request contains 150000 tokens.", 131_072],
  ["Range of input length should be [1, 30720]", 30_720],
  ["Your request exceeded model token limit: 8192", 8192],
  ["Your input exceeds the context window of this model.", undefined],
  ["Request too large for this model on tokens per minute (TPM): Limit 6000, Requested 8000", 6000],
])("%s: the model takes %s tokens", (words, windowTokens) => {
  // `toEqual` ignores members that are undefined, but still demands an object: too long with an
  // unknown limit differs from not too long.
  expect(tooLongRequest(new Error(words))).toEqual({ windowTokens });
});

// The first row limits the output, not the prompt, although it has the same "number > number"
// shape as a prompt that is too long.
test.each([
  "max_tokens: 16384 > 8192, which is the maximum allowed number of output tokens",
  "Rate limit reached: 30000 tokens per minute",
  "The password is too long",
  "The input image is too large.",
])("%s: the request is not too long", (words) => {
  expect(tooLongRequest(new Error(words))).toBeUndefined();
});

// One value for each broken rule: not positive, not whole, and one above the maximum of 131072.
test.each([0, 1.5, 131_073])("a call cannot ask for %d output tokens", (maxOutputTokens) => {
  expect(() => validateProviderRequestOptions({ maxOutputTokens })).toThrow(
    "maxOutputTokens must be a positive safe integer no greater than 131072.",
  );
  expect(() => validateProviderRequestOptions({ maxOutputTokens: 16_384 })).not.toThrow();
});

// The body splits one status into several codes: a 404 is a refusal with a JSON error, a missing
// model server with plain text, and a web page with HTML. JSON errors are reduced to their text
// and HTML is left out of the reason. An unfamiliar error falls to "timed_out".
test.each([
  [refusal(500, '{"error":"`db` down"}'), "broken", "500  | `db` down"],
  [refusal(502, "<html>Bad Gateway</html>"), "broken", "502 "],
  [refusal(504), "timed_out", "504 "],
  [refusal(429), "limited", "429 "],
  [refusal(400), "refused", "400 "],
  [refusal(401), "key_refused", "401 "],
  [refusal(403, "insufficient_user_quota"), "unpaid", "403  | insufficient_user_quota"],
  [refusal(400, "unknown variant `image_url`"), "no_images", "400  | unknown variant `image_url`"],
  [refusal(404, '{"error":"No such model"}'), "refused", "404  | No such model"],
  [refusal(404, "404 page not found"), "no_model_server", "404  | 404 page not found"],
  [refusal(404, "<!doctype html>"), "web_page", "404 "],
  [answerFailed("overloaded_error"), "unanswered", "overloaded_error"],
  [refused, "unreachable", "connect ECONNREFUSED"],
  [
    new TypeError("fetch failed", {
      cause: { code: "DEPTH_ZERO_SELF_SIGNED_CERT", message: "self-signed certificate" },
    }),
    "untrusted",
    "self-signed certificate",
  ],
  [timeout, "timed_out", undefined],
  [new Error("Odd"), "timed_out", "Odd"],
])("%s is told as %s", (failure, code, reason) => {
  // Where no reason is expected the spread adds nothing, so a reason in the result would fail the
  // row.
  expect(failureOfCall(failure)).toEqual({ code, ...(reason && { reason }) });
});

// Without a language the text is Chinese.
test("the host says in place of an answer what happened and what to do", () => {
  expect(buildFallbackContent(refused)).toBe("大模型接口连接超时，请重试");
  expect(buildFallbackContent(refusal(401), "en-US")).toBe(
    "The model service doesn't accept the API key. Replace the key in the settings, then try again.",
  );
});
