import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import { textStart } from "../../core/cut-text.ts";
import { type ProviderRequestRecord, parseProviderRequests } from "../../velmora/media/provider-diagnostics.ts";

/** What the relay said of a failure. */
export interface RelayFailureReport {
  statusCode?: number;
  relayCode?: string;
  /** The relay's own words; they never become part of the error's message. */
  relayMessage?: string;
  details?: { shortfall?: number; retryAfterSeconds?: number };
  /** What the provider behind the relay answered. */
  upstreamStatus?: number;
  failureKind?: string;
  providerRequests?: unknown;
}

/** The relay did not do what it was asked for. Web tools work without it then; others choose their words by the code. */
export class RelayUnavailableError extends Error {
  override readonly name = "RelayUnavailableError";
  declare readonly statusCode?: number;
  declare readonly relayCode?: string;
  declare readonly relayMessage?: string;
  declare readonly details?: RelayFailureReport["details"];
  declare readonly upstreamStatus?: number;
  declare readonly failureKind?: string;
  readonly providerRequests: ProviderRequestRecord[];

  constructor(message: string, { providerRequests, ...report }: RelayFailureReport = {}) {
    super(message);
    Object.assign(this, report);
    this.providerRequests = parseProviderRequests(providerRequests);
  }
}

/** Reads an answer outside the successes; a body that is no JSON tells nothing. */
export async function readRelayFailure(response: Response): Promise<RelayFailureReport> {
  const body: unknown = await response.json().catch(() => undefined);
  const error = isRecord(body) && isRecord(body.error) ? body.error : {};
  const { code, message, upstreamStatus, failureKind, shortfall, retryAfterSeconds, providerRequests } = error;
  const details = {
    ...(isFiniteNumber(shortfall) && { shortfall }),
    ...(isFiniteNumber(retryAfterSeconds) && { retryAfterSeconds }),
  };
  return {
    statusCode: response.status,
    ...(isText(code) && { relayCode: code }),
    ...(isNonBlank(message) && { relayMessage: textStart(message.trim(), 500) }),
    ...(Object.keys(details).length > 0 && { details }),
    ...(isFiniteNumber(upstreamStatus) && { upstreamStatus }),
    ...(isText(failureKind) && failureKind && { failureKind }),
    providerRequests,
  };
}

const codeCategories: readonly (readonly [codes: RegExp, category: string])[] = [
  [/^(?:ENOTFOUND|EAI_AGAIN)$/, "DNS failure"],
  [
    /^(?:ERR_TLS_|ERR_SSL_|CERT_|EPROTO$|UNABLE_TO_VERIFY_LEAF_SIGNATURE$|DEPTH_ZERO_SELF_SIGNED_CERT$|SELF_SIGNED_CERT_IN_CHAIN$)/,
    "TLS failure",
  ],
  [/^(?:ETIMEDOUT|UND_ERR_(?:CONNECT|HEADERS|BODY)_TIMEOUT)$/, "timeout"],
  [/^(?:ECONNREFUSED|ECONNRESET|EHOSTUNREACH|ENETUNREACH|UND_ERR_SOCKET)$/, "connection failure"],
];

/** Why no answer arrived, in words for the end of a message. */
export function relayRequestFailureCategory(failure: unknown): string {
  if (!(failure instanceof Error)) return "network failure";
  const { name, message } = failure;
  if (/timeout/i.test(`${name} ${message}`)) return "timeout";
  if (name === "AbortError" || message.includes("aborted")) return "aborted";
  const code = [failure, failure.cause].map(codeOf).find(isNonBlank)?.toUpperCase() ?? "";
  return codeCategories.find(([codes]) => codes.test(code))?.[1] ?? "network failure";
}

function codeOf(failure: unknown): string {
  return isRecord(failure) && isText(failure.code) ? failure.code : "";
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}
