// What a refused request reports. Others read the status after the words "request failed:", so the form is fixed.

import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { textStart } from "../../../core/cut-text.ts";
import { codeOfRefusal, ModelCallError, withoutKey } from "../../provider-errors.ts";
import { readTooLongRequest } from "../../too-long-request.ts";
import { parseRecord } from "../parse-record.ts";

const longestDetail = 1_000;

export function requestFailure(lead: string, response: Response, body: string, apiKey: string): ModelCallError {
  const { status } = response;
  const reason = refusalOf(response, body, apiKey);
  // Real model servers refuse with a JSON, also where they don't know the model.
  const isElsewhere = status < 400 || ((status === 404 || status === 405) && !parseRecord(body));
  const code = isElsewhere ? "no_model_server" : codeOfRefusal(reason, status);
  return new ModelCallError(
    { code: isWebPage(body) && status < 500 ? "web_page" : code, reason },
    `${lead}: ${reason}`,
    { status, retryAfterMs: retryAfterMs(response, body), tooLong: readTooLongRequest(body) },
  );
}

export const isWebPage = (body: string): boolean => /^\s*</.test(body);

/** How long a server that refuses a request asks to be left alone. Google says it in the body. */
export function retryAfterMs({ headers }: Response, body: string): number | undefined {
  const asked = headers.get("retry-after") ?? /"retryDelay":\s*"([\d.]+)s"/.exec(body)?.[1];
  if (!asked) return undefined;
  const ms = Number(asked) * 1_000 || Date.parse(asked) - Date.now();
  return ms > 0 ? Math.ceil(ms) : undefined;
}

/** Such as "401 Unauthorized | invalid_api_key: This key is not known." Some servers repeat the key that they refuse. */
function refusalOf({ status, statusText }: Response, body: string, apiKey: string): string {
  const detail = isWebPage(body) ? "" : httpErrorDetail(withoutKey(body, apiKey));
  return `${status} ${statusText}${detail && ` | ${detail}`}`;
}

/** The code words and the message of an error body, or the beginning of its text. */
export function httpErrorDetail(body: string): string {
  // Google wraps its error in a list.
  const answer = parseRecord(body.replace(/^\s*\[(.*)\]\s*$/s, "$1")) ?? {};
  const { code, type, message, error } = isRecord(answer.error) ? answer.error : answer;
  const said = new Set([code, type, message, error].filter(isNonBlank));
  const detail = said.size > 0 ? [...said].join(": ") : body;
  return textStart(oneLine(detail), longestDetail);
}

/** The message of a failure, without the key: a key that fits in no header is quoted in the complaint about it. */
export function failureMessage(failure: unknown, apiKey: string): string {
  return withoutKey(errorMessage(failure), apiKey);
}

/** The failure to be passed on: itself, unless its message holds the key. */
export function failureWithoutKey(failure: unknown, apiKey: string): unknown {
  const message = failureMessage(failure, apiKey);
  return failure instanceof Error && failure.message === message ? failure : new Error(message);
}
