/*
 * Turns one line of worker output into a typed event, or throws an error whose message names the
 * first rule the line breaks. The checks run from the outside in: JSON, version, job id, sequence
 * number and kind, then the set of member names, and last the values that belong to the kind.
 * Nothing is remembered between lines, so whether an id or a number fits the running job is for
 * the caller to decide. Later checks rely on earlier ones having thrown, so their order matters.
 */
import type { ImageToUiProposal } from "../../../../shared/image-to-ui/operations.ts";
import { hasExactKeys, isCount, isNonBlank, isOneOf, isRecord, isText } from "../../../../shared/rules.ts";
import { safeProviderErrorCode } from "../../../velmora/media/media-failure.ts";
import { WORKER_LIMITS } from "./limits.ts";

export const PROTOCOL_VERSION = 1;

interface Event<Kind extends string> {
  version: typeof PROTOCOL_VERSION;
  jobId: string;
  seq: number;
  kind: Kind;
}

export interface ProviderUsage {
  inputTokens?: number;
  outputTokens?: number;
  totalTokens?: number;
}

export interface WorkerErrorEvent extends Event<"error"> {
  code: "invalid_request" | "runtime_error" | "cancelled";
  /** The model service's own words, if its answer has a status. They can hold the key, so they are never logged. */
  message?: unknown;
  /**
   * Letters and underscores only, at most 64 of them, so a sentence such as "No such file" is
   * refused.
   */
  exceptionType?: string;
  reason?: string;
  /** Of the model service's answer. */
  statusCode?: number;
  providerCode?: string;
  providerType?: string;
  providerRequestId?: string;
}

export interface WorkerAssetEvent extends Event<"asset"> {
  assetId: string;
  role: string;
  description: string;
  textBearing: boolean;
  /**
   * Must be built from this event's own `assetId`; another file name is refused.
   */
  referencePath?: string;
}

export interface WorkerDiagnosticEvent extends Event<"diagnostic"> {
  stage: "asset_analysis" | "asset_plan" | "code_generation" | "provider_usage";
  assetCount?: number;
  assetPlanRepair?: boolean;
  validationReason?: string;
  mediaCount?: number;
  /**
   * At most five entries, each null or a whole number from -100 to 100.
   */
  sourceIndices?: (number | null)[];
  assetRepairAttempt?: 1 | 2;
  missingAssetCount?: number;
  /**
   * Comes with the stage "provider_usage" and with no other.
   */
  usage?: ProviderUsage;
}

/** One line of the worker's output. */
export type ImageToUiWorkerEvent =
  | Event<"ready">
  | (Event<"progress"> & { progress: number })
  | (Event<"artifact"> & { operation: "html"; html: string })
  | WorkerErrorEvent
  | Event<"done">
  | (Event<"preview"> & { requestId: string; path: "preview.html" })
  | (Event<"proposal"> & { proposal: ImageToUiProposal })
  | WorkerAssetEvent
  | WorkerDiagnosticEvent;

/**
 * The members a kind may have besides the four that all events share. A name listed here is
 * allowed, not demanded: the checks in `parseEvent` decide which ones must be there. The Record
 * type makes the compiler ask for an entry when a kind is added.
 */
const membersByKind: Record<ImageToUiWorkerEvent["kind"], readonly string[]> = {
  ready: [],
  progress: ["progress"],
  artifact: ["operation", "html"],
  error: [
    "code",
    "message",
    "exceptionType",
    "reason",
    "statusCode",
    "providerCode",
    "providerType",
    "providerRequestId",
  ],
  done: [],
  preview: ["requestId", "path"],
  proposal: ["proposal"],
  asset: ["assetId", "role", "description", "textBearing", "referencePath"],
  diagnostic: [
    "stage",
    "assetCount",
    "assetPlanRepair",
    "validationReason",
    "mediaCount",
    "sourceIndices",
    "assetRepairAttempt",
    "missingAssetCount",
    "usage",
  ],
};

/**
 * Kept apart because both an error's `reason` and a diagnostic's `validationReason` may be one of
 * these.
 */
