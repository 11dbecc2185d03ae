// Every failure of the connector is an error whose message is one "WECOM_" code. Nothing else of it is ever shown.
import { hasWecomUserMessage } from "../../../shared/wecom/user-messages.ts";

export function codeOf(error: unknown, fallback = "WECOM_COMMAND_FAILED"): string {
  return error instanceof Error && /^WECOM_[A-Z_]+$/.test(error.message) ? error.message : fallback;
}

export function ensure(condition: unknown, code: string): asserts condition {
  if (!condition) throw new Error(code);
}

/** The steps of a login that can fail. */
export const authorizationStepCodes = [
  "WECOM_AUTH_RUNTIME_PREP",
  "WECOM_AUTH_INIT_QR",
  "WECOM_AUTH_LOCAL_CONFIRMATION",
  "WECOM_AUTH_CLOUD_IDENTITY",
  "WECOM_AUTH_IDENTITY_SCHEMA",
  "WECOM_AUTH_PERSISTENCE",
] as const;

export const isKnownDiagnosticCode = (code: string): boolean =>
  hasWecomUserMessage(code) || authorizationStepCodes.some((known) => known === code);

export const safeWecomReceiptDiagnostic = (code: string): string =>
  isKnownDiagnosticCode(code) ? code : "WECOM_COMMAND_FAILED";
