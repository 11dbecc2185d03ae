import { isText } from "../../../shared/rules.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";

const statusInMessage = /(?:^\s*|\b(?:HTTP|statusCode|status)\s*[:=]?\s*)(408|425|429|5\d\d)\b/i;
const socketCodes = "ETIMEDOUT|ECONNRESET|ECONNREFUSED|ENETUNREACH|EHOSTUNREACH|ENOTFOUND|EAI_AGAIN";
const browserCodes = "ERR_NETWORK|ERR_INTERNET_DISCONNECTED|ERR_CONNECTION_RESET|ERR_NAME_NOT_RESOLVED|ERR_TIMED_OUT";
const passingCode = new RegExp(`^(${socketCodes}|${browserCodes}|UND_ERR_SOCKET)$`, "i");
const passingMessage = new RegExp(
  String.raw`\b(${socketCodes})\b|network|offline|timed?\s*out|connection\s+(reset|refused)`,
  "i",
);

export function errorCode(error: unknown): string | null {
  const { code } = Object(error);
  return isText(code) ? code : null;
}

export function errorStatus(error: unknown): number | null {
  const { statusCode, status } = Object(error);
  const given = [statusCode, status].find((value) => typeof value === "number");
  const named = statusInMessage.exec(errorMessage(error))?.[1];
  return given ?? (named ? Number(named) : null);
}

/** Returns true for a failure that may pass by itself, such as a lost connection or a busy server. */
export function isRetryableUpdateError(error: unknown): boolean {
  const status = errorStatus(error);
  if (status !== null) return status >= 500 || [408, 425, 429].includes(status);
  const code = errorCode(error) ?? "";
  if (code.toUpperCase() === "UPDATE_FEED_NOT_CONFIGURED") return false;
  if (passingCode.test(code) || passingMessage.test(errorMessage(error))) return true;
  // `fetch` reports every failure of the connection as a TypeError, with the real one as its cause.
  return error instanceof TypeError && error.cause !== undefined && isRetryableUpdateError(error.cause);
}