const planFailures = [
  "invalid asset bounds",
  "invalid asset source",
  "invalid asset frame",
  "invalid asset role",
  "invalid asset description",
  "invalid asset plan",
  "empty asset plan needs a reason",
  "visual asset plan is missing",
];
/**
 * Whole texts are compared, so free wording from the worker can't get into `reason`.
 * `providerFailureCode` compares one of them literally, so a change of wording has to be made
 * there too.
 */
const isErrorReason = isOneOf([
  ...planFailures,
  "primary visual asset generation failed",
  "prepared asset is not used in the UI",
  "Provider stream incomplete",
  "Provider content filter",
  "empty engine output",
  "video processing failed",
  "video processing unavailable",
  "Video probe unavailable",
  "video exceeds limit",
  "generation_error",
]);
const isValidationReason = isOneOf([...planFailures, "reference asset plan is empty"]);
const isErrorCode = isOneOf(["invalid_request", "runtime_error", "cancelled"]);
const isStage = isOneOf(["asset_analysis", "asset_plan", "code_generation", "provider_usage"]);

/**
 * Takes versions 1 to 5 in either case. Asset ids become part of a file path, and this pattern
 * leaves no room for dots or slashes: "../up" fails.
 */
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;
const isUuid = (value: unknown) => isText(value) && UUID.test(value);

/**
 * Counts UTF-8 bytes, not characters: "你" takes 3 bytes, so a limit of 400 holds 133 of them. An
 * empty text passes.
 */
const isWithin = (value: unknown, bytes: number): value is string => isText(value) && Buffer.byteLength(value) <= bytes;

/**
 * Both ends are included. Fractions, NaN and numbers written as text fail the first test, which is
 * what makes the casts after it sound.
 */
const isFromTo = (value: unknown, least: number, most: number) =>
  Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most;

/**
 * Also applied to the id for which a protocol checker is created, so a job can't start with an id
 * that its own events would be refused for.
 */
export const isJobId = (value: unknown): value is string => isNonBlank(value) && isWithin(value, WORKER_LIMITS.jobId);

type Members = Record<string, unknown>;

/** Checks one line, without its line feed, and throws the first thing that is wrong with it. */
export function parseEvent(line: string): ImageToUiWorkerEvent {
  const event = parseLine(line);
  // Doesn't narrow types for the compiler, which is why `kind` and the returned event need casts.
  const require = (isValid: boolean, reason: string) => {
    if (!isValid) throw new Error(reason);
  };
  /** For members that may be absent. */
  const allows = (name: string, check: (value: unknown) => boolean) => event[name] === undefined || check(event[name]);

  require(event.version === PROTOCOL_VERSION, "unsupported version");
  require(isJobId(event.jobId), "invalid jobId");
  require(isCount(event.seq) && event.seq >= 1, "invalid sequence");
  // Looks at own members only. With `in` or a plain lookup, the kind "toString" would be found on
  // the prototype and pass.
  require(isText(event.kind) && Object.hasOwn(membersByKind, event.kind), "unknown event kind");
  const kind = event.kind as ImageToUiWorkerEvent["kind"];
  // Has to come before the values are checked by kind: no later check looks at members it doesn't
  // know, and the job's log copies most members of errors and diagnostics as they are.
  require(hasExactKeys(event, ["version", "jobId", "seq", "kind"], membersByKind[kind]), "unknown field");
  switch (kind) {
    case "diagnostic":
      // Usage and its stage need each other: usage under "code_generation" fails, and so does
      // "provider_usage" without usage. Tested first so that the message says so.
      if (event.stage === "provider_usage" || event.usage !== undefined) {
        require(event.stage === "provider_usage" && isUsage(event.usage), "invalid provider usage");
      }
      require(isStage(event.stage) && hasValidDetails(allows), "invalid diagnostic");
      break;
    case "proposal":
      require(isProposal(event.proposal), "invalid proposal");
      break;
    case "artifact":
      // Only the type is checked here, since the size limit holds for all pieces together and is
      // kept by the protocol checker.
      require(event.operation === "html" && isText(event.html), "invalid artifact");
      break;
    case "error":
      require(isErrorCode(event.code), "unknown error code");
      require(["providerCode", "providerType", "providerRequestId"].every((name) =>
        allows(name, isProviderIdentifier),
      ), "invalid provider diagnostics");
      // All three may be absent, so an error with nothing but a code passes. A status has to lie
      // in the range of HTTP, 100 to 599.
      require(allows("exceptionType", (value) => isText(value) && /^[A-Za-z_]{1,64}$/.test(value)) &&
        allows("reason", isErrorReason) &&
        allows("statusCode", (value) => isFromTo(value, 100, 599)), "invalid error diagnostics");
      break;
    case "progress":
      // JSON can yield Infinity, as from 1e999, but the upper bound refuses it.
      require(typeof event.progress === "number" && event.progress >= 0 && event.progress <= 1, "invalid progress");
      break;
    case "preview":
      require(isUuid(event.requestId) && event.path === "preview.html", "invalid preview");
      break;
    case "asset":
      require(isUuid(event.assetId) &&
        isWithin(event.role, 400) &&
        isWithin(event.description, 4_000) &&
        typeof event.textBearing === "boolean", "invalid asset");
      // Relies on `assetId` having passed above, as the expected path is built from it.
      require(allows(
        "referencePath",
        (path) => path === `assets/${event.assetId}.reference.png`,
      ), "invalid asset reference");
  }
  return event as unknown as ImageToUiWorkerEvent;
}

