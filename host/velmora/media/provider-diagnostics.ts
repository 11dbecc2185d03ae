// Records of the requests that providers of images and videos got, by which support traces one that failed. They come
// from outside and end up in files, so each is built anew from members of a known form.
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import { type PromptImageDiagnostics, parsePromptImageDiagnostics } from "./image-diagnostics.ts";
import {
  type MediaProviderFailure,
  mediaProviderFailure,
  memberAt,
  parseMediaProviderFailure,
} from "./media-failure.ts";

export interface ProviderRequestRecord {
  providerId: string;
  model?: string;
  phase: "generate" | "create" | "poll";
  failure?: MediaProviderFailure;
  imageDiagnostics?: PromptImageDiagnostics;
  requestId: string | null;
  /** Every id that the provider gave, with the header or the body member that held it. */
  requestIds: { id: string; source: string }[];
  httpStatus: number | null;
}

const mostRecords = 64;
const mostIds = 16;

const idHeaders = ["x-request-id", "x-tt-logid", "x-bce-request-id", "request-id", "x-trace-id"];
const idMembers = [
  "request_id",
  "requestId",
  "log_id",
  "trace_id",
  "responseId",
  "error.request_id",
  "data.request_id",
  "Response.RequestId",
  "ResponseMetadata.RequestId",
];

/** The record of an image request to a provider of the settings. */
export function imageProviderRequest(
  providerId: string,
  { status, headers }: Pick<Response, "status" | "headers">,
  raw: string,
): ProviderRequestRecord {
  const body = parsed(raw);
  const found = [
    ...idHeaders.flatMap((name) =>
      (headers.get(name)?.split(",", mostIds) ?? []).map((id) => ({ id: id.trim(), source: `header.${name}` })),
    ),
    ...idMembers.map((path) => ({ id: memberAt(body, path), source: `body.${path}` })),
  ];
  const requestIds = found.flatMap(({ id, source }) => safeRequestId(id, source));
  const failure = mediaProviderFailure(body, status, providerId);
  return {
    providerId: safeSupportId(providerId) ?? "configured-provider",
    model: "gpt-image-2",
    phase: "generate",
    ...(failure && { failure }),
    requestId: requestIds[0]?.id ?? null,
    requestIds,
    httpStatus: status,
  };
}

/** The records in what the relay sent or a log kept. */
export function parseProviderRequests(value: unknown): ProviderRequestRecord[] {
  return Array.isArray(value) ? value.slice(0, mostRecords).flatMap(parseProviderRequest) : [];
}

function parseProviderRequest(value: unknown): ProviderRequestRecord[] {
  if (!isRecord(value)) return [];
  const { phase, httpStatus } = value;
  const providerId = safeSupportId(value.providerId);
  if (!providerId || (phase !== "generate" && phase !== "create" && phase !== "poll")) return [];
  const model = safeSupportId(value.model);
  const failure = parseMediaProviderFailure(value.failure);
  const imageDiagnostics = phase === "generate" ? parsePromptImageDiagnostics(value.imageDiagnostics) : undefined;
  const requestIds = Array.isArray(value.requestIds) ? value.requestIds.slice(0, mostIds) : [];
  return [
    {
      providerId,
      ...(model && { model }),
      phase,
      ...(failure && { failure }),
      ...(imageDiagnostics && { imageDiagnostics }),
      requestId: safeSupportId(value.requestId) ?? null,
      requestIds: requestIds.filter(isRecord).flatMap(({ id, source }) => safeRequestId(id, source)),
      httpStatus: isHttpStatus(httpStatus) ? httpStatus : null,
    },
  ];
}

function safeRequestId(id: unknown, source: unknown): ProviderRequestRecord["requestIds"] {
  const safeId = safeSupportId(id);
  return safeId && isText(source) && /^(?:header|body)\.[\w.-]{1,80}$/.test(source) ? [{ id: safeId, source }] : [];
}

function isHttpStatus(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 100 && (value as number) <= 599;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
