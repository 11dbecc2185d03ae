// What a refused request reports. Others read the status after the words "request failed:", so the form is fixed.
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { parseRecord } from "./parse-record.ts";

const longestDetail = 1_000;

export async function requestFailure(lead: string, response: Response): Promise<Error> {
  return new Error(httpFailureMessage(lead, response, await response.text()));
}

/** Such as "Provider request failed: 401 Unauthorized | invalid_api_key: This key is not known." */
export function httpFailureMessage(lead: string, { status, statusText }: Response, body: string): string {
  const detail = httpErrorDetail(body);
  return `${lead}: ${status} ${statusText}${detail && ` | ${detail}`}`;
}

/** The code words and the message of an error body, or the beginning of its text. */
export function httpErrorDetail(body: string): string {
  const answer = parseRecord(body) ?? {};
  const { code, type, message, error } = isRecord(answer.error) ? answer.error : answer;
  const said = new Set([code, type, message, error].filter(isNonBlank));
  const detail = said.size > 0 ? [...said].join(": ") : body;
  return detail.replace(/\s+/g, " ").trim().slice(0, longestDetail).toWellFormed();
}

/** The message of a failure, without the key: a key that fits in no header is quoted in the complaint about it. */
export function failureMessage(failure: unknown, apiKey: string): string {
  const message = failure instanceof Error ? failure.message : String(failure);
  return apiKey ? message.replaceAll(apiKey, "[redacted]") : message;
}
