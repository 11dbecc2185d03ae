// Tells in one form why an image or a video was not made; each provider reports it in its own way.
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { isMediaFailureCategory, type MediaFailureCategory } from "../../../shared/media/failure-category.ts";
import { isCount, isRecord, isText } from "../../../shared/rules.ts";

const retryableByCategory: Record<MediaFailureCategory, boolean> = {
  content_policy: false,
  transport: true,
  authentication: false,
  billing: false,
  permission: false,
  rate_limit: true,
  unavailable: true,
  invalid_request: false,
  provider_rejected: false,
  invalid_response: false,
};

export interface MediaProviderFailure {
  category: MediaFailureCategory;
  upstreamCode?: string;
  retryable: boolean;
  /** Whether the credits held for refused content were given back. */
  creditSettlementStatus?: "released" | "unknown";
}

/** The failure that an answer reports; nothing for a success. Without a status no answer came at all. */
export function mediaProviderFailure(
  body: unknown,
  status?: number,
  providerId?: string,
): MediaProviderFailure | undefined {
  if (status !== undefined && status >= 200 && status < 300 && !reportsFailure(body)) return undefined;
  const upstreamCode = safeProviderErrorCode(
    firstPresent(
      body,
      "error.code",
      "output.code",
      "task.error.code",
      "code",
      "ResponseMetadata.Error.Code",
      "base_resp.status_code",
    ) ?? embeddedCode(body),
  );
  const category = refusesContent(upstreamCode, providerId) ? "content_policy" : categoryOf(status);
  return {
    category,
    ...(upstreamCode && { upstreamCode }),
    retryable: retryableByCategory[category],
    ...(category === "content_policy" && { creditSettlementStatus: "unknown" }),
  };
}

/** Reads a failure that was stored or sent. */
export function parseMediaProviderFailure(value: unknown): MediaProviderFailure | undefined {
  if (!isRecord(value) || !isMediaFailureCategory(value.category)) return undefined;
  const { category, creditSettlementStatus } = value;
  const upstreamCode = safeProviderErrorCode(value.upstreamCode);
  return {
    category,
    ...(upstreamCode && { upstreamCode }),
    retryable: retryableByCategory[category],
    ...((creditSettlementStatus === "released" || creditSettlementStatus === "unknown") && { creditSettlementStatus }),
  };
}

/** A provider's code when it is a short identifier or a number. */
export function safeProviderErrorCode(value: unknown): string | undefined {
  return isCount(value) ? String(value) : safeSupportId(value);
}

/** What stands at a path such as "error.code"; nothing when a level is missing. */
export function memberAt(value: unknown, path: string): unknown {
  return path
    .split(".")
    .reduce((level, name) => (isRecord(level) && Object.hasOwn(level, name) ? level[name] : undefined), value);
}

function firstPresent(body: unknown, ...paths: string[]): unknown {
  return paths.map((path) => memberAt(body, path)).find((value) => value !== undefined && value !== null);
}

/** Some providers only write the code at the end of their message, such as "Refused (1027)". */
function embeddedCode(body: unknown): string | undefined {
  return ["error.message", "task.error.message", "message"]
    .map((path) => memberAt(body, path))
    .map((message) => (isText(message) ? /\((\d{3,})\)\s*$/.exec(message)?.[1] : undefined))
    .find((code) => code !== undefined);
}

function reportsFailure(body: unknown): boolean {
  const baseStatus = memberAt(body, "base_resp.status_code");
  return (
    ["error", "task.error", "ResponseMetadata.Error"].some((path) => Boolean(memberAt(body, path))) ||
    (typeof baseStatus === "number" && baseStatus !== 0) ||
    ["failed", "FAILED", "CANCELED", "cancelled"].includes(
      String(firstPresent(body, "status", "output.task_status", "task.status")),
    )
  );
}

const seedanceProviders = [
  "seedance-official",
  "blueapi-seedance-20",
  "blueapi-seedance-25",
  "tokendance-seedance-25",
  "tokendance-seedance-20",
  "tokendance-seedance-20-fast",
];

function refusesContent(code: string | undefined, providerId: string | undefined): boolean {
  switch (code) {
    case "OutputVideoSensitiveContent":
      return providerId === undefined || seedanceProviders.includes(providerId);
    case "1026":
    case "1027":
      return providerId === "minimax-official";
    case "DataInspectionFailed":
    case "data_inspection_failed":
    case "IPInfringementSuspect":
      return providerId === "wan-international";
    default:
      return false;
  }
}

function categoryOf(status: number | undefined): MediaFailureCategory {
  if (status === undefined) return "transport";
  if (status === 401) return "authentication";
  if (status === 402) return "billing";
  if (status === 403) return "permission";
  if (status === 429) return "rate_limit";
  if (status === 408 || status >= 500) return "unavailable";
  return status >= 400 ? "invalid_request" : "provider_rejected";
}