function parseLine(line: string): Members {
  let event: unknown;
  try {
    event = JSON.parse(line);
  } catch {
    // The parser's own message can quote the input, so a fixed text takes its place.
    throw new Error("invalid JSON");
  }
  // JSON that isn't a record has no version either, hence the same message as for a wrong one.
  if (!isRecord(event)) throw new Error("unsupported version");
  return event;
}

/**
 * Reads the event through the caller's `allows`, so each detail may be absent and a diagnostic
 * with only its stage passes.
 */
function hasValidDetails(allows: (name: string, check: (value: unknown) => boolean) => boolean): boolean {
  // Zero to five: an `assetCount` of 6 makes the whole event invalid.
  const isFew = (value: unknown) => isFromTo(value, 0, 5);
  const isSource = (value: unknown) => value === null || isFromTo(value, -100, 100);
  return (
    ["assetCount", "missingAssetCount", "mediaCount"].every((name) => allows(name, isFew)) &&
    allows("assetPlanRepair", (value) => typeof value === "boolean") &&
    allows("validationReason", isValidationReason) &&
    allows("sourceIndices", (value) => Array.isArray(value) && value.length <= 5 && value.every(isSource)) &&
    allows("assetRepairAttempt", (value) => isFromTo(value, 1, 2))
  );
}

/**
 * At least one count has to be there: `{}` fails, while `{ inputTokens: 12 }` passes. The total
 * isn't compared with the other two.
 */
function isUsage(usage: unknown): boolean {
  if (!isRecord(usage) || !hasExactKeys(usage, [], ["inputTokens", "outputTokens", "totalTokens"])) return false;
  const counts = Object.values(usage);
  return counts.length > 0 && counts.every((value) => isFromTo(value, 0, 100_000_000));
}

/** Such texts reach the logs, so none may be a key. */
const isProviderIdentifier = (value: unknown) =>
  isText(value) && safeProviderErrorCode(value) === value && !/^aiza/i.test(value);

/**
 * All four members are needed and no others. The summary and both lists may be empty, but the
 * prompt may not be blank. A list holds up to 12 points of 1,000 bytes each.
 */
function isProposal(proposal: unknown): boolean {
  const isPointList = (value: unknown) =>
    Array.isArray(value) && value.length <= 12 && value.every((point) => isWithin(point, 1_000));
  return (
    isRecord(proposal) &&
    hasExactKeys(proposal, ["summary", "proposedPrompt", "preserved", "conflicts"]) &&
    isWithin(proposal.summary, 2_000) &&
    isNonBlank(proposal.proposedPrompt) &&
    isWithin(proposal.proposedPrompt, 16_000) &&
    isPointList(proposal.preserved) &&
    isPointList(proposal.conflicts)
  );
}
