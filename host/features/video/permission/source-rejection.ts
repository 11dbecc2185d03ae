/*
 * Turns an error thrown for a rejected video scene into a reason code with an optional source
 * position, and then into the text that the model reads. The error arrives as an unknown value, so
 * its parts are checked one by one: an unlisted reason becomes "unknown" and a malformed
 * diagnostic is dropped, while the rejection itself stands. The reason then selects the guidance,
 * and refusalText adds whether another scene may be sent.
 */
import { isRecord, isSafeInteger, isText } from "../../../../shared/rules.ts";
import {
  VIDEO_CORVANTA_SOURCE_REJECTION_GUIDANCE,
  type VideoCorvantaSourceContractReason,
  type VideoCorvantaSourceDiagnostic,
} from "../scene/contract-error.ts";

export interface SourceRejection {
  reasonCode: VideoCorvantaSourceContractReason;
  diagnostic: VideoCorvantaSourceDiagnostic | undefined;
}

/** Goes by the error's name, since its class doesn't survive the way out of a worker thread. */
export function sourceRejectionOf(error: unknown): SourceRejection | undefined {
  if (!isRecord(error) || error.name !== "VideoCorvantaSourceContractError") return undefined;
  return {
    reasonCode: videoCorvantaSourceContractReason(error),
    diagnostic: videoCorvantaSourceContractDiagnostic(error),
  };
}

function videoCorvantaSourceContractReason({ reason }: Record<string, unknown>): VideoCorvantaSourceContractReason {
  // Own keys only, so a reason such as "toString" isn't taken for a listed one through the
  // prototype.
  const isKnown = isText(reason) && Object.hasOwn(VIDEO_CORVANTA_SOURCE_REJECTION_GUIDANCE, reason);
  return isKnown ? (reason as VideoCorvantaSourceContractReason) : "unknown";
}

/**
 * Counts from one with both ends included: 0 and 1_000_001 are refused.
 */
const isPosition = (value: unknown): value is number => isSafeInteger(value) && value >= 1 && value <= 1_000_000;

function videoCorvantaSourceContractDiagnostic({
  diagnostic,
}: Record<string, unknown>): VideoCorvantaSourceDiagnostic | undefined {
  const { identifier, line, column } = isRecord(diagnostic) ? diagnostic : {};
  // The identifier is quoted to the model, so it must be a plain ASCII name of 1 to 128
  // characters; "a b" fails.
  const isIdentifier = isText(identifier) && /^[A-Za-z_$][\w$]{0,127}$/.test(identifier);
  // All or nothing: a good identifier without a valid line and column is dropped too.
  return isIdentifier && isPosition(line) && isPosition(column) ? { identifier, line, column } : undefined;
}

/** What the model reads of a scene that gave no video, and whether it may send another. */
export function rejectionText({ reasonCode, diagnostic }: SourceRejection, correctionAllowed: boolean): string {
  const place =
    diagnostic &&
    ` Rejected identifier ${diagnostic.identifier} at line ${diagnostic.line}, column ${diagnostic.column}.`;
  return refusalText(
    reasonCode,
    VIDEO_CORVANTA_SOURCE_REJECTION_GUIDANCE[reasonCode] + (place ?? ""),
    correctionAllowed,
  );
}

export const refusalText = (reasonCode: string, problem: string, correctionAllowed: boolean): string =>
  `video_corvanta_render rejected [${reasonCode}]: ${problem} ${
    correctionAllowed
      ? "Submit one corrected Scene now."
      : "The source correction is exhausted; do not call video_corvanta_render again."
  }`;
